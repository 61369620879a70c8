/*
 * Carries out a soldier's actions: holding, moving, dodging, closing in, using cover and raising a
 * shield. RunBehaviour drives it: when the current action has ended or outlived its duration, it
 * starts the pending one or lets Decide choose, and UpdateActions then updates what is running.
 * StartAction stops the running actions before it calls a start function, which may refuse. An
 * update can end its action by clearing the running flag, and may leave a successor in m_pending
 * for the next run. Holding cover has a state machine of its own, and spell attacks keep their own
 * running flags.
 */
#include "Npc/src/Grimcloak2/SoldierActions.h"

#include "AI/AIGeometry.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Nav/GameCoverPoint.h"
#include "Npc/NpcSwitches.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cmath>

namespace
{
using Movement = GrimcloakMoveTree;

void FaceTarget(Soldier& soldier)
{
    soldier.m_movement.m_facingDir = soldier.m_sensed.m_direction;
}

void SetRunning(Soldier& soldier, GC2_ACTION action, bool running)
{
    soldier.m_actions.m_running[action] = running;
}

// ---- On his way

enum class Facing
{
    Step,
    Target,
};

// One step along his route. False once that has ended, at its goal or not: m_lastRouteResult tells.
bool TakeStep(Soldier& soldier, MoveGait gait, Facing facing = Facing::Step)
{
    Vec3 step;
    // The result is kept because false alone does not tell arrival from failure; UpdateGotoCover
    // gives up its cover point on anything but Arrived. On false the movement is left untouched,
    // so a caller that wants him to stand must say so itself.
    soldier.m_lastRouteResult = soldier.FollowRoute(&step);
    if (soldier.m_lastRouteResult != NavPathStatus::Moving)
        return false;
    Movement& movement = soldier.m_movement;
    movement.m_turnRate = soldier.GetTurnRate();
    // Where he looks and where he goes are separate: with Facing::Target he moves along the step
    // while turned to his target.
    movement.m_facingDir = facing == Facing::Target ? soldier.m_sensed.m_direction : step;
    movement.m_moveDir = step;
    switch (gait)
    {
    case MoveGait::Walk:
        movement.SetLocoMode(GC2_MOVETREE_LOCO_WALK);
        break;
    case MoveGait::Run:
        movement.SetLocoMode(soldier.m_runUnderFire ? GC2_MOVETREE_LOCO_RUNUNDERFIRE : GC2_MOVETREE_LOCO_RUN);
        break;
    case MoveGait::Strafe:
        movement.m_relaxedStrafe = false;
        movement.SetLocoMode(GC2_MOVETREE_LOCO_STRAFE);
        break;
    }
    return true;
}

// A fifth of the way that is left in each frame. His height stays, unless he would come to stand on another
// floor. Returns that way.
float PullTowards(Soldier& soldier, Vec3 place)
{
    // The share is taken per frame, not per second. From 1 unit away he is at 0.8 after one frame,
    // 0.64 after two, and below 0.1 after eleven.
    constexpr float Share = 0.2f;
    constexpr float SameFloor = 0.3f;
    const Vec3 position = soldier.GetPosition();
    // Below this difference the height drops out of the returned distance too, so a small step in
    // the floor cannot keep him from counting as arrived.
    if (std::abs(place.y - position.y) < SameFloor)
        place.y = position.y;
    // While the game clock stands still he is not moved. The distance returned below is the one
    // before this frame's pull.
    if (g_gameClock.m_scaledStepSeconds > 0)
        soldier.m_worldMatrix.SetTranslation(Lerp(position, place, Share));
    return Distance(position, place);
}

// ---- Holding

bool StartHoldAndShoot(Soldier& soldier)
{
    SoldierActions& actions = soldier.m_actions;
    const bool duels = (soldier.m_type == GC2_TYPE_DUELER || soldier.m_type == GC2_TYPE_ELITE_DUELER) &&
                       actions.m_duelState != DuelState::Close;
    actions.m_holdImmovable = false;
    // Replaces the FLT_MAX that StartAction has set. The update never ends this action by itself,
    // so this time is what lets RunBehaviour look for something else: 0.6 to 1.6 for a dueler who
    // is not close, 1 to 5 for the others.
    actions.m_duration = duels ? RandFloat(1.6f, 0.6f) : RandFloat(5, 1);
    return true;
}

void UpdateHoldAndShoot(Soldier& soldier)
{
    if (soldier.m_actions.m_holdImmovable)
        soldier.MakeImmovable();
    else
        soldier.MakeMovable();
    soldier.m_movement.Stand(soldier.m_scriptedHoldMode == ScriptedHoldMode::ShootRelaxed
                                 ? GC2_MOVETREE_LOCO_IDLE
                                 : GC2_MOVETREE_LOCO_READYIDLE);
    if (soldier.m_sensed.m_mode != TrackMode::None)
        FaceTarget(soldier);

    // These types, and scripted soldiers, keep their attack back while the player they aim at is
    // in cover, unless m_shootTargetInCover allows it.
    const bool sparesHidden =
        !soldier.m_shootTargetInCover && (soldier.m_type == GC2_TYPE_SNIPER ||
                                          soldier.m_type == GC2_TYPE_ROCKET_LAUNCHER || soldier.IsScripted());
    if (!sparesHidden || !soldier.IsTargetPlayerInCover())
        soldier.ReleaseAttack();
}

// Nothing to prepare. Both plain and scripted holding start here, and since their updates do not
// end them and the duration stays FLT_MAX, they last until another action is started or they are
// stopped.
bool StartHold(Soldier&)
{
    return true;
}

void UpdateHold(Soldier& soldier)
{
    constexpr float TurnRate = 360;
    soldier.m_movement.m_turnRate = TurnRate;
    soldier.m_movement.Stand(GC2_MOVETREE_LOCO_READYIDLE);
    FaceTarget(soldier);
}

void UpdateHoldScripted(Soldier& soldier)
{
    const auto& face = soldier.m_actions.m_face;
    soldier.m_movement.Stand();
    // Without a point to face he keeps the direction he already has.
    soldier.m_movement.m_facingDir =
        face.m_hasPoint ? (face.m_point - soldier.GetPosition()).Normalized() : soldier.GetForward();
}

// ---- Moving about

bool StartRandMove(Soldier& soldier)
{
    constexpr int GridSize = 5;
    constexpr float Nearest = 2;
    constexpr float Farthest = 5;
    const Vec3 position = soldier.GetPosition();
    Vec3 place;
    SpatialGrid grid;
    grid.Init(1, GridSize, GridSize);
    // Five cells of 2 units make 10 across, twice Farthest. The place is filled in only if both
    // calls succeed, so it must not be read unless found is true.
    const bool found =
        grid.Build(soldier.GetCell(), position,
                   { .m_columns = GridSize, .m_rows = GridSize, .m_spacing = 2 * Farthest / GridSize }) &&
        grid.PickRandomValidCell(position, Nearest, Farthest, &soldier.m_handle, soldier.m_pSquad, &place);
    // Released on success and failure alike, which is why the result is kept in a variable instead
    // of returned at once.
    grid.Release();
    return found && soldier.PlotRouteTo(place);
}

void UpdateRandMove(Soldier& soldier)
{
    if (TakeStep(soldier, MoveGait::Strafe, Facing::Target))
        return soldier.ReleaseAttack();
    // Set whether he has arrived or the route has failed; either way he shoots from where he has
    // come to stand. RunBehaviour takes it up on its next run.
    soldier.m_actions.m_pending = GC2_ACTION_HOLD_AND_SHOOT;
    soldier.m_navPath.Reset();
    SetRunning(soldier, GC2_ACTION_RAND_MOVE, false);
}

// Where his selector wants him; false while it is content with where he stands.
bool GetWantedPlace(const Soldier& soldier, Vec3* out)
{
    // A position alone is not enough: the selector must also have settled on it, or he would set
    // out for a place that may still change.
    const PositionSelector& selector = soldier.m_places.m_selectors[soldier.m_places.m_used];
    return selector.GetPosition(out) && selector.IsSettled();
}

bool StartGotoObjective(Soldier& soldier)
{
    Vec3 place;
    // Each start goes back to strafing, so another gait holds for one trip only.
    soldier.m_actions.m_objectiveGait = MoveGait::Strafe;
    return GetWantedPlace(soldier, &place) && soldier.PlotRouteTo(place);
}

// Some cast as they run, others turn to their target.
bool ShootsInStride(const Soldier& soldier)
{
    // For these behaviours a running Torpex attack makes UpdateGotoObjective face him along his
    // step instead of towards his target.
    switch (soldier.m_actions.m_behaviour)
    {
    case BEHAVIOUR_DUELER:
    case BEHAVIOUR_ELITE_DUELER:
    case BEHAVIOUR_COVER:
    case BEHAVIOUR_ELITE_COVER:
    case BEHAVIOUR_HIGH_COVER:
    case BEHAVIOUR_VEXHOLT:
        return soldier.m_actions.m_attackSpell == SPELL_TORPEX && soldier.IsAttackRunning();
    default:
        return false;
    }
}

void UpdateGotoObjective(Soldier& soldier)
{
    constexpr float SameGoal = 1;
    const MoveGait gait = soldier.m_walk ? MoveGait::Walk : soldier.m_actions.m_objectiveGait;
    const bool facesTarget = gait == MoveGait::Strafe && !ShootsInStride(soldier);
    Vec3 place;
    Vec3 goal;
    // The order matters: the goal is checked before the step, so he takes none towards a place
    // that is no longer wanted. If the selector's place has shifted by 0.8 he walks on; at 1.5 the
    // action ends, and Decide may start it again with a new route.
    if (!GetWantedPlace(soldier, &place) ||
        (soldier.m_navPath.GetTarget(&goal) && Distance(goal, place) > SameGoal) ||
        !TakeStep(soldier, gait, facesTarget ? Facing::Target : Facing::Step))
        return soldier.EndGotoObjective();
    soldier.ReleaseAttack();
}

bool StartGotoLos(Soldier& soldier)
{
    // The route leads to the target itself, but UpdateGotoLos ends it as soon as he can see him.
    return soldier.HasTarget() && soldier.PlotRouteTo(soldier.m_sensed.m_position);
}

// Who crouches behind a wall shows less of himself than his top point says.
bool IsTargetCrouching(const GDBHandle& target)
{
    // Another soldier counts as crouching only in the hidden state of his cover, not while he aims
    // out or shoots. The player is judged by his own cover states, where leaving and breaking
    // cover do not count.
    if (const Grimcloak2* const other = EntityRef<Grimcloak2>(target).Get())
        return Soldier::Of(other).GetCoverState() == GC2_COVER_HIDDEN;
    const Player* const player = PlayerMgr::FindPlayer(target);
    return player && player->IsInCoverType2() && !player->IsInCoverSubState6To8() &&
           player->m_cover.m_subState != COVER_LEAVE && player->m_cover.m_subState != COVER_BREAK;
}

bool SeesTarget(Soldier& soldier)
{
    // The entry is looked up anew each time, as the target may have gone since he was sensed;
    // without one he is not seen.
    const TargetEntry* const target = TargetMgr::FindTarget(&soldier.m_sensed.m_handle);
    Vec3 eye;
    Vec3 top;
    if (!target || !target->m_pTargetable->GetTopPoint(&top) || !soldier.m_targetable.GetTopPoint(&eye))
        return false;
    // Raising the end of the line lets it pass over the wall the target crouches behind, so that
    // he does not have to be run down to count as seen.
    if (IsTargetCrouching(target->m_handle))
        top += WorldUp;
    return TargetMgr::HasLineOfSight(eye, top, soldier.GetCell(), target);
}

void UpdateGotoLos(Soldier& soldier)
{
    // Sight is tested first, so in the frame in which he sees his target he takes no further step.
    // The rest of the route is cleared by StopActions when the next action starts.
    if (SeesTarget(soldier) || !TakeStep(soldier, MoveGait::Run))
        SetRunning(soldier, GC2_ACTION_GOTO_LOS, false);
    soldier.ReleaseAttack();
}

bool StartMoveToPos(Soldier& soldier)
{
    auto& move = soldier.m_actions.m_move;
    // The request is used up only once a route has been found; a refused start leaves m_isSet as
    // it was. Being there already is a refusal too, and StartMoveTo has noted Arrived for that
    // case.
    if (!move.m_isSet || soldier.IsWithinArrivalRadius(move.m_target) || !soldier.PlotRouteTo(move.m_target))
        return false;
    move.m_isSet = move.m_holdOnArrival = false;
    move.m_gait = MoveGait::Run;
    return true;
}

void UpdateMoveToPos(Soldier& soldier)
{
    const auto& move = soldier.m_actions.m_move;
    // While this is set he stands and the action stays running, without asking for another step.
    if (move.m_holdOnArrival)
        soldier.m_movement.Stand();
    else if (!TakeStep(soldier, soldier.m_walk ? MoveGait::Walk : move.m_gait))
    {
        // TakeStep changes no pose when it returns false, so without this he would keep his last
        // walking or running mode.
        soldier.m_movement.Stand();
        SetRunning(soldier, GC2_ACTION_MOVE_TO_POS, false);
    }
    soldier.ReleaseAttack();
}

// ---- Dodging

bool StartDodge(Soldier& soldier)
{
    if (!soldier.HasTarget())
        return false;
    // Left or right by an even chance.
    soldier.m_movement.Stand(RandChance(0.5f) ? GC2_MOVETREE_LOCO_ROLL_LEFT : GC2_MOVETREE_LOCO_ROLL_RIGHT);
    soldier.MakeMovable();
    // The extra bit stays on the body for the length of the roll; EndDodge puts back the plain
    // mask.
    soldier.m_pBody->m_collisionMask = soldier.m_bodyMask | COLLISION_NO_SPELLS;
    // m_dodging does not tell yet whether the roll is over or has not begun, so the update first
    // waits to see it true.
    soldier.m_actions.m_dodgeStarted = false;
    return true;
}

void UpdateDodge(Soldier& soldier)
{
    // The roll has to be seen running before its end counts: false, true, false ends the dodge,
    // while the first false alone does nothing.
    if (soldier.m_movement.m_dodging)
        soldier.m_actions.m_dodgeStarted = true;
    else if (soldier.m_actions.m_dodgeStarted)
        soldier.EndDodge();
}

// ---- Closing in

// The free cell under the target, or one beside it.
bool FindMeleePoint(const Soldier& soldier, Vec3* out)
{
    const Vec3& target = soldier.m_sensed.m_position;
    const NavData* const grid = NavMgr::FindNavDataNear(target, soldier.GetCell());
    NavCell cell;
    // Fails where there is no grid near the target or he stands outside it.
    if (!grid || !grid->WorldToCell(target, &cell))
        return false;
    if (grid->IsCellWalkable(cell))
        return grid->GetCellPosition(cell, out);
    // Takes the first walkable cell of the nine, starting at column -1 and row -1, not the
    // nearest. The middle one comes up again but has just been found blocked.
    for (int column = -1; column <= 1; ++column)
        for (int row = -1; row <= 1; ++row)
            if (const NavCell beside = cell + NavCell{ column, row }; grid->IsCellWalkable(beside))
                return grid->GetCellPosition(beside, out);
    return false;
}

bool StartMelee(Soldier& soldier)
{
    auto& melee = soldier.m_actions.m_melee;
    Vec3 point;
    if (!FindMeleePoint(soldier, &point) || !soldier.PlotRouteTo(point))
        return false;
    // Only after a route is known, so that a refused melee does not cost him a running attack.
    soldier.StopAttack();
    // Start point for UpdateMelee: the goal, no way covered yet, and the position from which the
    // first stretch is measured.
    melee = { point, 0, soldier.GetPosition() };
    return true;
}

void EndMelee(Soldier& soldier)
{
    // Goes with every end of a melee. When StopActions cuts one short instead, EndGotoCover and
    // EndAegisca clear the same route and shield flags.
    soldier.m_navPath.Reset();
    soldier.m_movement.m_shieldActive = soldier.m_movement.m_shieldRaising = false;
    SetRunning(soldier, GC2_ACTION_MELEE, false);
}

void UpdateMelee(Soldier& soldier)
{
    constexpr float LongestWay = 20;
    constexpr float Rest = 5;
    constexpr float TargetHasMoved = 3;
    auto& melee = soldier.m_actions.m_melee;
    const TargetTrack& target = soldier.m_sensed;
    // Having reached his target, or lost him, he raises his shield next.
    if (!soldier.HasTarget() || target.m_distance <= MeleeReach)
    {
        soldier.m_actions.m_pending = GC2_ACTION_AEGISCA;
        return EndMelee(soldier);
    }

    // Adds up the ground he really covers, frame by frame, not the distance from his start.
    // Running in circles behind a target therefore uses up the 20 units as well.
    melee.m_travelled += Distance(soldier.GetPosition(), melee.m_lastPosition);
    melee.m_lastPosition = soldier.GetPosition();
    if (melee.m_travelled > LongestWay)
    {
        // Measured on the unscaled clock, so slowed game time does not lengthen the rest.
        soldier.m_actions.m_meleeCooldownUntil = UnscaledNow() + Rest;
        soldier.m_actions.m_pending = GC2_ACTION_HOLD_AND_SHOOT;
        return EndMelee(soldier);
    }

    soldier.m_lookTarget = target.m_handle;
    // Writes the new point into melee.m_point, so that later frames measure the target's movement
    // from there.
    const auto goesAfterHim = [&]
    { return FindMeleePoint(soldier, &melee.m_point) && soldier.PlotRouteTo(melee.m_point); };
    // The step comes first, so a new route is followed from the next frame on. A target 2 units
    // from the point is still approached on the old route; at 4 a new one is plotted, and the
    // melee ends if that fails. No successor is set here, so the choice falls to Decide.
    if (!TakeStep(soldier, MoveGait::Strafe, Facing::Target) ||
        (Distance(target.m_position, melee.m_point) > TargetHasMoved && !goesAfterHim()))
        EndMelee(soldier);
}

// ---- On the way to cover

// His cover, while it still serves; else he gives it up.
const GameCoverPoint* KeepCoverPoint(Soldier& soldier)
{
    // Judged against where the target is now, so a point that served when he set out can be lost
    // on the way. After null the claim on the point is already given up.
    if (soldier.IsCoverPointUsable(soldier.m_coverPoint, soldier.m_sensed.m_position))
        return EntityRef<GameCoverPoint>(soldier.m_coverPoint).Get();
    soldier.ReleaseCoverPoint();
    return nullptr;
}

bool StartGotoCover(Soldier& soldier)
{
    soldier.m_actions.m_waitForPlayer = false;
    const GameCoverPoint* const cover = KeepCoverPoint(soldier);
    if (cover && soldier.PlotRouteTo(cover->m_position))
        return true;
    // A point he cannot reach must not stay claimed by him.
    soldier.ReleaseCoverPoint();
    return false;
}

bool IsPlayerInTheWay(const Soldier& soldier, const GameCoverPoint& cover)
{
    // The player is only looked up once IsPlayerStandingAt has found him at the point. He is in
    // the way only when he is also within 2 units of the soldier.
    return NPCCombat::IsPlayerStandingAt(cover.m_position) &&
           Distance(PlayerMgr::GetCurrentPlayer()->GetPosition(), soldier.GetPosition()) < 2;
}

// Soldiers keep a wide way from the hero, but the cover beside him is free to whoever need not pass him.
void ComeBesidePlayer(Soldier& soldier, const GameCoverPoint& cover)
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    const Vec3 position = soldier.GetPosition();
    // With the cover 3 units away and the hero 5, he is ignored by the steering; with the hero at
    // 2 the wide way is kept.
    if (player && Distance(position, cover.m_position) < Distance(position, player->GetPosition()))
        soldier.m_steering.m_ignored = player->m_handle;
}

