/*
 * Runs a spider that walks its path until it has a target, then stalks to a spot near it and faces
 * it. In each frame it first senses, then chooses a spot, then runs its state, and last turns and
 * animates. The states only leave their wishes in m_action, m_facing and m_turnRate, which the
 * last step carries out. One with an entry path waits for a target, follows that path to its end,
 * and only then fights. A squad leader can replace the victim as the centre of the spots.
 */
#include "Npc/BigSpider.h"

#include "AI/Squad.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "LevelMgr/LevelMgr.h"

#include <iterator>

namespace
{
constexpr PositionSelectorSettings NearVictim = { .m_minDistance = 2.5f,
                                                  .m_maxDistance = 6,
                                                  .m_commitToSpot = true,
                                                  .m_rechooseEnabled = true,
                                                  .m_rechooseBase = 5,
                                                  .m_rechooseRange = 2 };
}

const StateFunction BigSpider::States[] = {
    RunState<&BigSpider::StateIdle>,
    RunState<&BigSpider::StateIdleCombatEntry>,
    RunState<&BigSpider::StateCombat>,
};

// ---- Set-up

bool BigSpider::Create(const NamedData* node, GDBHandle* out)
{
    static std::int32_t s_count;
    const NamedData* const attributes = FindAttributes(*node);
    BigSpider* const self = AllocEntity<BigSpider>("Entity:BigSpider");
    self->m_index = s_count++;
    self->Init(*node, { .m_type = NPC_BIG_SPIDER,
                        .m_agentRadius = 0.5f,
                        .m_bodySize = { 0.5f, 0.5f, 0.5f },
                        .m_health = ReadSetting(attributes, "Health", 100),
                        .m_pfnDestination = RouteDestination,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_SPIDER,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE,
                        .m_pSoundKind = "Creature",
                        .m_legIK = LEGIK_GROUND });
    self->m_groundIK.m_rootProbeOffset = WorldUp;
    self->InitWalking(*node, ReadSetting(attributes, "AcquireTargetDist", 30),
                      ReadSetting(attributes, "KeepTargetDist", 50));
    self->StartStates(States, self->ReadStartState(*node));
    // The selector gets the address of these settings, not a copy to keep up to date. That is why
    // Update can change them in place before each choice.
    self->m_spotSettings = NearVictim;
    self->m_spotSelector.Init(&self->m_agent, &self->m_spotSettings, self->m_handle,
                              { 10, 10, 0, 1, 0, 0, 1 });

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    // Without captures, so it can be called from the friend callback, which has one more
    // parameter, and also be passed on as a plain function for the squad.
    static constexpr auto isInCombat = [](void* data)
    { return static_cast<BigSpider*>(data)->GetState() == BIGSPIDER_STATE_COMBAT; };
    self->RegisterFriend([](void* data, bool) { return isInCombat(data); }, GetTarget);
    self->RegisterTarget(TargetCategory::Wild, LevelMgr::FindActiveNamedData("Globals_BigSpider"));
    self->RegisterSquadMember(1, GetTarget, isInCombat);
    return FinishEntity(self, out);
}

// The entry state is chosen only if "SpawnIdle" says so and a path is named. Without the name it
// starts idle, as it would have no way to come in by.
BIGSPIDER_STATE BigSpider::ReadStartState(const NamedData& node)
{
    if (node.StringEquals("SpawnIdle", "CombatEntry"))
        m_entryPathName = node.GetStringOrNull("CombatEntryPath");
    return m_entryPathName.IsNone() ? BIGSPIDER_STATE_IDLE : BIGSPIDER_STATE_IDLE_COMBAT_ENTRY;
}

void BigSpider::Destroy(void* data)
{
    BigSpider* const self = static_cast<BigSpider*>(data);
    // The selector was set up with the agent and handle of this record, so it goes before
    // Shutdown.
    self->m_spotSelector.Release();
    self->Shutdown();
}

// ---- The frame

void BigSpider::Update(void* data)
{
    BigSpider* const self = static_cast<BigSpider*>(data);
    // Starts anew from the victim's distances, as ChooseSpot may have put those of a leader here
    // in the last frame. It must come before Sense, which fills in the squad and the centre.
    self->m_spotSettings = NearVictim;
    self->Sense({ &self->m_spotSettings });
    self->ChooseSpot();
    self->m_states.Update();
    self->UpdateAnimation();
}

