/*
 * Starts shots, finds what stops them and shows their impact. In a frame BeginPass first collects
 * the spells that can block, then FindObstacle tests a step of a shot against bodies and those
 * blockers, and Impact takes the obstacle that it has filled in. Both searches share one reach,
 * which a hit shortens, so the nearest obstacle wins. Spent shots stay in the spell's array until
 * ForgetSpentShots removes them and fades their effects.
 */
#include "SpellFlight.h"

#include "Behaviours.h"
#include "Entity/GameEffect.h"
#include "GameUtils/HitMaterial.h"
#include "Physics/PhysObj.h"
#include "ShieldSpell.h"
#include "SpellEffects.h"
#include "SpellHits.h"
#include "Spells/SpellsMgr.h"
#include "Vfx/CollisionImpactMgr.h"

#include <utility>

namespace
{
constexpr int MostPassedBodies = 16;
constexpr float PassingStep = 0.01f;

// The spells that had a sphere to stop shots with when the pass began. No spell is freed during it.
LiveSpell* s_blockers[SpellsMgr::MaxSpells];
int s_blockerCount;

bool StopsShots(const LiveSpell& spell)
{
    return spell.m_phase == SPELL_ACTIVE &&
           (spell.m_type == SPELL_AEGISCA || (IsThrown(spell.m_type) && spell.m_pDescriptor->m_shootable));
}

bool LetsPass(const GDBHandle& owner, const LiveSpell& spell)
{
    // The caster is passed whatever the flags say. Others are passed only if they are characters,
    // so a body without an owner stops the shot.
    if (IsSameEntity(owner, spell.m_caster))
        return true;
    TargetCategory side;
    return !owner.IsNone() && IsCharacter(owner) &&
           (spell.m_flags & SPELL_FLAG_MISS ||
            (TargetMgr::GetTargetCategory(&owner, &side) && side == spell.m_side));
}

// Keeps bodies out of ray tests for as long as it lives: a ray that goes on inside a box would only meet that
// box again.
class PassedBodies
{
public:
    ~PassedBodies()
    {
        for (PhysObj* const object : std::span(m_objects, m_count))
            object->m_queryEnabled = true;
    }

    void Add(PhysObj* object)
    {
        // Only bodies switched off here are noted, so one that was already out of the queries
        // stays out afterwards.
        if (std::exchange(object->m_queryEnabled, false))
            m_objects[m_count++] = object;
    }

private:
    // FindBody casts at most MostPassedBodies + 1 rays, and each adds one body at most, so there
    // is room for all.
    PhysObj* m_objects[MostPassedBodies + 1];
    int m_count = 0;
};

// Shortens `reach` to the hit.
bool FindBody(const LiveSpell& spell, const Vec3& start, const Vec3& direction, float* reach,
              RayQueryResult* hit)
{
    PassedBodies passed;
    float travelled = 0;
    for (int repeats = 0; repeats <= MostPassedBodies && travelled < *reach; ++repeats)
    {
        const float rest = *reach - travelled;
        // However many friends are in the way, a wall behind them is not missed.
        const PhysQueryKind kinds = repeats < MostPassedBodies ? PHYS_ANY : PHYS_STATIC;
        if (!PhysIntersect::RayTest(hit, start + direction * travelled, direction * rest, CELL_ANY, kinds,
                                    PhysFilter::Except(IgnoredBySpells), TRIANGLE_NO_SHOTS))
            return false;
        const float distance = travelled + rest * hit->m_fraction;
        if (!LetsPass(hit->m_pObject->m_owner, spell))
        {
            *reach = distance;
            return true;
        }
        // A static hit that lets the shot pass is stepped over: with a reach of 10, one at 4 makes
        // the next ray start at 4.01 with 5.99 left. A body is taken out of the queries instead,
        // and the same ray is cast again from where it was.
        if (hit->m_kind == PHYS_STATIC)
            travelled = distance + PassingStep;
        else
            passed.Add(hit->m_pObject);
    }
    return false;
}

// Shortens `reach` to the hit.
bool FindBlocker(const LiveSpell& spell, const Vec3& start, const Vec3& direction, float* reach,
                 ShotObstacle* out)
{
    for (LiveSpell* const blocker : std::span(s_blockers, s_blockerCount))
    {
        // StopsShots is asked again, since a spell may have left its active phase after BeginPass.
        if (blocker->m_side == spell.m_side || !StopsShots(*blocker))
            continue;
        const Vec3 centre =
            blocker->m_type == SPELL_AEGISCA ? ShieldSpell::GetCentre(*blocker) : blocker->GetPosition();
        float distance;
        // Who stands within a shield can still cast away from it.
        if (direction.Dot(centre - start) < 0 ||
            !FindSphereEntry(start, direction, centre, blocker->m_pDescriptor->m_radius, &distance) ||
            distance > *reach)
            continue;
        *reach = distance;
        const Vec3 point = start + direction * distance;
        *out = { blocker, { .m_point = point, .m_normal = (point - centre).Normalized(), .m_material = -1 } };
    }
    return out->m_pSpell;
}
}

