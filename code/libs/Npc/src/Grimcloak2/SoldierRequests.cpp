/*
 * Carries out what a script asks of a soldier, one request at a time. The Request methods end the
 * former request and fill m_scriptedRequest; StateNone then sees the new id and hands over to the
 * state function with that index in RequestStates. Such a function gets enter, update and exit
 * phases and may finish through EndScriptedRequest, which runs its exit phase and then wipes the
 * record. Leaving a state without wiping the record keeps the request alive, so StateNone begins
 * it again later. RunScriptedRequest drives holding, shooting and actions beside this.
 */
#include "Npc/src/Grimcloak2/Soldier.h"

#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"
#include "Region/RegionMovies.h"
#include "Spells/SpellsMgr.h"

#include <utility>

namespace
{
constexpr float WalksUpTo = 5;   // metres behind whom he follows; from there he runs
constexpr float WidestLook = 45; // degrees

// A hit or an action keeps him from his request, or he holds for a while before he tries again.
bool MustWait(const Soldier& soldier)
{
    // A timer of 0, as the states set it on entering, means no wait at all.
    return soldier.IsInterrupted() || UnscaledNow() < soldier.m_scriptedRequest.m_timer;
}

void Hold(Soldier& soldier)
{
    // The duration is read only after the action has started. With a duration of 3 at time 100 the
    // timer becomes 103, and at exactly 103 MustWait lets him try again.
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
    soldier.m_scriptedRequest.m_timer = UnscaledNow() + soldier.m_actions.m_duration;
}

void GoThereOrHold(Soldier& soldier)
{
    // The order of the two tests matters: a move is started only when he is not there yet. He
    // holds if he has already arrived or if the move could not start.
    if (soldier.IsWithinArrivalRadius(soldier.m_scriptedRequest.m_point) ||
        !soldier.StartMoveTo(soldier.m_scriptedRequest.m_point))
        Hold(soldier);
}

int StateNone(void* owner, std::int32_t phase)
{
    // The request id doubles as the index of the state to run. Former actions are dropped before
    // the change, so the new state does not begin with them still running.
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_UPDATE && soldier.m_scriptedRequest.m_id != GC2_SCRIPTED_REQUEST_NONE)
    {
        soldier.DropEverything();
        soldier.m_requestState.SetState(soldier.m_scriptedRequest.m_id);
    }
    return 0;
}

int StateMoveToPos(void* owner, std::int32_t phase)
{
    // Enter and exit both reset the progress, so a request broken off by a hit starts its move
    // afresh when he returns to it.
    Soldier& soldier = Soldier::Of(owner);
    ScriptedRequest& request = soldier.m_scriptedRequest;
    if (phase != STATE_UPDATE)
    {
        request.m_timer = 0;
        request.m_moving = false;
        return 0;
    }
    // IsInterrupted is also true while GC2_ACTION_MOVE_TO_POS runs. Getting past this line with
    // m_moving set therefore means that the move has ended, which is why the branches below can
    // judge its result.
    if (MustWait(soldier))
        return 0;
    if (soldier.IsWithinArrivalRadius(request.m_point))
    {
        // The facing has to be taken over before EndScriptedRequest, which wipes the record it is
        // read from.
        if (request.m_hasFacing)
            soldier.m_movement.m_facingDir = request.m_facing;
        soldier.EndScriptedRequest();
    }
    else if (std::exchange(request.m_moving, false))
    {
        // A route may count as arrived although he stands outside the arrival radius. After any
        // other result he holds, and m_moving, now cleared, lets a later update start a new move.
        if (soldier.m_lastRouteResult == NavPathStatus::Arrived)
            soldier.EndScriptedRequest();
        else
            Hold(soldier);
    }
    else if (soldier.StartMoveTo(request.m_point))
        request.m_moving = true;
    else
        Hold(soldier);
    return 0;
}

// ---- Following: he goes to the place, and waits where the other lags.

struct Followed
{
    Vec3 m_position;
    float m_distance; // along his route
    bool m_isAhead;

