/*
 * Runs a troll that walks its path until it has a target, and then moves between waiting spots
 * around it. Each frame Update senses, refreshes the three rings of candidate spots and only then
 * runs the state, because ChooseAction and UpdateAction read the ring results. The running action
 * lives in m_actions, and m_walks carries its outcome on to the animation. Hits change the health
 * from outside the states, and a removal they ask for is carried out at the end of Update.
 */
#include "Npc/Troll.h"

#include "Entity/EntityRecord.h"
#include "LevelMgr/LevelMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <array>
#include <iterator>

// Indexed by state number, in the same order as StateNames in DebugDraw.
const StateFunction Troll::States[] = {
    RunState<&Troll::StateIdle>,
    RunState<&Troll::StateCombat>,
    RunState<&Troll::StateKo>,
    RunState<&Troll::StateDead>,
};

// ---- Set-up

bool Troll::Create(const NamedData* node, GDBHandle* out)
{
    static std::int32_t s_count;
    const NamedData* const attributes = FindAttributes(*node);
    Troll* const self = AllocEntity<Troll>("Entity:Troll");
    self->m_index = s_count++;
    // ChooseAction uses this and 100 minus this as weights, and neither may be negative. A setting
    // of 130 becomes 100, which leaves 0 for the other weight.
    self->m_attackProbability = std::clamp(ReadSetting(attributes, "AttackProbability", 0), 0.0f, 100.0f);
    self->Init(*node, { .m_type = NPC_TROLL,
                        .m_agentRadius = 0.5f,
                        .m_bodySize = { 0.3f, 0.3f, 0.2f },
                        .m_health = ReadSetting(attributes, "Health", 300),
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_TROLL,
                        .m_pSoundKind = "Creature",
                        .m_legIK = LEGIK_GROUND });
    self->m_pfnOnHit = OnMessage;
    self->InitWalking(*node, ReadSetting(attributes, "AcquireTargetDist", 30),
                      ReadSetting(attributes, "KeepTargetDist", 50));
    self->m_sensor.m_fieldOfView = 180;
    self->InitRings();
    self->StartStates(States, TROLL_STATE_IDLE);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    // A knocked-out troll still counts here, whereas the squad callback below accepts combat only.
    self->RegisterFriend(
        [](void* data, bool)
        {
            const TROLL_STATE state = static_cast<Troll*>(data)->GetState();
            return state == TROLL_STATE_COMBAT || state == TROLL_STATE_KO;
        },
        nullptr);
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Troll"));
    self->RegisterSquadMember(1.5f, GetTarget,
                              [](void* data)
                              { return static_cast<Troll*>(data)->GetState() == TROLL_STATE_COMBAT; });
    return FinishEntity(self, out);
}

void Troll::InitRings()
{
    // Matched to m_rings by index. The first row takes spots from 5.5 to 7.5 away and keeps at
    // most 10 candidates. Its cell count is used both ways, so 20 across makes a grid of 400; a
    // count of 1 leaves a single cell.
    constexpr struct
    {
        float m_minDistance;
        float m_maxDistance;
        int m_maxCandidates;
        int m_cells; // across
        float m_headroom;
    } Rows[] = { { 5.5f, 7.5f, 10, 20, 6 }, { 2, 3.5f, 3, 4, 0 }, { 0, 3, 3, 1, 0 } };
    static_assert(std::size(Rows) == RingCount);
    for (int i = 0; i < RingCount; ++i)
    {
        const auto& row = Rows[i];
        m_rings[i].m_settings = { .m_minDistance = row.m_minDistance,
                                  .m_maxDistance = row.m_maxDistance,
                                  .m_maxCandidates = row.m_maxCandidates };
        m_rings[i].m_selector.Init(&m_agent, &m_rings[i].m_settings, m_handle,
                                   { row.m_cells, row.m_cells, 0, 1, 0, 0, 1 }, row.m_headroom);
    }
}

void Troll::Destroy(void* data)
{
    Troll* const self = static_cast<Troll*>(data);
    // The selectors were set up with the troll's agent and handle, so they are released before
    // Shutdown takes the troll down.
    for (Ring& ring : self->m_rings)
        ring.m_selector.Release();
    self->Shutdown();
}

// ---- The frame

void Troll::Update(void* data)
{
    Troll* const self = static_cast<Troll*>(data);
    self->Sense({ &self->m_rings[StandOff].m_settings, &self->m_rings[Melee].m_settings,
                  &self->m_rings[Close].m_settings });
    // The results are kept in the rings, so that everything in this frame's state works from the
    // same answer.
    for (Ring& ring : self->m_rings)
        ring.m_result = ring.m_selector.Update(self->GetCell());
    self->m_states.Update();
    self->StandUpright();
    self->Turn();
    self->Animate(self->m_walks ? "bWalk" : "bIdle");
    if (self->m_removeRequest)
        Destroy(self);
}

