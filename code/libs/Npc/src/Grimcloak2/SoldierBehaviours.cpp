// What each type of soldier does in a fight: how he decides when he is at leisure, and what he sees to in
// every frame.
#include "AI/Squad.h"
#include "AnimMgr/AnimObj.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Nav/GameCoverPoint.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace
{
// Holds a pair of functions for each behaviour, picked from a table by m_behaviour: one decides
// which action to start, the other watches that action, shoots, shields and ends it when it has
// served. They speak to each other through the soldier's actions, chiefly the duel and high cover
// states, the start time and the defence cooldown, and through his reserved cover point and his
// objective. An update often just stops the action or gives up the cover, and leaves the next
// choice to the deciding function. A cover search has to be set before a cover is looked for, and
// ResetBehaviour puts the states back to their beginning.
constexpr float SearchRadius = 10;
// The same limit leads a dueler into the close fight and out of it: at 3 he enters, above 3 he
// leaves.
constexpr float CloseRange = 3;
// Both the wait that a raised shield sets for duelers and the age at which DropLongShield ends
// one.
constexpr float ShieldSeconds = 4.5f;

// How long he has been at his action.
float GetActionSeconds(const Soldier& soldier)
{
    return UnscaledNow() - soldier.m_actions.m_startTime;
}

bool StartFirst(Soldier& soldier, std::initializer_list<GC2_ACTION> actions)
{
    // Stops at the first action that starts, so the list runs from the most wanted to the last
    // resort. False means that none did.
    return std::ranges::any_of(actions, [&](GC2_ACTION action) { return soldier.StartAction(action); });
}

void StopEverything(Soldier& soldier)
{
    soldier.StopActions();
    soldier.StopAllAttacks();
}

// ---- Close defence

bool MayDefend(const Soldier& soldier)
{
    // Melee and shield share one cooldown, which RestAfterShield pushes on.
    return !g_grimcloakNoCloseDefence && UnscaledNow() >= soldier.m_actions.m_meleeCooldownUntil;
}

bool TryMelee(Soldier& soldier)
{
    constexpr float Wait = 3;
    // The reach is tested only if he has a target. Starting the action comes last, so a refusal on
    // the other grounds changes nothing.
    if (!MayDefend(soldier) || (soldier.HasTarget() && soldier.m_sensed.m_distance > MeleeReach) ||
        !soldier.StartAction(GC2_ACTION_MELEE))
        return false;
    soldier.m_actions.m_duelState = DuelState::Melee;
    soldier.m_actions.m_duelWait = Wait;
    return true;
}

bool RaiseShield(Soldier& soldier)
{
    // The state changes only once the action has started. A failed attempt leaves the duel as it
    // was.
    if (!soldier.StartAction(GC2_ACTION_AEGISCA))
        return false;
    soldier.m_actions.m_duelState = DuelState::Shielding;
    soldier.m_actions.m_duelWait = ShieldSeconds;
    return true;
}

bool TryShield(Soldier& soldier)
{
    // He never breaks off his own attack for this shield, and raises it only on a clear line.
    // ShieldFromSpell is the stronger form, which does stop the attack.
    return MayDefend(soldier) && !soldier.IsAttackRunning() && soldier.IsSpellIncoming() &&
           NPCCombat::HasClearShot(soldier) && RaiseShield(soldier);
}

void DropLongShield(Soldier& soldier)
{
    if (soldier.IsActionRunning(GC2_ACTION_AEGISCA) && GetActionSeconds(soldier) > ShieldSeconds)
        soldier.EndAegisca();
}

// He does not defend himself again for so long after a shield.
void RestAfterShield(Soldier& soldier, float seconds)
{
    // Called in every frame, so the end moves along while the shield is up and MayDefend refuses
    // meanwhile. If the shield was last seen at 20 s and the rest is 5, he may defend himself
    // again at 25 s.
    if (soldier.IsActionRunning(GC2_ACTION_AEGISCA))
        soldier.m_actions.m_meleeCooldownUntil = UnscaledNow() + seconds;
}

// The ray comes last.
bool MayShoot(Soldier& soldier, const Vec3& offset = {})
{
    // A spell without an attack slot counts as running and is refused at once.
    return !soldier.IsAttackRunning() && NPCCombat::CanFire(soldier) &&
           NPCCombat::HasClearShot(soldier, offset);
}

void TryClearShot(Soldier& soldier, float interval, float extraInterval)
{
    if (MayShoot(soldier))
        NPCCombat::TryStartAttack(soldier, interval, extraInterval);
}

// ---- Duelers, and what the Vexholt does like them

// First of all he goes to his objective, then to where he sees his target.
void DecideDuel(Soldier& soldier)
{
    constexpr float Wait = 3;
    SoldierActions& actions = soldier.m_actions;
    // ToObjective counts as first too: should he have to decide again on his way, he tries for the
    // objective once more.
    const bool isFirst =
        actions.m_duelState == DuelState::Start || actions.m_duelState == DuelState::ToObjective;
    if (isFirst && soldier.m_objective.m_isSet &&
        !soldier.IsWithinArrivalRadius(soldier.m_objective.m_position) &&
        soldier.StartMoveTo(soldier.m_objective.m_position))
    {
        // Looking for a line of sight follows the walk by itself, without another decision.
        actions.m_pending = GC2_ACTION_GOTO_LOS;
        actions.m_duelState = DuelState::ToObjective;
        return;
    }
    if (isFirst)
    {
        StartFirst(soldier, { GC2_ACTION_GOTO_LOS, GC2_ACTION_GOTO_OBJECTIVE, GC2_ACTION_HOLD_AND_SHOOT });
        // The objective is spent here, whether or not he reached it. Later decisions go by the
        // target alone.
        soldier.m_objective.m_isSet = false;
    }
    else
        StartFirst(soldier, { GC2_ACTION_GOTO_OBJECTIVE, GC2_ACTION_HOLD_AND_SHOOT });
    actions.m_duelWait = Wait;
    // Set even if no action could be started, so the next decision takes the shorter list.
    actions.m_duelState = DuelState::Fighting;
}

void DecideDueler(Soldier& soldier)
{
    DecideDuel(soldier);
    // Undoes what FightClose may have left, the beam or the wide spread. It waits for a running
    // attack, because changing the spell would stop it. Elite duelers share this function and are
    // left out.
    if (soldier.m_type == GC2_TYPE_DUELER && !soldier.IsAttackRunning())
    {
        soldier.SelectAttack(SPELL_TORPEX);
        soldier.m_actions.m_aimSpread = 0;
    }
}

// What both kinds of duelers do but in the middle of a fight.
void UpdateDuelState(Soldier& soldier)
{
    SoldierActions& actions = soldier.m_actions;
    switch (actions.m_duelState)
    {
    case DuelState::ToObjective:
        // The walk is over, for whatever reason, so the objective is dropped and the fight begins.
        if (!soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
        {
            soldier.m_objective.m_isSet = false;
            actions.m_duelState = DuelState::Fighting;
        }
        break;
    case DuelState::Shielding:
        // After the wait of 4.5 s he stops, but not in the middle of an attack.
        if (!TryMelee(soldier) && GetActionSeconds(soldier) > actions.m_duelWait &&
            !soldier.IsAttackRunning())
            soldier.StopActions();
        break;
    case DuelState::Melee:
        DropLongShield(soldier);
        break;
    default:
        break;
    }
}

// Nose to nose he changes between his spells.
void FightClose(Soldier& soldier)
{
    constexpr float CloseSpread = 2;
    // Leaving while an attack runs is what makes the spells alternate between attacks and not
    // within one.
    if (TryMelee(soldier) || TryShield(soldier) || soldier.IsAttackRunning())
        return;
    SoldierActions& actions = soldier.m_actions;
    if (soldier.m_sensed.m_distance > CloseRange)
    {
        actions.m_duelState = DuelState::Fighting;
        soldier.SelectAttack(SPELL_TORPEX);
        actions.m_aimSpread = 0;
    }
    else if (NPCCombat::IsAimWithinFacing(soldier) && NPCCombat::HasClearShot(soldier))
    {
        // After Torpex comes Dolorix with no added spread, then Torpex with a spread of 2, and so
        // on. The attack is started directly here, without the intervals that TryStartAttack is
        // given elsewhere.
        const bool beamIsNext = actions.m_attackSpell == SPELL_TORPEX;
        soldier.SelectAttack(beamIsNext ? SPELL_DOLORIX : SPELL_TORPEX);
        actions.m_aimSpread = beamIsNext ? 0 : CloseSpread;
        soldier.StartAttack();
    }
}

void UpdateDueler(Soldier& soldier)
{
    constexpr float FarRange = 10;
    SoldierActions& actions = soldier.m_actions;
    // Stands before the branches so that the cooldown is kept up in each duel state.
    RestAfterShield(soldier, 5);
    if (actions.m_duelState == DuelState::Close)
        return FightClose(soldier);
    if (actions.m_duelState != DuelState::Fighting)
        return UpdateDuelState(soldier);
    if (soldier.m_sensed.m_distance <= CloseRange)
    {
        // The running attack is stopped here, and FightClose takes over at the next update.
        actions.m_duelState = DuelState::Close;
        return soldier.StopAttack();
    }
    // He runs while the target is more than 10 away and strafes from there on. The gait is chosen
    // anew in each frame.
    if (soldier.IsActionRunning(GC2_ACTION_GOTO_OBJECTIVE))
        actions.m_objectiveGait = soldier.m_sensed.m_distance > FarRange ? MoveGait::Run : MoveGait::Strafe;
    if (!TryMelee(soldier) && !TryShield(soldier))
        TryClearShot(soldier, 2, 0.75f);
}

void UpdateEliteDueler(Soldier& soldier)
{
    RestAfterShield(soldier, 5);
    // Any other playback rate lasts no longer than until this update.
    if (soldier.m_pAnimObj)
        soldier.m_pAnimObj->SetPlaybackRate(1);
    if (soldier.m_actions.m_duelState != DuelState::Fighting)
        return UpdateDuelState(soldier);
    // While the beam's heat drains he does not shoot at all. Unlike the plain dueler he has no
    // close fight.
    if (TryMelee(soldier) || TryShield(soldier) ||
        soldier.m_actions.m_attacks[ATTACK_DOLORIX].m_heat.m_draining)
        return;
    if (!MayShoot(soldier))
        return;
    // Selected only after MayShoot has found no attack running, so the change cuts none off.
    soldier.SelectAttack(SPELL_DOLORIX);
    NPCCombat::TryStartAttack(soldier, 2, 1);
}

// ---- The Vexholt: a dueler who shields himself from what comes at him

void DecideVexholt(Soldier& soldier)
{
    DuelState& state = soldier.m_actions.m_duelState;
    // The wish is granted or dropped at once: if no shield can be raised he begins the duel from
    // the start.
    if (state == DuelState::WantsShield)
    {
        if (MayDefend(soldier) && RaiseShield(soldier))
            return;
        state = DuelState::Start;
    }
    DecideDuel(soldier);
}

bool ShieldFromSpell(Soldier& soldier)
{
    if (!MayDefend(soldier) || !soldier.IsSpellIncoming())
        return false;
    // Everything is stopped first to make room for the shield. If it still cannot be raised the
    // answer is false, and he stands there with his action and attacks already stopped.
    StopEverything(soldier);
    return RaiseShield(soldier);
}

void UpdateVexholt(Soldier& soldier)
{
    constexpr float ShotWait = 3.5f;
    SoldierActions& actions = soldier.m_actions;
    RestAfterShield(soldier, 3);
    // Comes before the states, so an incoming spell interrupts walking and shooting alike. The
    // test for Shielding keeps him from stopping the shield he already holds.
    if (actions.m_duelState != DuelState::Shielding && ShieldFromSpell(soldier))
        return;
    switch (actions.m_duelState)
    {
    case DuelState::Fighting:
        // The order matters: he halts to shoot only after defence has been tried and the shot is
        // clear. Otherwise he would stop walking for nothing.
        if (TryMelee(soldier) || TryShield(soldier) || soldier.IsAttackRunning() ||
            !NPCCombat::CanFire(soldier) || !NPCCombat::HasClearShot(soldier) ||
            !soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT))
            return;
        NPCCombat::TryStartAttack(soldier, 4, 1);
        actions.m_duelWait = ShotWait;
        actions.m_duelState = DuelState::Close;
        return;
    case DuelState::Close:
    case DuelState::Shielding:
        if (TryMelee(soldier) || (actions.m_duelState == DuelState::Close && TryShield(soldier)))
            return;
        // The limit is 3.5 s for shooting and 4.5 s for a shield, as set when each began. An
        // attack still running is allowed to finish, and after the stop he decides again.
        if (GetActionSeconds(soldier) > actions.m_duelWait && !soldier.IsAttackRunning())
            soldier.StopActions();
        return;
    case DuelState::WantsShield:
        return DecideVexholt(soldier);
    default:
        return UpdateDuelState(soldier);
    }
}

// ---- Cover

void PickHoldCoverTime(Soldier& soldier)
{
    soldier.m_actions.m_cover.m_holdSeconds = RandFloat(15, 9);
}

bool HasGoodCover(Soldier& soldier)
{
    // Measured against where the target is now, so a cover that was good when he took it can fail
    // later.
    const Vec3& threat = soldier.m_sensed.m_position;
    return soldier.IsCoverPointUsable(soldier.m_coverPoint, threat) &&
           NPCCombat::IsCoverPointValid(soldier, soldier.m_coverPoint, threat);
}

// He gives his former cover up for it.
bool TakeBestCover(Soldier& soldier)
{
    GDBHandle cover;
    // Looks by the search last set with SetCoverSearch, so the caller sets that first. If nothing
    // is found, the reservation is not touched and he keeps what he has.
    return NPCCombat::FindBestCoverPoint(soldier, &cover, SearchRadius) && soldier.ReserveCoverPoint(cover);
}

bool IsAtCover(const Soldier& soldier)
{
    // True on the way there as well, not just once he has arrived.
    return soldier.IsActionRunning(GC2_ACTION_GOTO_COVER) ||
           soldier.IsActionRunning(GC2_ACTION_HOPFLITSTRIDE_TO_COVER) ||
           soldier.IsActionRunning(GC2_ACTION_HOLD_COVER);
}

// He went there because of a target that is gone.
bool HasLostReference(Soldier& soldier)
{
    if (!soldier.m_actions.m_search.m_hasAnchor || soldier.HasTarget())
        return false;
    // Clearing the flag makes this answer yes only once per search, so the caller must act on it
    // right away.
    soldier.m_actions.m_search.m_hasAnchor = false;
    return true;
}

bool IsUselessThere(const Soldier& soldier)
{
    constexpr float Patience = 3;
    // The first 3 s of an action never count as useless, which gives him time to settle and shoot.
    return GetActionSeconds(soldier) > Patience && !soldier.IsAttackRunning() &&
           !NPCCombat::IsInAttackRange(soldier, soldier.m_coverPoint);
}

void DecideCover(Soldier& soldier)
{
    // A cover that no longer shields him is given up before anything else, or the test below would
    // send him back to it.
    if (!HasGoodCover(soldier))
        soldier.ReleaseCoverPoint();
    if (soldier.m_coverPoint.IsNone())
    {
        // An objective outranks the target as the place to search. It stays set until he holds a
        // cover, where UpdateHeldCover clears it.
        if (soldier.m_objective.m_isSet)
            soldier.SetCoverSearch(CoverSetup::AtObjective, soldier.m_objective.m_position);
        else
            soldier.SetCoverSearch(CoverSetup::NearTarget, soldier.m_sensed.m_position);
        TakeBestCover(soldier);
    }
    // Also reached with the cover he already had. If the walk cannot start he goes on to the
    // choices in the open.
    if (!soldier.m_coverPoint.IsNone() && soldier.StartAction(GC2_ACTION_GOTO_COVER))
        return PickHoldCoverTime(soldier);
    // In the open he prefers melee if he may defend himself, then an approach, then standing
    // still.
    if (!MayDefend(soldier) || !soldier.StartAction(GC2_ACTION_MELEE))
        StartFirst(soldier, { GC2_ACTION_GOTO_OBJECTIVE, GC2_ACTION_HOLD_AND_SHOOT });
}

// He was hit where he hides, and knows no other place.
void DefendInTheOpen(Soldier& soldier)
{
    if (!g_grimcloakNoCloseDefence)
    {
        // Goes by the global switch alone and not by the cooldown, so he can shield himself here
        // even soon after the last time.
        soldier.StartAction(GC2_ACTION_AEGISCA);
        return;
    }
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
    soldier.m_actions.m_shotInterval = 0;
}

void UpdateHeldCover(Soldier& soldier)
{
    const Vec3& threat = soldier.m_sensed.m_position;
    if (soldier.m_objective.m_isSet)
    {
        // Holding a cover means that the objective has served, so further searches are about the
        // target.
        soldier.m_objective.m_isSet = false;
        soldier.SetCoverSearch(CoverSetup::NearTarget, threat);
    }
    // Just the cover is given up here. UpdateCover sees the missing cover at its next call and
    // ends the hold.
    if (HasLostReference(soldier))
        return soldier.ReleaseCoverPoint();

    const bool isHitInHiding = soldier.GetCoverState() == GC2_COVER_HIDDEN && soldier.m_hit.m_thisFrame;
    if (isHitInHiding || !soldier.IsCoverPointUsable(soldier.m_coverPoint, threat))
    {
        // Released before the search, which has to find him another place. If one is found it is
        // reserved, and the next decision walks there.
        soldier.ReleaseCoverPoint();
        soldier.EndHoldCover();
        soldier.SetCoverSearch(CoverSetup::FromHiding, threat);
        // Without a new cover he defends himself only if he was hit. If his cover merely became
        // unusable, the next decision deals with it.
        if (!TakeBestCover(soldier) && isHitInHiding)
            DefendInTheOpen(soldier);
    }
    else if (IsUselessThere(soldier) && soldier.m_actions.m_cover.m_threatSeconds <= 0)
    {
        // Here he keeps his cover while he searches and ends the hold only if a cover in range was
        // found, as the present one still hides him.
        soldier.SetCoverSearch(CoverSetup::IntoRange, threat);
        if (TakeBestCover(soldier))
            soldier.EndHoldCover();
    }
}

void UpdateCover(Soldier& soldier)
{
    constexpr float SetOffSeconds = 1;
    // The other half of giving a cover up: whoever released the point relies on this to end the
    // action.
    if (soldier.m_coverPoint.IsNone() && soldier.IsActionRunning(GC2_ACTION_HOLD_COVER))
        soldier.EndHoldCover();
    // In the first second of the walk the attack is stopped, so that he sets off without shooting.
    // After that he may shoot on the way.
    if (soldier.IsActionRunning(GC2_ACTION_GOTO_COVER) && GetActionSeconds(soldier) < SetOffSeconds)
        soldier.StopAttack();
    else if (IsAtCover(soldier) || soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT))
        TryClearShot(soldier, 4, 1);
    RestAfterShield(soldier, 5);
    DropLongShield(soldier);
    if (soldier.IsActionRunning(GC2_ACTION_HOLD_COVER))
        UpdateHeldCover(soldier);
}

