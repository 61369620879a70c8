/*
 * Runs a duel of several rounds in which the hero's input and the boss's push move a ball within a
 * disc. Time inside the winning radius raises m_lead and time outside lowers it; at m_winSeconds
 * either way a movie plays, and its end leads to the next fight, to a lost duel or to Done.
 * SetState brings Update's entry and leaving phases, and BOSS_UPDATE runs the state and then
 * places the beams. Enter borrows the hero's controls and the boss's health, so Exit has to follow
 * it to give them back.
 */
#include "BehaviourBossWandDuel.h"

#include "AnimMgr/AnimObj.h"
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Camera/WandDuelCamera.h"
#include "Entity/DestructableCover.h"
#include "Entity/HealthVignette.h"
#include "GameAudio/MusicConductor.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "MissionMgr/MissionMgr.h"
#include "Pfx/Pfx.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float IntroSeconds = 5;
constexpr float LeadInSeconds = 3;
constexpr float LeadInShare = 0.1f;  // of the boss's push
constexpr float LowestBall = -0.35f; // in its disc
constexpr float HeroBrake = 1;       // of his push, without input
constexpr float WanderSeconds = 1.5f;
constexpr float StraightPush = 0.8f; // a cosine
constexpr float LossRate = 0.5f;     // of time outside the radius
constexpr float PendingRate = 10;    // seconds of the lead in a second
constexpr float EffortRate = 2;
constexpr int ColourStep = 15;
constexpr float TouchRadius = 0.25f;
constexpr float SkipCameraAfter = 0.5f; // seconds of the last movie
constexpr Vec3 AfterLostRound = { 0.7f, 0.3f, 0 };
constexpr Vec3 PushOfLoss = { 0.5f, 1, 0 }; // by either fighter, while a hit takes its time

// Of a beam's curve.
constexpr float TangentLength = 3.5f;
constexpr float HeroBend = 2.5f;
constexpr float BossBend = 1.5f * TangentLength;

// Stands in for Normalized where the way may be zero; callers then get a unit vector that points
// up.
Vec3 GetDirection(const Vec3& way)
{
    return way.IsZero() ? WorldUp : way.Normalized();
}

Vec3 Limit(const Vec3& v, float length)
{
    return v.Length() > length ? v.Normalized() * length : v;
}

float Approach(float value, float goal, float step)
{
    return value + std::clamp(goal - value, -step, step);
}

float GetSeconds()
{
    return g_gameClock.m_scaledStepSeconds;
}

void Request(Player& hero, const char* state)
{
    if (hero.m_pAnimObj)
        hero.m_pAnimObj->RequestState(0, state, 200, 0);
}

void HideVignettes(bool hide)
{
    if (HealthVignette* const vignette = HealthVignette::GetCurrent())
        vignette->m_bossVignettesHidden = hide;
}

void SetVignettes(float good, float bad)
{
    if (HealthVignette* const vignette = HealthVignette::GetCurrent())
    {
        vignette->m_good.m_value = good;
        vignette->m_bad.m_value = bad;
    }
}

// Of all effects, at once.
void FadeEffects(bool out)
{
    GameEventManager::Fire(out ? "FadeOut" : "FadeIn", "0");
}

void BreakCoverAt(const Vec3& point)
{
    VolumeQueryResult touched;
    for (const PhysQueryKind kind : { PHYS_STATIC, PHYS_DYNAMIC, PHYS_BVH })
        PhysIntersect::SphereQueryType(
            &touched, kind, point, TouchRadius,
            PhysFilter::OnlyGroups(COLLISION_GROUP_STURDY_PROP, COLLISION_GROUP_STURDY_PROP));
    for (const VolumeQueryHit& hit : touched.GetHits())
        if (DestructableCover* const cover = EntityRef<DestructableCover>(hit.m_pObject->m_owner).Get())
            cover->HandleEvent("Touch");
}

// The fighters' move trees blend by how hard they push, and by where to: 0 is up, and on to the right.
void AnimateEffort(AnimObj* animation, const Vec3& push, float* effort)
{
    *effort =
        std::clamp(Approach(*effort, std::min(push.Length(), 1.0f), EffortRate * GetSeconds()), 0.0f, 1.0f);
    if (!animation)
        return;
    const Vec3 direction = GetDirection(push);
    const float height = (direction.y + 1) / 2;
    // One turn clockwise from up: right is 0.25, down 0.5 and left 0.75. Straight up has no x
    // above 0 and gives 1, where the circle closes.
    const float bearing = direction.x > 0 ? 0.5f * (1 - height) : 0.5f + 0.5f * height;
    animation->SetParamValue(animation->GetParamIndex("Wand_Duel_Centering"), *effort);
    animation->SetParamValue(animation->GetParamIndex("Wand_Duel_Radial"), std::clamp(bearing, 0.0f, 1.0f));
}
}

