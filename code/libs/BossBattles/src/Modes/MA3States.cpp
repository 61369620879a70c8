// What the third part of the last duel does in each of its states.
#include "ModeMalgrithVsAldrenPt3.h"

#include "BossBattles/FightGeometry.h"
#include "Entity/DestructableCover.h"
#include "Entity/SlowMotionControl.h"
#include "GameSys/GameTimer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float NearEnough = 10; // to go without a dash
// FlyUnseen sets this limit for the flight and puts HoverStepLimit back when it is left.
constexpr float FlightStepLimit = 1;
constexpr float HoverStepLimit = 0.1f;
constexpr float FlightGlowSeconds = 0.1f; // kept up while he flies
constexpr Vec3 HoverBob = { 0.5f, 0.1f, 0.5f };
constexpr float FollowSpeed = 12;
// Longer than a guard lasts, so that the taunt does not run out by itself.
constexpr float AlwaysSeconds = 10000;
constexpr float LeanPerStep = 1.5f;
constexpr float RageDeflections = 4; // that he leaves out in a full rage
constexpr float PathPerHurt = 0.1f;

// A missing name or control does nothing, so a step can do without slow motion. Switching off asks
// first whether it is active, which lets a state call this on its way out even if it never
// switched it on.
void SwitchSlowMotion(const char* name, bool on)
{
    SlowMotionControl* const control = name ? EntityRef<SlowMotionControl>::Find(name).Get() : nullptr;
    if (control && on)
        control->Activate();
    else if (control && control->IsActive())
        control->Deactivate();
}
}

// Gives the one function that handles a state in all its phases. The five ways to a place share
// theirs. For any other state the result is null, and RunState does nothing.
ModeMalgrithVsAldrenPt3::StateFunction ModeMalgrithVsAldrenPt3::GetStateFunction(int state)
{
    using Mode = ModeMalgrithVsAldrenPt3;
    switch (state)
    {
    case MA3_GO_TO_SLOW_MOTION:
    case MA3_GO_TO_DESTROY:
    case MA3_GO_TO_FLANK:
    case MA3_GO_TO_GUARD:
    case MA3_GO_TO_TAUNT:
        return &Mode::GoToPlace;
    case MA3_SLOW_MOTION:
        return &Mode::AttackInSlowMotion;
    case MA3_DESTROY:
        return &Mode::DestroyWalkways;
    case MA3_RECOVER:
        return &Mode::Recover;
    case MA3_ESCAPE:
        return &Mode::Escape;
    case MA3_FLANK:
        return &Mode::FlankHero;
    case MA3_GUARD:
        return &Mode::Guard;
    case MA3_WAIT:
        return &Mode::Wait;
    case MA3_QTE:
        return &Mode::PlayQTE;
    case MA3_TAUNT:
        return &Mode::TauntOnPath;
    case MA3_FLY_TO_PATH:
        return &Mode::FlyToPath;
    case MA3_FLY_ALONG_PATH:
        return &Mode::FlyAlongPath;
    case MA3_FLY_TAUNT:
        return &Mode::TauntAfterFlight;
    default:
        return nullptr;
    }
}

void ModeMalgrithVsAldrenPt3::RunState(BossPhase phase)
{
    if (const StateFunction state = GetStateFunction(m_state))
        (this->*state)(phase);
}

// ---- The way to a step's place

