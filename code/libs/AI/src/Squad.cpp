/*
 * Runs a group of AI members that share attack rates, melee places, room to stand and, in one
 * squad type, a leader to follow. Members are kept by name, and each Update binds the names again
 * to whatever entities now carry them, so a member may be absent for a while and come back. Attack
 * requests are measured against the sum of the slots already granted. The position tests compare a
 * place with the claims and lines of fire of the members present.
 */
#include "AI/Squad.h"

#include "AI/AIGeometry.h"
#include "AI/SquadMgr.h"
#include "AI/TargetMgr.h"
#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Npc/FriendMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t DebugColour = 0xFF00FF00;

// Only ever grows, so each squad gets an index of its own even after others have been destroyed.
int s_squadCount;

// Text that matches neither name gives a Free squad.
SquadType ParseType(const NameKey& text)
{
    if (text == "HoldAndAttack")
        return SquadType::HoldAndAttack;
    return text == "Leader" ? SquadType::Leader : SquadType::Free;
}

// Clamping happens before the cast, so a negative or huge number in the data cannot overflow the
// int. Fractions are cut off: 2.9 becomes 2.
int ReadCount(const NamedData& node, const char* key, int limit)
{
    return static_cast<int>(std::clamp(node.GetFloat(key), 0.0f, static_cast<float>(limit)));
}

template<class Visit>
void ForEachName(const NamedData& node, const char* key, Visit visit)
{
    for (int i = 0, count = CountItems(node, key); i < count; ++i)
        visit(node.GetStringOrNull(NameKey::MakeIndexed(key, i)));
}

// A slot lasts for its attacks times its interval, so 3 attacks at 0.5 seconds end after 1.5. An
// empty slot has a length of zero and is simply emptied again.
void ExpireAttackSlot(SquadAttackSlot& slot)
{
    if (g_gameClock.m_totalSeconds - slot.m_startTime >= slot.m_attacks * slot.m_interval)
        slot = {};
}

// A member without a health pointer counts as alive for as long as it is bound.
bool IsAlive(const SquadMember& member)
{
    return member.m_pCallbacks && (!member.m_pCallbacks->m_pHealth || *member.m_pCallbacks->m_pHealth > 0);
}

// A question the member has no callback for is answered with no. The member must be bound, so
// callers check IsPresent first.
bool Ask(const SquadMember& member, bool (*SquadMemberCallbacks::*question)(void*))
{
    const SquadMemberCallbacks& callbacks = *member.m_pCallbacks;
    return callbacks.*question && (callbacks.*question)(callbacks.m_pOwner);
}

// Where a member who keeps a line of fire is shooting.
bool GetLineOfFireEnd(const SquadMemberCallbacks& member, Vec3* out)
{
    // The checks run in order, and the target is used only after the callback has filled it in.
    GDBHandle target;
    return member.m_corridorWidth != 0 && member.m_pfnGetTarget &&
           member.m_pfnGetTarget(member.m_pOwner, &target) && TargetMgr::GetTargetPosition(&target, out);
}

template<class Test>
bool IsAnyPresent(PooledList<SquadMember>& members, Test test)
{
    for (const SquadMember& member : members)
        if (member.IsPresent() && test(member))
            return true;
    return false;
}
}

bool Squad::Create(const NamedData* node, GDBHandle* out)
{
    CreateRecord(out, ParseType(node->GetStringOrNull("Type")), node->GetStringOrNull("SquadLeader"),
                 node->GetStringOrNull("Name"), *node);
    return true;
}