// ---- Elite cover: he dashes from one cover to the next

constexpr float HopRange = 7;

bool GoToNewCover(Soldier& soldier, GC2_ACTION way)
{
    // Needs the search to be set. On success he has both the reservation and the action, on
    // failure of the action neither.
    if (!TakeBestCover(soldier))
        return false;
    if (!soldier.StartAction(way))
    {
        // Without this he would keep a place reserved to which he is not going.
        soldier.ReleaseCoverPoint();
        return false;
    }
    soldier.StopAttack();
    PickHoldCoverTime(soldier);
    return true;
}

bool LookForEliteCover(Soldier& soldier)
{
    const bool isNear = soldier.m_sensed.m_distance <= HopRange;
    // Up to 7 from the target he dashes, beyond that he goes in the ordinary way. An objective is
    // the exception and gets a dash at any distance.
    const GC2_ACTION way = isNear ? GC2_ACTION_HOPFLITSTRIDE_TO_COVER : GC2_ACTION_GOTO_COVER;
    // The objective is used up by the attempt, even if no cover is found there. Its position can
    // still be read afterwards.
    if (std::exchange(soldier.m_objective.m_isSet, false))
    {
        soldier.SetCoverSearch(CoverSetup::EliteAtObjective, soldier.m_objective.m_position);
        if (GoToNewCover(soldier, GC2_ACTION_HOPFLITSTRIDE_TO_COVER))
            return true;
    }
    else
    {
        soldier.SetCoverSearch(isNear ? CoverSetup::EliteNearTarget : CoverSetup::EliteFarFromTarget);
        if (GoToNewCover(soldier, way))
            return true;
    }
    // The last try, after either narrower search has failed.
    soldier.SetCoverSearch(CoverSetup::EliteWide);
    return GoToNewCover(soldier, way);
}