// ---- The whole duel

void BehaviourBossWandDuel::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_headTracking.Init(context);
    m_movie.Init(context);
}

void BehaviourBossWandDuel::Enter()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        FATAL("Missing player for Cam");
    const CameraContext* const camera = CameraMgr::ActivateByType(CAMERA_WAND_DUEL);
    m_camera = camera ? *camera->m_pHandle : GDBHandle();
    m_middle = EntityRef<void>::Find("BeamMidPointLocator");
    TakeHero(*hero);
    m_beams.Start();

    BossEntity& boss = *m_pContext->m_pBoss;
    m_bossHealth = boss.m_health;
    m_bossMaxHealth = boss.m_maxHealth;
    // The health now counts rounds: with three to win it starts at 3, and EndWonRound lowers it by
    // one. The real values were kept above for Exit.
    boss.m_health = boss.m_maxHealth = static_cast<float>(GetLevel().m_roundsToWin);
    HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_BOSS);
    bar.m_visible = false; // the ball shows how it stands
    bar.m_colour = HealthBar().m_colour;
    bar.SetName("CHP_MIS_MAL");

    m_roundsWon = m_roundsLost = 0;
    m_lead = m_pendingGain = m_pendingLoss = m_nextVolley = m_heroEffort = m_bossEffort = 0;
    m_insideColour = 0;
    m_outsideColour = 255;
    m_firstPromptShown = m_secondPromptShown = false;
    m_state = Intro;
    EnterState(*hero);
}

void BehaviourBossWandDuel::Exit()
{
    m_prompt.Cancel();
    m_missiles.Clear();
    m_beams.End();
    if (m_camera.Get())
        CameraMgr::DeactivateByType(CAMERA_WAND_DUEL);
    // Done is reached with the effects faded out, by a win as by a loss, so they are brought back.
    if (m_state == Done)
        FadeEffects(false);
    HideVignettes(false);
    SetVignettes(0, 0);
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
    {
        // A duel that is broken off in a fight still has head tracking and the hero's look-at
        // running; this ends them.
        LeaveState(*hero);
        ReleaseHero(*hero);
    }
    m_pContext->m_pBoss->m_health = m_bossHealth;
    m_pContext->m_pBoss->m_maxHealth = m_bossMaxHealth;
    m_pContext->BlendToState(BOSS_LAYER_MOTION, "Idle");
}

void BehaviourBossWandDuel::TakeHero(Player& hero)
{
    m_heroLoadout = hero.m_loadout;
    m_heroStance = hero.m_duelStance;
    PlayerPermissions& may = hero.m_permissions;
    may.m_move = may.m_cast = may.m_run = hero.m_aiming = hero.m_cover.m_wanted = false;
    hero.m_cinematicLock = hero.m_duelStance = true;
    hero.m_speed = 0;
    hero.m_loadout.Clear();
    hero.UpdateCollisionBody();
}

void BehaviourBossWandDuel::ReleaseHero(Player& hero)
{
    PlayerPermissions& may = hero.m_permissions;
    may.m_move = may.m_cast = may.m_run = true;
    hero.m_cinematicLock = false;
    hero.m_speed = 0;
    hero.m_duelStance = m_heroStance;
    hero.m_loadout = m_heroLoadout;
    if (!hero.m_dead)
        Request(hero, "Idle");
}

bool BehaviourBossWandDuel::Update(BossPhase phase)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return true;
    if (phase == BOSS_ENTER)
        EnterState(*hero);
    if (phase == BOSS_LEAVE)
        LeaveState(*hero);
    if (phase != BOSS_UPDATE)
        return true;
    hero->m_speed = 0;
    hero->m_cinematicLock = true; // a movie's camera may have taken it back
    m_prompt.Update();
    UpdateState(*hero);
    if (m_state != Done)
        UpdateBeams(*hero);
    return true;
}