// Members start as bare names; the first Update looks up their entities. The lists have to be
// initialised before the names are read into them.
Squad* Squad::CreateRecord(GDBHandle* out, SquadType type, const NameKey& leaderName, const NameKey& name,
                           const NamedData& node)
{
    Squad* const squad = AllocEntity<Squad>("Entity:Squad");
    squad->m_index = s_squadCount++;
    squad->m_name = name;
    squad->m_type = type;
    EntityFactory::AddEntityByName(name, Kind, Destroy, &squad->m_handle, squad);
    squad->m_lstMembers.Init("Squad::m_members", HEAP_MISSION, 32);
    squad->m_lstOffensiveCandidates.Init("Squad::m_offensiveMembers", HEAP_MISSION, 32);
    ForEachName(node, "Member", [&](const NameKey& member) { squad->AddMember(member); });

    if (type == SquadType::HoldAndAttack)
    {
        squad->m_maxOffensiveMembers = ReadCount(node, "MaxOffensiveMembers", MaxOffensiveMembers);
        // Candidates have to be members already, which is why the member names are read first;
        // other names are passed over. Their order in the data is the order in which they get a
        // turn.
        ForEachName(node, "OffensiveMember",
                    [&](const NameKey& candidate)
                    {
                        if (SquadMember* const member = squad->FindMemberByName(candidate))
                            squad->m_lstOffensiveCandidates.PushBack(member);
                    });
    }
    if (type == SquadType::Leader)
    {
        squad->m_leaderName = leaderName;
        // The position is left empty and is filled in by GetLeaderFollowGoal from where the leader
        // stands.
        squad->m_combatGoal = { {}, node.GetFloat("CombatMinDist"), node.GetFloat("CombatMaxDist") };
        squad->m_idleGoal = { {}, node.GetFloat("IdleMinDist"), node.GetFloat("IdleMaxDist") };
    }
    squad->m_desiredAttackRate = node.GetFloat("DesiredAttackRate");
    squad->m_desiredHitRate = node.GetFloat("DesiredHitRate");
    squad->m_maxMeleeAttackers = ReadCount(node, "MaxMeleeAttackers", 1 << 24);
    squad->m_healthMultiplier = node.GetFloat("HealthMultiplierInitial");
    squad->m_healthMultiplierIncrease = node.GetFloat("HealthMultiplierIncrease");

    squad->m_callbacks = { .m_pOwner = squad,
                           .m_pfnUpdate = [](void* owner) { static_cast<Squad*>(owner)->Update(); },
                           .m_pfnDebugDraw = [](void* owner) { static_cast<Squad*>(owner)->DebugDraw(); } };
    SquadMgr::Add(squad);
    if (out)
        *out = squad->m_handle;
    return squad;
}

void Squad::Destroy(void* data)
{
    Squad* const squad = static_cast<Squad*>(data);
    SquadMgr::Remove(squad);
    // A member's end may take others out of the list.
    while (SquadMember* const member = squad->m_lstMembers.GetFirst())
    {
        // Copied because Remove frees the record. The member leaves the squad before its entity is
        // terminated, so the loop can start again from the first one remaining.
        const GDBHandle entity = member->m_entity;
        squad->Remove(*member);
        GameDB::Terminate(&entity);
    }
    squad->m_lstMembers.Reset();
    squad->m_lstOffensiveCandidates.Reset();
    // The handle is a field of the squad, so it must be taken out of GameDB before the memory
    // goes.
    GameDB::Remove(&squad->m_handle);
    MemMgr::Free(squad, HEAP_MISSION);
}

void Squad::Update()
{
    // Rebind sets this again if the named leader is found, so the pointer never outlasts an entity
    // that has gone.
    m_pLeader = nullptr;
    for (SquadMember& member : m_lstMembers)
    {
        Rebind(member);
        ExpireAttackSlot(member.m_attackSlot);
    }
    // Leadership passes to the first in the list by name only. The pointer follows in the next
    // Update, when Rebind meets that name.
    if (m_type == SquadType::Leader && !m_pLeader)
        m_leaderName = m_lstMembers.IsEmpty() ? NameKey() : m_lstMembers.GetFirst()->m_name;
    // Comes after the loop, so that expired slots no longer count.
    SumRates();
    ChooseOffensiveMembers();
}