Vec3 ModeMalgrithVsAldrenPt3::GetPlaceOfStep()
{
    // His own position stands in for a place or path that the step lacks. GoToPlace then measures
    // a distance of 0 and skips the dash.
    const Vec3 here = m_pContext->GetPosition();
    const auto getStart = [&](const EntityRef<BezierSpline>& path)
    { return path.Get() ? path.Get()->GetPositionAt(0) : here; };
    switch (m_state)
    {
    case MA3_GO_TO_SLOW_MOTION:
        return Get<MA3SlowMo>().m_bossPlace.value_or(here);
    case MA3_GO_TO_DESTROY:
        return getStart(Get<MA3Destroy>().m_path);
    case MA3_GO_TO_GUARD:
        return Get<MA3Guard>().m_place.value_or(here);
    case MA3_GO_TO_TAUNT:
        return getStart(Get<MA3Taunt>().m_path);
    }
    // Of the states that GoToPlace serves, only MA3_GO_TO_FLANK gets here. He goes to the point of
    // the path closest to the hero, or to its middle when that cannot be found.
    const BezierSpline* const path = Get<MA3Flank>().m_path.Get();
    Vec3 hero;
    SplinePos nearest;
    if (!path)
        return here;
    if (TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &hero) &&
        path->GetClosestSplinePosition(hero, &nearest))
        return nearest.m_point;
    return path->GetPositionAt(0.5f);
}

void ModeMalgrithVsAldrenPt3::GoToPlace(BossPhase phase)
{
    // Relies on the order of the enumeration: the state that a way leads to has to come directly
    // after it.
    const int nextState = m_state + 1; // for each of these states
    if (phase == BOSS_ENTER)
    {
        m_pContext->m_acceptsTrackPlacement = false;
        const Vec3 place = GetPlaceOfStep();
        // Stands before the test of the distance, so the film also starts when he is near enough
        // to need no dash.
        if (m_state == MA3_GO_TO_DESTROY && Get<MA3Destroy>().m_pMovie)
        {
            m_movie.m_pMovie = Get<MA3Destroy>().m_pMovie;
            m_movie.Enter();
        }
        if (Distance(place, m_pContext->GetPosition()) < NearEnough)
            return SetState(nextState);
        // The boss and the effect get the same destination. m_appear is what moves him and what
        // the state waits for; the arc is set to show only its effect, for half a second.
        m_appear.m_destination = m_approachArc.m_destination = place;
        m_appear.m_moves = m_appear.m_finishesOnLanding = m_appear.m_vanishesFirst = true;
        SetBehaviour(&m_appear, 2, 1);
        m_approachArc.m_kind = BehaviourBossFlitstrideArc::ONLY_EFFECT;
        m_approachArc.m_travelSeconds = 0.5f;
        m_approachArc.m_scatter = 0;
        AddBehaviour(&m_approachArc, 2, 2);
        AddBehaviour(&m_facePlayer, 2, 0);
    }
    else if (phase == BOSS_LEAVE)
        ShowBoss();
    else
    {
        if (!IsOver(m_appear))
            return;
        // He now stands elsewhere, so the float has to take up his new position before the next
        // state hovers with it.
        m_float.StartFromBossPosition();
        SetState(nextState);
    }
}

// ---- Slow motion, and destruction

void ModeMalgrithVsAldrenPt3::AttackInSlowMotion(BossPhase phase)
{
    const MA3SlowMo& step = Get<MA3SlowMo>();
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_cast, 2, 2);
        SetUpCast(SPELL_USE_ATTACK, "IntoWalkingCast", 10);
        Vec3 hero;
        // Without a target there is nothing to aim at, and the step ends before slow motion is
        // switched on.
        if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &hero))
            return EndStep();
        m_cast.AimAt(hero);
        SwitchSlowMotion(step.m_pSlowMotion, true);
    }
    else if (phase == BOSS_LEAVE)
    {
        // Done on leaving and not where the step ends, so that the regions are also activated when
        // the state is cut short.
        step.ActivateRegions(MA3Moment::End);
        SwitchSlowMotion(step.m_pSlowMotion, false);
    }
    else
    {
        if (IsOver(m_cast))
            EndStep();
    }
}