void DecideEliteCover(Soldier& soldier)
{
    soldier.m_actions.m_eliteCoverHits = 0;
    if (!HasGoodCover(soldier))
        soldier.ReleaseCoverPoint();
    // Tried from left to right until something starts: a new or kept cover, an approach, then
    // melee. Unlike a plain cover soldier he approaches before he turns to melee.
    if ((soldier.m_coverPoint.IsNone() ? LookForEliteCover(soldier)
                                       : soldier.StartAction(GC2_ACTION_GOTO_COVER)) ||
        soldier.StartAction(GC2_ACTION_GOTO_OBJECTIVE) ||
        (MayDefend(soldier) && soldier.StartAction(GC2_ACTION_MELEE)))
        return;
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
}

bool IsPlayerShielding()
{
    // Asks about the current player, even if the soldier's target is somebody else. With no player
    // it counts as no shield.
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    const int spell = player ? player->m_castControl.m_currentType : SPELL_NONE;
    return spell == SPELL_AEGISCA || spell == SPELL_WARDLIGHT;
}

void ShootAsElite(Soldier& soldier)
{
    if (!MayShoot(soldier))
        return;
    const bool breaksShield = IsPlayerShielding();
    // MayShoot has already ruled out a running attack, so switching spells interrupts nothing.
    // Disarmis against a shield also gets much shorter intervals than the beam.
    soldier.SelectAttack(breaksShield ? SPELL_DISARMIS : SPELL_DOLORIX);
    if (breaksShield)
        NPCCombat::TryStartAttack(soldier, 0, 0.5f);
    else
        NPCCombat::TryStartAttack(soldier, 4, 1);
}