bool FindSphereEntry(const Vec3& start, const Vec3& direction, const Vec3& centre, float radius,
                     float* distance)
{
    *distance = 0;
    // From 5 away and straight at a sphere of radius 1, the distance is 4. A negative one means
    // that the sphere lies behind the start.
    return Distance(start, centre) <= radius ||
           (Intersect::RaySphere(start, direction, centre, radius, distance) && *distance >= 0);
}

void SpellFlight::BeginPass()
{
    s_blockerCount = 0;
    for (LiveSpell& spell : SpellsMgr::GetSpells())
        if (StopsShots(spell))
            s_blockers[s_blockerCount++] = &spell;
}

// Closes the gaps in place and keeps the order, which moves shots within the array, so a pointer
// from Fire must not be kept across this call.
void SpellFlight::ForgetSpentShots(LiveSpell& spell)
{
    int kept = 0;
    for (SpellShot& shot : spell.GetShots())
        if (shot.m_spent)
            GameEffect::Fade(&shot.m_effect);
        else
            spell.m_shots[kept++] = shot;
    spell.m_shotCount = kept;
}

// A shot with an acceleration above 0 starts at rest, another at full speed. When the array is
// full, nothing is counted and no effect is started.
SpellShot* SpellFlight::Fire(LiveSpell& spell)
{
    if (spell.m_shotCount == LiveSpell::MaxShots)
        return nullptr;
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    const Vec3 origin = spell.GetPosition();
    CountShotFired(spell);
    return &(
        spell.m_shots[spell.m_shotCount++] = {
            .m_position = origin,
            .m_previousPosition = origin,
            .m_origin = origin,
            .m_heading = spell.m_direction,
            .m_speed = tuning.m_acceleration > 0 ? 0 : tuning.m_speed,
            .m_carrierVelocity = spell.m_carrierVelocity,
            .m_effect = SpellEffects::Start(tuning.m_activeEffect, MakeFacing(origin, spell.m_direction)),
        });
}

bool SpellFlight::FindObstacle(const LiveSpell& spell, const Vec3& start, const Vec3& delta,
                               ShotObstacle* out)
{
    *out = {};
    Vec3 direction = delta;
    float reach = direction.Normalize();
    // A step of no length has no direction to test along, so it meets nothing.
    if (reach == 0)
        return false;
    // Bodies come first: the reach then ends at the body, and a blocker counts only when it is no
    // farther away. In that case FindBlocker replaces the whole obstacle, the body's ray included.
    const bool meetsBody = FindBody(spell, start, direction, &reach, &out->m_ray);
    if (FindBlocker(spell, start, direction, &reach, out))
        return true;
    // A shield also stands for what juts out of it.
    if (meetsBody)
        out->m_pSpell = ShieldSpell::FindAgainst(out->m_ray.m_pObject->m_owner, spell.m_side);
    return meetsBody;
}

void SpellFlight::Impact(const LiveSpell& spell, const ShotObstacle& obstacle)
{
    const RayQueryResult& ray = obstacle.m_ray;
    const Vec3 normal = ray.m_normal.Normalized();
    // Without a material there is only the spell's own impact from Detonate.
    if (const char* const material = GetHitMaterial(ray))
        CollisionImpactMgr::SpawnImpact({ "Spell", material, MakeFacing(ray.m_point, normal) }, nullptr);
    Detonate(spell, ray.m_point, normal);
}