void ModeMalgrithVsAldrenPt3::DestroyWalkways(BossPhase phase)
{
    // Casts at the step's walkways one after another. m_destroyed counts those begun and is also
    // the index of the next.
    MA3Destroy& step = Get<MA3Destroy>();
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_cast, 2, 2);
        SetUpCast(SPELL_USE_ATTACK_LARGE, "ThrowPlayerBackFast", 1);
        AddBehaviour(&m_faceTarget, 2, 0);
        AddHover();
        m_float.StartSplineBackAndForth(step.m_path);
        m_float.m_splineSeconds = step.m_pathSeconds;
        m_float.m_bobAmplitudes = {};
        m_destroyed = 0;
        step.m_interruptible = false;
        return;
    }
    if (phase == BOSS_LEAVE)
    {
        ResumeHover();
        step.ActivateRegions(MA3Moment::End);
        // Other states share m_float, so the sway that was cleared on entering is put back.
        m_float.m_bobAmplitudes = HoverBob;
        return;
    }
    // He can be interrupted only from the update after his second cast has begun.
    if (m_destroyed > 1)
        step.m_interruptible = true;
    // The first walkway does not wait for a cast to finish. With two of them he aims at the first,
    // at the second when that cast is done, and leaves when the second is done too.
    if (m_destroyed == 0 || IsBehaviourFinished(&m_cast))
    {
        // Tested only between casts, so the last one is complete before he recovers. A step
        // without walkways ends in its first update.
        if (m_destroyed == step.m_walkwayCount)
            return step.m_recoverySeconds != 0 ? SetState(MA3_RECOVER) : EndStep();
        ResetBehaviour(&m_cast);
        const char* const name = step.m_walkways[m_destroyed++];
        // A walkway that cannot be found still takes its turn, with the aim left as it was.
        const auto walkway = EntityRef<DestructableCover>::Find(name ? name : "");
        if (const DestructableCover* const cover = walkway.Get())
        {
            m_cast.AimAt(cover->GetStageCentre(cover->m_currentStage));
            m_faceTarget.m_target = walkway.GetHandle();
        }
    }
    UpdateBehaviours();
}

void ModeMalgrithVsAldrenPt3::Recover(BossPhase phase)
{
    const MA3Destroy& step = Get<MA3Destroy>();
    if (phase == BOSS_ENTER)
    {
        // The behaviour for deflecting is borrowed here as a timed animation, whose end is the end
        // of his recovery.
        m_deflect.m_kind = BehaviourBossAnimate::TIMED;
        m_deflect.m_pAnimation = "RecoverCycle";
        m_deflect.m_seconds = step.m_recoverySeconds;
        AddBehaviour(&m_deflect, 4, 1);
        // Takes a hit from before this state, so that it is not mistaken for a new one below.
        TakeHit();
        SetVulnerable(true);
    }
    else if (phase == BOSS_LEAVE)
        SetVulnerable(false);
    else
    {
        // The end of the time is tested before the hit. If both fall into one frame, he gets away
        // unharmed and the step ends.
        if (IsOver(m_deflect))
            return EndStep();
        if (!TakeHit())
            return;
        TakeDamage(step.m_hitDamage);
        SetState(MA3_ESCAPE);
    }
}

void ModeMalgrithVsAldrenPt3::Escape(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        // Has to come before the next line, which takes m_walkway as the destination.
        ChooseEscapeWalkway();
        m_escapeArc.m_destination = m_walkway;
        m_escapeArc.m_pTakeOffAnimation = "GetHit";
        m_escapeArc.m_pLandingAnimation = "FlitstrideIn";
        SetBehaviour(&m_escapeArc, 2, 1);
    }
    else if (phase == BOSS_LEAVE)
    {
        // Also reached when the state is left before the arc is over, so he does not stay hidden.
        ShowBoss();
        ResumeHover();
    }
    else
    {
        if (IsOver(m_escapeArc))
            EndStep();
    }
}

// ---- Flanking

void ModeMalgrithVsAldrenPt3::FlankHero(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        BeginFlank();
    else if (phase == BOSS_UPDATE)
        UpdateFlank();
    else
    {
        ResumeHover();
        SetVulnerable(false);
        m_pStep->ActivateRegions(MA3Moment::End);
    }
}

