/*
 * Runs a bystander that walks a named path, stops to talk to a crowd partner and panics on an
 * alarm. The crowd manager is handed callbacks that record talk and alarm state on the NPC. The
 * frame update and the move callback read that state to pause the path, choose the animation and
 * turn the body, with an alarm outranking a talk in each case.
 */
#include "Npc/NeutralNPC.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "Physics/PhysObj.h"

#include <utility>

namespace
{
constexpr float TurnRate = 180; // degrees a second

NeutralNPC& Self(void* owner)
{
    return *static_cast<NeutralNPC*>(owner);
}

void StartTalk(void* owner, bool, const Vec3& towardsPartner)
{
    Self(owner).m_talking = true;
    Self(owner).m_partnerDirection = towardsPartner;
}

void StopTalk(void* owner)
{
    Self(owner).m_talking = false;
}

bool CanTalk(void* owner)
{
    return !Self(owner).m_talking && !Self(owner).m_alarmed;
}

void SetAlarm(void* owner, bool on)
{
    Self(owner).m_alarmed = on;
}

// The turn is scaled by the game clock's step: at 1/30 of a second the angle passed is 6 degrees.
void TurnToPartner(NPC* base)
{
    NeutralNPC& npc = Self(base);
    if (npc.m_talking && !npc.m_alarmed)
        YawMatrixTowards(npc.m_partnerDirection, &npc.m_worldMatrix,
                         TurnRate * g_gameClock.m_scaledStepSeconds, nullptr, 1);
}

// Not before: its path may be made after it.
void StartPath(NeutralNPC& npc)
{
    // The exchange leaves an empty name behind, so the path's name is handed over on the first
    // update only.
    npc.FollowNamedPath(std::exchange(npc.m_pathName, {}), npc.m_pathType, true);
}

void Update(void* owner)
{
    NeutralNPC& npc = Self(owner);
    npc.Update();
    StartPath(npc);
    // Worked out afresh each frame, so the walk resumes by itself once both flags are clear.
    npc.m_follower.m_paused = npc.m_alarmed || npc.m_talking;
    const bool walks = npc.m_followingPath && !npc.m_follower.IsWaiting();
    if (npc.m_pAnimObj)
        npc.m_pAnimObj->SetParamFlag(npc.m_alarmed   ? "bPanic"
                                     : npc.m_talking ? "bTalk"
                                     : walks         ? "bWalk"
                                                     : "bIdle");
}

void Destroy(void* owner)
{
    // The crowd was given a pointer into this NPC, so the member is withdrawn before Shutdown.
    CrowdMgr::RemoveMember(&Self(owner).m_handle);
    Self(owner).Shutdown();
}
}

bool NeutralNPC::Create(const NamedData* node, GDBHandle* out)
{
    NeutralNPC* const npc = AllocEntity<NeutralNPC>("Entity:NeutralNPC");
    npc->Init(*node, { .m_type = NPC_NEUTRAL,
                       .m_agentRadius = 0.5f,
                       .m_bodySize = { 0.3f, 0.9f, 0.3f },
                       .m_mass = BVHObj::InfiniteMass,
                       .m_pfnDestroy = Destroy,
                       .m_collisionGroup = COLLISION_GROUP_NPC,
                       .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL,
                       .m_pfnMove = TurnToPartner,
                       .m_legIK = LEGIK_GROUND });
    npc->m_pathName = node->GetStringOrNull("Path");
    npc->m_pathType = ParsePathType(node->GetText("PathType"));
    // The leading colons pick the free function above; the plain name would find the member Update
    // here.
    npc->m_callbacks.m_pfnUpdate = ::Update;

    CrowdMgr::ReadSettings(&npc->m_crowdSettings, FindAttributes(*node));
    npc->m_crowdMember = { npc,     &npc->m_worldMatrix, &npc->m_crowdSettings, StartTalk, StopTalk, CanTalk,
                           SetAlarm };
    CrowdMgr::AddMember(&npc->m_handle, &npc->m_crowdMember);
    return FinishEntity(npc, out);
}
