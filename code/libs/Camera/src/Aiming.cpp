/*
 * Casts a ray from the eye to find what the player points at, and keeps a lock-on to a target near
 * the middle of the view, with an effect that marks it. The results live in the shared g_aiming,
 * which the CameraMgr functions at the end read and write. UpdateAimTarget yields the aimed entity
 * and a point. UpdateLockOn takes its direction from such a point, looks for a candidate,
 * refreshes its position and last of all shows, moves or ends the mark.
 */
#include "Camera/src/Aiming.h"

#include "AI/TargetMgr.h"
#include "Camera/CameraMgr.h"
#include "Camera/src/CameraDebug.h"
#include "Entity/GameEffect.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"
#include "Vfx/VfxMgr.h"

Aiming g_aiming;

namespace
{
constexpr float DefaultRange = 1000;
// Hits within about 0.028 of the eye are dropped.
constexpr float NearestHitSquared = 0.000797f;

// The cones begin ahead of the eye, about where the player stands.
constexpr float ConeStart = 2;
constexpr float AssistCosine = 0.995f;
constexpr float LockOnCosine = 0.998f;
constexpr float AssistedLockOnCosine = 0.99f;

bool IsPlayerOrFriend(const GDBHandle& entity)
{
    TargetCategory category;
    return PlayerMgr::FindPlayer(entity) ||
           (TargetMgr::GetTargetCategory(&entity, &category) && category == TargetCategory::Good);
}

GDBHandle FindTargetInCone(const TargetConeQuery& cone)
{
    const TargetEntry* const target = TargetMgr::FindBestTargetInCone(cone, nullptr);
    return target ? target->m_handle : GDBHandle();
}

// False when the target is gone, no longer to be aimed at, or out of range.
bool FollowTarget(Aiming::LockOn& lockOn, const Vec3& player, float range)
{
    const TargetEntry* const entry = lockOn.IsValid() ? TargetMgr::FindTarget(&lockOn.m_target) : nullptr;
    const Targetable* const target = entry ? entry->m_pTargetable : nullptr;
    if (!target || !target->m_isTargetable || Distance(target->GetPosition(), player) > range)
        return false;
    lockOn.m_point = target->GetPosition();
    // The aim point is used when the top isn't wanted or GetTopPoint returns false.
    if (!lockOn.m_aimsAtTop || !target->GetTopPoint(&lockOn.m_point))
        target->GetAimPoint(&lockOn.m_point);
    return true;
}

bool IsMarkWanted(const Aiming::LockOn& lockOn, const Player& player)
{
    if (!lockOn.IsValid() || !g_gameSettings.GetAimAssistSwitch2() ||
        player.m_loadout.m_current.m_type == SPELL_TARDIVIA)
        return false;
    // While the player aims, the mark needs switch 3, or a held lock-on with the reticule hidden.
    return !player.m_aiming || g_gameSettings.GetAimAssistSwitch3() ||
           (lockOn.m_held && CameraMgr::GetReticule().m_state == RETICULE_HIDDEN);
}
}

// The fallback matters to the caller: 1000 lets a ray reach far, while 0 puts a target at a
// distance above 0 out of range, so no lock-on lasts with such a spell.
float GetSelectedSpellRange(const Player& player, float fallback)
{
    const SpellSlot& spell = player.m_loadout.m_current;
    const float range = SpellsMgr::GetSpellRange(spell.m_descriptor, spell.m_type);
    return range > 0 ? range : fallback;
}

bool CastAimRay(RayQueryResult* hit, const Vec3& start, const Vec3& ray, int cell)
{
    return PhysIntersect::RayTest(hit, start, ray, cell, PHYS_ANY,
                                  PhysFilter::Except(COLLISION_INTANGIBLE | COLLISION_NO_AIM),
                                  TRIANGLE_NO_SHOTS);
}