void ModeMalgrithVsAldrenPt3::BeginFlank()
{
    MA3Flank& step = Get<MA3Flank>();
    const float now = ScaledNow();
    SetBehaviour(&m_facePlayer, 2, 0);
    AddHover();
    // Either his health decides how far along the path he is, or he follows the target along it.
    // In the first case he starts at fraction 0, and his present health is the zero point for the
    // share that UpdateFlank works out.
    if (step.m_followsHealth)
    {
        m_float.m_mode = BehaviourFloatToLocation::EASE_ALONG;
        m_float.m_spline = step.m_path;
        m_float.m_fraction = m_float.m_targetFraction = 0;
        m_float.m_finishesAtEnd = !step.m_staysAtEnd;
        step.m_startHealth = m_pContext->m_pBoss->m_health;
    }
    else
        m_float.StartFollowTarget(step.m_path);

    AddBehaviour(&m_cast, 2, 2);
    SetUpCast(SPELL_USE_ATTACK, "IntoCast", RandIntBetween(step.m_minShots, step.m_maxShots));
    AddDeflection(1);
    m_pContext->m_incomingSpellRadius = 2;
    m_flankTaunt.m_pAnimation = "Taunt1";
    AddBehaviour(&m_flankTaunt, 2, 2);
    StopBehaviour(&m_flankTaunt); // until it is time
    SetVulnerable(true);

    // All times count from the same moment. m_stepTime does not end the step but marks it as used,
    // and m_attackTime holds back the next round of casts, not the one added above.
    m_stepTime = now + step.m_useUpSeconds;
    m_tauntTime = now + step.m_tauntInterval;
    m_attackTime = now + step.m_minPause;
    m_flankStart = now;
    m_tauntArmed = true;
    m_rage = 0;
}

void ModeMalgrithVsAldrenPt3::UpdateFlank()
{
    MA3Flank& step = Get<MA3Flank>();
    // Negative while the end health lies below the start. From 80 down to 40 it is -40, and at 60
    // the fraction is -20 / -40 = 0.5. If he was already at or below the end, that division is
    // avoided, and each update in which he was hurt moves him on by PathPerHurt.
    const float range = step.m_endHealth - step.m_startHealth;
    if (step.m_followsHealth && range < 0)
        m_float.m_targetFraction = (m_pContext->m_pBoss->m_health - step.m_startHealth) / range;
    else if (step.m_followsHealth && m_wasHurt)
        m_float.m_targetFraction += PathPerHurt;
    UpdateBehaviours();

    // He leans into his way.
    Matrix44& world = m_pContext->m_pBoss->m_worldMatrix;
    // Only x and z of the second row are replaced, so the lean grows with the step: 0.1 gives
    // 0.15. The row is not brought back to length 1.
    world.SetRow(1, { LeanPerStep * m_float.m_smoothedStep.x, world.GetRow(1).y,
                      LeanPerStep * m_float.m_smoothedStep.z });

    Vec3 hero;
    // Without a target the rest of the frame is left out: he neither attacks nor grows angrier,
    // and the step does not end.
    if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &hero))
        return;
    if (!step.IsHeroThere(hero))
        return EndStep();
    UpdateFlankTaunt();
    // On a path that follows his health this happens only if m_staysAtEnd is off, as BeginFlank
    // derives m_finishesAtEnd from it.
    if (IsBehaviourFinished(&m_float))
        return EndStep();
    UpdateFlankAttack();
    // The attack above still uses the rage of the last frame, the deflection below the new one.
    // The cast to a whole number cuts off the rest: a rage of 0.5 gives 2, 0.7 also 2, and only a
    // full one 4.
    UpdateRage();
    UpdateDeflection(static_cast<int>(RageDeflections * m_rage));
    if (ScaledNow() > m_stepTime)
        step.m_used = true; // he goes on with it
}

