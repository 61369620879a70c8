/*
 * Holds what characters have in common: set-up, registration with the managers, the frame and the
 * way out. Init creates the entity and fills the records through which managers look into it; each
 * character then joins those it needs. In a frame, Update takes in hits and measures velocity,
 * UpdateMovement moves the character along a path or freely, and PostPhysicsUpdate settles the
 * result on the body. Shutdown leaves the managers and frees the object.
 */
#include "Npc/NPC.h"

#include "AI/SquadMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/GameAudio.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Nav/NavPath.h"
#include "Npc/NpcSwitches.h"
#include "PathMgr/Path.h"
#include "Spells/HitMessage.h"

namespace
{
constexpr Vec3 VoiceOffset = { 0, 1, 0 };

// What the managers get to see of it, should it join them.
void FillRecords(NPC* npc, const NpcDesc& desc)
{
    // Each record is assigned as a whole, so whatever a character sets in one must come after
    // Init. They point at the live health and matrix: managers see changes at once, and the object
    // must not move in memory.
    npc->m_callbacks = { .m_pOwner = npc,
                         .m_pfnPostAnimUpdate = NPC::PostAnimUpdate,
                         .m_pfnPostPhysicsUpdate = NPC::PostPhysicsPass };
    npc->m_targetable = { .m_pOwner = npc,
                          .m_pHealth = &npc->m_health,
                          .m_pTransform = &npc->m_worldMatrix,
                          .m_pfnGetTopPoint = NPC::GetTargetTop,
                          .m_pfnGetAimPoint = NPC::GetTargetCentre,
                          .m_pfnGetVolume = NPC::GetTargetBounds };
    npc->m_friend = { .m_pOwner = npc,
                      .m_pWorldMatrix = &npc->m_worldMatrix,
                      .m_pfnSetFlag = NPC::SetFriendFlag };
    npc->m_agent = { npc, npc->m_worldMatrix.GetTranslationAddress(), desc.m_agentRadius,
                     desc.m_pfnDestination ? desc.m_pfnDestination : NPC::DefaultMoveDestination };
    npc->m_squadMember = { .m_pOwner = npc,
                           .m_pAgent = &npc->m_agent,
                           .m_pHealth = &npc->m_health,
                           .m_pfnJoined = NPC::SetSquad,
                           .m_pfnLeft = NPC::ClearSquad };
}

void AdvanceOnPath(NPC* npc, float distance)
{
    // The path can vanish while it is being followed. Stopping clears m_followingPath, by which
    // the states notice it.
    if (!npc->m_follower.m_path.Get())
        return npc->StopFollowingPath();
    // Worked on as a copy, so that when the path ends the character stays where it stood.
    Matrix44 placement = npc->m_worldMatrix;
    npc->m_reachedPathEnd = npc->m_follower.Update(distance, &placement) == PathFollowResult::Ended;
    if (npc->m_reachedPathEnd)
        return npc->StopFollowingPath();
    npc->m_pathDirection = placement.GetRow(2);
    // Otherwise only the position follows the path, and the facing is left to the character; the
    // path's direction is still in m_pathDirection.
    if (npc->m_pathTurnsBody)
        npc->m_worldMatrix = placement;
    else
        npc->m_worldMatrix.SetTranslation(placement.GetTranslation());
}
}

// Null if the node names no attributes, so callers have to allow for that.
const NamedData* NPC::FindAttributes(const NamedData& node)
{
    const char* const name = node.GetText("NPCAttributes");
    return *name ? LevelMgr::FindActiveNamedData(name) : nullptr;
}

