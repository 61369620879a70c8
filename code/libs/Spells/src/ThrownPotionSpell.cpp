/*
 * Flies a thrown spell along a ballistic arc and bursts it on what it strikes, after too long a
 * flight, or when another thrown spell hits it. ThrownOps gives these steps to the manager: Throw
 * works out the arc and fires one shot, Update moves that shot along it, and Burst ends the spell
 * before its blast. The arc is kept in the spell, so Throw has to come before the first active
 * Update.
 */
#include "Behaviours.h"
#include "Nav/NavData.h"
#include "Nav/NavMgr.h"
#include "SpellFlight.h"
#include "SpellHits.h"

#include <algorithm>

namespace
{
constexpr float LongestFlight = 30;
constexpr float FastestThrow = 100; // for one without a limit, which no arc can be worked out with

bool IsHighAboveGround(const Vec3& point, float height)
{
    const NavData* const grid = NavMgr::FindNavDataAt(CELL_ANY, point, FLT_MAX);
    NavCell cell;
    // Without a grid or a cell at the point this is false. With the ground at 1 and a height of 2,
    // a point at 4 is high and one at 3 is not.
    return grid && grid->WorldToCell(point, &cell) && point.y - grid->GetCellHeight(cell) > height;
}

// Where it is; the obstacle may be null.
void Burst(LiveSpell& spell, const ShotObstacle* obstacle)
{
    for (SpellShot& shot : spell.GetShots())
        shot.m_spent = true;
    spell.m_inAir |= IsHighAboveGround(spell.GetPosition(), spell.m_pDescriptor->m_airHeight);
    // Ended before the blast, because Release passes over an ending spell; a blast that leads back
    // here can't burst it twice.
    spell.End();
    if (obstacle)
        SpellFlight::Impact(spell, *obstacle);
    else
        Detonate(spell, spell.GetPosition(), WorldUp);
}

void BecomeTarget(LiveSpell& spell)
{
    // Holds plain pointers into the spell, so it is good only while the spell stays in its place.
    spell.m_throw.m_targetable = {
        .m_pOwner = &spell,
        .m_pTransform = &spell.m_transform,
        .m_pfnGetAimPoint =
            [](void* owner, Vec3* out)
        {
            *out = static_cast<const LiveSpell*>(owner)->GetPosition();
            return true;
        },
    };
    TargetMgr::RegisterTarget(&spell.m_handle, &spell.m_throw.m_targetable, spell.m_side);
}

void Throw(LiveSpell& spell)
{
    BallisticArc& arc = spell.m_throw.m_arc;
    const float speed = std::min(spell.m_throw.m_speed, FastestThrow);
    arc.Init(spell.m_targetPoint, spell.GetPosition(), speed, spell.m_throw.m_angle);
    spell.m_direction = arc.m_launchDirection;
    spell.m_carrierVelocity = {}; // the arc is all of its motion
    SpellFlight::Fire(spell)->m_speed = arc.m_speed;
    if (spell.m_pDescriptor->m_shootable)
        BecomeTarget(spell);
}

void Update(LiveSpell& spell, float seconds)
{
    if (spell.m_phase != SPELL_ACTIVE)
        return;
    SpellShot& shot = spell.GetShots().front();
    shot.m_previousPosition = shot.m_position;
    // A frame without time would divide by zero below. The previous position is already set, so
    // the shot counts as standing still.
    if (seconds <= 0)
        return;

    const Vec3 step = spell.m_throw.m_arc.Advance(seconds) - shot.m_position;
    ShotObstacle obstacle;
    const bool strikes = SpellFlight::FindObstacle(spell, shot.m_position, step, &obstacle);
    // Stops at the point struck, while heading and speed still come from the whole step.
    shot.m_position = strikes ? obstacle.m_ray.m_point : shot.m_position + step;
    shot.m_heading = spell.m_direction = step.Normalized();
    shot.m_speed = step.Length() / seconds;
    spell.m_transform.SetTranslation(shot.m_position);
    if (strikes)
    {
        Burst(spell, &obstacle);
        // What it struck may be a thrown spell itself, which then bursts where it is; for anything
        // else Release does nothing.
        ThrownPotionSpell::Release(obstacle.m_pSpell);
    }
    else if (spell.m_activeSeconds >= LongestFlight)
        Burst(spell, nullptr);
}
}

const SpellOps ThrownOps = { false, Throw, SustainNothing, ReleaseByLaunching, Update, PlaceNoEffects };

void ThrownPotionSpell::Release(LiveSpell* spell)
{
    // One still in the hand bursts too, since only the ending phase is left out.
    if (spell && IsThrown(spell->m_type) && spell->m_phase != SPELL_ENDING)
        Burst(*spell, nullptr);
}