void BehaviourBossWandDuel::EnterState(Player& hero)
{
    const float now = g_gameClock.m_scaledTotalSeconds;
    switch (m_state)
    {
    case Intro:
        Request(hero, "Wand_Duel");
        m_pContext->ForceAnimState(BOSS_LAYER_MOTION, "Wand_Duel");
        // The ball is emptied just here, so its speed carries over from the lead-in and from round
        // to round.
        m_ball = {};
        if (WandDuelCamera* const camera = m_camera.Get())
        {
            camera->m_spline = EntityRef<BezierSpline>::Find("DuelCameraSpline");
            camera->m_useSpline = true;
        }
        m_stateEnd = now + IntroSeconds;
        break;
    case LeadIn:
        m_stateEnd = now + LeadInSeconds;
        break;
    case Fight:
        StartFight(hero);
        break;
    case RoundLost:
        PlayMovie(GetRound().m_pLoseMovie);
        break;
    case RoundWon:
    {
        PlayMovie(GetRound().m_pWinMovie);
        // The round is not counted until its movie has ended, so 0 means that the first one was
        // just won. With three to win the order is Loop1, Loop2, Outro; with two it is Loop1,
        // Outro.
        const char* const music = m_roundsWon == 0 ? "Play_MalVsAldren_BB_01_Loop1"
                                  : m_roundsWon == 1 && GetLevel().m_roundsToWin != 2
                                      ? "Play_MalVsAldren_BB_01_Loop2"
                                      : "Play_MalVsAldren_BB_01_Outro";
        MusicConductor::QueueEvent(AudioManager::GetIDFromString(music));
        break;
    }
    case Lost:
        PlayMovie("LoseTimeline");
        break;
    }
}

void BehaviourBossWandDuel::UpdateState(Player& hero)
{
    const bool isOver = g_gameClock.m_scaledTotalSeconds > m_stateEnd;
    switch (m_state)
    {
    case Intro:
        UpdateCamera(hero);
        if (isOver)
            SetState(LeadIn);
        break;
    case LeadIn:
        UpdateCamera(hero);
        AnimatePush(hero);
        // The boss alone pushes, straight up and at a tenth of his strength: an acceleration of 2
        // makes 0.6 in three seconds. The fight starts with that velocity.
        m_ball.m_bossVelocity.y += GetRound().m_bossAcceleration * GetSeconds() * LeadInShare;
        MoveBall(m_ball.m_bossVelocity);
        if (isOver)
            SetState(Fight);
        break;
    case Fight:
        UpdateFight(hero);
        break;
    case RoundLost:
        if (!m_movie.Update(BOSS_UPDATE))
            EndLostRound();
        break;
    case RoundWon:
        // m_roundsWon still lacks this round, so a difference of 1 means that it was the last.
        if (m_movie.GetTime() > SkipCameraAfter && GetLevel().m_roundsToWin - m_roundsWon <= 1)
            CameraMgr::SkipFrontEndRequests();
        if (!m_movie.Update(BOSS_UPDATE))
            EndWonRound();
        break;
    case Lost:
        if (!m_movie.Update(BOSS_UPDATE))
            Lose(hero);
        break;
    case Done: // whatever else fades meanwhile
        Pfx::SetFadeAmount(1);
        break;
    }
}

void BehaviourBossWandDuel::LeaveState(Player& hero)
{
    switch (m_state)
    {
    case Fight:
        m_headTracking.Exit();
        hero.m_lookAt.SetActive(false);
        break;
    case RoundWon:
        // Kept until the movie is over, because GetCentre shifts the ball by it. The next round
        // starts even.
        m_lead = 0;
        break;
    case Lost:
        HideVignettes(false);
        break;
    }
}

// ---- Between the rounds

void BehaviourBossWandDuel::PlayMovie(const char* movie)
{
    HideVignettes(true);
    // Only a fight moves the missiles, so they would hang in the air during the movie.
    m_missiles.Clear();
    m_movie.m_pMovie = movie;
    m_movie.Enter();
}

void BehaviourBossWandDuel::EndLostRound()
{
    // Losses add up over the whole duel, and as many as the rounds to win end it. Before that the
    // same round is fought again, since m_roundsWon stays.
    if (++m_roundsLost >= GetLevel().m_roundsToWin)
    {
        m_beams.Stop();
        SetState(Lost);
        return;
    }
    m_lead = 0;
    m_ball.m_place = AfterLostRound;
    SetState(Fight);
}