// Carries on without a model and reports its absence only in the result. Joining the managers is
// left to the Register methods.
bool NPC::Init(const NamedData& node, const NpcDesc& desc)
{
    m_name = node.GetStringOrNull("Name");
    m_npcType = desc.m_type;
    m_health = m_maxHealth = desc.m_health;
    EntityFactory::AddEntity(&node, this, &m_handle, desc.m_type,
                             desc.m_pfnDestroy ? desc.m_pfnDestroy : DestroyWithStates);
    m_worldMatrix = ReadPlacement(node);
    // Otherwise the first Update would take the way from the old value to here for movement, and
    // report a huge velocity.
    m_previousPosition = GetPosition();
    m_pathDirection = GetForward();
    m_pfnMove = desc.m_pfnMove;
    FillRecords(this, desc);

    const bool hasModel = InitModel(node, desc.m_anyCostume);
    InitBody(m_name.GetText(), desc.m_shape, desc.m_bodySize, desc.m_bodyLift, desc.m_mass,
             desc.m_collisionGroup, desc.m_collisionMask);
    InitLegIK(desc.m_legIK);
    m_follower.Init(&m_worldMatrix);
    Present();
    GameAudio::SetUpCharacterAudio(m_pAnimObj ? m_pAnimObj->m_pCommonInfo : nullptr, &m_handle, node,
                                   AudioManager::GetIDFromString(desc.m_pSoundKind), GameAudio::NoCategory);
    return hasModel;
}

// Only the address of the table is kept, so the table has to outlive the character. The numbers of
// -1 say that no state has run yet.
void NPC::StartStates(std::span<const StateFunction> table, int first)
{
    m_states = { .m_pOwner = this,
                 .m_previousState = -1,
                 .m_currentState = -1,
                 .m_stateCount = static_cast<std::int32_t>(table.size()),
                 .m_pStates = table.data() };
    m_states.SetState(first);
}

// The queries go in before the record is added, so that the manager does not find it without them.
void NPC::RegisterFriend(bool (*countQuery)(void*, bool), bool (*getTarget)(void*, GDBHandle*))
{
    m_friend.m_pfnCountQuery = countQuery;
    m_friend.m_pfnGetTarget = getTarget;
    FriendMgr::Add(&m_handle, &m_friend);
}

// Without globals it gets the default cone and cannot be targeted; with them it must say TRUE. A
// character with a rule of its own sets m_isTargetable afterwards.
void NPC::RegisterTarget(TargetCategory category, const NamedData* globals, float defaultCone)
{
    m_category = category;
    m_targetable.m_minConeDistance = globals ? globals->GetFloat("SizeBodyTargetVolume") : defaultCone;
    m_targetable.m_isTargetable = globals && globals->StringEquals("Targetable", "TRUE");
    TargetMgr::RegisterTarget(&m_handle, &m_targetable, category);
}

void NPC::RegisterSquadMember(float spacing, bool (*getTarget)(void*, GDBHandle*), bool (*isInCombat)(void*))
{
    m_squadMember.m_spacingRadius = spacing;
    m_squadMember.m_pfnGetTarget = getTarget;
    m_squadMember.m_pfnIsInCombat = isInCombat;
    SquadMemberMgr::Add(&m_handle, &m_squadMember);
}

// It stays in its squad, which counts a member that vanishes.
void NPC::Shutdown()
{
    // Done for every manager, whether or not the character joined it or has left it already, as
    // one that was killed may have left the targets. They hold addresses inside the object, so
    // FreeEntity comes last.
    TargetMgr::UnregisterTarget(&m_handle);
    FriendMgr::Remove(&m_handle);
    SquadMemberMgr::Remove(&m_handle);
    SteeringMgr::RemoveMember(&m_handle);
    NavMgr::UnregisterUser(m_handle.m_id);
    if (m_pRoute)
        m_pRoute->Release();
    GameAudio::ShutDownCharacterAudio(&m_handle);
    Term();
    FreeEntity(this);
}

void NPC::DestroyWithStates(void* npc)
{
    static_cast<NPC*>(npc)->Shutdown();
}

void NPC::Update()
{
    // Takes all waiting hits in one frame, and empties the queue even if nobody handles them.
    for (HitMessage hit; ReceiveHit(&m_handle, &hit);)
        if (m_pfnOnHit)
            m_pfnOnHit(this, &hit);

    const bool thinks = m_active && !g_npcSwitches.m_aiOff;
    // True for just the one frame in which thinking stops, so it has to be worked out before
    // m_aiEnabled is overwritten.
    m_aiReset = m_aiEnabled && !thinks;
    m_aiEnabled = thinks;

    const float seconds = g_gameClock.m_scaledStepSeconds;
    // Measured from the way really covered since the last Update, whatever caused it: 0.5 in 0.02
    // seconds gives 25. A stopped clock gives 0 instead of a division by zero.
    m_velocity = seconds > 0 ? (GetPosition() - m_previousPosition) * (1 / seconds) : Vec3();
    m_previousPosition = GetPosition();
    AudioManager::SetPosition(GetForward(), GetPosition() + VoiceOffset, m_handle.m_id);
}