Vec3 Aiming::UpdateAimTarget(const Player& player, const Matrix44& view, int cell, float verticalOffset)
{
    constexpr float PastPlayer = 0.5f;
    const Vec3 eye = view.GetTranslation();
    const Vec3 direction = view.GetRow(2) + view.GetRow(1) * verticalOffset;
    const Vec3 ray = direction * GetSelectedSpellRange(player, DefaultRange);
    const float playerAhead = (player.GetPosition() - eye).Dot(GetLevelDirection(direction, {}));

    RayQueryResult hit;
    bool hasHit = CastAimRay(&hit, eye, ray, cell);
    // The player or a friend may stand between the eye and the aim. With playerAhead 3 the second
    // ray starts 3.5 along the direction and keeps its full length. There is one retry, so a
    // friend farther out can still be the hit.
    if (hasHit && playerAhead > 0 && IsPlayerOrFriend(hit.m_pObject->m_owner))
        hasHit = CastAimRay(&hit, eye + direction * (playerAhead + PastPlayer), ray, cell);
    hasHit = hasHit && (hit.m_point - eye).LengthSquared() > NearestHitSquared;

    SetAimedEntity(hasHit ? &hit : nullptr);
    if (g_cameraSwitches.m_aimRays)
        DrawDebugRay(eye, ray, hasHit ? &hit : nullptr);
    return hasHit ? hit.m_point : eye + ray;
}

void Aiming::SetAimedEntity(const RayQueryResult* hit)
{
    m_aimedEntity = hit ? hit->m_pObject->m_owner : GDBHandle();
    const GDBEntry* const entry = m_aimedEntity.IsNone() ? nullptr : GameDB::GetEntry(&m_aimedEntity);
    m_aimedEntityType = entry && entry->m_type == RESTYPE_ENTITY ? entry->m_subtype : -1;
}

void Aiming::UpdateLockOn(const Player& player, const Matrix44& view, int cell, const Vec3& aimPoint)
{
    if (player.m_dead || !player.m_permissions.m_cast)
    {
        m_lockOn = {};
        return UpdateLockOnEffect(false);
    }
    const Vec3 direction = (aimPoint - view.GetTranslation()).Normalized();
    const float range = GetSelectedSpellRange(player, 0);
    TargetConeQuery cone = { view.GetTranslation() + direction * ConeStart, direction, cell, range,
                             AssistCosine };
    m_assistTarget = FindTargetInCone(cone);

    if (!m_lockOn.m_held)
    {
        cone.m_minCosine = g_gameSettings.GetAimAssistSwitch2() ? AssistedLockOnCosine : LockOnCosine;
        cone.m_needsLineOfSight = cone.m_needsLockable = true;
        // The lock-on is replaced only when the target differs, so the choice of the top outlasts
        // updates with the same target. No candidate means an empty handle, which clears the
        // lock-on too.
        if (const GDBHandle candidate = FindTargetInCone(cone); candidate.m_id != m_lockOn.m_target.m_id)
            m_lockOn = { .m_target = candidate };
    }
    if (Input::IsActionPressed(ACTION_TOGGLE_AIM_AT_TOP))
        m_lockOn.m_aimsAtTop = !m_lockOn.m_aimsAtTop;
    // This follows the toggle, so that the point already obeys it. A held target is dropped here
    // as well once it is gone or out of range.
    if (!FollowTarget(m_lockOn, player.GetPosition(), range))
        m_lockOn = {};
    UpdateLockOnEffect(IsMarkWanted(m_lockOn, player));
}

void Aiming::UpdateLockOnEffect(bool show)
{
    GameEffect* const effect = m_lockOnEffect.Get();
    if (effect && !show)
        effect->Term();
    else if (effect)
        effect->SetPosition(m_lockOn.m_point);
    else if (show)
    {
        const Matrix44 place = MakeTranslation(m_lockOn.m_point);
        GDBHandle made;
        CreateEntityFromNode(LevelMgr::FindActiveNamedData("FX_Reticule_Lockon"), place, &made);
        m_lockOnEffect = made;
        if (const GameEffect* mark = m_lockOnEffect.Get(); mark && mark->m_pEffect)
            VfxMgr::SetEffectUpdateMode(mark->m_pEffect, VFX_UPDATE_THREAD);
    }
}

GDBHandle CameraMgr::GetAimedEntity()
{
    return g_aiming.m_aimedEntity;
}

GDBHandle CameraMgr::GetLockOnTarget()
{
    return g_aiming.m_lockOn.m_target;
}

void CameraMgr::SetMultiTargetCount(int count)
{
    g_aiming.m_multiTargetCount = count;
}

void CameraMgr::SetPlayerLookAt(const Vec3* point)
{
    // The point is copied, so the caller's need not outlive the call; null clears it.
    g_aiming.m_playerLookAt = point ? std::optional(*point) : std::nullopt;
}

bool CameraMgr::IsPlayerLookingAt()
{
    return g_aiming.m_playerLookAt.has_value();
}

void CameraMgr::SetMissionFocus(const Vec3& point, float weight)
{
    g_aiming.m_missionFocus = point;
    g_aiming.m_missionFocusWeight = weight;
}