void UpdateGotoCover(Soldier& soldier)
{
    const GameCoverPoint* const cover = KeepCoverPoint(soldier);
    if (!cover)
        return soldier.EndGotoCover();
    ComeBesidePlayer(soldier, *cover);
    if (soldier.m_actions.m_waitForPlayer && IsPlayerInTheWay(soldier, *cover))
        soldier.m_movement.Stand();
    else if (!TakeStep(soldier, MoveGait::Run))
    {
        // Any end of the route other than arrival gives up the point as well as the action.
        if (soldier.m_lastRouteResult != NavPathStatus::Arrived)
        {
            soldier.ReleaseCoverPoint();
            return soldier.EndGotoCover();
        }
        // He takes up cover only when no attack is running. Until then he stands ready at the
        // point, turned to his target, and is drawn towards its cell position frame by frame.
        if (!soldier.IsAttackRunning())
        {
            soldier.m_actions.m_pending = GC2_ACTION_HOLD_COVER;
            return soldier.EndGotoCover();
        }
        soldier.m_movement.Stand(GC2_MOVETREE_LOCO_READYIDLE);
        FaceTarget(soldier);
        PullTowards(soldier, cover->m_cellPosition);
    }
    soldier.ReleaseAttack();
}

bool StartHopToCover(Soldier& soldier)
{
    if (!StartGotoCover(soldier)) // to know that he could walk there, too
        return false;
    // The route was only a test, and the hop does not follow it. Its success also means that the
    // cover point exists, which the lookup below relies on.
    soldier.m_navPath.Reset();
    soldier.m_movement.m_coverEntering = soldier.m_movement.m_coverTransition = false;
    soldier.StartHop(EntityRef<GameCoverPoint>(soldier.m_coverPoint).Get()->m_position);
    return true;
}