    // Near enough for him to go on.
    bool IsClose(float distance) const
    {
        // The sign of the distance sets the rule. With 6, a follower who is ahead is always close,
        // and one behind is close below 6 metres. With -6 the other must be ahead by at least 6;
        // being behind is never close. With 0 he must simply be ahead.
        return m_isAhead ? !(distance < 0 && m_distance < -distance) : distance >= 0 && m_distance < distance;
    }
};

void WaitForFollowed(Soldier& soldier, MoveGait gait)
{
    constexpr float WideLook = 80;
    constexpr float TurnRate = 90;
    // The move action is left in place while he stands, so that he can go on with it later.
    // StateFollowToPos takes back the hold flag, the head tracking and the wide look limit once he
    // walks.
    auto& move = soldier.m_actions.m_move;
    move.m_holdOnArrival = true;
    move.m_gait = gait;
    soldier.TrackHead(true);
    soldier.m_lookAt.m_angleLimit = WideLook;
    soldier.m_movement.m_turnRate = TurnRate;
    soldier.m_movement.Stand();
}

int StateFollowToPos(void* owner, std::int32_t phase)
{
    // The usual path is Begin, ComeNear, Wait, SetOff, Walk, with Walk falling back to Wait
    // whenever the other lags. Begin skips ComeNear if the two are already near each other.
    enum
    {
        Begin,
        ComeNear,
        Wait,
        SetOff,
        Walk,
    };
    constexpr float Near = 4;
    Soldier& soldier = Soldier::Of(owner);
    ScriptedRequest& request = soldier.m_scriptedRequest;
    // Runs on enter and on exit alike, so neither the changed place selection nor the look limit
    // outlasts this state.
    if (phase != STATE_UPDATE)
    {
        request.m_timer = 0;
        request.m_followPhase = Begin;
        soldier.m_actions.m_move.m_holdOnArrival = false; // or he would go on waiting
        soldier.m_places.m_used = Soldier::SELECT_NEAR_PLAYER;
        soldier.m_lookAt.m_angleLimit = WidestLook;
        return 0;
    }
    // The entry is looked up anew on each update, because the followed one may disappear
    // meanwhile; the request then ends wherever he is.
    const TargetEntry* const target = TargetMgr::FindTarget(&request.m_followed);
    if (!target)
    {
        soldier.StopActions();
        soldier.EndScriptedRequest();
        return 0;
    }
    Followed followed = { .m_position = target->m_pTargetable->GetPosition() };
    followed.m_isAhead = soldier.m_navPath.GetRouteDistanceTo(followed.m_position, &followed.m_distance);
    const bool isClose = followed.IsClose(request.m_followDistance);
    // The limit itself still counts as walking: 5 metres gives Walk, 5.1 gives Run.
    const MoveGait gait = followed.m_distance > WalksUpTo ? MoveGait::Run : MoveGait::Walk;
    soldier.m_lookTarget = request.m_followed;
    // The place settings hold a pointer to this field, not a copy. Writing it on each update lets
    // the centre move along with the followed one, and a local variable would be gone by the time
    // it is read.
    soldier.m_places.m_followedPosition = followed.m_position;
    if (Vec3 face; target->m_pTargetable->GetTopPoint(&face))
        soldier.m_lookAt.SetTarget(face, soldier.GetHeadPosition());

    switch (request.m_followPhase)
    {
    case Begin:
        // This is the straight distance, unlike m_distance, which is measured along the route.
        if (Distance(followed.m_position, soldier.GetPosition()) <= Near)
            request.m_followPhase = Wait;
        else
        {
            soldier.m_places.m_used = Soldier::SELECT_NEAR_FOLLOWED;
            soldier.m_places.m_settings[Soldier::SELECT_NEAR_FOLLOWED].m_pCentre =
                &soldier.m_places.m_followedPosition;
            // If the action does not start, the phase stays at Begin and the next update tries
            // again.
            if (soldier.StartAction(GC2_ACTION_GOTO_OBJECTIVE))
                request.m_followPhase = ComeNear;
        }
        soldier.m_actions.m_objectiveGait = gait;
        break;
    case ComeNear:
        soldier.m_actions.m_objectiveGait = gait;
        if (!soldier.IsActionRunning(GC2_ACTION_GOTO_OBJECTIVE))
        {
            // It does not matter here whether he got near: Wait judges the distance for itself.
            soldier.EndGotoObjective();
            request.m_followPhase = Wait;
        }
        break;
    case Wait:
        // The move is started before the other is close, since SetOff needs it running. Closeness
        // is looked at only once it runs, so at least one update passes between the start and
        // SetOff.
        if (!soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
            soldier.StartMoveTo(request.m_point);
        else if (isClose)
            request.m_followPhase = SetOff;
        // Tested even when SetOff has just been chosen, so a soldier already at the point finishes
        // instead of setting off. Otherwise he stands for this update too, and Walk lifts the
        // hold.
        if (soldier.IsWithinArrivalRadius(request.m_point))
            soldier.EndScriptedRequest(); // he need not go anywhere
        else
            WaitForFollowed(soldier, gait);
        break;
    case SetOff:
        soldier.m_actions.m_move.m_gait = gait;
        if (soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
            request.m_followPhase = Walk;
        break;
    case Walk:
        soldier.m_actions.m_move.m_holdOnArrival = false;
        soldier.m_actions.m_move.m_gait = gait;
        soldier.TrackHead(false);
        soldier.m_lookAt.m_angleLimit = WidestLook;
        // Arrival is tested first, so that reaching the point ends the request even if the other
        // has dropped behind. A move that stopped elsewhere leads back to Wait, which starts it
        // again.
        if (!soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS) &&
            soldier.m_lastRouteResult == NavPathStatus::Arrived)
            soldier.EndScriptedRequest();
        else if (!isClose || !soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
            request.m_followPhase = Wait;
        break;
    }
    return 0;
}

int StateHoldPos(void* owner, std::int32_t phase)
{
    // Never ends by itself. Whenever nothing keeps him, he goes back to the point or holds there,
    // so being driven off it is made good later.
    Soldier& soldier = Soldier::Of(owner);
    if (phase != STATE_UPDATE)
        soldier.m_scriptedRequest.m_timer = 0;
    else if (!MustWait(soldier))
        GoThereOrHold(soldier);
    return 0;
}

int StateKill(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase != STATE_ENTER)
        return 0;
    // All is done on entering, and the details of the fall are filled in before SetState, as the
    // new state may read them at once. There is no blow to take a direction from, so his own
    // forward serves.
    soldier.m_health = 0;
    soldier.m_down.m_direction = soldier.GetForward();
    soldier.m_down.m_reason = KnockOutReason::Killed;
    soldier.SetState(GC2_STATE_KO);
    return 0;
}

int StateDisflitstrideAway(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase != STATE_ENTER)
        return 0;
    soldier.m_health = 0;
    // ForGood marks a departure without return, in contrast to the ToReturn of
    // StateFlitstrideToLocation.
    soldier.m_leave.m_mode = DisflitstrideMode::ForGood;
    soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    return 0;
}