void UpdateHeldEliteCover(Soldier& soldier)
{
    constexpr int MostHitsAtShooting = 3;
    SoldierActions& actions = soldier.m_actions;
    bool leaves = HasLostReference(soldier);
    // Adds 1 in a frame with a hit and 0 otherwise. DecideEliteCover sets the count back.
    actions.m_eliteCoverHits += soldier.m_hit.m_thisFrame;
    // In hiding a single hit drives him out, while shooting it takes the fourth. Hits taken while
    // shooting still count when he goes back into hiding, so even one of them makes him leave
    // then.
    if ((soldier.GetCoverState() == GC2_COVER_HIDDEN && actions.m_eliteCoverHits > 0) ||
        (soldier.GetCoverState() == GC2_COVER_SHOOTING && actions.m_eliteCoverHits > MostHitsAtShooting))
    {
        actions.m_eliteCoverHits = 0;
        soldier.ReleaseCoverPoint();
        soldier.SetCoverSearch(CoverSetup::EliteWide);
        if (GoToNewCover(soldier, GC2_ACTION_HOPFLITSTRIDE_TO_COVER))
            return;
        // The old cover is already released, so staying is no longer possible and he must decide
        // afresh.
        leaves = true;
    }
    // Leaves as well when the cover fails him, when he can do nothing from it, or after his hold
    // time of 9 to 15 s, though the last waits for a running attack.
    leaves |= !soldier.IsCoverPointUsable(soldier.m_coverPoint, soldier.m_sensed.m_position) ||
              IsUselessThere(soldier) ||
              (GetActionSeconds(soldier) > actions.m_cover.m_holdSeconds && !soldier.IsAttackRunning());
    if (!leaves)
        return;
    // Both the place and the actions go, so the next decision looks for a new cover instead of
    // returning to this one.
    soldier.ReleaseCoverPoint();
    StopEverything(soldier);
}