void UpdateHopToCover(Soldier& soldier)
{
    if (!soldier.UpdateHop())
        return;
    soldier.EndHop();
    SetRunning(soldier, GC2_ACTION_HOPFLITSTRIDE_TO_COVER, false);
    soldier.m_actions.m_pending = GC2_ACTION_HOLD_COVER;
    // GC2_STATE_COUNT stands for no state asked for during the hop. Any other value is applied now
    // that he has landed, and put back so that it counts once.
    if (soldier.m_stateAfterHop == GC2_STATE_COUNT)
        return;
    soldier.SetState(static_cast<GC2_STATE>(soldier.m_stateAfterHop));
    soldier.m_stateAfterHop = GC2_STATE_COUNT;
    soldier.DropEverything();
}

// One that is cut short.
void EndHopToCover(Soldier& soldier)
{
    // StopActions calls this for every change of action, so it must do nothing when no hop is
    // under way.
    if (!soldier.m_actions.m_running[GC2_ACTION_HOPFLITSTRIDE_TO_COVER])
        return;
    SetRunning(soldier, GC2_ACTION_HOPFLITSTRIDE_TO_COVER, false);
    // He is set down at the goal, not left in mid-hop. The collision body is updated after the
    // matrix, since it has to follow the new position.
    soldier.m_worldMatrix.SetTranslation(soldier.m_hop.m_target);
    soldier.UpdateCollisionBody();
    soldier.EndHop();
    soldier.m_stateAfterHop = GC2_STATE_COUNT;
}