// ---- Cover near a point: one request ends there, the other keeps him in it.

int UpdateCover(Soldier& soldier, std::int32_t phase, bool stays)
{
    // Both cover requests share this search. If he stays, MustWait is true as long as he holds
    // cover, and the search starts again only after that action has ended.
    ScriptedRequest& request = soldier.m_scriptedRequest;
    if (phase != STATE_UPDATE)
    {
        request.m_timer = 0;
        return 0;
    }
    // Must come before MustWait, which also returns true while cover is held; after it, the
    // request that ends in cover would never see that he is there.
    if (!stays && soldier.IsActionRunning(GC2_ACTION_HOLD_COVER))
    {
        soldier.EndScriptedRequest();
        return 0;
    }
    soldier.m_actions.m_waitForPlayer = true;
    if (MustWait(soldier))
        return 0;
    GDBHandle cover;
    // The search is set up around the requested point before it runs. RequestMoveToCover gives no
    // radius, so the record's default applies to it.
    soldier.SetCoverSearch(CoverSetup::AtPlace, request.m_point);
    if (!NPCCombat::FindBestCoverPoint(soldier, &cover, request.m_searchRadius))
        Hold(soldier);
    else if (!soldier.ReserveCoverPoint(cover) || !soldier.StartAction(GC2_ACTION_GOTO_COVER))
    {
        // A point reserved for a walk that cannot start must be given back. Without `stays`,
        // standing at the requested point is then enough to finish, even with no cover.
        soldier.ReleaseCoverPoint();
        if (!stays && soldier.IsWithinArrivalRadius(request.m_point))
            soldier.EndScriptedRequest();
        else
            GoThereOrHold(soldier);
    }
    return 0;
}