void UpdateEliteCover(Soldier& soldier)
{
    constexpr float LongestMelee = 3;
    constexpr float LongestHold = 1;
    // A dash is left to finish undisturbed: no shots, no shield timing, no checks of the cover.
    if (soldier.IsActionRunning(GC2_ACTION_HOPFLITSTRIDE_TO_COVER))
        return;
    if (IsAtCover(soldier) || soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT))
        ShootAsElite(soldier);
    RestAfterShield(soldier, 5);
    DropLongShield(soldier);
    // A melee that has lasted more than 3 s is broken off together with any attack, and the cover
    // goes too.
    if (soldier.IsActionRunning(GC2_ACTION_MELEE) && GetActionSeconds(soldier) > LongestMelee)
    {
        StopEverything(soldier);
        soldier.ReleaseCoverPoint();
    }
    // Standing in the open ends after 1 s. Clearing the flag alone, without StopEverything, does
    // not stop his attack.
    if (soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT) && GetActionSeconds(soldier) > LongestHold)
        soldier.m_actions.m_running[GC2_ACTION_HOLD_AND_SHOOT] = false;
    if (soldier.IsActionRunning(GC2_ACTION_HOLD_COVER))
        UpdateHeldEliteCover(soldier);
}

// ---- High cover: one place, which the level or a mission gives him

enum HighCoverState : std::int32_t
{
    HIGH_COVER_START,
    HIGH_COVER_ON_THE_WAY,
    HIGH_COVER_THERE,
    HIGH_COVER_GIVEN_UP, // he fights as a cover soldier
};