// ---- In cover

bool IsHighCover(const Soldier& soldier)
{
    // Kinds 0 and 1 use the high cover poses; GetCoverSide also reads from them which end is open.
    return soldier.m_actions.m_cover.m_kind <= 1;
}

void StandInCover(Soldier& soldier, GC2_MOVETREE_LOCO high, GC2_MOVETREE_LOCO low)
{
    soldier.m_movement.Stand(IsHighCover(soldier) ? high : low);
}

void ClearCoverEvents(Soldier& soldier)
{
    // The cover states wait for these flags before they move on. One left over from an earlier
    // pose would let the next state pass at once, so they are cleared before a new pose is asked
    // for.
    Movement& movement = soldier.m_movement;
    movement.m_aimOutEnded = movement.m_aimReturnEnded = movement.m_coverIntoEnded = false;
}

float DrawPeekInterval(const Soldier& soldier)
{
    const auto& cover = soldier.m_actions.m_cover;
    // With a minimum of 4 and a range of 3 the interval lies between 4 and 7.
    return RandFloat(cover.m_peekMinimum + cover.m_peekRange, cover.m_peekMinimum);
}

void SetCoverState(Soldier& soldier, GC2_COVER state)
{
    soldier.m_actions.m_cover.m_states.SetState(state);
}