int StateMoveToCover(void* owner, std::int32_t phase)
{
    return UpdateCover(Soldier::Of(owner), phase, false);
}

int StateHoldCover(void* owner, std::int32_t phase)
{
    return UpdateCover(Soldier::Of(owner), phase, true);
}

int StateAegisca(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    // Nothing is touched while the shield action runs, or it would be stopped and restarted on
    // each update. When it ends it is begun again, so the request lasts until another one replaces
    // it or it is cleared.
    if (phase != STATE_UPDATE || soldier.IsActionRunning(GC2_ACTION_AEGISCA))
        return 0;
    soldier.StopActions();
    if (soldier.m_mayShield)
        soldier.StartAction(GC2_ACTION_AEGISCA);
    return 0;
}

int StateIdle(void* owner, std::int32_t phase)
{
    // Has no end of its own: he stands until the request is replaced or cleared.
    if (phase == STATE_ENTER)
        Soldier::Of(owner).m_movement.Stand();
    return 0;
}

int StatePlayAnimation(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    GrimcloakMoveTree& movement = soldier.m_movement;
    ScriptedRequest& request = soldier.m_scriptedRequest;
    if (phase == STATE_UPDATE)
    {
        // While the same one still fades, it does not begin again.
        request.m_hasBegun = request.m_hasBegun || movement.RequestStateByName(request.m_name.GetText());
        // Without an animation object, or with an unknown name, no event would ever come. A
        // request that is not looped ends at once in that case, while a looped one goes on asking.
        const bool canPlay =
            soldier.m_pAnimObj && soldier.m_pAnimObj->GetStateIndex(0, request.m_name.GetText()) >= 0;
        if (!request.m_looped && (std::exchange(movement.m_genericEvent, false) || !canPlay))
            soldier.EndScriptedRequest();
        return 0;
    }
    const bool begins = phase == STATE_ENTER;
    // Has to be read before the next line clears the event. Clearing it on entering keeps an event
    // left from an earlier animation from ending this one.
    const bool isDone = !begins && !request.m_looped && movement.m_genericEvent;
    movement.m_genericEvent = false;
    movement.Stand(begins ? GC2_MOVETREE_LOCO_NONE : GC2_MOVETREE_LOCO_IDLE);
    // The call stands before `begins` on purpose: on exit "Idle" must still be requested, while
    // m_hasBegun ends up false.
    request.m_hasBegun = movement.RequestStateByName(begins ? request.m_name.GetText() : "Idle") && begins;
    if (isDone) // just as a hit came
        request = {};
    return 0;
}

int StatePlayTimeline(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    const char* const name = soldier.m_scriptedRequest.m_name.GetText();
    if (phase == STATE_ENTER)
        PlayRegionMovie(CeFrontEndMgr::FindMovieAndBind(name), MovieWithListener);
    // The movie is looked up in each phase. If none is found it counts as not playing, so the next
    // update ends the request instead of waiting forever.
    CeMovie* const movie = CeFrontEndMgr::FindMovie(name);
    const CePlayingMovie* const playing = movie ? CeFrontEndMgr::FindPlayingMovie(movie) : nullptr;
    const bool isPlaying = playing && !playing->HasEnded();
    // Stopping a running movie keeps the record, so after a hit it is played again; one that had
    // already ended is forgotten.
    if (phase == STATE_EXIT && isPlaying)
        CeFrontEndMgr::StopMovie(movie);
    else if (phase == STATE_EXIT) // it ended just as a hit came
        soldier.m_scriptedRequest = {};
    else if (phase == STATE_UPDATE && !isPlaying)
        soldier.EndScriptedRequest();
    return 0;
}