void GoToHighCover(Soldier& soldier)
{
    std::int32_t& state = soldier.m_actions.m_highCoverState;
    const Vec3& place = soldier.m_objective.m_position;
    // A friend who has had a manual cover before gets his objective set again, so he is not given
    // up below for want of one.
    if (soldier.m_category == TargetCategory::Good) // he returns to where he was
        soldier.m_objective.m_isSet |= soldier.m_actions.m_cover.m_isManual;
    // If he is there already no walk is started, and the next decision takes the place. If he
    // cannot walk he shoots from where he stands and stays in the start state, so he tries again
    // later.
    if (!soldier.m_objective.m_isSet)
        state = HIGH_COVER_GIVEN_UP;
    else if (soldier.IsWithinArrivalRadius(place) || soldier.StartMoveTo(place))
        state = HIGH_COVER_ON_THE_WAY;
    else
        soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
}

void TakeHighCover(Soldier& soldier)
{
    if (soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS))
        return;
    std::int32_t& state = soldier.m_actions.m_highCoverState;
    const Vec3& place = soldier.m_objective.m_position;
    // Being near enough or a route that reports arrival will do, each by itself. With neither he
    // starts over.
    if (!soldier.IsWithinArrivalRadius(place) && soldier.m_lastRouteResult != NavPathStatus::Arrived)
    {
        state = HIGH_COVER_START;
        return;
    }
    Matrix44 rotation = MatrixIdentity;
    MatrixSetRotationFromQuat(&rotation, soldier.m_objective.m_rotation);
    const int kind = soldier.m_type == GC2_TYPE_COVER_HIGH_LEFT ? 0 : 1;
    // The cover faces opposite to the objective's own forward axis, hence the half turn. The same
    // place serves as position and as cell.
    soldier.SetManualCover(kind, place, place, RotateAboutVertical(rotation.GetRow(2), Pi));
    const bool isThere = soldier.StartAction(GC2_ACTION_HOLD_COVER);
    state = isThere ? HIGH_COVER_THERE : HIGH_COVER_GIVEN_UP;
    // Cleared only if he holds the cover. If that failed it stays set, and DecideCover then
    // searches around it.
    soldier.m_objective.m_isSet &= !isThere;
}

void DecideHighCover(Soldier& soldier)
{
    switch (soldier.m_actions.m_highCoverState)
    {
    case HIGH_COVER_START:
        return GoToHighCover(soldier);
    case HIGH_COVER_ON_THE_WAY:
        return TakeHighCover(soldier);
    case HIGH_COVER_GIVEN_UP:
        return DecideCover(soldier);
    // Once he is in place there is nothing to decide.
    default:
        break;
    }
}

bool MustLeaveHighCover(const Soldier& soldier)
{
    constexpr float TargetTooNear = 5;
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    // Any one of three is enough: the target closer than 5, the player within his own cover's
    // reach of this place, or a hit while hidden.
    return soldier.m_sensed.m_distance < TargetTooNear ||
           (player && Distance(player->GetPosition(), soldier.m_actions.m_cover.m_position) <
                          player->m_cover.m_reach) ||
           (soldier.GetCoverState() == GC2_COVER_HIDDEN && soldier.m_hit.m_thisFrame);
}

void UpdateHighCover(Soldier& soldier)
{
    constexpr float ShotOffset = 0.7f;
    std::int32_t& state = soldier.m_actions.m_highCoverState;
    if (state == HIGH_COVER_GIVEN_UP)
        return UpdateCover(soldier);
    // A friend holds his place whatever comes near. The others give it up for good, until
    // ResetBehaviour runs.
    if (state == HIGH_COVER_THERE && soldier.m_category != TargetCategory::Good &&
        MustLeaveHighCover(soldier))
    {
        state = HIGH_COVER_GIVEN_UP;
        soldier.EndHoldCover();
        return;
    }
    if (soldier.IsActionRunning(GC2_ACTION_HOLD_COVER))
    {
        // The line is tested from 0.7 to the side on which he leans out. From his hidden position
        // the wall itself could block it.
        const float side = soldier.m_type == GC2_TYPE_COVER_HIGH_LEFT ? -ShotOffset : ShotOffset;
        const Vec3 outside = soldier.m_worldMatrix.GetRow(0) * side;
        if (MayShoot(soldier, outside))
            NPCCombat::TryStartAttack(soldier, 4, 1);
        // A friend does not go on at the stone beside him. His first bolt leaves in any case: he would lean
        // out again at once.
        else if (soldier.m_category == TargetCategory::Good && soldier.IsShooting() &&
                 soldier.GetAttack()->m_hasFlown && !NPCCombat::HasClearShot(soldier, outside))
            soldier.StopAttack();
    }
    else if (soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT))
        TryClearShot(soldier, 4, 1);
}

// ---- Marksmen: with Saxifex or Ignivex from afar, with Torpex from near by

constexpr float MarksmanNear = 10;

bool IsAtMarksmansShot(const Soldier& soldier)
{
    return soldier.IsActionRunning(GC2_ACTION_SAXIFEX) || soldier.IsActionRunning(GC2_ACTION_IGNIVEX);
}