// 0: the open end of the wall is to his left.
float GetCoverSide(const Soldier& soldier)
{
    const auto& cover = soldier.m_actions.m_cover;
    const Vec3 forward = soldier.GetForward();
    // At a low wall the side follows from how he is turned to it, by the sign of the level cross
    // product. With the cover facing (0, 0, 1), a forward of (-1, 0, 0) gives -1 and so the left,
    // (1, 0, 0) gives 1 and so the right. Zero counts as right.
    const bool isToTheLeft = cover.m_kind == GameCoverPoint::LowKind
                                 ? cover.m_facing.z * forward.x - cover.m_facing.x * forward.z < 0
                                 : cover.m_kind == 0;
    return isToTheLeft ? 0 : 1;
}

int EnterCover(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_UPDATE)
    {
        // The side is settled before the next state asks for a pose, while he is still turned the
        // way he came.
        soldier.m_movement.m_coverSide = GetCoverSide(soldier);
        SetCoverState(soldier, GC2_COVER_INTO_HIDING);
    }
    return 0;
}

// Draws him to the wall, and returns whether he is there.
bool SettleAtWall(Soldier& soldier)
{
    constexpr float TurnRate = 360;
    constexpr float Near = 0.1f;
    constexpr float Straight = 1;
    const auto& cover = soldier.m_actions.m_cover;
    Movement& movement = soldier.m_movement;
    movement.m_facingDir = cover.m_facing;
    movement.m_turnRate = TurnRate;
    // His animations turn him only until he is in his pose.
    if (movement.m_coverIntoEnded)
        YawMatrixTowards(cover.m_facing, &soldier.m_worldMatrix, TurnRate * g_gameClock.m_scaledStepSeconds,
                         nullptr, 1);
    // PullTowards has to stay on the left of the condition: on the right it would be skipped, and
    // he would not be drawn in, for as long as he is not straight.
    return PullTowards(soldier, cover.m_position) < Near &&
           HorizontalAngleBetween(soldier.GetForward(), cover.m_facing) < Straight;
}

int GoIntoHiding(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        soldier.m_coverOffset = soldier.m_worldMatrix.TransformDirection(NpcCoverOffset);
        StandInCover(soldier, GC2_MOVETREE_HIGHCOVER_INTO, GC2_MOVETREE_LOWCOVER_INTO);
    }
    else if (phase == STATE_UPDATE && SettleAtWall(soldier) && soldier.m_movement.m_coverIntoEnded)
        SetCoverState(soldier, GC2_COVER_HIDDEN);
    // Stays set from entering the state until it is left; EndHoldCover clears it too, for a hold
    // that is cut short.
    soldier.m_enteringCover = phase != STATE_EXIT;
    return 0;
}

// Now and then he turns round, to peek out at the other end.
bool WantsToPeek(Soldier& soldier)
{
    auto& cover = soldier.m_actions.m_cover;
    if (cover.m_kind != GameCoverPoint::LowKind)
        return false;
    // Counts game time spent hiding, and returns true for a single frame before a new interval is
    // drawn. That frame asks for the turning pose.
    cover.m_peekSeconds += g_gameClock.m_scaledStepSeconds;
    if (cover.m_peekSeconds <= cover.m_nextPeek)
        return false;
    cover.m_peekSeconds = 0;
    cover.m_nextPeek = DrawPeekInterval(soldier);
    return true;
}

bool MayShootFromCover(const Soldier& soldier)
{
    const bool isMarksman = soldier.m_type == GC2_TYPE_SNIPER || soldier.m_type == GC2_TYPE_ROCKET_LAUNCHER;
    return soldier.m_shootTargetInCover || !isMarksman || soldier.IsTargetPlayerInCover();
}

int Hide(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase != STATE_UPDATE)
        return 0;
    // The result does not matter here; the call keeps him at the wall against anything that shifts
    // him.
    SettleAtWall(soldier);
    StandInCover(soldier, GC2_MOVETREE_HIGHCOVER_IDLE,
                 WantsToPeek(soldier) ? GC2_MOVETREE_LOWCOVER_TURN : GC2_MOVETREE_LOWCOVER_IDLE);
    // He stays down while a spell threatens him, and leaves hiding only if an attack is waiting to
    // be released.
    if (soldier.m_actions.m_cover.m_threatSeconds <= 0 && soldier.IsAttackWaiting() &&
        MayShootFromCover(soldier))
        SetCoverState(soldier, GC2_COVER_PREPARE_SHOOTING);
    return 0;
}

int PrepareShooting(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        ClearCoverEvents(soldier);
        StandInCover(soldier, GC2_MOVETREE_HIGHCOVER_AIMOUT, GC2_MOVETREE_LOWCOVER_AIMOUT);
    }
    else if (phase == STATE_UPDATE && soldier.m_movement.m_aimOutEnded)
    {
        // Released only once he has leaned out, and before the state changes: ShootFromCover takes
        // an attack that is not running as finished.
        soldier.ReleaseAttack();
        SetCoverState(soldier, GC2_COVER_SHOOTING);
    }
    return 0;
}

