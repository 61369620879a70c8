/*
 * Deals a blast to whatever owns the bodies in its sphere. Three physics queries gather static,
 * dynamic and BVH bodies into one result, which is sorted so that the bodies of one owner lie
 * together. A single pass then gives each owner one hit, measured at his nearest body. The hit
 * goes to the owner's shield if he has one raised against that side, else to his mailbox.
 */
#include "Spells/AreaDamage.h"

#include "Physics/PhysObj.h"
#include "ShieldSpell.h"
#include "SpellFlight.h"
#include "SpellHits.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr float ImpulsePerRadius = 10; // breaks a compound just as far as the blast reaches

// A static object has no place of its own: it counts as lying at the centre.
Vec3 GetPosition(const VolumeQueryHit& body, const Vec3& centre)
{
    if (body.m_kind == PHYS_DYNAMIC)
        return static_cast<const PhysObjDyn*>(body.m_pObject)->m_pBody->m_position;
    if (body.m_kind == PHYS_BVH)
        return static_cast<const BVHObj*>(body.m_pObject)->m_worldMatrix.GetTranslation();
    return centre;
}

float GetDamage(const AreaDamageRequest& request, float distance)
{
    if (distance <= request.m_coreRadius)
        return request.m_damage;
    // Falls in a straight line from full damage at the core to the rim factor at the radius. With
    // damage 100, core 2, radius 6 and rim factor 0.25, a body at 4 is halfway out and takes 62.5.
    // The test against the radius comes first, so equal radii never divide by zero, and a large
    // body whose position lies outside the sphere still takes the rim's share.
    const float outwards = distance >= request.m_radius ? 1
                                                        : (distance - request.m_coreRadius) /
                                                              (request.m_radius - request.m_coreRadius);
    return request.m_damage * std::lerp(1.0f, request.m_rimFactor, outwards);
}

HitMessage MakeHit(const AreaDamageRequest& request, const Vec3& victim, TargetCategory side,
                   const GDBHandle& source)
{
    Vec3 toCentre = request.m_centre - victim;
    const float distance = toCentre.Normalize();
    HitMessage hit;
    hit.m_point = hit.m_senderPosition = request.m_centre;
    // A body right at the centre has no direction of its own, so its impulse goes straight up.
    hit.m_direction = distance > 0 ? toCentre : -WorldUp;
    hit.m_impulse = -hit.m_direction;
    hit.m_bodyDamage = hit.m_headDamage = GetDamage(request, distance);
    hit.m_shieldDamage = hit.m_bodyDamage * request.m_shieldPercent / 100;
    // Grows with the radius: a blast of radius 5 at 50 percent gives 10 * 5 * 50 / 100 = 25.
    hit.m_impulseStrength = ImpulsePerRadius * request.m_radius * request.m_impulsePercent / 100;
    hit.m_sender = source;
    hit.m_senderType = request.m_senderType != -1 ? request.m_senderType : GetEntityKind(source);
    hit.m_senderSide = side;
    hit.m_mode = HIT_AREA;
    hit.m_spellType = request.m_spellType;
    hit.m_flags = request.m_flags;
    return hit;
}

// By their owners, and of each owner the nearest first.
void SortBodies(std::span<VolumeQueryHit> bodies, const Vec3& centre)
{
    std::ranges::sort(
        bodies, {},
        [&](const VolumeQueryHit& body)
        { return std::pair(body.m_pObject->m_owner.m_id, Distance(GetPosition(body, centre), centre)); });
}
}

void ApplyAreaDamage(const AreaDamageRequest& request, TargetCategory side, const GDBHandle* source)
{
    VolumeQueryResult found;
    for (const PhysQueryKind kind : { PHYS_STATIC, PHYS_DYNAMIC, PHYS_BVH })
        PhysIntersect::SphereQueryType(&found, kind, request.m_centre, request.m_radius,
                                       PhysFilter::Except(IgnoredBySpells));
    SortBodies({ found.m_hits, found.m_hitCount }, request.m_centre);

    GDBHandle victim;
    for (const VolumeQueryHit& body : found.GetHits())
    {
        // Comparing with the last victim alone is enough because the sort has put an owner's
        // bodies side by side, nearest first. Without that order he could be hit once for each
        // body.
        if (body.m_pObject->m_owner.IsNone() || IsSameEntity(victim, body.m_pObject->m_owner))
            continue;
        victim = body.m_pObject->m_owner;
        if (request.m_flags & SPELL_FLAG_MISS && IsCharacter(victim))
            continue;
        const HitMessage hit =
            MakeHit(request, GetPosition(body, request.m_centre), side, source ? *source : GDBHandle());
        if (LiveSpell* const shield = ShieldSpell::FindAgainst(victim, side))
            ShieldSpell::TakeHit(*shield, hit);
        else
            EventSys::Send(&victim, &hit);
    }
}