int StateFlitstrideToLocation(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    ScriptedRequest& request = soldier.m_scriptedRequest;
    auto& arrival = soldier.m_arrive;
    // He comes back to this state once he is there, or was kept from it. Another way may have ended
    // meanwhile.
    if (phase == STATE_ENTER && !(request.m_hasLeft && arrival.m_landed))
    {
        // m_hasLeft lives in the record and so survives the change of state. On the second entry,
        // with m_landed also set, this block is skipped and the next update ends the request. If
        // he was kept from landing, he leaves once more.
        request.m_hasLeft = true;
        arrival.m_landed = false;
        soldier.m_leave.m_mode = DisflitstrideMode::ToReturn;
        arrival.m_kind = FlitstrideKind::Land;
        arrival.m_position = request.m_point;
        soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    }
    else if (phase == STATE_UPDATE && std::exchange(arrival.m_landed, false))
        soldier.EndScriptedRequest();
    return 0;
}

int StateCastSpell(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    ScriptedRequest& request = soldier.m_scriptedRequest;
    if (phase == STATE_ENTER)
    {
        soldier.SetAttackSpellType(request.m_spell, -1);
        soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
    }
    else if (phase == STATE_EXIT) // a hit calls off what has not flown yet
        request.m_fired = request.m_fired && soldier.GetAttack() && soldier.GetAttack()->m_hasFlown;
    if (phase != STATE_UPDATE)
        return 0;
    // Counts only when a forced target was named and its entry no longer exists. With no forced
    // target he goes on waiting for one to appear.
    const bool isTargetGone = !soldier.HasTarget() && !soldier.m_forcedTarget.IsNone() &&
                              !GameDB::GetEntry(&soldier.m_forcedTarget);
    if (!soldier.GetAttack() || isTargetGone || (request.m_fired && !soldier.IsShooting()))
        soldier.EndScriptedRequest();
    else if (!request.m_fired && !soldier.IsAttackRunning() && NPCCombat::CanFire(soldier))
    {
        // Clears the wand light for SPELL_GLIMMEN and leaves it as it was for other spells.
        soldier.m_wandLight &= request.m_spell != SPELL_GLIMMEN;
        soldier.StartAttack();
        // Stays false if the attack did not lead to a shot, so a later update tries again.
        request.m_fired = soldier.IsShooting();
        soldier.m_actions.m_shotInterval = 0;
    }
    return 0;
}

// ---- The unlocking spell

void CastReseravo(Soldier& soldier)
{
    // The spell gets pointers to the soldier's matrix and to the target in his record. Both
    // outlast this call, and the exit phase of StateReseravo cancels the spell before the record
    // is wiped.
    ScriptedRequest& request = soldier.m_scriptedRequest;
    GrimcloakMoveTree& movement = soldier.m_movement;
    movement.m_reseravoActive = movement.m_reseravoInto = movement.m_castRequest = true;
    movement.m_reseravoFinish = false;
    movement.m_readyTime = GrimcloakMoveTree::ReadySeconds;
    SpellsMgr::CastReseravo(
        &request.m_liveSpell, SpellsMgr::FindSpellData("Reseravo_Velmira", SPELL_RESERAVO),
        { .m_caster = soldier.m_handle,
          .m_casterKind = soldier.m_npcType,
          .m_side = soldier.m_category,
          .m_aim = { .m_pCasterMatrix = &soldier.m_worldMatrix, .m_pTargetPoint = &request.m_target } });
}