// Compares the entity that carries the member's name now with the one bound before. An unchanged
// id ends the work early; otherwise someone has left, arrived or been replaced under the same
// name.
void Squad::Rebind(SquadMember& member)
{
    GDBHandle entity;
    SquadMemberCallbacks* const callbacks = GameDB::Find(RESTYPE_ENTITY, member.m_name.GetText(), &entity)
                                                ? SquadMemberMgr::Find(&entity)
                                                : nullptr;
    const GDBHandle former = std::exchange(member.m_entity, callbacks ? entity : GDBHandle());
    member.m_pCallbacks = callbacks;
    // Done before the early return, because Update clears the leader pointer each time even if
    // nobody has changed.
    if (callbacks && m_type == SquadType::Leader && member.m_name == m_leaderName)
        m_pLeader = &member;
    if (member.m_entity.m_id == former.m_id)
        return;

    ReleaseMeleeMark(member); // of one who has gone without giving it back
    if (!callbacks)
    {
        // Each loss makes later arrivals tougher. With a start of 1 and an increase of 0.25, two
        // losses give 1.5, and a newcomer with 100 health gets 150. A name that has never been
        // bound does not count as a loss.
        m_healthMultiplier += m_healthMultiplierIncrease;
        return;
    }
    if (callbacks->m_pfnJoined)
        callbacks->m_pfnJoined(callbacks->m_pOwner, this);
    if (m_healthMultiplier > 0 && callbacks->m_pHealth)
        *callbacks->m_pHealth *= m_healthMultiplier;
}

// Members without callbacks add nothing, even if their slot is still running.
void Squad::SumRates()
{
    m_attackRate = m_hitRate = 0;
    for (const SquadMember& member : m_lstMembers)
        if (member.m_pCallbacks)
        {
            m_attackRate += member.m_attackSlot.m_attackRate;
            m_hitRate += member.m_attackSlot.m_hitRate;
        }
}

// Those already chosen keep their role while they live. Free places then go to living candidates
// in list order, so a dead one is replaced but nobody is displaced.
void Squad::ChooseOffensiveMembers()
{
    int count = 0;
    for (SquadMember& member : m_lstMembers)
    {
        member.m_offensive = member.m_offensive && IsAlive(member);
        count += member.m_offensive;
    }
    for (SquadMember* candidate : m_lstOffensiveCandidates)
        if (count < m_maxOffensiveMembers && !candidate->m_offensive && IsAlive(*candidate))
        {
            candidate->m_offensive = true;
            ++count;
        }
}

// A name already known returns its existing record, so no member is listed twice. New ones go to
// the front, which makes the latest addition the first in line when a leader has to be replaced.
SquadMember* Squad::AddMember(const NameKey& name)
{
    SquadMember* const known = FindMemberByName(name);
    return known ? known : m_lstMembers.PushFront({ .m_name = name });
}

void Squad::RemoveMember(const GDBHandle* entity)
{
    if (SquadMember* const member = FindMember(entity))
        Remove(*member);
}

void Squad::RemoveMemberByName(const NameKey& name)
{
    if (SquadMember* const member = FindMemberByName(name))
        Remove(*member);
}

// The leave callback runs while the member is still on the list. The melee count, the leader
// pointer and the candidate list then let go of the record before it is freed.
void Squad::Remove(SquadMember& member)
{
    if (member.IsPresent() && member.m_pCallbacks->m_pfnLeft)
        member.m_pCallbacks->m_pfnLeft(member.m_pCallbacks->m_pOwner);
    ReleaseMeleeMark(member);
    if (m_pLeader == &member)
        m_pLeader = nullptr;
    for (SquadMember*& candidate : m_lstOffensiveCandidates)
        if (candidate == &member)
            m_lstOffensiveCandidates.Remove(&candidate);
    m_lstMembers.Remove(&member);
}

SquadMember* Squad::FindMember(const GDBHandle* entity)
{
    // Unbound members are skipped, since their empty handle would otherwise match an empty handle
    // passed in.
    for (SquadMember& member : m_lstMembers)
        if (member.m_pCallbacks && member.m_entity.m_id == entity->m_id)
            return &member;
    return nullptr;
}

SquadMember* Squad::FindMemberByName(const NameKey& name)
{
    for (SquadMember& member : m_lstMembers)
        if (member.m_name == name)
            return &member;
    return nullptr;
}

