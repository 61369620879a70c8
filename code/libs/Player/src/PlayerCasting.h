#pragma once

#include "Player/Player.h"

struct Hero;

// From the hero's orders to his cast control, which has the charge, the heat and the timing.
struct PlayerCasting
{
    enum class Button
    {
        None,
        Cast,
        Shield,
    };

    // Where a spell is held and where it starts, and what it is aimed at.
    struct Shot
    {
        Matrix44 m_hand;
        Matrix44 m_launch;
        Vec3 m_direction;
        Vec3 m_target;

        SpellAim GetAim(const Player& caster) const
        {
            return { &caster.m_worldMatrix, &m_launch, &m_direction, &m_target, &m_hand };
        }
    };

    Button m_held = Button::None; // that holds the spell in hand
    float m_afterCast = 0;        // for so long he stays turned to the view

    // A cast that was aimed for him.
    bool m_isAimedForHim = false;
    Vec3 m_givenTarget = {};
    Vec3 m_givenDirection = {};

    // By the name of a descriptor, which begins with that of its type, or by the type's name alone.
    static void Learn(Player& hero, const char* spell);
    static void GiveFirstSpells(Hero& hero);

    void Update(Hero& hero);
    void UpdateSpells(Hero& hero) const; // once his wand has its place
    void CastAt(Hero& hero, const Vec3& point, const Vec3& direction);
    void Cancel(Hero& hero);

    bool IsBusy(const Hero& hero) const; // with a spell, or just after one
    bool FacesView(const Hero& hero) const;
    Shot GetShot(const Hero& hero) const;

private:
    void UpdateButtons(Hero& hero);
    bool Cast(Hero& hero, const SpellSlot& spell, bool hold);
    void CastSelected(Hero& hero, bool hold);
    void RaiseShield(Hero& hero);
};