int StateReseravo(void* owner, std::int32_t phase)
{
    constexpr float NarrowLook = 15;
    // He walks to the stand, casts at the target, and goes on until FinishReseravo sets m_done.
    // Then the finish flag is raised, and the request ends once m_reseravoActive has fallen.
    Soldier& soldier = Soldier::Of(owner);
    ScriptedRequest& request = soldier.m_scriptedRequest;
    GrimcloakMoveTree& movement = soldier.m_movement;
    if (phase == STATE_ENTER)
        soldier.StartMoveTo(request.m_point);
    if (phase == STATE_EXIT)
    {
        SpellsMgr::CancelSpell(&request.m_liveSpell);
        request.m_liveSpell = {};
        movement.m_reseravoFinish = true;
        movement.m_reseravoInto = movement.m_reseravoActive = movement.m_castRequest = false;
        soldier.m_lookAt.m_angleLimit = WidestLook;
    }
    if (phase != STATE_UPDATE || soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
        return 0;
    // Either being within the radius or having an arrived route is enough; otherwise the walk is
    // started again.
    if (!soldier.IsWithinArrivalRadius(request.m_point) &&
        soldier.m_lastRouteResult != NavPathStatus::Arrived)
    {
        soldier.StartMoveTo(request.m_point);
        return 0;
    }

    soldier.TrackHead(true);
    soldier.m_lookAt.m_angleLimit = NarrowLook;
    soldier.m_lookAt.SetTarget(request.m_done ? soldier.m_wandMatrix.GetTranslation() : request.m_target,
                               soldier.GetHeadPosition());
    // Must precede the cast below, which also runs when m_reseravoActive is false and would begin
    // the spell anew after it was done.
    if (!movement.m_reseravoActive && request.m_done)
    {
        soldier.EndScriptedRequest();
        return 0;
    }
    if (!movement.m_reseravoActive && !SpellsMgr::IsSpellActive(&request.m_liveSpell))
        CastReseravo(soldier);
    if (request.m_done)
    {
        movement.m_reseravoFinish = true;
        movement.m_reseravoInto = false;
    }
    SpellsMgr::UpdateSpellCast(&request.m_liveSpell, { .m_pCasterMatrix = &soldier.m_worldMatrix });
    return 0;
}

void StartHolding(Soldier& soldier)
{
    // Returns early if the right action already runs, as resetting on each call would keep
    // restarting it. A change of hold mode selects the other action and so does reset.
    const GC2_ACTION action = soldier.m_scriptedHoldMode == ScriptedHoldMode::FaceAimPoint
                                  ? GC2_ACTION_HOLD_SCRIPTED
                                  : GC2_ACTION_HOLD_AND_SHOOT;
    if (soldier.IsActionRunning(action))
        return;
    soldier.ResetActions();
    soldier.m_actions.m_running[action] = true;
}

void ShootByScript(Soldier& soldier)
{
    // A clear shot is demanded only if the script asked for it, and then also during an attack,
    // which is stopped when the line is lost.
    const bool mayShoot = !soldier.m_scriptedShootNeedsClearShot || NPCCombat::HasClearShot(soldier);
    if (soldier.IsAttackRunning())
    {
        if (!mayShoot)
            soldier.StopAttack();
    }
    else if (mayShoot)
        NPCCombat::TryStartAttack(soldier, soldier.m_scriptedShotIntervalMin,
                                  soldier.m_scriptedShotIntervalRange);
}
}

// The order must match the values of GC2_SCRIPTED_REQUEST: a request id is used directly as an
// index here, by StateNone through the state machine and by LeaveRequestState.
const StateFunction Soldier::RequestStates[] = {
    StateNone,
    StateMoveToPos,
    StateFollowToPos,
    StateHoldPos,
    StateKill,
    StateDisflitstrideAway,
    StateMoveToCover,
    StateHoldCover,
    StateAegisca,
    StateIdle,
    StatePlayAnimation,
    StatePlayTimeline,
    StateFlitstrideToLocation,
    RequestStateEscort,
    StateCastSpell,
    StateReseravo,
};

void Soldier::LeaveRequestState()
{
    // The running state is read before the fields are reset, and a pending change is dropped. The
    // record is left alone, so that StateNone can take up the same request again.
    const int state = m_requestState.GetRunningState();
    m_requestState.m_changePending = false;
    m_requestState.m_previousState = m_requestState.m_currentState = GC2_SCRIPTED_REQUEST_NONE;
    // The none state has nothing to leave, and a negative value would index before the table.
    if (state > GC2_SCRIPTED_REQUEST_NONE)
        RequestStates[state](this, STATE_EXIT);
    m_actions.m_running[GC2_ACTION_HOLD_AND_SHOOT] = false;
}