// The step comes from the displacement or from the animation's root motion. m_followingPath is
// tested anew each time because AdvanceOnPath can end the path; the step is then applied freely in
// the same frame.
void NPC::UpdateMovement()
{
    Vec3 step = m_displacement;
    Quat turn = QuatIdentity;
    if (!m_useDisplacement)
        GetRootMotion(&step, &turn);

    // On a path only the length of the step counts: (0.3, 0, 0.4) advances by 0.5, whichever way
    // it points. A paused path holds the character still, as neither branch below applies.
    if (m_followingPath && !m_follower.m_paused)
        AdvanceOnPath(this, step.Length());
    // A displacement is in the axes that the character has before it turns.
    if (!m_followingPath && m_useDisplacement)
        ApplyMotion(step, turn);
    if (m_pfnMove)
        m_pfnMove(this);
    if (!m_followingPath && !m_useDisplacement)
        ApplyMotion(step, turn);

    // Animation and collision body are brought up to date last, from the finished matrix.
    UpdateAnimWorldMatrix();
    UpdateCollisionBody();
}

void NPC::PostPhysicsUpdate()
{
    // The legs are fitted after the snap, as they depend on where the body ended up, and Present
    // comes when both are done.
    if (m_snapToBody)
        SnapToCollisionBody();
    if (m_legIKOn)
        UpdateLegIK();
    Present();
}

// For characters that need no step of their own between the hits and the states.
void NPC::UpdateAndRunStates(void* data)
{
    NPC* const npc = static_cast<NPC*>(data);
    npc->Update();
    npc->m_states.Update();
}

void NPC::PostAnimUpdate(void* npc)
{
    static_cast<NPC*>(npc)->UpdateMovement();
}

void NPC::PostPhysicsPass(void* npc)
{
    static_cast<NPC*>(npc)->PostPhysicsUpdate();
}

// A null path is fatal, so callers test theirs first. Pauses and waits left over from an earlier
// path are cleared, or the new one might not get going.
void NPC::FollowPath(Path* path, PathType type, bool upright, PathStartDirection direction)
{
    if (!path)
        FATAL("Missing path");
    m_follower.m_paused = m_follower.m_waiting = m_follower.m_waitAtTurn = false;
    m_follower.m_canWait = true;
    m_follower.SetPath(type, direction, upright, path->m_handle);
    m_followingPath = true;
    m_reachedPathEnd = false;
}

// False if there is no such path; whatever was being followed then goes on.
bool NPC::FollowNamedPath(const NameKey& name, PathType type, bool upright)
{
    Path* const path = name.IsNone() ? nullptr : EntityRef<Path>::Find(name.GetText()).Get();
    if (path)
        FollowPath(path, type, upright, PathStartDirection::ByFacing);
    return path;
}

// Leaves m_reachedPathEnd alone, so after the end of a path it can still be read until the next
// FollowPath.
void NPC::StopFollowingPath()
{
    m_followingPath = m_follower.m_started = m_follower.m_paused = m_follower.m_waiting = false;
    m_follower.m_path.Clear();
}

// Having no destination is reported as false, with the character's own position as the value.
bool NPC::DefaultMoveDestination(void* npc, Vec3* out)
{
    *out = static_cast<NPC*>(npc)->GetPosition();
    return false;
}

// If there is no route, or it has no target, the default overwrites the output, so it holds a
// usable position even when the result is false.
bool NPC::RouteDestination(void* data, Vec3* out)
{
    const NavPath* route = static_cast<NPC*>(data)->m_pRoute;
    return (route && route->GetTarget(out)) || DefaultMoveDestination(data, out);
}

void NPC::SetSquad(void* npc, Squad* squad)
{
    static_cast<NPC*>(npc)->m_pSquad = squad;
}

void NPC::ClearSquad(void* npc)
{
    SetSquad(npc, nullptr);
}

// Replaces the whole value; bits set earlier are not kept.
void NPC::SetFriendFlag(void* npc, std::uint32_t value)
{
    static_cast<NPC*>(npc)->m_friendFlag = value;
}
