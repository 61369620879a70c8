// Bolts, and streams of them.
#include "AI/AIGeometry.h"
#include "Behaviours.h"
#include "BossBattles/BossEntity.h"
#include "GameDB/EntityRef.h"
#include "Physics/PhysObj.h"
#include "ShieldSpell.h"
#include "SpellEffects.h"
#include "SpellFlight.h"
#include "SpellHits.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr float HomingRate = 720;       // degrees per second
constexpr float RicochetSine = 0.4226f; // of 25 degrees to the surface
constexpr float RicochetClearance = 0.01f;
constexpr float SlowestShot = 0.1f; // or a shot would never use up its range

// Turns the heading by no more than the homing rate allows, which is 12 degrees in a frame of 1/60
// second. A shot without a target, or whose target has no aim point now, flies straight on.
void TurnTowardsTarget(SpellShot& shot, float seconds)
{
    Vec3 aimPoint;
    if (shot.m_target.IsNone() || !TargetMgr::GetTargetAimPoint(&shot.m_target, &aimPoint))
        return;
    const Vec3 wanted = (aimPoint - shot.m_position).Normalized();
    const float most = HomingRate * seconds;
    if (AngleBetween(shot.m_heading, wanted) <= most)
    {
        shot.m_heading = wanted;
        return;
    }
    // The part of the wanted direction at right angles to the heading. With the heading it spans
    // the plane of the turn, so cosine and sine of the angle give the new heading.
    const Vec3 aside = (wanted - shot.m_heading * wanted.Dot(shot.m_heading)).Normalized();
    const float turn = most * DegreesToRadians;
    shot.m_heading = (shot.m_heading * std::cos(turn) + aside * std::sin(turn)).Normalized();
}

// The way of this step, which does not depend on how the time is divided into frames.
Vec3 Accelerate(SpellShot& shot, const SpellDescriptor& tuning, float seconds)
{
    const float fullSpeed = std::max(tuning.m_speed, SlowestShot);
    const float untilFull =
        tuning.m_acceleration > 0 ? (fullSpeed - shot.m_speed) / tuning.m_acceleration : 0;
    // The step is split into the time spent gathering speed, covered at the mean of the first and
    // last velocity, and the rest at full speed. From 10 to 30 at 40 per second squared takes 0.5
    // s, so a step of 1 s covers 20 * 0.5 + 30 * 0.5 = 25, before any carrier velocity. Without
    // acceleration the shot has full speed at once.
    const float gathering = std::clamp(untilFull, 0.0f, seconds);
    const Vec3 before = shot.GetVelocity();
    shot.m_speed = untilFull > seconds ? shot.m_speed + tuning.m_acceleration * seconds : fullSpeed;
    return (before + shot.GetVelocity()) * (gathering / 2) + shot.GetVelocity() * (seconds - gathering);
}

// Needs a unit normal: (1, -1, 0) on a floor facing (0, 1, 0) becomes (1, 1, 0).
Vec3 Mirror(const Vec3& v, const Vec3& normal)
{
    return v - normal * (2 * v.Dot(normal));
}

bool Ricochet(SpellShot& shot, const SpellDescriptor& tuning, const RayQueryResult& ray)
{
    // The dot product with the normal is the sine of the angle to the surface, so only shallow
    // hits on static scenery bounce, and only while the descriptor has ricochets left.
    if (shot.m_bounces >= tuning.m_ricochets || ray.m_kind != PHYS_STATIC ||
        !IsScenery(ray.m_pObject->m_owner) ||
        std::abs(shot.GetVelocity().Normalized().Dot(ray.m_normal)) >= RicochetSine)
        return false;
    // Without that, a shot that has met its mark and goes on looks like a miss.
    SpellEffects::PlayOnce(tuning.m_impactEffect, MakeFacing(ray.m_point, ray.m_normal));
    ++shot.m_bounces;
    shot.m_heading = Mirror(shot.m_heading, ray.m_normal);
    shot.m_carrierVelocity = Mirror(shot.m_carrierVelocity, ray.m_normal);
    // Lifts the shot off the surface, so that the next step's search does not begin on it.
    shot.m_position += ray.m_normal * RicochetClearance;
    return true;
}

void StrikeBody(const LiveSpell& spell, const SpellShot& shot, const ShotObstacle& obstacle)
{
    const RayQueryResult& ray = obstacle.m_ray;
    const GDBHandle& victim = ray.m_pObject->m_owner;
    if (!IsScenery(victim))
    {
        HitMessage hit = MakeDirectHit(spell, shot);
        hit.m_hitGroup = ray.m_pObject->m_collisionGroup;
        // Only a hit on a dynamic body names the part that was struck.
        hit.m_pHitPart = ray.m_kind == PHYS_DYNAMIC ? ray.m_pBody : nullptr;
        EventSys::Send(&victim, &hit);
        CountDirectHit(spell, victim);
    }
    // A boss who turns a shot aside lessens its hit himself.
    const BossEntity* const boss = EntityRef<BossEntity>(victim).Get();
    // A negative product means that the shot flies against the boss's facing, so it comes from the
    // front. Then there is no impact, though the hit above has been sent.
    if (!boss || !boss->DeflectsFront() || boss->GetForward().Dot(shot.m_heading) >= 0)
        SpellFlight::Impact(spell, obstacle);
}

// A spell in the way that is no shield is a thrown one, and the shot releases it. A shield first
// gets the chance to send the shot back; only if it does not does it take the hit, and the shot
// its impact.
void Strike(const LiveSpell& spell, const SpellShot& shot, const ShotObstacle& obstacle)
{
    LiveSpell* const blocker = obstacle.m_pSpell;
    if (!blocker)
        StrikeBody(spell, shot, obstacle);
    else if (blocker->m_type != SPELL_AEGISCA)
        ThrownPotionSpell::Release(blocker);
    else if (!ShieldSpell::Deflect(*blocker, spell, shot))
    {
        ShieldSpell::TakeHit(*blocker, MakeDirectHit(spell, shot));
        SpellFlight::Impact(spell, obstacle);
    }
}