void BehaviourBossWandDuel::EndWonRound()
{
    const int rounds = GetLevel().m_roundsToWin;
    // Asked before the count goes up, so the ball changes after the first win alone.
    if (m_roundsWon == 0)
        m_beams.ChangeBall();
    ++m_roundsWon;
    m_pContext->m_pBoss->m_health = static_cast<float>(rounds - m_roundsWon);
    if (m_roundsWon < rounds)
        return SetState(Fight);
    FadeEffects(true);
    // Exit fades the effects back in only from Done, so the state is set before the mission is
    // told.
    SetState(Done);
    MissionMgr::TriggerMissionComplete();
}

void BehaviourBossWandDuel::Lose(Player& hero)
{
    FadeEffects(true);
    SetVignettes(0, 0);
    m_roundsWon = m_roundsLost = 0;
    hero.m_health = 0;
    hero.SetState(PLR_STATE_DEAD);
    SetState(Done);
}

// ---- A round

const WandDuelLevel& BehaviourBossWandDuel::GetLevel() const
{
    return m_settings.m_levels[g_gameSettings.GetDifficulty()];
}

const WandDuelRound& BehaviourBossWandDuel::GetRound() const
{
    // After the last win m_roundsWon may be equal to MaxRounds, one past the last index.
    return GetLevel().m_rounds[std::min(m_roundsWon, WandDuelLevel::MaxRounds - 1)];
}

float BehaviourBossWandDuel::GetLead() const
{
    // From -1, lost, to 1, won: 5 of 20 seconds is 0.25. A large hit can take it beyond -1 for a
    // moment, so UpdateCamera clamps what it makes of it.
    return m_settings.m_winSeconds > 0 ? m_lead / m_settings.m_winSeconds : 0;
}

Vec3 BehaviourBossWandDuel::GetCentre(const Player& hero) const
{
    const GDBEntry* const middle =
        m_middle.GetHandle().IsNone() ? nullptr : GameDB::GetEntry(&m_middle.GetHandle());
    const Vec3 centre = middle ? middle->m_transform.GetTranslation()
                               : Lerp(hero.m_headPosition, m_pContext->m_head.GetTranslation(), 0.5f);
    // The whole disc moves away from the hero as he gains and towards him as he loses: a lead of
    // 0.5 with a travel of 4 puts it 2 ahead of the middle.
    return centre + hero.GetForward() * (GetLead() * m_settings.m_travel);
}

Vec3 BehaviourBossWandDuel::GetMeetingPoint(const Player& hero) const
{
    // The place is added without a turn, so the disc lies in the world's x and y. PushByHero drops
    // z to match.
    return GetCentre(hero) + m_ball.m_place * m_settings.m_discRadius;
}

bool BehaviourBossWandDuel::IsInside() const
{
    // The place is a share of the disc, the winning radius a length in the world: 0.3 in a disc of
    // 2 is 0.6 from the centre.
    return m_ball.m_place.Length() * m_settings.m_discRadius < GetLevel().m_winningRadius;
}

void BehaviourBossWandDuel::StartFight(Player& hero)
{
    m_headTracking.Enter();
    hero.m_lookAt.SetActive(true);
    HideVignettes(false);
    // The first fight brings the first prompt; the second waits for a loss before any win. Each
    // flag keeps its prompt from coming back in this duel.
    bool* const shown = !m_firstPromptShown                     ? &m_firstPromptShown
                        : m_roundsWon == 0 && m_roundsLost >= 1 ? &m_secondPromptShown
                                                                : nullptr;
    if (!shown || *shown)
        return;
    *shown = true;
    m_prompt.Start(shown == &m_firstPromptShown ? "CHP_12_M16B_USMB" : "CHP_12_M16B_KBFV", 0, 2);
    m_prompt.m_acceptEither = true;
}

void BehaviourBossWandDuel::UpdateFight(Player& hero)
{
    if (hero.m_dead) // by a missile; he cannot win any more
        return;
    const WandDuelRound& round = GetRound();
    const Vec3 meetingPoint = GetMeetingPoint(hero);
    m_headTracking.m_lookAt = meetingPoint;
    m_headTracking.Update(BOSS_UPDATE);
    hero.m_lookAt.SetTarget(meetingPoint, hero.m_headPosition);
    BreakCoverAt(meetingPoint);

    // The hero goes first, because the boss answers his acceleration of this frame. Time is
    // counted before the ball moves, so it counts for the place that was last shown.
    PushByHero(hero, round);
    PushByBoss(round);
    CountTime();
    MoveBall(m_ball.m_heroVelocity + m_ball.m_bossVelocity);

    AnimatePush(hero);
    UpdateCamera(hero);
    UpdateLook();
    if (m_lead >= m_settings.m_winSeconds)
        SetState(RoundWon);
    else if (m_lead <= -m_settings.m_winSeconds)
        SetState(RoundLost);
    else
        UpdateMissiles(hero, round);
}

