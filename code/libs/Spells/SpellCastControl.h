#pragma once

#include "GameDB/GameDB.h"
#include "GameUtils/TimedValues.h"
#include "Spells/SpellAim.h"
#include "Spells/SpellLoadout.h"

struct AnimObj;
struct LiveSpell;

struct SpellCastRequest
{
    SpellType m_type = SPELL_NONE;
    std::int32_t m_descriptor = -1;
    SpellAim m_aim;
    std::uint32_t m_flags = 0; // SpellFlags
    GDBHandle m_target;
    bool m_hold = false; // a button is down, and Release will follow

    void Init() { *this = {}; }
};

enum SpellCastState : std::int32_t
{
    CAST_IDLE,
    CAST_CHARGING,
    CAST_RELEASING,
    CAST_STREAMING,
    CAST_SHIELD_RAISING,
    CAST_SHIELDING,
};

// The spell in a character's hand, from the button to the launch, and the heat of each type. Part of its
// owner's record, which must not move. Main thread.
struct SpellCastControl
{
    SpellCastState m_state = CAST_IDLE;
    SpellType m_currentType = SPELL_NONE; // of the spell in hand

    // Of the last cast that was accepted; the shield does not count.
    SpellType m_lastCastType = SPELL_NONE;
    GDBHandle m_lastCastSpell;
    GDBHandle m_lastCastTarget;
    float m_lastCastRealTime = 0;

    void Init(const GDBHandle& owner, AnimObj* animation, int ownerKind); // the animation may be null
    void Shutdown();

    // False while another spell is in hand or this one reloads.
    bool Cast(const SpellCastRequest& request);
    void Release(); // the button went up
    void CancelCurrentSpell();

    void Update(float seconds, float rateFactor);
    void UpdateSpells(const SpellAim& aim); // after the animation

    bool IsReloading(SpellType type) const;
    float GetHeat(SpellType type) const;          // 0 to 1
    float GetSpread(const SpellSlot& slot) const; // degrees
    float GetMinSpread(const SpellSlot& slot) const;

private:
    struct Heat
    {
        std::int32_t m_descriptor = -1; // whose values the meter has
        CooldownMeter m_meter;
    };

    void SetState(SpellCastState state);
    void UpdateState(LiveSpell& spell);
    void Launch(LiveSpell& spell);
    void AddShotHeat(SpellType type);
    void AddHeat(SpellType type, float heat);
    SpellAim Scatter(const SpellAim& aim, const SpellSlot& slot, Vec3* direction) const;
    void TrackCarrier(const Matrix44& caster);
    void PaintTarget(LiveSpell& spell);
    void SetEventCallbacks(bool on);

    GDBHandle m_owner;
    std::int32_t m_ownerKind = -1;
    AnimObj* m_pAnimation = nullptr;

    GDBHandle m_spell; // in hand
    float m_stateSeconds = 0;
    bool m_buttonDown = false;
    bool m_castCue = false; // from the animation, in this state, as the next
    bool m_shieldCue = false;
    float m_secondsSinceCast = FLT_MAX;
    Heat m_heat[SPELL_COUNT];

    // Of an owner who flies or rides.
    Vec3 m_carrierVelocity = {};
    Vec3 m_carrierPosition = {};
    bool m_hasCarrierPosition = false;
    float m_carrierSeconds = 0; // since he was there
};