// The former request ends while its record is still there.
bool Soldier::MakeRequest(GC2_SCRIPTED_REQUEST id)
{
    // A refusal leaves the former request untouched. Callers fill in their parameters only after
    // this succeeds, since ending the former request wipes the record.
    if (!IsScripted())
        return false;
    EndScriptedRequest();
    m_scriptedRequest.m_id = id;
    return true;
}

void Soldier::EndScriptedRequest()
{
    // The exit phase comes first because it still needs the record, for example the movie to stop
    // or the spell to cancel. State functions call this from their own update, so they must not
    // rely on the record's former contents afterwards.
    LeaveRequestState();
    m_scriptedRequest = {};
}

void Soldier::RunScriptedRequest()
{
    if (IsLockedInCover())
        return;
    // Comes before IsInterrupted is asked, since an action that has just started can count as an
    // interruption. UpdateActions runs last and so also covers what was begun in this pass.
    StartPendingAction();
    if (IsScripted() && !IsInterrupted() && m_scriptedRequest.m_id == GC2_SCRIPTED_REQUEST_NONE)
        StartHolding(*this);
    if (m_scriptedShootEnabled)
        ShootByScript(*this);
    UpdateActions();
}

bool Grimcloak2::IsScriptedRequestBusy() const
{
    // Also true when he is not under script at all, so a false result means that a new request
    // would be accepted and nothing holds him up.
    return !IsScripted() || IsInterrupted() ||
           Soldier::Of(this).m_scriptedRequest.m_id != GC2_SCRIPTED_REQUEST_NONE;
}

bool Grimcloak2::IsInterrupted() const
{
    // His own walks count too, including those begun by a request; StateMoveToPos relies on that.
    // A cover hold that is queued but not yet running counts as well.
    return GetState() != GC2_STATE_SCRIPTED ||
           Soldier::Of(this).m_actions.m_pending == GC2_ACTION_HOLD_COVER ||
           IsActionRunning(GC2_ACTION_GOTO_COVER) || IsActionRunning(GC2_ACTION_HOLD_COVER) ||
           IsActionRunning(GC2_ACTION_MOVE_TO_POS) || IsActionRunning(GC2_ACTION_AEGISCA);
}

void Grimcloak2::ClearScriptedRequest()
{
    // Everything else is dropped only if no state is set to follow a hop, which GC2_STATE_COUNT
    // stands for.
    Soldier& soldier = Soldier::Of(this);
    soldier.EndScriptedRequest();
    if (soldier.m_stateAfterHop == GC2_STATE_COUNT)
        soldier.DropEverything();
}

void Grimcloak2::SetAimPoint(const Vec3& point)
{
    // Also switches the hold mode, so the next StartHolding chooses GC2_ACTION_HOLD_SCRIPTED.
    Soldier::Of(this).m_actions.m_face = { true, point };
    m_scriptedHoldMode = ScriptedHoldMode::FaceAimPoint;
}

void Grimcloak2::SetFacingDirection(const Vec3& direction)
{
    Soldier::Of(this).m_movement.m_facingDir = direction;
}

void Grimcloak2::SetAttackSpell(SpellType spell, int descriptor)
{
    Soldier& soldier = Soldier::Of(this);
    // If the spell is already set, nothing happens, and a different descriptor is ignored too.
    if (!IsScripted() || soldier.m_actions.m_attackSpell == spell)
        return;
    soldier.SetAttackSpellType(spell, descriptor);
    soldier.LoadSoundBank(spell);
}

void Grimcloak2::SetShotsToHit(int start, int cover)
{
    Soldier& soldier = Soldier::Of(this);
    soldier.m_shotsToHit = soldier.m_startShotsToHit = start;
    soldier.m_coverShotsToHit = cover;
}