bool IsObjectiveNearTarget(const Soldier& soldier)
{
    return Distance(soldier.m_objective.m_position, soldier.m_sensed.m_position) <= MarksmanNear;
}

void DecideMarksman(Soldier& soldier)
{
    // During a marksman's shot he does not set off for the objective.
    if (!IsAtMarksmansShot(soldier) && soldier.m_objective.m_isSet)
    {
        const Vec3& place = soldier.m_objective.m_position;
        // An objective 8 from the target counts as near, so he seeks cover by the target or
        // approaches it. With one 25 away he seeks cover at the objective or walks straight to it.
        const bool isNearTarget = IsObjectiveNearTarget(soldier);
        if (isNearTarget)
            soldier.SetCoverSearch(CoverSetup::MarksmanNearTarget, soldier.m_sensed.m_position);
        else
            soldier.SetCoverSearch(CoverSetup::MarksmanAtObjective, place);
        if ((TakeBestCover(soldier) && soldier.StartAction(GC2_ACTION_GOTO_COVER)) ||
            (isNearTarget ? soldier.StartAction(GC2_ACTION_GOTO_OBJECTIVE) : soldier.StartMoveTo(place)))
            return;
    }
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
}

// Who is not ready to defend himself, or has just come into view, is missed a few times first.
void CountShotsToHit(Soldier& soldier)
{
    constexpr int ShotsAtTheUnready = 5;
    const GDBHandle& target = soldier.m_sensed.m_handle;
    // A new target gets a fresh count, and the rest waits for the next call. Soldiers and players
    // have different starting numbers.
    if (target.m_id != soldier.m_lastShotTarget.m_id)
    {
        soldier.m_shotsToHit =
            EntityRef<Grimcloak2>(target).Get() ? soldier.m_npcShotsToHit : soldier.m_startShotsToHit;
        soldier.m_lastShotTarget = target;
        return;
    }
    // These are set again at every call, so the count cannot run down while the player has no
    // health left or stays in cover. For a target out of sight it is held at one above the start,
    // say 3 for a start of 2, and can fall once the shot is clear. ComputeAim reads it.
    const Player* const player = PlayerMgr::FindPlayer(target);
    if (player && player->m_health <= 0)
        soldier.m_shotsToHit = ShotsAtTheUnready;
    else if (soldier.IsTargetPlayerInCover())
        soldier.m_shotsToHit = soldier.m_coverShotsToHit;
    else if (soldier.m_shotsToHit <= soldier.m_startShotsToHit && NPCCombat::CanFire(soldier) &&
             !NPCCombat::HasClearShot(soldier))
        soldier.m_shotsToHit = soldier.m_startShotsToHit + 1;
}

void UpdateMarksman(Soldier& soldier)
{
    if (IsAtMarksmansShot(soldier))
        return;
    const bool hasObjective = soldier.m_objective.m_isSet;
    const bool isNear = soldier.m_sensed.m_distance <= MarksmanNear;
    // With an objective he gives his cover up if the target is within 10, or if his search has no
    // anchor and the objective lies farther than that from the target.
    if (hasObjective &&
        (isNear || (!soldier.m_actions.m_search.m_hasAnchor && !IsObjectiveNearTarget(soldier))))
        soldier.ReleaseCoverPoint();
    // The spell follows the distance, but only between attacks, since a change would stop the
    // running one.
    if (!soldier.IsAttackRunning())
        soldier.SelectAttack(isNear                              ? SPELL_TORPEX
                             : soldier.m_type == GC2_TYPE_SNIPER ? SPELL_SAXIFEX
                                                                 : SPELL_IGNIVEX);
    // Must precede the shot, which may depend on the count.
    CountShotsToHit(soldier);
    TryClearShot(soldier, soldier.m_shotRepeatTime, RandFloat(soldier.m_rangeShotRepeatTime, 0));
}

// ---- Machine gunners

void DecideHeavyMG(Soldier& soldier)
{
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
}

void UpdateMachineGun(Soldier& soldier, float interval)
{
    // Takes the request and clears it in one step, so each hold is carried out once.
    const float hold = std::exchange(soldier.m_machineGunHold, 0);
    if (hold <= 0)
        return TryClearShot(soldier, interval, 0);
    soldier.StopAllAttacks();
    soldier.StartAction(GC2_ACTION_HOLD);
    // Written after the start so that starting the action cannot overwrite it.
    soldier.m_actions.m_duration = hold;
}

void UpdateHeavyMG(Soldier& soldier)
{
    UpdateMachineGun(soldier, 5);
}

void UpdateHeavyMGWV(Soldier& soldier)
{
    UpdateMachineGun(soldier, 0.1f);
}

// ---- Companions

void SetCompanionSearch(Soldier& soldier)
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    // Near the player he keeps to a search around the player's position. Untethered, or with no
    // player, he may take cover anywhere.
    if (player && !soldier.m_noTether)
        soldier.SetCoverSearch(CoverSetup::CompanionNearHero, player->GetPosition());
    else
        soldier.SetCoverSearch(CoverSetup::CompanionAnywhere);
}

void DrawHoldLength(Soldier& soldier)
{
    soldier.m_actions.m_holdLength = RandFloat(3, 2);
}