// Asks for a number of attacks at an interval, with a number of hits among them, and cuts the
// request down to what the squad's rates still allow. The granted values go back through the same
// pointers. They stay untouched if the entity is no member or the attack rate is used up.
bool Squad::RequestAttackSlot(const GDBHandle* entity, int* attacks, float* interval, int* hits)
{
    SquadMember* const member = FindMember(entity);
    if (!member)
        return false;
    SquadAttackSlot& slot = member->m_attackSlot;
    ExpireAttackSlot(slot);
    SumRates();
    // Asking gives up whatever slot the member still holds, even if the request is then refused.
    slot = {};
    if (m_attackRate >= m_desiredAttackRate)
        return false;

    // A request for no attacks leaves the slot empty, writes back its empty values and returns
    // false.
    if (*attacks > 0)
    {
        slot = { true, g_gameClock.m_totalSeconds, *attacks, *hits, *interval };
        const float freeAttackRate = m_desiredAttackRate - m_attackRate;
        // The wish is too fast if one attack per interval exceeds the free rate. With 2 desired
        // and 1.5 in use, 0.5 is free; an interval of 1 gives 0.5, which is below 1, so it is
        // stretched to 2. An interval of zero also lands here, which keeps the divisions from
        // dividing by zero.
        const bool tooFast = slot.m_interval * freeAttackRate < 1;
        slot.m_attackRate = tooFast ? freeAttackRate : 1 / slot.m_interval;
        if (tooFast)
            slot.m_interval = 1 / freeAttackRate;

        const float duration = slot.m_attacks * slot.m_interval;
        slot.m_hitRate = slot.m_hits / duration;
        // Hits are cut without changing the attacks. Four attacks at an interval of 2 last 8
        // seconds, and 4 hits make a rate of 0.5. With 1 desired and 0.75 in use only 0.25 is
        // left, so 0.25 * 8 = 2 hits remain. The count is rounded down and may reach zero while
        // the slot is still granted.
        if (m_hitRate + slot.m_hitRate > m_desiredHitRate)
        {
            slot.m_hitRate = std::max(0.0f, m_desiredHitRate - m_hitRate);
            slot.m_hits = static_cast<int>(slot.m_hitRate * duration);
        }
    }
    *attacks = slot.m_attacks;
    *interval = slot.m_interval;
    *hits = slot.m_hits;
    // Brings the totals up to date with the new slot without waiting for Update.
    SumRates();
    return slot.m_active;
}

bool Squad::AddAttacker(const GDBHandle* entity)
{
    SquadMember* const member = FindMember(entity);
    if (!member)
        return false;
    member->m_meleeAttacker = true;
    ++m_meleeAttackerCount;
    return true;
}

void Squad::RemoveAttacker(const GDBHandle* entity)
{
    if (SquadMember* const member = FindMember(entity))
        ReleaseMeleeMark(*member);
}

// Clearing the mark and testing it in one step means that a second release does not lower the
// count again.
void Squad::ReleaseMeleeMark(SquadMember& member)
{
    if (std::exchange(member.m_meleeAttacker, false))
        m_meleeAttackerCount = std::max(0, m_meleeAttackerCount - 1);
}

// An entity that is not a present member gets false for every position. The agent's radius serves
// as the margin around the point.
bool Squad::IsPositionValidForMember(const GDBHandle* entity, const Vec3& position)
{
    const SquadMember* const member = FindMember(entity);
    if (!member || !member->IsPresent())
        return false;
    const float radius = member->m_pCallbacks->m_pAgent->m_radius;
    if (IsTooClose(entity, position, radius))
        return false;
    // A member with no corridor width is tested for spacing alone.
    return member->m_pCallbacks->m_corridorWidth <= 0 ||
           !(IsInOthersLineOfFire(entity, position, radius) || IsLineOfFireBlocked(entity, position));
}