int ShootFromCover(void* owner, std::int32_t phase)
{
    constexpr float WidestLook = 45;
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        soldier.m_lookAt.m_active = false;
        soldier.m_lookAt.m_angleLimit = WidestLook;
    }
    else if (phase == STATE_UPDATE && !soldier.IsAttackRunning())
        SetCoverState(soldier, GC2_COVER_END_SHOOTING);
    return 0;
}

int EndShooting(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        ClearCoverEvents(soldier);
        StandInCover(soldier, GC2_MOVETREE_HIGHCOVER_AIMOUTRETURN, GC2_MOVETREE_LOWCOVER_AIMOUTRETURN);
    }
    else if (phase == STATE_UPDATE && soldier.m_movement.m_aimReturnEnded)
        SetCoverState(soldier, GC2_COVER_HIDDEN);
    return 0;
}

// Indexed by GC2_COVER, so the order must be that of the enumerators. GC2_COVER_NONE has no
// function.
constexpr StateFunction CoverStates[] = { nullptr,         EnterCover,     GoIntoHiding, Hide,
                                          PrepareShooting, ShootFromCover, EndShooting };
// Checks the number of entries only; a wrong order would still compile.
static_assert(std::size(CoverStates) == GC2_COVER_COUNT);

bool StartHoldCover(Soldier& soldier)
{
    auto& cover = soldier.m_actions.m_cover;
    // Manual cover has been filled in beforehand and needs no cover point. Otherwise the data of
    // the point is copied, so that the states read m_cover in both cases.
    if (!cover.m_isManual)
    {
        const GameCoverPoint* const point = EntityRef<GameCoverPoint>(soldier.m_coverPoint).Get();
        if (!point)
            return false;
        cover.m_kind = GameCoverPoint::LowKind;
        cover.m_position = point->m_position;
        cover.m_cellPosition = point->m_cellPosition;
        cover.m_facing = point->m_facing;
    }
    cover.m_threatSeconds = 0;
    SetCoverState(soldier, GC2_COVER_ENTER_COVER);
    ClearCoverEvents(soldier);
    soldier.m_movement.m_inCover = true;
    soldier.m_movement.m_coverEntering = false;
    soldier.m_movement.m_coverSide = 0;
    soldier.m_lookAt.m_active = false;
    return true;
}

void UpdateHoldCover(Soldier& soldier)
{
    constexpr float HidesFor = 2.5f;
    auto& cover = soldier.m_actions.m_cover;
    // Runs down in game time and is set back to 2.5 in each frame with a spell on its way, so he
    // hides for that long after the last one. Only Hide looks at it; it does not break off
    // shooting that has begun.
    cover.m_threatSeconds = std::max(0.0f, cover.m_threatSeconds - g_gameClock.m_scaledStepSeconds);
    GDBHandle player;
    if (PlayerMgr::GetCurrentPlayer(&player) && soldier.IsSpellIncoming(&player))
        cover.m_threatSeconds = HidesFor;
    // Manual cover is not tied to a claimed point, so it cannot be lost this way.
    if (!cover.m_isManual && !KeepCoverPoint(soldier))
        return soldier.EndHoldCover();
    if (soldier.HasTarget())
        soldier.m_lookAt.SetDirection((soldier.m_sensed.m_position - soldier.GetHeadPosition()).Normalized());
    // Set before the state runs, so that SettleAtWall can replace it with the direction of the
    // wall.
    soldier.m_movement.m_facingDir = soldier.GetForward();
    cover.m_states.Update();
}

// ---- The shield

void InitAegisca(Soldier& soldier, const NamedData& settings)
{
    // Only the default; a name in the settings takes precedence.
    const char* const usual =
        soldier.m_category == TargetCategory::Evil ? "Aegisca_Grimcloak" : "Aegisca_Aldren";
    soldier.m_actions.m_shield.m_descriptor =
        SpellsMgr::FindSpellData(settings.GetNameKeyDefault("AegiscaSubTypeName", usual), SPELL_AEGISCA);
}

bool StartAegisca(Soldier& soldier)
{
    auto& shield = soldier.m_actions.m_shield;
    // A soldier who may not shield, or whose cast fails, leaves the movement flags untouched.
    if (!soldier.m_mayShield || !SpellsMgr::CastAegisca(&shield.m_spell, shield.m_descriptor,
                                                        { .m_caster = soldier.m_handle,
                                                          .m_casterKind = soldier.m_npcType,
                                                          .m_side = soldier.m_category,
                                                          .m_aim = { &soldier.m_worldMatrix } }))
        return false;
    soldier.m_movement.m_shieldRequest = soldier.m_movement.m_shieldRaising = true;
    soldier.m_movement.m_readyTime = Movement::ReadySeconds;
    shield.m_isUp = false;
    return true;
}

void UpdateAegisca(Soldier& soldier)
{
    auto& shield = soldier.m_actions.m_shield;
    if (soldier.m_movement.m_autoFacing)
        FaceTarget(soldier);
    // The spell can end by itself; the action then ends with it.
    if (!SpellsMgr::IsSpellActive(&shield.m_spell))
        return soldier.EndAegisca();
    SpellsMgr::UpdateSpellCast(&shield.m_spell, { &soldier.m_worldMatrix });
    // m_shieldRaising was set at the start and its clearing marks the end of the gesture. m_isUp
    // makes sure that the spell is released once, not in every frame after that.
    if (!shield.m_isUp && !soldier.m_movement.m_shieldRaising)
    {
        SpellsMgr::ReleaseSpell(&shield.m_spell);
        shield.m_isUp = true;
    }
    SpellsMgr::SustainSpell(&shield.m_spell, 0);
}

// ---- All