// It winces at the first hit only.
void Troll::OnMessage(NPC* npc, HitMessage* hit)
{
    Troll* const self = static_cast<Troll*>(npc);
    if (self->GetState() == TROLL_STATE_DEAD)
        return;
    self->m_health -= hit->m_bodyDamage;
    // Or-ed in, so a request once made isn't withdrawn by a later hit. Exactly 0 health is enough.
    self->m_removeRequest |= self->m_health <= 0;
    self->m_gotHit = true;
}

// ---- States

void Troll::StateIdle(StatePhase phase)
{
    // Otherwise the idle path would go on steering the troll in combat.
    if (phase == STATE_EXIT)
        StopFollowingPath();
    if (phase != STATE_UPDATE)
        return;
    if (HasTarget())
        m_states.SetState(TROLL_STATE_COMBAT);
    else
        m_walks = WalkPath(false);
}

void Troll::StateCombat(StatePhase phase)
{
    // Entry and exit both drop the route and the action, so none carries over from one fight to
    // the next.
    if (phase != STATE_UPDATE)
        return StopActions();
    if (m_currentTarget.m_mode == TrackMode::None)
        return m_states.SetState(TROLL_STATE_IDLE);
    if (m_actions.IsOver())
        ChooseAction();
    m_facing = m_currentTarget.m_direction;
    // Cleared each frame, so the troll walks only if UpdateAction says so again below.
    m_walks = false;
    if (m_actions.m_running)
        UpdateAction();
}

void Troll::StateKo(StatePhase phase)
{
    // Body collision is switched on at entry and off again at exit.
    if (phase != STATE_UPDATE)
        return SetBodyCollision(phase == STATE_ENTER);
    m_facing = GetForward();
    m_states.SetState(TROLL_STATE_COMBAT);
}

void Troll::StateDead(StatePhase phase)
{
    constexpr float SecondsUntilRemoval = 5;
    m_legIKOn = false;
    // Entered at 10 seconds, it asks for removal once the time passes 15. Or-ing keeps a request
    // that OnMessage has already made.
    m_removeRequest |=
        phase == STATE_UPDATE && g_gameClock.m_totalSeconds - m_states.m_changeTime > SecondsUntilRemoval;
}

// ---- Actions

void Troll::StopActions()
{
    // The route belongs to the action that asked for it, so both end together.
    m_navPath.Reset();
    m_actions.End();
}

void Troll::ChooseAction()
{
    Ring& standOff = m_rings[StandOff];
    StopActions();
    // Indexed by action: an attack probability of 30 gives 70 for moving to a waiting spot and 30
    // for moving to melee. The two zeros are never picked by chance.
    std::array<float, TROLL_ACTION_COUNT> weights = { 100 - m_attackProbability, 0, m_attackProbability, 0 };
    // The entries not given become 0, so a settled ring leaves moving to wait as the sole choice.
    if (standOff.m_selector.IsSettled())
        weights = { 100 };
    const int action = PickWeighted(weights);
    if (action != TROLL_ACTION_MOVE_TO_WAIT)
        return; // there is nothing to do for the others
    // Without a route to a spot it waits for a random 1 to 4 seconds, which keeps it from planning
    // again every frame.
    if (PlanToSpot(&standOff.m_selector, &standOff.m_result))
        m_actions.Start(action);
    else
        m_actions.Start(TROLL_ACTION_WAIT, RandFloat(1, 4));
}

void Troll::UpdateAction()
{
    const SelectorResult result = m_rings[StandOff].m_result;
    if (m_actions.m_action == TROLL_ACTION_MOVE_TO_WAIT)
    {
        // The spot is checked first, so no step is taken towards one that the selector has given
        // up. A lost spot or a finished route ends the action, and a new one can then be chosen.
        m_walks = result == SelectorResult::KeepSpot && WalkRoute();
        if (!m_walks)
            StopActions();
    }
    else if (result != SelectorResult::NoSpot)
        m_actions.End();
}

void Troll::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "KO", "DEAD" };
    static_assert(std::size(StateNames) == TROLL_STATE_COUNT);
    constexpr const char* ActionNames[] = { "MOVE TO WAIT", "WAIT", "MOVE TO MELEE", "MELEE ATTACK" };
    static_assert(std::size(ActionNames) == TROLL_ACTION_COUNT);
    Troll* const self = static_cast<Troll*>(data);
    // The views are drawn by this call, and its result decides whether the text lines follow.
    if (!self->DrawDebugViews(self->m_index,
                              { &self->m_rings[StandOff].m_selector, &self->m_rings[Melee].m_selector,
                                &self->m_rings[Close].m_selector }))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "TR %d %s", self->m_index, StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "Action: %s",
                         self->m_actions.m_running ? ActionNames[self->m_actions.m_action] : "None");
    self->PrintDebugLine(&line, "Health: %d", static_cast<int>(self->m_health));
}
