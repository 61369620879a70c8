#pragma once

#include "AI/PathFollower.h"
#include "AI/Squad.h"
#include "AI/TargetMgr.h"
#include "Entity/CharacterBody.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameSys/StateMachine.h"
#include "Nav/SteeringMgr.h"
#include "Npc/FriendMgr.h"

#include <span>

struct HitMessage;
struct NavPath;
struct NPC;
struct SpellAim;

using NPCType = EntityKind; // of the range of people and creatures

// What a type tells NPC::Init.
struct NpcDesc
{
    NPCType m_type;
    float m_agentRadius = 0;
    Vec3 m_bodySize = {}; // of a box its half extents; of a cylinder its radius, its half height and 0
    float m_mass = 1;
    float m_health = 0;
    bool (*m_pfnDestination)(void* owner, Vec3* out) = nullptr; // null: DefaultMoveDestination
    GameDB::TerminateFunction m_pfnDestroy = nullptr;           // null: Shutdown alone
    std::int32_t m_collisionGroup = COLLISION_GROUP_NONE;
    std::uint32_t m_collisionMask = COLLISION_NOT_GROUND;
    const char* m_pSoundKind = "NPC";
    void (*m_pfnMove)(NPC*) = nullptr;
    PrimShape m_shape = PRIM_BOX;
    LegIKKind m_legIK = LEGIK_NONE;
    float m_bodyLift = 0;
    bool m_anyCostume = false; // its costume need not go with its mesh
};

// What the record of every NPC begins with. A type derives from it, and its Create is AllocEntity, Init, its
// own set-up and FinishEntity. It ends through GameDB::Terminate or as the last act of its own Update, never
// inside its hit hook, a state or an animation event. Main thread.
//
// The core drains the mailbox, moves the character by its animation and keeps it on its path and on the
// ground. It never touches health, plans no routes and does not steer.
struct NPC : CharacterBody
{
    NameKey m_name;
    NPCType m_npcType = NPC_NEUTRAL;
    TargetCategory m_category = TargetCategory::Evil; // whoever registers it anew writes this too
    float m_health = 0;
    float m_maxHealth = 0;
    bool m_invulnerable = false;
    bool m_cannotDie = false;
    bool m_active = true;
    bool m_aiEnabled = true; // as Update found it
    bool m_aiReset = false;  // in the frame in which that goes off
    bool m_codeControlled = true;
    bool m_mayShield = true;

    EntityCallbacks m_callbacks = {};
    Targetable m_targetable;
    FriendCallbackRecord m_friend = {};
    std::uint32_t m_friendFlag = 0;
    SquadMemberCallbacks m_squadMember;
    AIAgent m_agent;
    SteeringOwner m_steering;
    Squad* m_pSquad = nullptr;
    NavPath* m_pRoute = nullptr; // in the record of a type that has one
    StateMachine m_states = {};

    void (*m_pfnOnHit)(NPC*, HitMessage*) = nullptr; // it may change its copy of the message
    void (*m_pfnMove)(NPC*) = nullptr;               // turns the character
    bool m_useDisplacement = false;                  // in place of the animation's root motion
    Vec3 m_displacement = {};                        // of this frame, in its own axes
    Vec3 m_velocity = {};
    Vec3 m_previousPosition = {};

    PathFollower m_follower;
    bool m_followingPath = false;
    bool m_reachedPathEnd = false; // of a one-way path, until it is given the next
    bool m_pathTurnsBody = true;
    Vec3 m_pathDirection = {};
    Vec3 m_facingOverride = {};
    bool m_hasFacingOverride = false;

    GDBHandle m_lookTarget;
    bool m_enteringCover = false;
    Vec3 m_coverOffset = {};

    static bool Matches(const GDBEntry& entry) { return IsNPCKind(entry.m_subtype); } // for EntityRef<NPC>
    static NPC* Find(const GDBHandle& handle) { return EntityRef<NPC>(handle).Get(); }
    static const NamedData* FindAttributes(const NamedData& node); // its "NPCAttributes", or null

    // ---- Set-up

    // False without a mesh or a skeleton; the record is whole all the same, with a body.
    bool Init(const NamedData& node, const NpcDesc& desc);
    void StartStates(std::span<const StateFunction> table, int first);
    void RegisterFriend(bool (*countQuery)(void* owner, bool hostileOnly),
                        bool (*getTarget)(void* owner, GDBHandle* out));
    // The set, which may be null, has "SizeBodyTargetVolume" and "Targetable".
    void RegisterTarget(TargetCategory category, const NamedData* globals, float defaultCone = 1);
    void RegisterSquadMember(float spacing, bool (*getTarget)(void* owner, GDBHandle* out),
                             bool (*isInCombat)(void* owner));

    // The last call of every type's shutdown: it leaves what the core and the calls above have joined, and
    // frees the record.
    void Shutdown();
    static void DestroyWithStates(void* npc);

    // ---- The frame

    void Update();
    void UpdateMovement();
    void PostPhysicsUpdate();
    // For the entity's callbacks; Init fills the last two in.
    static void UpdateAndRunStates(void* npc);
    static void PostAnimUpdate(void* npc);
    static void PostPhysicsPass(void* npc);

    // ---- Paths. It advances as far as its animation, or its displacement, would take it.

    void FollowPath(Path* path, PathType type, bool upright, PathStartDirection direction); // null is fatal
    // By what he faces; false, and nothing has changed, while there is no path entity of that name.
    bool FollowNamedPath(const NameKey& name, PathType type, bool upright);
    void StopFollowingPath();
    Vec3 GetPathFacing() const { return m_hasFacingOverride ? m_facingOverride : m_pathDirection; }
    static bool DefaultMoveDestination(void* npc, Vec3* out);
    static bool RouteDestination(void* npc, Vec3* out);

    // ---- Fights

    bool IgnoresHits() const;
    bool IsKeptAlive() const;
    static bool GetTargetTop(void* npc, Vec3* out);
    static bool GetTargetCentre(void* npc, Vec3* out);
    static void GetTargetBounds(void* npc, OrientedBox* out);
    void SendMeleeHit(const GDBHandle& target, float bodyDamage, std::uint32_t flags, TargetCategory side,
                      float shieldDamage = 0) const;
    // Credits its death to the sender of the hit: call it once. The mask has a bit for each spell that hit
    // it.
    void AwardKill(const HitMessage& hit, int experience, std::uint32_t hitMask = 0) const;

    // A lit wand: call it in each frame, and release the light when he goes.
    void ShowWandLight(bool on, GDBHandle* light, const SpellAim& aim) const;

    static void SetSquad(void* npc, Squad* squad);
    static void ClearSquad(void* npc);
    static void SetFriendFlag(void* npc, std::uint32_t value);
};
