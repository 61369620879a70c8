/*
 * Turns the animation's foot-down callback into a footstep sound and a dust impact. OnFootDown
 * asks the character for its step, probes the floor below it, sets the material and movement
 * switches on the character's game object and then posts the event, so the switches are in place
 * when the engine resolves it. The record passed as user data remembers the last material and
 * movement from step to step, which limits switch calls to changes.
 */
#include "GameAudio/FootstepHandler.h"

#include "Audio/AudioManager.h"
#include "Entity/Terrain.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameUtils/HitMaterial.h"
#include "Physics/PhysObj.h"
#include "Vfx/CollisionImpactMgr.h"

#include <cstring>
#include <utility>

namespace
{
constexpr AkUniqueID MaterialGroup = AudioManager::GetIDFromString("Surface_Material");
constexpr AkUniqueID MovementGroup = AudioManager::GetIDFromString("Movement_Speed");
constexpr AkUniqueID StepWithoutBank = 0x3266639D;

constexpr float ProbeReach = 2; // above and below the character

// Kinds 1 and 2 walk, 3 and 4 run. Others give 0, which still counts as a movement when OnFootDown
// compares it with the last one.
AkUniqueID GetMovement(std::uint32_t kind)
{
    if (kind == 1 || kind == 2)
        return AudioManager::GetIDFromString("Walk");
    return kind == 3 || kind == 4 ? AudioManager::GetIDFromString("Run") : 0;
}

// Null in the air, and on what has no material.
const char* FindFloorMaterial(const Vec3& position)
{
    RayQueryResult hit;
    // The ray starts 2 above the position and runs 4 down: at height 5 it covers 7 to 3.
    if (!PhysIntersect::RayTest(&hit, position + WorldUp * ProbeReach, WorldUp * (-2 * ProbeReach), CELL_ANY,
                                PHYS_STATIC))
        return nullptr;
    const char* const material = GetHitMaterial(hit);
    if (!material || strcmp(material, "DefaultMaterial") != 0)
        return material;
    int kind = -1;
    if (!GameDB::GetData(&hit.m_pObject->m_owner, nullptr, &kind))
        FATAL("Missing footstep resource");
    // Terrain with the default material sounds like carpet; other objects keep DefaultMaterial.
    return kind == Terrain::Kind ? "COL_Carpet" : material;
}

// False while the floor's bank is not there.
bool FollowMaterial(FootstepRecord& record, const Vec3& position)
{
    const AkUniqueID material = AudioManager::GetIDFromString(record.m_pMaterial);
    AudioDataLoader::RequestFootstepBank(position, material, record.m_isProtected);
    // The exchange stores the new name and hands back the old one, so the switch is set only when
    // the two differ.
    if (strcmp(std::exchange(record.m_pLastMaterial, record.m_pMaterial), record.m_pMaterial) != 0)
        AK::SoundEngine::SetSwitch(MaterialGroup, material, record.m_pHandle->m_id);
    return AudioDataLoader::IsBankLoaded(material);
}

void RaiseDust(const char* material, const FootstepInfo& step)
{
    const bool isLeftLower = step.m_leftFoot.GetTranslation().y < step.m_rightFoot.GetTranslation().y;
    GDBHandle effect;
    CollisionImpactMgr::SpawnImpact(
        { "Footstep", material, isLeftLower ? step.m_leftFoot : step.m_rightFoot }, &effect);
}
}

void FootstepHandler::OnFootDown(void* userData, const char* eventText, const char*)
{
    if (!userData)
        return;
    FootstepRecord& record = *static_cast<FootstepRecord*>(userData);
    const AudioObjectId object = record.m_pHandle->m_id;
    const FootstepInfo step = record.m_pfnQuery(record.m_pOwner);

    // Without a material from the probe, the one from the step before stays in use.
    if (const char* const material = FindFloorMaterial(step.m_position))
        record.m_pMaterial = material;
    AkUniqueID event = AudioManager::GetIDFromString(eventText);
    if (record.m_pMaterial && !FollowMaterial(record, step.m_position))
        event = StepWithoutBank;

    const AkUniqueID movement = GetMovement(step.m_movementKind);
    if (std::exchange(record.m_lastMovement, movement) != movement)
        AK::SoundEngine::SetSwitch(MovementGroup, movement, object);

    AudioManager::PostEventWithCallback(nullptr, object, event != 0 ? event : record.m_defaultEvent);
    if (record.m_pMaterial)
        RaiseDust(record.m_pMaterial, step);
}
