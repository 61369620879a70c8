#pragma once

#include "Base/Math.h"

struct Hero;

// What the player asks of the hero in this frame, as far as he is allowed to.
struct PlayerOrders
{
    bool m_taken = false; // he listens at all
    Vec3 m_move = {};     // level, in the world; 1 long at most
    bool m_sprint = false;
    bool m_interact = false;
    bool m_cover = false; // to take it, or to leave it
    bool m_dash = false;
    bool m_look = false;
    bool m_recallObjective = false;

    bool m_mayCast = false;
    bool m_aim = false;
    bool m_cast = false; // the button has just gone down
    bool m_castHeld = false;
    bool m_shield = false;

    // Of a chase.
    bool m_inChase = false;
    bool m_fleeing = false; // he sprints, faces his way and casts on the run
    bool m_coverForbidden = false;

    bool m_dashButtonDown = false;

    void Read(const Hero& hero, bool requestPending);

private:
    void ReadMovement(const Hero& hero);
    void ReadCasting(const Hero& hero);
};