// Where two have come to stand in each other, they part.
void MakeRoom(Soldier& soldier)
{
    constexpr float Room = 0.6f;
    constexpr float Speed = 0.5f;
    const GC2_MOVETREE_LOCO mode = soldier.m_movement.m_locoMode;
    // Only a soldier standing idle outside cover gives way; shifting one who walks, rolls or holds
    // a wall would work against his action.
    if ((mode != GC2_MOVETREE_LOCO_IDLE && mode != GC2_MOVETREE_LOCO_READYIDLE) ||
        soldier.m_movement.IsCoverPose() || soldier.m_category == TargetCategory::None)
        return;
    const Vec3 position = soldier.GetPosition();
    for (const TargetEntry& other : TargetMgr::GetTargets(soldier.m_category))
    {
        const Vec3 away = position - other.m_pTargetable->GetPosition();
        // Leaves out himself and whoever is 0.6 units away or more.
        if (other.m_handle.m_id == soldier.m_handle.m_id || away.LengthSquared() >= Room * Room)
            continue;
        const Vec3 next = position + GetLevelDirection(away, soldier.m_worldMatrix.GetRow(0)) *
                                         (Speed * g_gameClock.m_scaledStepSeconds);
        // He is not pushed to where there is no navigation data. At 60 frames a second a step is
        // about 0.008 units.
        if (NavMgr::FindNavDataAt(soldier.GetCell(), next, Room))
            soldier.m_worldMatrix.SetTranslation(next);
        // Only the first neighbour found too close counts in a frame, whether or not there was
        // room to step.
        return;
    }
}

// The start function returns false if the action cannot begin; the update runs once a frame while
// the running flag is set.
struct Action
{
    bool (*m_pfnStart)(Soldier& soldier);
    void (*m_pfnUpdate)(Soldier& soldier);
};
// Indexed by GC2_ACTION, so a new action needs its entry at the place of its enumerator.
constexpr Action Actions[] = {
    { StartHoldAndShoot, UpdateHoldAndShoot },
    { StartHold, UpdateHold },
    { StartHold, UpdateHoldScripted },
    { StartRandMove, UpdateRandMove },
    { StartGotoObjective, UpdateGotoObjective },
    { StartGotoLos, UpdateGotoLos },
    { StartDodge, UpdateDodge },
    { StartMelee, UpdateMelee },
    { StartGotoCover, UpdateGotoCover },
    { StartHopToCover, UpdateHopToCover },
    { StartHoldCover, UpdateHoldCover },
    { StartAegisca, UpdateAegisca },
    { StartMoveToPos, UpdateMoveToPos },
};
// The entries stop before GC2_ACTION_SHOOTING; that action and those after it are tracked through
// the attacks.
static_assert(std::size(Actions) == GC2_ACTION_SHOOTING);
}

void Soldier::InitActions(const NamedData& settings)
{
    m_actions = {};
    // The state machine keeps a pointer to this soldier, so he must stay at this address. It has
    // to be set up before ResetActions, which reaches it through EndHoldCover.
    m_actions.m_cover.m_states = {
        .m_pOwner = this, .m_previousState = -1, .m_stateCount = GC2_COVER_COUNT, .m_pStates = CoverStates
    };
    m_actions.m_cover.m_nextPeek = DrawPeekInterval(*this);
    for (int id = 0; id < ATTACK_COUNT; ++id)
        m_actions.m_attacks[id].Init(this, static_cast<SpellAttackId>(id), settings);
    InitAegisca(*this, settings);
    SelectTypeAttackSpell();
    ResetActions();
}

bool Grimcloak2::IsActionRunning(GC2_ACTION action) const
{
    const SoldierActions& actions = Soldier::Of(this).m_actions;
    // The attack actions have no flag in m_running, so each is answered from its own SpellAttack.
    switch (action)
    {
    case GC2_ACTION_SHOOTING:
        return Soldier::Of(this).IsShooting();
    case GC2_ACTION_TORPEX:
        return actions.m_attacks[ATTACK_TORPEX].m_running;
    case GC2_ACTION_DISARMIS:
        return actions.m_attacks[ATTACK_DISARMIS].m_running;
    case GC2_ACTION_IGNIVEX:
        return actions.m_attacks[ATTACK_IGNIVEX].m_running;
    case GC2_ACTION_DOLORIX:
        return actions.m_attacks[ATTACK_DOLORIX].m_running;
    case GC2_ACTION_SAXIFEX:
        return actions.m_attacks[ATTACK_SAXIFEX].m_running;
    case GC2_ACTION_THROWN_POTION:
        return actions.m_attacks[ATTACK_THROWN_POTION].m_running;
    default:
        // GC2_ACTION_NONE is no index and must be ruled out before the lookup.
        return action != GC2_ACTION_NONE && actions.m_running[action];
    }
}

bool Soldier::StartAction(GC2_ACTION action)
{
    // Read now, since m_current is overwritten further down.
    const bool leavesCover = m_actions.m_current == GC2_ACTION_HOLD_COVER && action != GC2_ACTION_HOLD_COVER;
    // Happens even if the new action is then refused, so after false no action is running and
    // RunBehaviour finds him free.
    StopActions();
    m_actions.m_startTime = m_actions.m_duration = 0;
    if (action >= GC2_ACTION_SHOOTING)
        return false;
    // Set before the start function, so that this can put a shorter time in its place. Left as it
    // is, the action runs until it ends itself or is stopped.
    m_actions.m_duration = FLT_MAX;
    if (!Actions[action].m_pfnStart(*this))
    {
        m_actions.m_duration = 0;
        return false;
    }
    m_actions.m_running[action] = true;
    // If he is still in a cover pose, the new action is held back until he has come out of it;
    // IsLockedInCover lifts the lock.
    m_actions.m_lock |= leavesCover && m_movement.IsCoverPose();
    m_actions.m_current = action;
    m_actions.m_startTime = UnscaledNow();
    return true;
}