void DecideCompanion(Soldier& soldier)
{
    SetCompanionSearch(soldier);
    if (TakeBestCover(soldier) && soldier.StartAction(GC2_ACTION_GOTO_COVER))
        return;
    // A cover may have been reserved although the walk did not start, so it is given back before
    // he does something else.
    soldier.ReleaseCoverPoint();
    if (soldier.StartAction(GC2_ACTION_GOTO_OBJECTIVE))
        return;
    soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
    // This hold has its own clock and lasts 2 to 3 s, after which UpdateCompanion stops it and he
    // looks for cover again.
    soldier.m_actions.m_holdStartTime = UnscaledNow();
    soldier.m_actions.m_holdImmovable = true;
    DrawHoldLength(soldier);
}

void UpdateCompanion(Soldier& soldier)
{
    soldier.m_places.m_used = soldier.m_noTether ? Soldier::SELECT_NEAR_TARGET : Soldier::SELECT_NEAR_PLAYER;
    // Shoots whatever his action is, and before the checks below, which may end that action.
    TryClearShot(soldier, 4, 1);
    if (soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT) &&
        UnscaledNow() - soldier.m_actions.m_holdStartTime > soldier.m_actions.m_holdLength)
        return soldier.StopActions();

    // Renewed in every frame because the player moves and the checks below must go by where he is
    // now.
    SetCompanionSearch(soldier);
    if (IsAtCover(soldier))
    {
        const GameCoverPoint* const cover = EntityRef<GameCoverPoint>(soldier.m_coverPoint).Get();
        // The cover is read only after HasGoodCover has accepted it. Without a squad its position
        // needs no further approval.
        if (HasGoodCover(soldier) && (!soldier.m_pSquad || soldier.m_pSquad->IsPositionValidForMember(
                                                               &soldier.m_handle, cover->m_position)))
            return;
        soldier.ReleaseCoverPoint();
        soldier.StopActions();
    }
    GDBHandle cover;
    // Only asks whether there is a cover and reserves nothing. Stopping lets DecideCompanion
    // search again and take it.
    if (soldier.m_coverPoint.IsNone() && NPCCombat::FindBestCoverPoint(soldier, &cover, SearchRadius))
        soldier.StopActions();
}

// ---- All

void DecideDebug(Soldier& soldier)
{
    // Every other debug type stands idle.
    if (soldier.m_debugType == Soldier::DebugType::TurretTorpex)
        soldier.StartAction(GC2_ACTION_HOLD_AND_SHOOT);
}

// Fills the table's place for a behaviour with nothing to watch, so that UpdateBehaviour needs no
// null test.
void UpdateNothing(Soldier&) {}

struct Behaviour
{
    void (*m_pfnDecide)(Soldier& soldier);
    void (*m_pfnUpdate)(Soldier& soldier);
};
// Indexed by SoldierBehaviour, so the rows must stand in the order of its values: 8, the gunner
// who moves, finds the cover pair. The spare value 9 needs its row too, or those after it would
// shift.
constexpr Behaviour Behaviours[] = {
    { DecideDueler, UpdateDueler },       { DecideDueler, UpdateEliteDueler },
    { DecideCover, UpdateCover },         { DecideEliteCover, UpdateEliteCover },
    { DecideHighCover, UpdateHighCover }, { DecideMarksman, UpdateMarksman }, // sniper
    { DecideMarksman, UpdateMarksman },                                       // rocket launcher
    { DecideHeavyMG, UpdateHeavyMG },     { DecideCover, UpdateCover },       // a gunner who moves
    { DecideHeavyMG, UpdateHeavyMG },     { DecideHeavyMG, UpdateHeavyMGWV },
    { DecideCompanion, UpdateCompanion }, { DecideVexholt, UpdateVexholt },
    { DecideDebug, UpdateNothing },
};
// Catches a missing or extra row, but not two that have changed places.
static_assert(std::size(Behaviours) == BEHAVIOUR_COUNT);
}

void Soldier::Decide()
{
    // The behaviour must be a real row, below BEHAVIOUR_COUNT.
    Behaviours[m_actions.m_behaviour].m_pfnDecide(*this);
}

void Soldier::UpdateBehaviour()
{
    Behaviours[m_actions.m_behaviour].m_pfnUpdate(*this);
}

void Soldier::ResetBehaviour()
{
    switch (m_actions.m_behaviour)
    {
    case BEHAVIOUR_DUELER:
    case BEHAVIOUR_ELITE_DUELER:
        m_actions.m_duelState = DuelState::Start;
        m_places.m_used = SELECT_NEAR_TARGET;
        break;
    case BEHAVIOUR_VEXHOLT:
        // A wish for a shield outlives the reset, because DecideVexholt still has to act on it.
        if (m_actions.m_duelState != DuelState::WantsShield)
            m_actions.m_duelState = DuelState::Start;
        m_places.m_used = SELECT_NEAR_TARGET;
        break;
    case BEHAVIOUR_HIGH_COVER:
        m_actions.m_highCoverState = HIGH_COVER_START;
        break;
    case BEHAVIOUR_COMPANION:
        m_places.m_used = SELECT_NEAR_PLAYER;
        // With the start at 0 the drawn length has normally run out already, until DecideCompanion
        // starts a real hold.
        m_actions.m_holdStartTime = 0;
        DrawHoldLength(*this);
        break;
    // The others have no state to put back here. The elite hit count is cleared when he decides.
    default:
        break;
    }
}