// A hit ends it, and whatever he casts.
void ModeMalgrithVsAldrenPt3::UpdateFlankTaunt()
{
    const float now = ScaledNow();
    // Besides the time, an attack must have begun since the last taunt, since m_tauntArmed is
    // cleared below and set again by UpdateFlankAttack.
    if (now > m_tauntTime && m_tauntArmed && IsBehaviourFinished(&m_flankTaunt))
    {
        ResetBehaviour(&m_flankTaunt);
        m_flankTaunt.m_cycles = 1;
    }
    if (!IsBehaviourRunning(&m_flankTaunt))
        return;
    SetVulnerable(true);
    // Pushed on in each frame of the taunt, so the interval counts from its last one. Rage
    // stretches it: 10 seconds become 20 at 0.5 and 30 at 1.
    m_tauntTime = now + Get<MA3Flank>().m_tauntInterval * (1 + 2 * m_rage);
    if (m_wasHurt)
    {
        StopBehaviour(&m_flankTaunt);
        StopBehaviour(&m_cast);
        ShowHit(1);
        // The next attack waits until the hit has faded.
        m_hitPauseEnd = m_attackTime = m_hitFadeTime;
    }
    m_tauntArmed = false;
}

// Starts a new round of casts when the last is over and the pause has passed. While a round runs
// the pause is drawn afresh each frame, so it counts from the end of the round. A full rage halves
// it: 2 to 4 seconds become 1 to 2.
void ModeMalgrithVsAldrenPt3::UpdateFlankAttack()
{
    const MA3Flank& step = Get<MA3Flank>();
    if (IsBehaviourFinished(&m_cast) && ScaledNow() > m_attackTime)
    {
        ResetBehaviour(&m_cast);
        // The factor is cut to a whole number: 1 for a rage below 0.5, 2 from there on, 3 only at
        // 1. Four shots thus become eight, then twelve.
        SetUpCast(SPELL_USE_ATTACK, "IntoCast",
                  RandIntBetween(step.m_minShots, step.m_maxShots) * static_cast<int>(1 + 2 * m_rage));
        m_tauntArmed = true;
    }
    else if (IsBehaviourRunning(&m_cast))
        m_attackTime = ScaledNow() + RandFloat(step.m_minPause, step.m_maxPause) * (1 - 0.5f * m_rage);
}

void ModeMalgrithVsAldrenPt3::UpdateRage()
{
    const MA3Flank& step = Get<MA3Flank>();
    // A duration of 0 gives a whole share, which means full rage at once.
    const auto getShare = [](float seconds, float all) { return all > 0 ? seconds / all : 1; };
    // Under fire the rage is set from the time since the flanking began: 10 seconds of 20 make
    // 0.5, whatever it was before. Otherwise it grows by the share of this step.
    m_rage = m_pContext->IsSpellIncoming()
                 ? getShare(ScaledNow() - m_flankStart, step.m_rageSecondsUnderFire)
                 : m_rage + getShare(g_gameClock.m_scaledStepSeconds, step.m_rageSeconds);
    // The factors for shots, pauses and deflections count on a rage of at most 1.
    m_rage = std::min(m_rage, 1.0f);
}

// ---- Guarding, and waiting

