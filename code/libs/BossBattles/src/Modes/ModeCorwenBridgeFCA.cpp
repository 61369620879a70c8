/*
 * Runs a boss along a spline beside the hero as a state machine: EnterState prepares a state,
 * Update carries it on frame by frame, and HandleEvent turns level events into changes of state.
 * Events that come while IsBusy holds are kept in m_nextState until the wait or the arrival ends;
 * others act at once. After casting at listed targets he goes back to m_returnState. The one
 * m_attack serves both the run and those targets, so it is armed anew before each use.
 */
#include "AnimMgr/AnimObj.h"
#include "Base/PooledList.h"
#include "BossBattles/EnumTable.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideIn.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideOut.h"
#include "BossModes.h"
#include "ChaseMode.h"
#include "GameSys/GameTimer.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRecord.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace
{
constexpr float BodyMass = 10000;
constexpr float TurnRate = 45;
constexpr float BlendSeconds = 0.4f;
constexpr float DeathSeconds = 1.5f;
constexpr float FreeWay = 0.4f;    // from the spline to either side
constexpr float PullShare = 0.05f; // of what he is beyond that, in each frame
constexpr float GrabReach = 1;     // along the way
constexpr char CastAnimation[] = "RunningCast";

// Returns false and leaves the output untouched when the entity is unknown or has no entry at the
// moment; the callers then drop the event or the target.
bool FindPlace(const NameKey& entity, Vec3* out)
{
    GDBHandle handle;
    const GDBEntry* const entry =
        GameDB::Find(RESTYPE_ENTITY, entity.GetText(), &handle) ? GameDB::GetEntry(&handle) : nullptr;
    if (entry)
        *out = entry->m_transform.GetTranslation();
    return entry;
}

// How far an attack goes astray: one in so many does not.
float RollMiss(int range)
{
    // With a range of 4, one roll in five gives 0; otherwise half is 2 and the result lies between
    // 1 and 4. The halves are whole numbers, so a range of 5 gives the same span.
    if (range <= 0 || rand() % (range + 1) == 0)
        return 0;
    const int half = range / 2;
    return RandFloat(half / 2, half * 2);
}

// Corwen runs along the bridge beside the hero and casts at him. What else he does the level's events tell
// him.
class ModeCorwenBridgeFCA : public ChaseMode
{
public:
    ModeCorwenBridgeFCA() : ChaseMode("CorwenBridgeFCA")
    {
        m_lstTargets.Init("ModeCorwenBridgeFCA:m_lstTargets", HEAP_MISSION, 8);
    }
    ~ModeCorwenBridgeFCA() override { m_lstTargets.Reset(); }

    const char* GetName() const override { return "CorwenBridgeFCA"; }
    void Enter(const BossSettings& settings) override;
    void Update(BossPhase phase) override;
    void HandleEvent(const EventRecord& event) override;

private:
    // The order counts: IsBusy takes everything up to Waiting as busy. Lost is among them, so
    // later events are merely noted there, and as Update has no case for it nothing ever takes
    // them up.
    enum State
    {
        Lost, // after an animation that he does not know: he stands for good
        Waiting,
        Running,
        Grabbing,
        Stumbling,
        Vanishing,
        Away,
        Arriving,
        CastingAtTargets,
        Dying,
    };

    static constexpr EnumTable::Entry Animations[] = { { "Grab", Grabbing },
                                                       { "Death", Dying },
                                                       { "Stumble", Stumbling },
                                                       { "StumbleLeft", Stumbling },
                                                       { "StumbleRight", Stumbling } };

    // Whatever comes then waits until it is over.
    bool IsBusy() const { return m_state <= Waiting || m_state == Away || m_state == Arriving; }
    void Interrupt(State state);
    void PlayAnimation(const NameKey& animation);
    // Falls back to Running as it is read, so a waiting order is carried out once and not again
    // after the next arrival.
    int TakeNextState() { return std::exchange(m_nextState, Running); }
    void EnterState();

    void Run();
    void PullBack(const Vec3& onSpline);
    float GetWay(const Vec3& point) const; // along the spline, to the nearest place on it
    bool IsHeroAhead(float distance) const;
    void FaceHero();
    void Grab();

    void Arm(BehaviourBossCastSpell* cast, BossSpellUse use) { cast->SetUp(use, &m_spells, CastAnimation); }
    void ArmAttack();
    bool CastAtNextTarget(); // false after the last
    bool IsInRunCycle() const
    {
        const AnimObj* const animation = m_pContext->m_pAnimObj;
        const int layer = m_pContext->m_layers[BOSS_LAYER_MOTION].m_layer;
        // Without an animation object he counts as running, so that a stumble can still end when
        // its time is up.
        return !animation || strcmp(animation->GetCurrentStateName(layer), "Run") == 0;
    }
    void AskForAnimation(const char* state)
    {
        m_pContext->RequestAnimState(BOSS_LAYER_MOTION, BlendSeconds, state);
    }

    BehaviourBossFlitstrideIn m_arrival;
    BehaviourBossFlitstrideOut m_departure;
    BehaviourBossCastSpell m_attack;
    BehaviourBossCastSpell m_shield;
    SpellSettingsSet m_spells;
    PooledList<EventSpellCast> m_lstTargets; // the last one is next
    // While this is set PlayAnimation refuses further requests. EnterState clears it for a
    // stumble, so he can stumble again, while a grab or a death keeps it.
    NameKey m_animation;                     // until he has stumbled; of the others for good
    Vec3 m_destination = {};
    float m_secondsAway = 0;
    float m_attackCooldown = 0;
    float m_attackTimer = 0;
    float m_timer = 0; // of the state
    int m_missRange = 0;
    int m_nextState = Running;
    int m_returnState = Running; // from CastingAtTargets
};

void ModeCorwenBridgeFCA::Enter(const BossSettings& settings)
{
    for (BossBehaviour* const behaviour :
         std::initializer_list<BossBehaviour*>{ &m_attack, &m_shield, &m_arrival, &m_departure })
        behaviour->Init(m_pContext);
    m_arrival.m_moves = true;
    m_departure.m_pAnimation = "FlitstrideOut";

    const EntityRef<BezierSpline> spline = FindSpline(settings);
    if (!spline.Get())
        FATAL("CorwenBridgeFCA::Enter - No spline specified for CorwenBridgeFCA!\n");
    StartChase(spline, BodyMass);
    m_follower.m_maxSpeed = settings.GetFloat("Speed");
    m_follower.m_acceleration = settings.GetFloat("Acceleration");
    m_follower.m_leadDistance = settings.GetFloat("MaxVFXDistance");
    m_pContext->m_turnRate = TurnRate;

    m_spells.Read(settings);
    m_attackCooldown = settings.GetFloat("AttackCooldown");
    // A "HitChance" of 5 becomes a range of 4, and so one exact attack in five; 1 or less makes
    // every attack exact, since RollMiss then returns 0.
    m_missRange = settings.GetInt("HitChance") - 1;
    for (const EffectSlot wand : { HERO_WAND, BOSS_WAND })
        PlayEffect(wand, GetEffectName(settings, "WandVFX"));

    // What an earlier run of the mode left behind has to go before EnterState, or an old animation
    // name would block PlayAnimation and an old order would follow the start delay.
    m_lstTargets.RemoveAll();
    m_animation = {};
    m_nextState = m_returnState = Running;
    m_timer = settings.GetFloat("StartDelay");
    m_state = m_timer == 0 ? Running : Waiting;
    EnterState();
    m_prompt.Start("CHP_4_M06B_RABF", 0, 1);
}

void ModeCorwenBridgeFCA::HandleEvent(const EventRecord& event)
{
    if (event.m_action == "FlitstrideToLocator")
    {
        // An unknown locator drops the event before anything is changed, so he does not vanish
        // without a place to come back to.
        if (!FindPlace(event.m_name, &m_destination))
            return;
        m_secondsAway = event.m_value;
        Interrupt(Vanishing);
    }
    else if (event.m_action == "CastAtTargets")
    {
        // A new list replaces what is left of the old one, even while he is casting at it.
        m_lstTargets.RemoveAll();
        for (const EventSpellCast& cast : event.m_casts)
            m_lstTargets.PushBack(cast);
        Interrupt(CastingAtTargets);
    }
    else if (event.m_action == "PlayAnimation")
        PlayAnimation(event.m_name);
    else
        ChaseMode::HandleEvent(event);
}

void ModeCorwenBridgeFCA::Interrupt(State state)
{
    // The order waits, and a later one overwrites it: there is room for one. The return state
    // becomes Running because he has no interrupted action to go back to when the order is at last
    // carried out.
    if (IsBusy())
    {
        m_animation = {}; // one that still waited gives way
        m_nextState = state;
        m_returnState = Running;
        return;
    }
    if (m_state != CastingAtTargets) // or it would come back to itself
        m_returnState = m_state == Stumbling ? Running : m_state;
    SetState(state);
}

void ModeCorwenBridgeFCA::PlayAnimation(const NameKey& animation)
{
    // The first request wins until its name is cleared, either by a stumble that begins or by an
    // Interrupt while he is busy.
    if (!m_animation.IsNone())
        return;
    m_animation = animation;
    const int found = EnumTable{ Animations }.Find(animation.GetText());
    const int state = found < 0 ? Lost : found;
    if (IsBusy())
        m_nextState = state;
    else
        SetState(state);
}

void ModeCorwenBridgeFCA::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        return EnterState();
    if (phase != BOSS_UPDATE)
        return;
    // The behaviours are advanced before the switch, so the tests for finished ones below see the
    // result of this frame.
    UpdateSurroundings();
    UpdateBehaviours();
    // The timer runs in all states and may fall far below zero; a state that relies on it sets it
    // on entry, except Waiting, for which Enter does so.
    m_timer -= g_gameClock.m_scaledStepSeconds;
    const bool isTimeUp = m_timer <= 0;
    switch (m_state)
    {
    case Waiting:
        if (isTimeUp)
            SetState(TakeNextState());
        break;
    case Running:
        Run();
        break;
    case Grabbing:
        FaceHero();
        break;
    case Stumbling:
        FaceHero();
        // Both are needed: just after the request the layer still reports "Run", so without the
        // timer the stumble would be over before it was seen.
        if (isTimeUp && IsInRunCycle())
            SetState(Running);
        break;
    case Vanishing:
        if (IsBehaviourFinished(&m_departure))
            SetState(m_secondsAway == 0 ? Arriving : Away);
        break;
    case Away:
        if (isTimeUp)
            SetState(Arriving);
        break;
    case Arriving:
        if (IsBehaviourFinished(&m_arrival))
            SetState(TakeNextState());
        break;
    case CastingAtTargets:
        // The next target is taken only when the last cast is over; the call itself starts that
        // cast, and false means that the list is used up.
        if (IsBehaviourFinished(&m_attack) && !CastAtNextTarget())
            SetState(m_returnState);
        break;
    case Dying:
        if (isTimeUp && !m_pContext->IsHidden())
            m_pContext->Hide();
    }
}