void BehaviourBossWandDuel::PushByHero(const Player& hero, const WandDuelRound& round)
{
    // While a hit is being paid for, the stick is ignored and the ball is driven off, up and to
    // the side.
    const Vec3 stick = m_pendingLoss > 0 ? PushOfLoss
                                         : Vec3{ Input::GetActionAxis(ACTION_RIGHT),
                                                 Input::GetActionAxis(ACTION_FORWARD), 0 };
    Vec3 push = hero.m_worldMatrix.GetRow(0) * stick.x + hero.m_worldMatrix.GetRow(1) * stick.y;
    push.z = 0;

    Vec3& velocity = m_ball.m_heroVelocity;
    Vec3& acceleration = m_ball.m_heroAcceleration;
    // The acceleration is already multiplied by the frame's time, so it is the change of velocity
    // in this frame. Without input the brake takes 1 a second off the speed; a speed no greater
    // than one frame's share becomes zero, as it would otherwise swing back and forth.
    if (!push.IsZero())
        acceleration =
            push * ((IsInside() ? round.m_heroInnerAcceleration : round.m_heroAcceleration) * GetSeconds());
    else if (velocity.Length() > HeroBrake * GetSeconds())
        acceleration = velocity.Normalized() * (-HeroBrake * GetSeconds());
    else
        velocity = acceleration = {};
    velocity = Limit(velocity + acceleration, IsInside() ? round.m_heroInnerSpeed : round.m_heroSpeed);
}

// Within the winning radius he pushes anywhere. Outside he pushes against the hero who tries to come back,
// helps one who goes astray, and otherwise pushes outwards.
void BehaviourBossWandDuel::PushByBoss(const WandDuelRound& round)
{
    Vec3& velocity = m_ball.m_bossVelocity;
    if (IsInside())
    {
        const float now = g_gameClock.m_scaledTotalSeconds;
        if (now > m_ball.m_wanderEnd)
        {
            m_ball.m_wanderEnd = now + WanderSeconds;
            const float right = RandFloat(-1, 1);
            m_ball.m_wander = GetDirection({ right, RandFloat(-1, 1), 0 });
        }
        const Vec3 push = m_pendingLoss > 0 ? PushOfLoss : m_ball.m_wander;
        velocity =
            Limit(velocity + push * (round.m_bossInnerAcceleration * GetSeconds()), round.m_bossInnerSpeed);
        return;
    }
    Vec3 push = GetDirection(m_ball.m_place);
    if (!m_ball.m_heroAcceleration.IsZero())
    {
        const Vec3 hero = m_ball.m_heroAcceleration.Normalized();
        // With the ball on the right, a push to the left gives -1 and is met head on; one to the
        // right gives 1 and is joined. A push across, between -0.8 and 0.8, leaves him pushing
        // outwards.
        const float outwards = hero.Dot(push);
        if (outwards < -StraightPush)
            push = -hero;
        else if (outwards > StraightPush)
            push = hero;
    }
    velocity = Limit(velocity + push * (round.m_bossAcceleration * GetSeconds()), round.m_bossSpeed);
}

void BehaviourBossWandDuel::CountTime()
{
    const float seconds = GetSeconds();
    const float winSeconds = m_settings.m_winSeconds;
    // Hits and destroyed missiles are paid out at 10 a second instead of at once, and meanwhile
    // the ball's place does not count: a loss of 2 takes 0.2 seconds. Otherwise a second inside
    // adds 1 and one outside takes 0.5.
    if (m_pendingGain > 0 || m_pendingLoss > 0)
    {
        const float loss = std::min(m_pendingLoss, PendingRate * seconds);
        const float gain = std::min(m_pendingGain, PendingRate * seconds);
        m_pendingLoss -= loss;
        m_pendingGain -= gain;
        m_lead += gain - loss;
    }
    else
        m_lead = std::clamp(m_lead + (IsInside() ? seconds : -LossRate * seconds), -winSeconds, winSeconds);
}

