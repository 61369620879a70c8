#pragma once

#include "AI/AIAgent.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

#include <cstdint>

struct Squad;

enum class SquadType : std::int32_t
{
    Free,
    HoldAndAttack, // only its offensive members leave their tether
    Leader,        // the others keep near to one of them
};

// In a character's record, and published with SquadMemberMgr::Add. Only the agent is needed.
struct SquadMemberCallbacks
{
    void* m_pOwner = nullptr; // handed to every callback
    const AIAgent* m_pAgent = nullptr;
    float* m_pHealth = nullptr;
    float m_spacingRadius = 0;
    float m_corridorWidth = 0; // half the width of his line of fire; 0: he keeps none
    bool (*m_pfnGetTarget)(void* owner, GDBHandle* out) = nullptr;
    void (*m_pfnJoined)(void* owner, Squad* squad) = nullptr;
    void (*m_pfnLeft)(void* owner) = nullptr; // his pointer to the squad is good until this call
    bool (*m_pfnIsInCombat)(void* owner) = nullptr;
    bool (*m_pfnIsInvestigating)(void* owner) = nullptr;
};

// A member's share of the squad's attacks. Rates count each second.
struct SquadAttackSlot
{
    bool m_active;
    float m_startTime; // on the game clock, unscaled
    std::int32_t m_attacks;
    std::int32_t m_hits;
    float m_interval;
    float m_attackRate;
    float m_hitRate;
};

// A name in a squad. It is bound anew in every update to the entity of that name, when there is one.
struct SquadMember
{
    NameKey m_name;
    GDBHandle m_entity;
    SquadMemberCallbacks* m_pCallbacks; // null while unbound; see IsPresent
    SquadAttackSlot m_attackSlot;
    bool m_offensive;
    bool m_meleeAttacker;

    // Bound, and not removed since: only then may his callbacks be followed.
    bool IsPresent() const { return m_pCallbacks && GameDB::GetEntry(&m_entity); }
};

// A ring around the leader.
struct SquadGoal
{
    Vec3 m_position;
    float m_minDistance;
    float m_maxDistance;
};

// What SquadMgr calls. Empty slots are null.
struct SquadCallbacks
{
    void* m_pOwner;
    void (*m_pfnPostCreate)(void* owner);
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnDebugDraw)(void* owner);
    void (*m_pfnLiveEdit)(void* owner, NamedData* node);
};

// The entity "Squad": characters who fight together. It shares out their attacks, and keeps them apart and
// out of each other's fire. About an entity that is no bound member, queries answer false or null. Main
// thread only.
struct Squad
{
    static constexpr int Kind = KIND_SQUAD;
    static constexpr int MaxOffensiveMembers = 5;

    GDBHandle m_handle;
    SquadCallbacks m_callbacks;
    std::int32_t m_index; // counts all squads ever made
    NameKey m_name;
    SquadType m_type;
    PooledList<SquadMember> m_lstMembers; // the latest first

    float m_attackRate; // of all slots together
    float m_desiredAttackRate;
    float m_hitRate;
    float m_desiredHitRate;
    std::int32_t m_meleeAttackerCount;
    std::int32_t m_maxMeleeAttackers; // the members see to it themselves

    // Scales the health of whoever joins, when above 0. It grows with each member that vanishes.
    float m_healthMultiplier;
    float m_healthMultiplierIncrease;

    NameKey m_leaderName;
    SquadMember* m_pLeader; // null while he is not bound
    SquadGoal m_combatGoal;
    SquadGoal m_idleGoal;

    std::int32_t m_maxOffensiveMembers;
    PooledList<SquadMember*> m_lstOffensiveCandidates;

    static bool Create(const NamedData* node, GDBHandle* out);
    // The node gives the members, rates and distances. `out` may be null.
    static Squad* CreateRecord(GDBHandle* out, SquadType type, const NameKey& leaderName, const NameKey& name,
                               const NamedData& node);
    // Ends the members' entities too: one who ends his own squad leaves it first.
    static void Destroy(void* squad);

    void Update();
    void DebugDraw();

    // He is bound by the next update. The name's text is kept by address.
    SquadMember* AddMember(const NameKey& name);
    void RemoveMember(const GDBHandle* entity);
    void RemoveMemberByName(const NameKey& name);
    SquadMember* FindMember(const GDBHandle* entity);

    // Asks for so many attacks, that far apart, of which so many hit. What would exceed the squad's rates is
    // granted with a longer interval and fewer hits; false when nothing is left of the attack rate.
    bool RequestAttackSlot(const GDBHandle* entity, int* attacks, float* interval, int* hits);
    bool AddAttacker(const GDBHandle* entity); // counts again for one who attacks already
    void RemoveAttacker(const GDBHandle* entity);

    bool IsPositionValidForMember(const GDBHandle* entity, const Vec3& position);
    bool IsCurrentPositionValidForMember(const GDBHandle* entity);
    bool IsTooClose(const GDBHandle* entity, const Vec3& position, float extraRadius);
    bool IsInOthersLineOfFire(const GDBHandle* entity, const Vec3& position, float tolerance);
    bool IsLineOfFireBlocked(const GDBHandle* entity, const Vec3& position);

    // False for the leader himself, and without one.
    bool GetLeaderFollowGoal(const GDBHandle* entity, SquadGoal* out);

    bool IsInCombat();
    bool IsInvestigating();
    bool IsTargetedByAnyNPC();

private:
    SquadMember* FindMemberByName(const NameKey& name);
    void Rebind(SquadMember& member);
    void Remove(SquadMember& member);
    void ReleaseMeleeMark(SquadMember& member);
    void SumRates();
    void ChooseOffensiveMembers();
    void DebugDrawMember(const SquadMember& member);
};