void Fly(const LiveSpell& spell, SpellShot& shot, float seconds)
{
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    shot.m_previousPosition = shot.m_position;
    TurnTowardsTarget(shot, seconds);
    Vec3 direction = Accelerate(shot, tuning, seconds);
    // The last step is cut to the range that is left: after 49.5 of 50, a step of 1 moves 0.5. The
    // minimum returns one of its two arguments unchanged, so the exact comparison with the range
    // left, below, is reliable.
    const float rangeLeft = std::max(tuning.m_range - shot.m_distance, 0.0f);
    const float length = std::min(direction.Normalize(), rangeLeft);

    ShotObstacle obstacle;
    if (!SpellFlight::FindObstacle(spell, shot.m_position, direction * length, &obstacle))
    {
        shot.m_position += direction * length;
        shot.m_distance += length;
        shot.m_spent = length == rangeLeft;
        return;
    }
    shot.m_distance += Distance(shot.m_position, obstacle.m_ray.m_point);
    shot.m_position = obstacle.m_ray.m_point;
    // A bounce ends this step at the surface and the rest of its way is dropped. The shot is not
    // spent and goes on in the next step.
    if (!obstacle.m_pSpell && Ricochet(shot, tuning, obstacle.m_ray))
        return;
    shot.m_spent = true;
    Strike(spell, shot, obstacle);
}

void LaunchBolt(LiveSpell& spell)
{
    // Without painted targets a single shot goes straight ahead; otherwise each target gets one of
    // its own.
    if (spell.m_targetCount == 0)
        SpellFlight::Fire(spell);
    for (const GDBHandle& target : std::span(spell.m_targets, spell.m_targetCount))
        SpellFlight::Fire(spell)->m_target = target;
}
// LaunchBolt uses the result of Fire unchecked, so a whole volley has to find room among the
// spell's shots.
static_assert(SpellDescriptor::MaxVolley <= LiveSpell::MaxShots);

SustainResult ChargeBolt(LiveSpell& spell, float charge)
{
    if (spell.m_phase == SPELL_HELD)
        spell.m_charge = std::clamp(charge, 0.0f, 1.0f);
    return SustainResult::Waiting;
}

void UpdateBolt(LiveSpell& spell, float seconds)
{
    if (spell.m_phase != SPELL_ACTIVE)
        return;
    for (SpellShot& shot : spell.GetShots())
        Fly(spell, shot, seconds);
    // The spell as a whole takes its place and direction from the first shot, also in a volley.
    // Launching has fired at least one, so there is a front.
    const SpellShot& first = spell.GetShots().front();
    spell.m_direction = first.m_heading;
    spell.m_transform = MakeFacing(first.m_position, first.m_heading);
    if (std::ranges::all_of(spell.GetShots(), &SpellShot::m_spent))
        spell.End();
}

bool IsExhausted(const LiveSpell& stream)
{
    // A limit of 0 or less means an endless stream.
    const float most = stream.m_pDescriptor->m_maxShots;
    return most > 0 && stream.m_stream.m_shotsFired >= most;
}

void FireStreamShot(LiveSpell& spell)
{
    // When no shot can be fired nothing is counted and the wait stays as it is, so the shot
    // remains due.
    if (!SpellFlight::Fire(spell))
        return;
    LiveSpell::Stream& stream = spell.m_stream;
    ++stream.m_shotsFired;
    stream.m_hasUnreportedShot = true;
    // What a frame came too late is made up for, but some time must pass before the next.
    stream.m_untilNextShot =
        std::max(stream.m_untilNextShot + spell.m_pDescriptor->m_shotInterval, 2 * TimeTolerance);
}

SustainResult SustainStream(LiveSpell& spell, float)
{
    LiveSpell::Stream& stream = spell.m_stream;
    // Each shot is reported once. Launching already fires the first, so the next call only reports
    // that one; a new shot has to wait until the last was reported and the interval has passed.
    if (spell.m_phase == SPELL_ACTIVE && !stream.m_hasUnreportedShot && !IsExhausted(spell) &&
        stream.m_untilNextShot <= TimeTolerance)
        FireStreamShot(spell);
    return std::exchange(stream.m_hasUnreportedShot, false) ? SustainResult::Fired : SustainResult::Waiting;
}

void EndStream(LiveSpell& spell)
{
    spell.End();
}

void UpdateStream(LiveSpell& spell, float seconds)
{
    // Unlike a bolt, this does not ask for the phase: shots that have left an ended stream can
    // still fly on.
    for (SpellShot& shot : spell.GetShots())
        Fly(spell, shot, seconds);
    // Counting stops once a shot is due, so a stream that nobody sustains saves up no burst. At
    // most one frame's lateness is carried over: with an interval of 0.1 and 0.03 too late, the
    // next wait is 0.07.
    if (spell.m_stream.m_untilNextShot > TimeTolerance)
        spell.m_stream.m_untilNextShot -= seconds;
    if (IsExhausted(spell))
        spell.End();
}
}

// The flag in front tells whether an active spell still depends on its caster. A bolt is on its
// own once launched, while a stream keeps taking his aim and ends when he cancels it.
const SpellOps BoltOps = { false, LaunchBolt, ChargeBolt, ReleaseByLaunching, UpdateBolt, PlaceNoEffects };
const SpellOps StreamOps = { true, FireStreamShot, SustainStream, EndStream, UpdateStream, PlaceNoEffects };