// Uses the agent's own position and the margin of its claim, where the test for another position
// uses the agent's radius.
bool Squad::IsCurrentPositionValidForMember(const GDBHandle* entity)
{
    const SquadMember* const member = FindMember(entity);
    if (!member || !member->IsPresent())
        return false;
    const AIAgent& agent = *member->m_pCallbacks->m_pAgent;
    const Vec3 position = *agent.m_pPosition;
    const float margin = agent.GetClaim().m_margin;
    return !IsTooClose(entity, position, margin) && !IsInOthersLineOfFire(entity, position, margin) &&
           !IsLineOfFireBlocked(entity, position);
}

bool Squad::IsTooClose(const GDBHandle* entity, const Vec3& position, float extraRadius)
{
    const SquadMember* const asker = FindMember(entity);
    if (!asker || !asker->IsPresent())
        return false;
    const float ownRoom = asker->m_pCallbacks->m_spacingRadius + extraRadius;
    // Others are measured from the place they claim. Spacing radii of 1 on both sides, a claim
    // margin of 0.5 and an extra radius of 0.5 require a distance of 3. The leader is left out, so
    // members may come close to it, but it has to keep its distance from them when it asks.
    const auto isTooClose = [&](const SquadMember& other)
    {
        if (&other == asker || &other == m_pLeader)
            return false;
        const AIAgent::Claim claim = other.m_pCallbacks->m_pAgent->GetClaim();
        return Distance(claim.m_position, position) <
               claim.m_margin + other.m_pCallbacks->m_spacingRadius + ownRoom;
    };
    return IsAnyPresent(m_lstMembers, isTooClose);
}

bool Squad::IsInOthersLineOfFire(const GDBHandle* entity, const Vec3& position, float tolerance)
{
    const auto firesThrough = [&](const SquadMember& other)
    {
        const SquadMemberCallbacks& shooter = *other.m_pCallbacks;
        Vec3 end;
        // The order matters: end has a value only once GetLineOfFireEnd has succeeded. A shooter
        // without a target or a corridor blocks nobody.
        return other.m_entity.m_id != entity->m_id && GetLineOfFireEnd(shooter, &end) &&
               IsPointInSegmentStrip(position, shooter.m_pAgent->GetClaim().m_position, end,
                                     shooter.m_corridorWidth, tolerance);
    };
    return IsAnyPresent(m_lstMembers, firesThrough);
}

// The reverse of IsInOthersLineOfFire: the line runs from the given position to the asker's own
// target, and the places the others claim are tested against it, the leader's included. Without a
// target nothing can be in the way.
bool Squad::IsLineOfFireBlocked(const GDBHandle* entity, const Vec3& position)
{
    const SquadMember* const asker = FindMember(entity);
    Vec3 end;
    if (!asker || !asker->IsPresent() || !GetLineOfFireEnd(*asker->m_pCallbacks, &end))
        return false;
    const auto standsInTheWay = [&](const SquadMember& other)
    {
        const AIAgent::Claim claim = other.m_pCallbacks->m_pAgent->GetClaim();
        return &other != asker && IsPointInSegmentStrip(claim.m_position, position, end,
                                                        asker->m_pCallbacks->m_corridorWidth, claim.m_margin);
    };
    return IsAnyPresent(m_lstMembers, standsInTheWay);
}

// The leader itself gets no goal, nor does anyone while the leader is absent. Whether the leader
// is in combat selects the pair of distances.
bool Squad::GetLeaderFollowGoal(const GDBHandle* entity, SquadGoal* out)
{
    if (!m_pLeader || !m_pLeader->IsPresent() || m_pLeader->m_entity.m_id == entity->m_id)
        return false;
    *out = Ask(*m_pLeader, &SquadMemberCallbacks::m_pfnIsInCombat) ? m_combatGoal : m_idleGoal;
    // Overwrites the empty position just copied along with the stored goal.
    out->m_position = *m_pLeader->m_pCallbacks->m_pAgent->m_pPosition;
    return true;
}

// One present member in combat is enough, and the search stops at the first.
bool Squad::IsInCombat()
{
    return IsAnyPresent(m_lstMembers, [](const SquadMember& member)
                        { return Ask(member, &SquadMemberCallbacks::m_pfnIsInCombat); });
}