void ModeMalgrithVsAldrenPt3::Guard(BossPhase phase)
{
    const MA3Guard& step = Get<MA3Guard>();
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_facePlayer, 2, 0);
        AddHover();
        m_float.m_mode = BehaviourFloatToLocation::TO_POINT;
        m_float.m_destination = step.m_place.value_or(m_pContext->GetPosition());
        m_float.SetTauntAnimation();
        QueueTauntLine();
        m_pContext->m_range = step.m_range;
        // m_range is set just before, as this condition depends on it: he repels only a target
        // within range.
        AddBehaviour(&m_cast, 4, 2, [](const BossContext& context) { return context.IsTargetInRange(); });
        SetUpCast(SPELL_USE_REPEL, "AttackPlayerFast", 5);
        m_guardTaunt.m_kind = BehaviourBossAnimate::TIMED;
        m_guardTaunt.m_pAnimation = "Taunt1";
        m_guardTaunt.m_seconds = AlwaysSeconds;
        AddBehaviour(&m_guardTaunt, 1, 2);
        m_stepTime = ScaledNow() + step.m_followDelay;
        SetVulnerable(step.m_isVulnerable);
        TakeHit();
        m_guardWasHit = false;
        return;
    }
    if (phase == BOSS_LEAVE)
    {
        ResumeHover();
        SetVulnerable(false);
        step.ActivateRegions(MA3Moment::End);
        return;
    }
    UpdateBehaviours();
    if (step.m_follows && ScaledNow() >= m_stepTime)
    {
        // The target's place is written straight into the destination, anew in each frame, so he
        // keeps after a moving hero. Without a target the frame ends here, before the tests for a
        // hit and for the end.
        if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &m_float.m_destination))
            return;
        m_float.m_mode = BehaviourFloatToLocation::TO_POINT;
        m_float.m_speed = FollowSpeed;
        // A float that has arrived no longer runs. Without a fresh start he would stay at the
        // first place that he reached.
        if (!IsBehaviourRunning(&m_float))
            ResetBehaviour(&m_float);
    }
    // TakeHit stands first, so it is called even for a boss who cannot be hurt. m_guardWasHit is
    // set only by a hit that counts, and lets just the first of a guard do damage.
    if (TakeHit() && step.m_isVulnerable && !std::exchange(m_guardWasHit, true))
    {
        TakeDamage(step.m_hitDamage);
        m_stepTime = ScaledNow(); // he follows now
    }
    // Begins the casts again when they are used up, for as long as the guard lasts.
    if (IsBehaviourFinished(&m_cast))
        ResetBehaviour(&m_cast);
    if (!step.IsHeroInRegion())
        EndStep();
}

void ModeMalgrithVsAldrenPt3::Wait(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_facePlayer, 2, 0);
        AddHover(2);
        m_float.m_mode = BehaviourFloatToLocation::TO_POINT;
        m_float.m_destination = m_pContext->GetPosition();
        // The destination is where he already is, so the float would otherwise be finished as soon
        // as it began.
        m_float.m_finishesAtEnd = false;
        m_float.SetTauntAnimation();
        QueueTauntLine();
        AddDeflection(3);
    }
    else if (phase == BOSS_LEAVE)
        ResumeHover();
    else
    {
        // Nothing here ends the step. He waits until the state is changed from elsewhere.
        UpdateBehaviours();
        UpdateDeflection();
    }
}

// ---- Quick-time events. The behaviours of before stay as they are.

void ModeMalgrithVsAldrenPt3::PlayQTE(BossPhase phase)
{
    // A step without a film ends in its first update, any other as soon as its film no longer
    // plays.
    const MA3QTEControl& step = Get<MA3QTEControl>();
    if (phase == BOSS_ENTER)
    {
        if (step.m_pMovie)
            m_pContext->PlayScene(step.m_pMovie);
        // On only for the event, and taken back on leaving.
        m_pContext->m_acceptsTrackPlacement = true;
    }
    else if (phase == BOSS_LEAVE)
    {
        step.ActivateRegions(MA3Moment::End);
        m_pContext->m_acceptsTrackPlacement = false;
    }
    else if (!step.m_pMovie || !CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(step.m_pMovie)))
        EndStep();
}

// ---- Taunts