void ModeCorwenBridgeFCA::EnterState()
{
    // Each state starts with no behaviours and adds its own, so an attack of the run does not go
    // on through a stumble or a departure.
    ClearBehaviours();
    switch (m_state)
    {
    case Running:
        ArmAttack();
        AddBehaviour(&m_attack, 2, 2);
        Arm(&m_shield, SPELL_USE_DEFEND);
        AddBehaviour(&m_shield, 2, 2, [](const BossContext& context) { return context.IsSpellIncoming(); });
        break;
    case Lost:
        m_pContext->m_locomotion = BOSS_READY_IDLE;
        break;
    case Grabbing:
        m_pContext->m_locomotion = BOSS_READY_IDLE; // afterwards he stands
        Grab();
        break;
    case Stumbling:
        AskForAnimation(m_animation.GetText());
        m_animation = {};
        m_pContext->m_locomotion = BOSS_RUN; // which he comes back to; he may not have set out yet
        // This makes 0.6 seconds, half as long again as the blend of 0.4.
        m_timer = 1.5f * BlendSeconds;       // while it is blended in, he still counts as running
        break;
    case Vanishing:
        // The destination is handed over here and not on arrival: an event that comes while he is
        // away changes m_destination for the next trip, but not for the one under way.
        m_arrival.m_destination = m_destination;
        AddBehaviour(&m_departure, 2, 1);
        break;
    case Away:
        m_timer = m_secondsAway;
        break;
    case Arriving:
        AddBehaviour(&m_arrival, 2, 1);
        break;
    case CastingAtTargets:
        // A list that is empty, or whose targets are all unknown, sends him back at once, from
        // within the entry of this state.
        if (!CastAtNextTarget())
            SetState(m_returnState);
        break;
    case Dying:
        AskForAnimation("Death");
        m_timer = DeathSeconds;
    }
}