bool Squad::IsInvestigating()
{
    return IsAnyPresent(m_lstMembers, [](const SquadMember& member)
                        { return Ask(member, &SquadMemberCallbacks::m_pfnIsInvestigating); });
}

bool Squad::IsTargetedByAnyNPC()
{
    return IsAnyPresent(m_lstMembers, [](const SquadMember& member)
                        { return FriendMgr::IsTargetOfAnyNPC(&member.m_entity); });
}

void Squad::DebugDraw()
{
    const int laterSquads = std::max(0, s_squadCount - m_index - 1);
    // Each block takes seven lines of 15, which is the 105 between rows. The newest squad is at
    // the top left. Seven later squads put this one in row 2 at y = 310 and, being odd, in the
    // right column. Ten squads fit before two share a place.
    int y = 100 + 105 * (laterSquads % 5);
    const auto nextLine = [&]
    { PlaceDebugText(laterSquads % 2 ? 650 : 50, std::exchange(y, y + 15), DebugColour, 12); };
    nextLine();
    GfxFont::Printf("Name: %s, Members: %d", m_name.GetText(), m_lstMembers.GetCount());
    nextLine();
    GfxFont::Printf("Rate of Attack: %f", m_attackRate);
    nextLine();
    GfxFont::Printf("Rate of Hit: %f", m_hitRate);
    nextLine();
    GfxFont::Printf("Number Melee Attackers: %d", m_meleeAttackerCount);
    nextLine();
    GfxFont::Printf("%s", IsInCombat() ? "In Combat" : "-");
    nextLine();
    GfxFont::Printf("%s", IsInvestigating() ? "Investigating" : "-");
    nextLine();
    GfxFont::Printf("Squad leader: %s", m_type == SquadType::Leader ? m_leaderName.GetText() : "None");

    for (const SquadMember& member : m_lstMembers)
        if (member.IsPresent())
            DebugDrawMember(member);
}

// Needs a present member, as it reads the callbacks without a test. The outer circle adds the
// margin of the claim to the spacing radius.
void Squad::DebugDrawMember(const SquadMember& member)
{
    const SquadMemberCallbacks& callbacks = *member.m_pCallbacks;
    const AIAgent::Claim claim = callbacks.m_pAgent->GetClaim();
    DebugDrawCircle(claim.m_position, callbacks.m_spacingRadius, DebugColour);
    DebugDrawCircle(claim.m_position, callbacks.m_spacingRadius + claim.m_margin, DebugColour);
    Vec3 end;
    if (GetLineOfFireEnd(callbacks, &end))
    {
        const SegmentSides sides = GetSegmentSidePoints(claim.m_position, end, 2 * callbacks.m_corridorWidth);
        DrawDebugLine(sides.m_left, sides.m_left + sides.m_delta, DebugColour);
        DrawDebugLine(sides.m_right, sides.m_right + sides.m_delta, DebugColour);
    }
    if (!SquadMgr::ShowsMemberChecks())
        return;

    // The checks use the live position with the claim's margin, just as
    // IsCurrentPositionValidForMember does, so any TRUE here means that test fails.
    const Vec3 position = *callbacks.m_pAgent->m_pPosition;
    const auto printCheck = [&](int line, const char* name, bool answer)
    {
        if (PlaceDebugText(position, DebugColour, 10 * line))
            GfxFont::Printf("%s:%s", name, answer ? "TRUE" : "FALSE");
    };
    printCheck(0, "TooClose", IsTooClose(&member.m_entity, position, claim.m_margin));
    printCheck(1, "PosInCorr", IsInOthersLineOfFire(&member.m_entity, position, claim.m_margin));
    printCheck(2, "SquadInCorr", IsLineOfFireBlocked(&member.m_entity, position));
    // Offset 30 puts the text after the three checks at 0, 10 and 20.
    if (&member == m_pLeader && PlaceDebugText(position, DebugColour, 30))
        GfxFont::Printf("Squad Leader");
}
