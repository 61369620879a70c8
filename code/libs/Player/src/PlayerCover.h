#pragma once

#include "Player/Player.h"

struct CoverProbe;
struct Hero;

// How the hero gets into cover, along it and out of it. What others need of that is in Player::m_cover.
struct PlayerCoverMotion
{
    Vec3 m_hideout = {}; // his place at the wall, also while he has stepped out
    Vec3 m_outlook = {}; // from there to where he aims from
    float m_time = 0;    // in the sub-state
    float m_pushTime = 0;
    bool m_sliding = false;

    static bool IsInReach(const Hero& hero);

    // The state PLR_STATE_COVER2.
    void Enter(Hero& hero);
    void Update(Hero& hero);

    static bool HasOutlook(const Hero& hero); // over the wall, or round its edge
    // Without an outlook he aims where he stands, at whoever has come round the wall; but not while he is to
    // go along it, so that he gets to its end.
    static bool CanAim(const Hero& hero);
    Vec3 GetOutlookWandPosition(const Hero& hero) const;

private:
    void SetSubState(Hero& hero, PlayerCoverState subState);
    // True when he has arrived.
    bool MoveTo(Hero& hero, const Vec3& place, float seconds) const;
    CoverProbe MakeProbe(const Hero& hero, const Vec3& feet, float height, float halfWidth) const;

    PlayerCoverSide FindEdge(const Hero& hero, float halfWidth) const;
    bool Survey(Hero& hero);
    float FindEdgeDistance(const Hero& hero, const Vec3& along) const;
    void UpdateHidden(Hero& hero);
    void LookOutPastEdge(Hero& hero) const;
    void Slide(Hero& hero);
};