void BehaviourBossWandDuel::MoveBall(const Vec3& velocity)
{
    Vec3& place = m_ball.m_place;
    place = Limit(place + velocity * GetSeconds(), 1);
    // Raising y here can only shorten the vector, so the ball stays in its disc.
    place.y = std::max(place.y, LowestBall);
}

void BehaviourBossWandDuel::UpdateMissiles(Player& hero, const WandDuelRound& round)
{
    const float now = g_gameClock.m_scaledTotalSeconds;
    // m_nextVolley starts at 0, so the first volley comes as soon as the hero leads.
    if (now > m_nextVolley && m_lead > 0)
    {
        m_missiles.PlanVolley(*m_pContext, hero, round.m_missiles, GetLevel().m_winningRadius,
                              m_settings.m_discRadius);
        m_nextVolley = now + round.m_volleyInterval;
    }
    m_missiles.Throw(*m_pContext, hero);
    const auto [destroyed, arrived] = m_missiles.Fly(GetMeetingPoint(hero));
    m_pendingGain += destroyed * round.m_secondsPerMissile;
    if (arrived == 0)
        return;
    m_pendingLoss += arrived * round.m_secondsPerHit;
    hero.m_health = std::clamp(hero.m_health - arrived * round.m_missileDamage, 0.0f, hero.m_maximumHealth);
    Request(hero, "Wand_Hit");
}

// ---- What is seen

void BehaviourBossWandDuel::UpdateCamera(const Player& hero)
{
    WandDuelCamera* const camera = m_camera.Get();
    if (!camera)
        return;
    // Even is 0.5, lost is 0 and won is 1. With 40 and 60 degrees and a lead of 0.5, the share is
    // 0.75 and the view 55 degrees.
    const float share = std::clamp(0.5f + 0.5f * GetLead(), 0.0f, 1.0f);
    camera->m_fov = std::lerp(m_settings.m_nearFov, m_settings.m_farFov, share) * DegreesToRadians;
    camera->m_splineDistance = share;
    camera->m_lookAt = GetCentre(hero);
}

void BehaviourBossWandDuel::UpdateBeams(const Player& hero)
{
    Vec3 end = GetMeetingPoint(hero);
    // This relies on the order of the states: those from RoundLost on hand the end over to
    // FollowBall, which may change it.
    if (m_state >= RoundLost)
        m_beams.FollowBall(&end);
    const Matrix44& bossWand = m_pContext->m_wandTip;
    const Vec3 heroTip = hero.m_wandMatrix.GetTranslation();
    const Vec3 bossTip = bossWand.GetTranslation();
    const Vec3 way = GetDirection(bossTip - heroTip) * TangentLength;
    // A wand's bone lies the other way round. The beams are straight while the ball is in the middle.
    const float bend = m_ball.m_place.Length();
    // With the ball 0.4 from the middle, the hero's beam is bent by a vector of length 1 and the
    // boss's by one of 2.1.
    m_beams.Place({ heroTip, hero.m_wandMatrix.GetRow(2).Normalized() * (-bend * HeroBend), way },
                  { bossTip, bossWand.GetRow(2).Normalized() * (-bend * BossBend), -way }, end);
}

void BehaviourBossWandDuel::UpdateLook()
{
    const int step = IsInside() ? ColourStep : -ColourStep;
    // One colour rises as the other falls, by 15 a frame, so the full change takes 17 frames.
    m_insideColour = std::clamp(m_insideColour + step, 0, 255);
    m_outsideColour = std::clamp(m_outsideColour - step, 0, 255);
    const float distance = std::min(m_ball.m_place.Length(), 1.0f);
    SetVignettes(1 - distance, std::max(-GetLead(), 0.0f));
    AudioManager::SetRTPCValue(m_beams.GetSoundObject(),
                               AudioManager::GetIDFromString("LinkedWands_Intensity"), 1 - distance);
    // 100 goes into the top byte, the inside colour into the next, the outside colour into the
    // third, and the lowest stays 0.
    m_beams.SetLook(distance, 100u << 24 | m_insideColour << 16 | m_outsideColour << 8);
}

void BehaviourBossWandDuel::AnimatePush(Player& hero)
{
    // Each fighter has an effort of his own, and at a rate of 2 a second it needs half a second
    // from 0 to 1.
    AnimateEffort(hero.m_pAnimObj, m_ball.m_heroVelocity, &m_heroEffort);
    AnimateEffort(m_pContext->m_pAnimObj, m_ball.m_bossVelocity, &m_bossEffort);
}