void ModeMalgrithVsAldrenPt3::TauntOnPath(BossPhase phase)
{
    MA3Taunt& step = Get<MA3Taunt>();
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_facePlayer, 2, 0);
        AddHover();
        m_float.StartSplineBackAndForth(step.m_path);
        m_float.m_splineSeconds = step.m_pathSeconds;
        m_float.SetTauntAnimation();
        QueueTauntLine();
        m_stepTime = ScaledNow() + step.m_seconds;
        TakeHit();
        // A boss who can be hurt is driven to escape by the first hit. Any other deflects, and
        // leaves only when his time is up and the hero is gone.
        if (step.m_isVulnerable)
            SetVulnerable(true);
        else
            AddDeflection(2);
        return;
    }
    if (phase == BOSS_LEAVE)
    {
        ResumeHover();
        SetVulnerable(false);
        // Set on leaving, so the wait before the next taunt also counts from a hit that cut this
        // one short.
        step.m_readyTime = ScaledNow() + step.m_coolDown;
        step.ActivateRegions(MA3Moment::End);
        return;
    }
    UpdateBehaviours();
    // Both are needed: he goes on past his time while the hero is still in the region, and does
    // not stop early when the hero leaves it.
    if (ScaledNow() > m_stepTime && !step.IsHeroInRegion())
        EndStep();
    else if (!step.m_isVulnerable)
        UpdateDeflection();
    else if (TakeHit())
    {
        TakeDamage(step.m_hitDamage);
        SetState(MA3_ESCAPE);
    }
}

void ModeMalgrithVsAldrenPt3::FlyToPath(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        const Vec3 here = m_pContext->GetPosition();
        // Starts as his own position, so that without a path the flight still has a destination.
        SplinePos nearest = { .m_point = here };
        if (const BezierSpline* const path = Get<MA3FlyToTaunt>().m_flyPath.Get())
            path->GetClosestSplinePosition(here, &nearest);
        m_float.m_mode = BehaviourFloatToLocation::TO_POINT;
        m_float.m_destination = nearest.m_point;
    }
    FlyUnseen(phase, MA3_FLY_ALONG_PATH);
}

void ModeMalgrithVsAldrenPt3::FlyAlongPath(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        const MA3FlyToTaunt& step = Get<MA3FlyToTaunt>();
        m_float.StartSplineBackAndForth(step.m_flyPath);
        // Needs the spline that the line before sets. He joins it near where he is instead of at
        // its start.
        m_float.SnapToSpline(m_pContext->GetPosition());
        m_float.m_splineSeconds = step.m_flySeconds;
    }
    FlyUnseen(phase, MA3_FLY_TAUNT);
}

// Once the location that he floats to is set.
void ModeMalgrithVsAldrenPt3::FlyUnseen(BossPhase phase, MA3State nextState)
{
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_float, 2, 1);
        // Needed for the state to end, as the update waits for the float to be over.
        m_float.m_finishesAtEnd = true;
        m_float.m_stepLimit = FlightStepLimit;
        m_pContext->Hide(true);
    }
    else if (phase == BOSS_LEAVE)
    {
        ShowBoss();
        m_float.m_stepLimit = HoverStepLimit;
    }
    else
    {
        // Moved on in each update, so the glow ends by itself a tenth of a second after the last
        // one.
        m_flightGlowEnd = ScaledNow() + FlightGlowSeconds;
        if (IsOver(m_float))
            SetState(nextState);
    }
}

void ModeMalgrithVsAldrenPt3::TauntAfterFlight(BossPhase phase)
{
    MA3FlyToTaunt& step = Get<MA3FlyToTaunt>();
    if (phase == BOSS_ENTER)
    {
        SetBehaviour(&m_facePlayer, 2, 0);
        AddHover();
        m_float.StartSplineBackAndForth(step.m_tauntPath);
        m_float.m_splineSeconds = step.m_tauntPathSeconds;
        m_float.SetTauntAnimation();
        QueueTauntLine();
        TakeHit();
        AddDeflection(2);
    }
    else if (phase == BOSS_LEAVE)
    {
        ResumeHover();
        step.ActivateRegions(MA3Moment::End);
    }
    else
    {
        UpdateBehaviours();
        UpdateDeflection();
        // Ends when the hero comes nearer than m_endDistance. DistanceToTarget gives FLT_MAX
        // without a target, and he then goes on taunting.
        if (DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle) >= step.m_endDistance)
            return;
        // Set only here and not on leaving, so a taunt that was cut short is not marked as used.
        step.m_used = true;
        EndStep();
    }
}