void ModeCorwenBridgeFCA::Run()
{
    m_pContext->m_locomotion = BOSS_RUN;
    const BezierSpline* const spline = m_follower.GetSpline().Get();
    SplinePos place;
    if (!spline || !spline->GetClosestSplinePosition(m_pContext->GetPosition(), &place))
        return;
    PullBack(place.m_point);
    m_pContext->m_facing = spline->GetPointTangent(place.m_segment, place.m_t);

    // The cooldown runs only after a cast has ended and while the hero is level with him or ahead.
    // Time spent with the hero behind him does not bring the next attack nearer.
    if (IsHeroAhead(0) && IsBehaviourFinished(&m_attack))
    {
        m_attackTimer -= g_gameClock.m_scaledStepSeconds;
        if (m_attackTimer <= 0)
        {
            ArmAttack();
            ResetBehaviour(&m_attack);
        }
    }
    if (IsBehaviourFinished(&m_shield))
    {
        Arm(&m_shield, SPELL_USE_DEFEND);
        ResetBehaviour(&m_shield);
    }
}

void ModeCorwenBridgeFCA::PullBack(const Vec3& onSpline)
{
    const Vec3 position = m_pContext->GetPosition();
    Vec3 way = Flattened(onSpline - position);
    const float distance = way.Normalize();
    // At 1.4 from the spline he is 1.0 beyond the free way and moves 0.05 this frame, then 5% of
    // the 0.95 that remain, and so on. So he drifts back without a jump, and within 0.4 he is left
    // alone.
    if (distance > FreeWay)
        m_pContext->m_pBoss->m_worldMatrix.SetTranslation(position +
                                                          way * ((distance - FreeWay) * PullShare));
}