// Who has a leader stays about him instead.
void BigSpider::ChooseSpot()
{
    // Comes after Sense, whose centre it replaces. If there is no goal to follow, the victim stays
    // the centre.
    if (m_pSquad && m_pSquad->GetLeaderFollowGoal(&m_handle, &m_leaderGoal))
    {
        // Points into a member, so the address holds until the selector reads it below and after.
        m_spotSettings.m_pCentre = &m_leaderGoal.m_position;
        m_spotSettings.m_minDistance = m_leaderGoal.m_minDistance;
        m_spotSettings.m_maxDistance = m_leaderGoal.m_maxDistance;
    }
    m_spotResult = m_spotSelector.Update(GetCell());
}

void BigSpider::UpdateAnimation()
{
    constexpr float Ease = 0.1f; // of what is left, in each frame
    // Indexed by m_action, so the order must be that of the actions. The assert checks only their
    // number.
    constexpr const char* Flags[] = { "bIdle", "bWalk", "bWalk", "bMeleeAttack" };
    static_assert(std::size(Flags) == ActionCount);
    Turn();
    Animate(Flags[m_action]);
    // Only stalking raises the pace. From 0 it goes to 0.1, 0.19, 0.271 and so on towards 1, and
    // sinks in the same way afterwards, so the gait doesn't jump.
    m_pace += ((m_action == Stalk) - m_pace) * Ease;
    if (m_pAnimObj)
        m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("Speed"), m_pace);
}

// ---- States

// Its path may lead up a wall: the ground below counts only when it has left it.
void BigSpider::HangOnPath(bool on)
{
    // While it hangs on a path the legs don't reach for the ground. On leaving, it is set level
    // again, or it would keep the tilt of a wall, and the path is given up so that it can't carry
    // the spider on in the next state.
    m_legIKOn = !on;
    if (on)
        return;
    StandUpright();
    StopFollowingPath();
}

void BigSpider::StateIdle(StatePhase phase)
{
    if (phase != STATE_UPDATE)
    {
        m_action = Stand;
        return HangOnPath(phase == STATE_ENTER);
    }
    // Combat leaves 180 here, so the slower rate is set again.
    m_turnRate = 90;
    if (HasTarget())
        return m_states.SetState(BIGSPIDER_STATE_COMBAT);
    m_action = WalkPath(true) ? Walk : Stand;
}

// Goes through three stages: waiting without a target, following the entry path, and having
// reached its end. m_entryStarted tells the first from the last, as in both it follows no path. If
// the path can't be started, it tries again in the next update that has a target.
void BigSpider::StateIdleCombatEntry(StatePhase phase)
{
    if (phase != STATE_UPDATE)
    {
        m_entryStarted = false;
        return HangOnPath(phase == STATE_ENTER);
    }
    if (!m_entryStarted && HasTarget())
        m_entryStarted = FollowNamedPath(m_entryPathName, PathType::OneWay, false);
    m_action = m_followingPath ? Walk : Stand;
    // Its own forward while it waits, so that Turn has nothing to turn.
    m_facing = m_followingPath ? GetPathFacing() : GetForward();
    if (m_entryStarted && !m_followingPath)
        m_states.SetState(BIGSPIDER_STATE_COMBAT);
}

void BigSpider::StateCombat(StatePhase phase)
{
    // Entering and leaving both drop the route, so none is carried over from one fight to the
    // next.
    if (phase != STATE_UPDATE)
        return m_navPath.Reset();
    // Only a track without any mode ends the fight. One that is no longer a full target, but still
    // has a mode, keeps it here.
    if (m_currentTarget.m_mode == TrackMode::None)
        return m_states.SetState(BIGSPIDER_STATE_IDLE);
    m_turnRate = 180;
    // Holds while it stands. WalkRoute below overwrites it with the way it goes as long as it
    // moves.
    m_facing = m_currentTarget.m_direction;
    // A route is good only for the spot it was planned to. With any other answer it is dropped,
    // and a new one is planned below once the selector has settled.
    if (m_spotResult != SelectorResult::KeepSpot)
        m_navPath.Reset();
    if (!m_navPath.m_hasRoute)
        PlanToSpot(&m_spotSelector, &m_spotResult);
    m_action = WalkRoute() ? Stalk : Stand;
}

void BigSpider::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "IDLE_COMBAT_ENTRY", "COMBAT" };
    static_assert(std::size(StateNames) == BIGSPIDER_STATE_COUNT);
    BigSpider* const self = static_cast<BigSpider*>(data);
    int line = 0;
    // The views are drawn by the call itself; its answer tells only whether the text is wanted
    // too.
    if (self->DrawDebugViews(self->m_index, { &self->m_spotSelector }))
        self->PrintDebugLine(&line, "State: %s", StateNames[self->GetState()]);
}