void Soldier::UpdateActions()
{
    if (m_actions.m_attackActive)
        TryCombatRemark();
    for (SpellAttack& attack : m_actions.m_attacks)
        attack.Update();
    for (int action = 0; action < GC2_ACTION_SHOOTING; ++action)
        if (m_actions.m_running[action])
            Actions[action].m_pfnUpdate(*this);
    // Comes last, so that it works from the position the actions have just given him.
    MakeRoom(*this);
}

void Soldier::StopActions()
{
    // Has effects even without a dodge: it leaves him immovable and standing, so an action that
    // needs him otherwise must set that in its start or update.
    EndDodge();
    EndHopToCover(*this);
    EndHoldCover();
    EndAegisca();
    EndGotoCover(); // and with it any route
    // m_isSet is left alone, because StartMoveTo sets it before StartAction comes through here.
    m_actions.m_move.m_holdOnArrival = false;
    // Must come last: the ends of the hop and of holding cover look at their flags to see whether
    // there is anything to undo. It also ends the actions without an end of their own above, such
    // as the random move.
    m_actions.m_running = {};
}

void Soldier::ResetActions()
{
    m_actions.m_behaviour = BEHAVIOUR_DUELER;
    m_actions.m_pending = m_actions.m_current = GC2_ACTION_NONE;
    m_actions.m_startTime = m_actions.m_duration = 0;
    StopActions();
    StopAllAttacks();
}

void Soldier::SelectBehaviour(SoldierBehaviour behaviour)
{
    StopActions();
    StopAllAttacks();
    m_actions.m_behaviour = behaviour;
    // With no duration left he counts as free, and the new behaviour can choose on the next run.
    m_actions.m_duration = m_actions.m_shotInterval = 0;
    ResetBehaviour();
}

void Soldier::RunBehaviour()
{
    if (IsLockedInCover())
        return;
    UpdateBehaviour();
    const GC2_ACTION current = m_actions.m_current;
    const bool isAtLeisure = UnscaledNow() - m_actions.m_startTime >= m_actions.m_duration ||
                             current == GC2_ACTION_NONE || !m_actions.m_running[current];
    // A pending action goes first; if it is refused, Decide chooses in the same frame.
    if (isAtLeisure && !StartPendingAction())
        Decide();
    // Asked again because StartAction may just have set the lock. The new action then waits,
    // though it already counts as running.
    if (!m_actions.m_lock)
        UpdateActions();
}

bool Soldier::IsLockedInCover()
{
    // Not a mere question: it drops the lock as soon as the cover pose is over, and cannot set it.
    m_actions.m_lock = m_actions.m_lock && m_movement.IsCoverPose();
    return m_actions.m_lock;
}

bool Soldier::StartPendingAction()
{
    if (m_actions.m_pending == GC2_ACTION_NONE)
        return false;
    // One that cannot start is given up, or it would keep him from everything else.
    return StartAction(std::exchange(m_actions.m_pending, GC2_ACTION_NONE));
}

bool Soldier::StartMoveTo(const Vec3& point)
{
    m_actions.m_move.m_target = point;
    m_actions.m_move.m_isSet = true;
    // That of his last way tells nothing of this one, should it not begin.
    m_lastRouteResult = IsWithinArrivalRadius(point) ? NavPathStatus::Arrived : NavPathStatus::Invalid;
    return StartAction(GC2_ACTION_MOVE_TO_POS);
}

void Soldier::EndAegisca()
{
    // Called on every change of action, so the shield falls with it unless the new action raises
    // it again.
    m_movement.m_shieldRequest = m_movement.m_shieldActive = m_movement.m_shieldRaising = false;
    SpellsMgr::CancelSpell(&m_actions.m_shield.m_spell);
    m_actions.m_shield.m_spell = {};
    m_actions.m_running[GC2_ACTION_AEGISCA] = false;
}

void Soldier::EndGotoCover()
{
    // The claim on the cover point is kept, since StartHoldCover needs it after StopActions has
    // come through here.
    m_navPath.Reset();
    m_actions.m_running[GC2_ACTION_GOTO_COVER] = m_actions.m_waitForPlayer = false;
}

void Soldier::EndHoldCover()
{
    ClearCoverEvents(*this);
    m_movement.m_inCover = false;
    // Only a hold that was really running takes its attack with it; otherwise each change of
    // action would cut off whatever he is casting.
    if (std::exchange(m_actions.m_running[GC2_ACTION_HOLD_COVER], false))
        StopAttack();
    SetCoverState(*this, GC2_COVER_NONE);
    m_lookAt.m_active = m_enteringCover = false;
}

void Soldier::EndGotoObjective()
{
    m_navPath.Reset();
    m_actions.m_running[GC2_ACTION_GOTO_OBJECTIVE] = false;
}

void Soldier::EndDodge()
{
    m_movement.m_dodging = false;
    MakeImmovable();
    // The body may be missing when this runs, so it is checked first.
    if (m_pBody)
        m_pBody->m_collisionMask = m_bodyMask;
    m_movement.Stand(m_scriptedHoldMode == ScriptedHoldMode::ShootReady ? GC2_MOVETREE_LOCO_READYIDLE
                                                                        : GC2_MOVETREE_LOCO_IDLE);
    m_actions.m_running[GC2_ACTION_DODGE] = false;
}

bool Soldier::IsTargetPlayerInCover() const
{
    GDBHandle player;
    // Compared by id, so a target other than the current player gives false even while the player
    // is in cover.
    return PlayerMgr::GetCurrentPlayer(&player) && player.m_id == m_sensed.m_handle.m_id &&
           PlayerMgr::GetCurrentPlayer()->IsInCover();
}

void Grimcloak2::SetObjectivePosition(const Vec3& position, const Quat* rotation)
{
    auto& objective = Soldier::Of(this).m_objective;
    objective.m_position = position;
    objective.m_isSet = true;
    // Without a rotation the earlier one stays in force.
    if (rotation)
        objective.m_rotation = *rotation;
}