float ModeCorwenBridgeFCA::GetWay(const Vec3& point) const
{
    const BezierSpline* const spline = m_follower.GetSpline().Get();
    SplinePos place;
    return spline && spline->GetClosestSplinePosition(point, &place)
               ? spline->GetDistanceAt(place.m_segment, place.m_t)
               : 0;
}

bool ModeCorwenBridgeFCA::IsHeroAhead(float distance) const
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Both are measured along the spline: with the hero at 32 and him at 30, the hero is 2 ahead.
    // Without a hero the answer is false.
    return hero && GetWay(hero->GetPosition()) - GetWay(m_pContext->GetPosition()) >= distance;
}

void ModeCorwenBridgeFCA::FaceHero()
{
    if (const Player* const hero = PlayerMgr::GetCurrentPlayer())
        m_pContext->m_facing =
            GetLevelDirection(hero->GetPosition() - m_pContext->GetPosition(), m_pContext->m_facing);
}

// The mission has failed unless a timeline has taken the hero away from him.
void ModeCorwenBridgeFCA::Grab()
{
    AskForAnimation(m_animation.GetText());
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The hero is spared only if his timeline is active and he is at least GrabReach ahead; an
    // active timeline alone is not enough.
    if (!hero || (hero->m_timeline.m_active && IsHeroAhead(GrabReach)))
        return;
    EventRecord query;
    query.m_action = "MissionFailed";
    MissionMgr::QueryMission(query);
}

void ModeCorwenBridgeFCA::ArmAttack()
{
    Arm(&m_attack, SPELL_USE_ATTACK);
    m_attack.m_jitter = RollMiss(m_missRange);
    m_attackTimer = m_attackCooldown;
}

bool ModeCorwenBridgeFCA::CastAtNextTarget()
{
    while (EventSpellCast* const next = m_lstTargets.GetLast())
    {
        // Copied before Remove, because the pointer leads into the list and the values are needed
        // afterwards. As the last entry is taken each time, targets listed as A, B, C are attacked
        // as C, B, A.
        const EventSpellCast cast = *next;
        m_lstTargets.Remove(next);
        Vec3 position;
        if (!FindPlace(cast.m_target, &position))
            continue;
        Arm(&m_attack, SPELL_USE_BY_NAME);
        m_attack.m_pSpell = m_spells.Choose(SPELL_USE_BY_NAME, cast.m_spell);
        m_attack.m_jitter = 0;
        m_attack.AimAt(position);
        SetBehaviour(&m_attack, 4, 2);
        return true;
    }
    return false;
}
}

BossMode* BossModes::MakeCorwenBridgeFCA()
{
    return Make<ModeCorwenBridgeFCA>();
}