void Grimcloak2::RequestMoveToPos(const Vec3& point, const Vec3* facing)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_MOVETOPOS))
        return;
    soldier.m_scriptedRequest.m_point = point;
    // A null facing means that he keeps whatever direction he has. The value is copied, so the
    // caller's vector need not outlive the call.
    soldier.m_scriptedRequest.m_hasFacing = facing;
    if (facing)
        soldier.m_scriptedRequest.m_facing = *facing;
}

void Grimcloak2::RequestFollowToPos(const Vec3& point, const GDBHandle& followed, float distance)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_FOLLOWTOPOS))
        return;
    soldier.m_scriptedRequest.m_point = point;
    soldier.m_scriptedRequest.m_followed = followed;
    // May be negative: -6 makes him wait until the other is at least 6 metres ahead; see
    // Followed::IsClose.
    soldier.m_scriptedRequest.m_followDistance = distance;
}

void Grimcloak2::RequestHoldPos(const Vec3& point)
{
    if (Soldier& soldier = Soldier::Of(this); soldier.MakeRequest(GC2_SCRIPTED_REQUEST_HOLDPOS))
        soldier.m_scriptedRequest.m_point = point;
}

void Grimcloak2::RequestKill()
{
    // Only records the request; his health is untouched until StateKill is entered.
    Soldier::Of(this).MakeRequest(GC2_SCRIPTED_REQUEST_KILL);
}

void Grimcloak2::RequestDisflitstrideAway()
{
    Soldier::Of(this).MakeRequest(GC2_SCRIPTED_REQUEST_DISFLITSTRIDEAWAY);
}

void Grimcloak2::RequestMoveToCover(const Vec3& point)
{
    if (Soldier& soldier = Soldier::Of(this); soldier.MakeRequest(GC2_SCRIPTED_REQUEST_MOVETOCOVER))
        soldier.m_scriptedRequest.m_point = point;
}

void Grimcloak2::RequestHoldCover(const Vec3& point, float searchRadius)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_HOLDCOVER))
        return;
    soldier.m_scriptedRequest.m_point = point;
    soldier.m_scriptedRequest.m_searchRadius = searchRadius;
}

void Grimcloak2::RequestAegisca()
{
    Soldier::Of(this).MakeRequest(GC2_SCRIPTED_REQUEST_AEGISCA);
}

void Grimcloak2::RequestIdle()
{
    Soldier::Of(this).MakeRequest(GC2_SCRIPTED_REQUEST_IDLE);
}

void Grimcloak2::RequestPlayAnimation(const NameKey& state, bool looped)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_PLAY_ANIMATION))
        return;
    soldier.m_scriptedRequest.m_name = state;
    soldier.m_scriptedRequest.m_looped = looped;
}

void Grimcloak2::RequestPlayTimeline(const NameKey& movie)
{
    if (Soldier& soldier = Soldier::Of(this); soldier.MakeRequest(GC2_SCRIPTED_REQUEST_PLAY_TIMELINE))
        soldier.m_scriptedRequest.m_name = movie;
}

void Grimcloak2::RequestFlitstrideToLocation(const Vec3& point)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_FLITSTRIDE_TO_SPECIFIC_LOCATION))
        return;
    soldier.m_scriptedRequest.m_point = point;
}

void Grimcloak2::RequestCastSpell(SpellType spell)
{
    if (Soldier& soldier = Soldier::Of(this); soldier.MakeRequest(GC2_SCRIPTED_REQUEST_CAST_SPELL))
        soldier.m_scriptedRequest.m_spell = spell;
}

void Grimcloak2::RequestReseravo(const Vec3& target, const Vec3& stand)
{
    Soldier& soldier = Soldier::Of(this);
    if (!soldier.MakeRequest(GC2_SCRIPTED_REQUEST_RESERAVO))
        return;
    // He walks to `stand` first, and `target` is what the spell is aimed at.
    soldier.m_scriptedRequest.m_point = stand;
    soldier.m_scriptedRequest.m_target = target;
}

void Grimcloak2::FinishReseravo()
{
    // Can set the flag but never clears it, and does nothing while he is not under script.
    // Whichever request is current receives it, and the next one starts with a fresh record.
    Soldier::Of(this).m_scriptedRequest.m_done |= IsScripted();
}
