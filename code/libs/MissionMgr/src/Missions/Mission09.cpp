/*
 * Runs the pursuit as a chain of mission states, one for each arena or machine gun, most of them
 * divided into numbered steps. Such a state clears m_step on entering; its updates test the
 * current step's condition, act and call GoTo, and the last step calls SetState. All of them share
 * s_mission, which holds the handles of the people in play and the timeline flags. An arena leads
 * from TakeRivals through the fight to Flee, HaveFled and a timeline. Query sets the timeline
 * flags when a region asks, and BeginTimeline and IsTimelineOver use them up. Update removes
 * leaving gunners whatever the state.
 */
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/ConversationRegions.h"
#include "Region/EventRecord.h"
#include "Region/RegionMgr.h"
#include "Region/SuppressionRegion.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <algorithm>
#include <iterator>
#include <utility>

// The pursuit of three rivals, through three arenas and past three machine guns, while the cursed locket
// whispers ever louder.
namespace
{
// The values index States and StateNames, so a new state needs its entry at the same place in
// both.
enum M09_STATE : std::int32_t
{
    M09_STATE_DISABLED = MISSION_DISABLED,
    M09_STATE_COMPLETED = MISSION_COMPLETED,
    M09_STATE_ENTRY = MISSION_ENTRY,
    M09_STATE_FIRST_ARENA,
    M09_STATE_FIRST_MACHINEGUN,
    M09_STATE_SECOND_ARENA,
    M09_STATE_SECOND_MACHINEGUN,
    M09_STATE_THIRD_MACHINEGUN,
    M09_STATE_THIRD_ARENA,
    M09_STATE_COUNT,
};

// The position is the nest number that IsNestPassed takes, and the name is also the key under
// which the nest's damage is saved.
constexpr const char* NestProps[] = { "M09_PROP_B_MGNest_01", "M09_PROP_D_MGNest_01", "M09_PROP_E_MGNest" };
constexpr float UsualTime = -1; // of a text

// Indexes m_rivals. The order in which a spawner yields them differs from arena to arena and is
// told to TakeRivals.
enum Rival
{
    KELRIC,
    TAVISH,
    BRUNK,
    RIVAL_COUNT,
};

struct Mission09Record : MissionRecord
{
    static constexpr int MaxLeaving = 6;

    Companions m_companions;
    ScriptStep m_step;
    GDBHandle m_rivals[RIVAL_COUNT]; // who are in play
    GDBHandle m_gunner;
    GDBHandle m_leaving[MaxLeaving]; // and are removed once they have got away
    // The pointer is kept, not the text, so a name must outlive its emitter; the callers pass
    // string literals.
    const char* m_pEmitter = nullptr;
    // Belongs to the current step, as GoTo clears it: each step can show one hint.
    bool m_hintShown = false;
    // Query sets this and the next flag together. This one is used up when the hero is locked, the
    // other when the movie starts.
    bool m_timelineRequested = false;
    bool m_timelinePending = false;
    // In seconds of scaled game time; IsTimelineOver counts it down.
    float m_timelineDelay = 0;
};
Mission09Record s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// Null once he has been removed. The handle itself isn't cleared, so the steps that wait for a
// rival to vanish ask here and not for an empty handle.
Grimcloak2* GetRival(int rival)
{
    return EntityRef<Grimcloak2>(s_mission.m_rivals[rival]).Get();
}

Grimcloak2* GetGunner()
{
    return EntityRef<Grimcloak2>(s_mission.m_gunner).Get();
}

void GoTo(int step)
{
    s_mission.m_step.GoTo(step);
    s_mission.m_hintShown = false;
}

// ---- Companions

void SendCompanions(const char* tobbinLocator, const char* velmiraLocator)
{
    s_mission.m_companions.SendTo(tobbinLocator, velmiraLocator);
}

void LeadCompanions(const char* tobbinLocator, const char* velmiraLocator)
{
    constexpr float Near = 5;
    // They are taken over before the new orders are given, so that these find them under the
    // script's control.
    s_mission.m_companions.TakeOver();
    FollowHeroTo(s_mission.m_companions.m_tobbin.Get(), tobbinLocator, Near);
    FollowHeroTo(s_mission.m_companions.m_velmira.Get(), velmiraLocator, Near);
}

void LeadCompanionsToMarker(const char* marker)
{
    constexpr float Near = 5;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    CreateEntities({ marker });
    // The marker must have been created before it can be found. Without it or the hero the
    // companions keep their old orders.
    const GameEffect* const effect = EntityRef<GameEffect>::Find(marker).Get();
    if (!hero || !effect)
        return;
    // The placement is the starting value, which GetPosition can then replace with its own.
    Vec3 position = effect->m_placement.GetTranslation();
    effect->GetPosition(&position);
    s_mission.m_companions.TakeOver();
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->RequestFollowToPos(position, hero->m_handle, Near);
}

// Whoever has done what he was told.
void LetCompanionsFight()
{
    // The combat steps call this in every update, so each companion joins in as soon as his own
    // order is done. IsFree must be false for null here, since nothing else guards the call.
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (IsFree(companion))
            companion->SetType(GC2_TYPE_COMPANION);
}

// ---- Rivals

bool IsSilent()
{
    return DialogueController::GetCurrentRequest(nullptr) == DIALOGUE_NONE;
}

void SetCannotDie(Grimcloak2* soldier)
{
    if (soldier)
        soldier->m_cannotDie = true;
}

// The members of the spawner's current wave, in that order. False until all of them are there.
bool TakeRivals(const char* spawner, std::initializer_list<Rival> rivals)
{
    // The first pass only looks, so that no handle is replaced while somebody is still missing.
    // With { TAVISH, KELRIC, BRUNK }, member 0 is Tavish and member 2 Brunk.
    int member = 0;
    for ([[maybe_unused]] const Rival rival : rivals)
        if (!GetSpawnedSoldier(spawner, member++))
            return false;
    member = 0;
    for (const Rival rival : rivals)
    {
        Grimcloak2* const soldier = GetSpawnedSoldier(spawner, member++);
        // Rivals not in the list keep their handles, which is how Kelric stays in play when the
        // other two join him in the third arena.
        s_mission.m_rivals[rival] = soldier->m_handle;
        SetCannotDie(soldier);
    }
    return true;
}

bool IsAnyBeaten(std::initializer_list<Rival> rivals)
{
    return std::ranges::any_of(rivals,
                               [](Rival rival)
                               {
                                   const Grimcloak2* const soldier = GetRival(rival);
                                   // Rivals are marked as unable to die, so one with 1 health or
                                   // less counts as beaten. One who is gone doesn't count.
                                   return soldier && soldier->m_health <= 1;
                               });
}

void TakeOverRivals()
{
    for (int i = 0; i < RIVAL_COUNT; ++i)
        TakeOver(GetRival(i));
}

struct Flight
{
    Rival m_rival;
    const char* m_pLocator;
};

// They give up, and go; everybody stops fighting.
void Flee(std::initializer_list<Flight> flights)
{
    s_mission.m_companions.TakeOver();
    for (const auto& [rival, locator] : flights)
        if (Grimcloak2* const soldier = GetRival(rival))
        {
            // He can't be hurt on the way out. HaveFled later removes him, and a rival who is
            // already gone is passed over.
            soldier->m_invulnerable = true;
            TakeOver(soldier);
            SendTo(soldier, locator);
        }
}

// Once they are there, and have said what they have to say. True when none of them is left.
bool HaveFled(std::initializer_list<Rival> rivals)
{
    bool areGone = true;
    for (const Rival rival : rivals)
        if (const Grimcloak2* const soldier = GetRival(rival))
        {
            // Both are needed: a rival who has arrived but is still talking stays until the line
            // is over. One removed here no longer holds up the result, even in this same call.
            if (IsFree(soldier) && IsSilent())
                KillEntityByHandle(soldier->m_handle);
            else
                areGone = false;
        }
    return areGone;
}

void RemoveIfFree(Rival rival)
{
    if (const Grimcloak2* const soldier = GetRival(rival); IsFree(soldier))
        KillEntityByHandle(soldier->m_handle);
}

void LetRivalsFight(std::initializer_list<Rival> rivals)
{
    // Gives back the type he came with, which undoes TakeOver.
    for (const Rival rival : rivals)
        if (Grimcloak2* const soldier = GetRival(rival))
            soldier->SetType(soldier->m_defaultType);
}

void RemoveWhenGone(const Grimcloak2& soldier)
{
    const auto free = std::ranges::find_if(s_mission.m_leaving, &GDBHandle::IsNone);
    // With all six places taken he isn't noted, and RemoveLeaving won't remove him. Places become
    // free again there.
    if (free != std::end(s_mission.m_leaving))
        *free = soldier.m_handle;
}

void RemoveLeaving()
{
    for (GDBHandle& leaving : s_mission.m_leaving)
    {
        if (leaving.IsNone())
            continue;
        const Grimcloak2* const soldier = EntityRef<Grimcloak2>(leaving).Get();
        // Still walking or talking: his place is kept and looked at again in the next update.
        if (soldier && !(IsFree(soldier) && IsSilent()))
            continue;
        if (soldier)
            KillEntityByHandle(leaving);
        // Also reached when the soldier has gone by other means, so that his place isn't held for
        // ever.
        leaving = {};
    }
}

// ---- The locket

void StartEmitter(const char* name)
{
    // Only one name is remembered. An earlier emitter has to be stopped first, or StopEmitter can
    // no longer reach it.
    s_mission.m_pEmitter = name;
    CreateEntities({ name });
}

void StopEmitter()
{
    // The name is cleared as it is taken, so a second call does nothing.
    if (const char* const emitter = std::exchange(s_mission.m_pEmitter, nullptr))
        KillEntities({ emitter });
}

// The louder, the more one looks at it.
void UpdateEmitter()
{
    GDBHandle emitter;
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    if (!s_mission.m_pEmitter || !camera || !FindEntityHandle(&emitter, s_mission.m_pEmitter))
        return;
    const Vec3 position = GameDB::GetEntry(&emitter)->m_transform.GetTranslation();
    // The cosine of the angle between the camera's direction and the emitter: 1 straight ahead,
    // 0.5 at 60 degrees. Behind the camera it is negative, and is sent as 0.
    const float facing = camera->GetRow(2).Dot((position - camera->GetTranslation()).Normalized());
    AudioManager::SetRTPCValue(emitter.m_id, AudioManager::GetIDFromString("Gloomshard_Intensity"),
                               std::max(facing, 0.0f));
}

// ---- Velmira's timelines

void LockHero(bool on)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    // Casting and moving are barred and allowed together. LockHero(false) has to follow each lock,
    // which IsTimelineOver sees to when the movie is done.
    hero->m_permissions.m_cast = hero->m_permissions.m_move = !on;
    const PlayerState state = on ? PLR_STATE_PAIN_GRAB : PLR_STATE_MOVE;
    // A state he is already in isn't set again.
    if (hero->GetState() != state)
        hero->SetState(state);
    if (on)
        hero->SetAction(PlayerAction::PainGrab);
}

// True once its region has asked for it.
bool BeginTimeline()
{
    // Comes before the test, so the whispering follows the hero's view during the wait as well.
    UpdateEmitter();
    // A request made in the middle of a dash isn't lost: the flag stays set, and the first update
    // after the dash takes it up.
    if (!s_mission.m_timelineRequested || PlayerFlitstride::IsDashing())
        return false;
    s_mission.m_timelineRequested = false;
    LockHero(true);
    Grimcloak2* const velmira = s_mission.m_companions.m_velmira.Get();
    TakeOver(velmira);
    // Set after TakeOver and only on Velmira; the other companion keeps the orders he has.
    if (velmira)
        velmira->m_scriptedHoldMode = ScriptedHoldMode::FaceAimPoint;
    return true;
}

bool IsTimelineOver(const char* movie)
{
    // First the delay, then the movie. With a delay of 1 and steps of 0.25 the fourth update
    // starts it, and the fifth is the first to ask whether it is done. Asking sooner would concern
    // a movie that hasn't been started.
    if (s_mission.m_timelinePending)
    {
        s_mission.m_timelineDelay -= g_gameClock.m_scaledStepSeconds;
        if (s_mission.m_timelineDelay <= 0)
        {
            PlayScreenMovie(movie);
            s_mission.m_timelinePending = false;
        }
        return false;
    }
    if (!IsScreenMovieDone(movie))
        return false;
    // Undoes what AwaitTimeline and BeginTimeline set up. Velmira's type isn't given back here;
    // that is left to the steps that follow.
    StopEmitter();
    LockHero(false);
    return true;
}

// The region created here is what asks for the timeline, through Query. The step it leads to must
// call BeginTimeline in each update until that returns true.
void AwaitTimeline(const char* emitter, const char* region, int next)
{
    StartEmitter(emitter);
    CreateEntities({ region });
    GoTo(next);
}

// ---- The machine guns

bool TakeGunner(const char* spawner)
{
    // The first member is the gunner, but he is taken only when the whole wave has come.
    Grimcloak2* const gunner = HaveAllCome(spawner) ? GetSpawnedSoldier(spawner, 0) : nullptr;
    if (!gunner)
        return false;
    s_mission.m_gunner = gunner->m_handle;
    // Shooting him achieves nothing; the way past is to keep him down, or to break his nest.
    gunner->m_invulnerable = true;
    return true;
}

// Whoever shoots at the nest keeps the gunner down. True once the hero is past it, or it is broken.
bool IsNestPassed(const char* target, int nest, const char* safety)
{
    constexpr float HintDelay = 5;
    Grimcloak2* const gunner = GetGunner();
    const SuppressionRegion* const region = RegionMgr::FindRegion<SuppressionRegion>(target);
    // Renewed in each update from the region's own time, for as long as the region reports
    // suppression.
    if (gunner && region && region->HasSuppressionBegun())
        gunner->m_machineGunHold = region->m_suppressionTime;
    DestructableCover* const cover = EntityRef<DestructableCover>::Find(NestProps[nest]).Get();
    // Tested before the nest's condition, so that a nest the hero has passed stops being a target
    // even if it still stands.
    if (IsHeroIn(safety))
    {
        if (cover)
            cover->DisableTarget();
        return true;
    }
    // A nest that no longer exists counts as broken, as does one that gives no useful cover.
    if (!cover || !cover->m_usefulCover)
        return true;
    // The order matters: the exchange marks the hint as shown, so it must not run before the five
    // seconds are over.
    if (s_mission.m_step.GetSeconds() > HintDelay && !std::exchange(s_mission.m_hintShown, true))
        MissionMgr::ShowInfoText("CHP_7_M09A_SFG", UsualTime);
    return false;
}

void SendGunnerAway(const char* locator)
{
    if (Grimcloak2* const gunner = GetGunner())
    {
        TakeOver(gunner);
        SendTo(gunner, locator);
        // The mission goes on at once, and RemoveLeaving takes him away later, perhaps in another
        // state.
        RemoveWhenGone(*gunner);
    }
}

void EnableDialogue(const char* name)
{
    if (TriggerDialogueRegion* const region = RegionMgr::FindRegion<TriggerDialogueRegion>(name))
        region->m_enabled = true;
}

// ---- States

int StateEntry(void*, std::int32_t phase)
{
    // The spawner of the first arena is created here and not in the arena's own state, which is
    // why LoadState sends a game saved there back to this one.
    if (phase == STATE_ENTER)
    {
        MissionMgr::ShowText("CHP_7_NA", UsualTime);
        CreateEntities({ "M09_REG_A_No_Flitstride", "M09_SPAWN_A_Arena" });
        MissionMgr::StartChallengeTimer();
    }
    if (phase == STATE_UPDATE)
        SetState(M09_STATE_FIRST_ARENA);
    return 0;
}

int StateFirstArena(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase != STATE_UPDATE)
        return 0;
    // Step numbers are only labels. Gaps such as 1 and 6 are harmless, since GoTo names its
    // target.
    switch (s_mission.m_step.m_step)
    {
    // Repeated in each update until all three rivals have come, so the companions are held back in
    // the meantime.
    case 0:
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            if (companion)
                companion->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
        if (!TakeRivals("M09_SPAWN_A_Arena", { TAVISH, KELRIC, BRUNK }))
            break;
        TakeOverRivals();
        SendTo(GetRival(BRUNK), "M09_LOC_Brunk_Pos_1");
        SendTo(GetRival(TAVISH), "M09_LOC_Tavish_Pos_1");
        SendTo(GetRival(KELRIC), "M09_LOC_Kelric_Pos_1");
        GoTo(2);
        break;
    case 2:
        if (!IsHeroIn("M09_REG_A_NPCMove"))
            break;
        LeadCompanions("M09_LOC_Tobbin_Pos_1", "M09_LOC_Velmira_Pos_1");
        GoTo(3);
        break;
    case 3:
        // Each is removed on arriving, without waiting for the others; the arena goes on when none
        // is left.
        for (const Rival rival : { BRUNK, KELRIC, TAVISH })
            RemoveIfFree(rival);
        if (GetRival(BRUNK) || GetRival(KELRIC) || GetRival(TAVISH))
            break;
        KillEntities({ "M09_REG_A_No_Flitstride" });
        // New soldiers take over the handles of Tavish and Kelric. Until both are there the step
        // is repeated, and killing the region again along with it.
        if (TakeRivals("M09_SPAWN_A_Arena1", { TAVISH, KELRIC }))
            GoTo(4);
        break;
    case 4:
        // The hint waits until the objective's text has left the screen. The exchange comes last,
        // so that the wait doesn't use the hint up.
        if (!OnScreenText::IsShown(OnScreenText::OBJECTIVE) && !std::exchange(s_mission.m_hintShown, true))
            MissionMgr::ShowInfoText("CHP_7_M09A", UsualTime);
        if (!RegionMgr::HasLeftRegion("M09_A_NPC_INIT_FIGHT"))
            break;
        s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
        // They were marked as unable to die when taken, so the fight ends in the next step with
        // one of them at 1 health or less.
        LetRivalsFight({ KELRIC, TAVISH });
        GoTo(5);
        break;
    case 5:
        // One beaten rival is enough, and then both flee.
        if (!IsAnyBeaten({ KELRIC, TAVISH }))
            break;
        CreateEntities({ "REG_Dialogue_WV_SD08_Kelric_Tavish_Defeated" });
        Flee({ { KELRIC, "M09_LOC_Kelric_Pos_2" }, { TAVISH, "M09_LOC_Tavish_Pos_2" } });
        GoTo(7);
        break;
    case 7:
        if (!HaveFled({ KELRIC, TAVISH }))
            break;
        CreateEntities({ "M09_PROP_A_Blocker_2" });
        SendCompanions("M09_LOC_A_Tobbin_End", "M09_LOC_A_Velmira_End");
        // The timeline is prepared only after both have gone, so no rival is about while the hero
        // is locked.
        AwaitTimeline("EMT_Gloomshard_01", "M09_VELMIRA_TIMELINE_REGION_1", 8);
        break;
    case 8:
        if (BeginTimeline())
            GoTo(9);
        break;
    case 9:
        if (!IsTimelineOver("M09_VELMIRA_TIMELINE_1"))
            break;
        // BeginTimeline took her over, so she has to be made a companion again.
        SetSoldierType(s_mission.m_companions.m_velmira.Get(), GC2_TYPE_COMPANION);
        SetState(M09_STATE_FIRST_MACHINEGUN);
        // There is no case 10, so a further update in this state would repeat nothing. The next
        // state clears m_step on entering, which has to happen after this line; otherwise it would
        // begin at a step it doesn't have.
        GoTo(10);
        break;
    }
    return 0;
}

int StateFirstMachinegun(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        CreateEntities({ "M09_REG_B_MGNestSpawn" });
    }
    if (phase != STATE_UPDATE)
        return 0;
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (!IsHeroIn("M09_REG_B_NPCMove"))
            break;
        // The companions go to cover before the gunner has been taken; in the second machine gun's
        // state it is the other way round.
        s_mission.m_companions.SendToCover("M09_LOC_Tobbin_Pos_2", "M09_LOC_Velmira_Pos_2");
        GoTo(1);
        break;
    case 1:
        if (TakeGunner("M09_SPAWN_B_MGNest"))
            GoTo(2);
        break;
    case 2:
        // In each update, as the companions may reach their cover at different times.
        LetCompanionsFight();
        if (!IsNestPassed("M09_REG_B_MGNestTarget", 0, "M09_REG_B_Safety"))
            break;
        // Needs the handle that TakeGunner stored in step 1. If he is already gone, nothing is
        // sent.
        SendGunnerAway("M09_LOC_B_BRUNKMG_EXIT");
        CreateEntities({ "M09_B_Objective1" });
        LeadCompanions("M09_LOC_Tobbin_Pos_3", "M09_LOC_Velmira_Pos_3");
        GoTo(4);
        break;
    case 4:
        if (!IsHeroIn("M09_REG_B_Objective_1"))
            break;
        KillEntities({ "M09_B_Objective1" });
        SetState(M09_STATE_SECOND_ARENA);
        GoTo(5);
        break;
    }
    return 0;
}

int StateSecondArena(void*, std::int32_t phase)
{
    constexpr char Talk[] = "REG_Dialogue_WV_SD12_Part1";
    constexpr char Arena[] = "M09_SPAWN_C_Arena";
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        CreateEntities({ Talk, "M09_B_Objective2", "REG_MusT_WV_SD12_Part2" });
    }
    // The region goes with the state, so its talk can't be started from the next one.
    if (phase == STATE_EXIT)
        KillEntities({ Talk });
    if (phase != STATE_UPDATE)
        return 0;
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (!IsHeroIn("M09_REG_B_Objective_2"))
            break;
        KillEntities({ "M09_B_Objective2" });
        SendCompanions("M09_LOC_Tobbin_Pos_3", "M09_LOC_Velmira_Pos_3");
        GoTo(2);
        break;
    case 2:
        // Waits for the whole wave and not just for these two, who are its first members.
        if (!HaveAllCome(Arena) || !TakeRivals(Arena, { BRUNK, TAVISH }))
            break;
        s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
        GoTo(3);
        break;
    case 3:
        LetCompanionsFight();
        if (!IsAnyBeaten({ TAVISH, BRUNK }))
            break;
        // The region has been there since the state was entered, and is enabled only now that a
        // rival is beaten.
        EnableDialogue(Talk);
        Flee({ { BRUNK, "M09_LOC_Brunk_Pos_4" }, { TAVISH, "M09_LOC_Tavish_Pos_4" } });
        SendCompanions("M09_LOC_Tobbin_Pos_3", "M09_LOC_Velmira_Pos_3");
        GoTo(5);
        break;
    case 5:
        if (HaveFled({ TAVISH, BRUNK }))
            AwaitTimeline("EMT_Gloomshard_03", "M09_VELMIRA_TIMELINE_REGION_2", 6);
        break;
    case 6:
        if (!BeginTimeline())
            break;
        CreateEntities({ "REG_Dialogue_WV_SD15" });
        // The spawner is removed only after HaveFled, since step 5 is done by then and nothing
        // asks it for soldiers any more.
        KillEntities({ Arena });
        GoTo(7);
        break;
    case 7:
        if (!IsTimelineOver("M09_VELMIRA_TIMELINE_2"))
            break;
        SetState(M09_STATE_SECOND_MACHINEGUN);
        GoTo(8);
        break;
    }
    return 0;
}

int StateSecondMachinegun(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase != STATE_UPDATE)
        return 0;
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (!IsHeroIn("M09_REG_D_NPCMove"))
            break;
        SendCompanions("M09_LOC_Tobbin_Pos_4", "M09_LOC_Velmira_Pos_4");
        GoTo(1);
        break;
    case 1:
        if (!TakeGunner("M09_SPAWN_D_MGNest"))
            break;
        // Unlike at the first nest, the companions take cover only when there is a gunner.
        s_mission.m_companions.SendToCover("M09_LOC_D_Tobbin_Cover", "M09_LOC_D_Velmira_Cover");
        GoTo(2);
        break;
    case 2:
        if (!IsNestPassed("M09_REG_D_MGNestTarget", 1, "M09_REG_D_Safety"))
            break;
        EnableDialogue("REG_Dialogue_WV_SD17_Kl_Flee");
        SendGunnerAway("M09_LOC_KELRIC_MG_FLEE");
        // Also creates the marker that step 4 removes once the hero reaches it.
        LeadCompanionsToMarker("M09_D_Objective1");
        GoTo(4);
        break;
    case 4:
        if (!IsHeroIn("M09_REG_D_Objective1"))
            break;
        KillEntities({ "M09_D_Objective1" });
        // The companions are already led to the second marker, while the hero's arrival there is
        // awaited by the next state.
        LeadCompanionsToMarker("M09_D_Objective2");
        SetState(M09_STATE_THIRD_MACHINEGUN);
        GoTo(5);
        break;
    }
    return 0;
}

int StateThirdMachinegun(void*, std::int32_t phase)
{
    constexpr char Talk[] = "REG_Dialogue_WV_SD20";
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        // The marker was created by the last step of the state before. Asking for it here as well
        // means that this state doesn't depend on that step having run.
        CreateEntities({ Talk, "M09_D_Objective2" });
    }
    if (phase == STATE_EXIT)
        KillEntities({ Talk });
    if (phase != STATE_UPDATE)
        return 0;
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (!IsHeroIn("M09_REG_D_Objective2"))
            break;
        KillEntities({ "M09_D_Objective2" });
        GoTo(1);
        break;
    case 1:
        if (!IsHeroIn("M09_REG_E_NPCMove"))
            break;
        s_mission.m_companions.SendToCover("M09_LOC_Tobbin_Pos_5", "M09_LOC_Velmira_Pos_5");
        GoTo(2);
        break;
    case 2:
        if (TakeGunner("M09_SPAWN_E_MGNEST"))
            GoTo(3);
        break;
    case 3:
        if (!IsNestPassed("M09_REG_E_MGNestTarget", 2, "M09_REG_E_Safety"))
            break;
        // This gunner isn't given to RemoveWhenGone: step 5 waits for him, as the timeline must
        // not begin while he is there.
        TakeOver(GetGunner());
        SendTo(GetGunner(), "M09_LOC_Brunk_Flee2");
        SendCompanions("M09_LOC_E_TOBBIN_END", "M09_LOC_E_VELMIRA_END");
        EnableDialogue(Talk);
        CreateEntities({ "REG_MusT_WV_SD23" });
        GoTo(5);
        break;
    case 5:
        // The break leaves the switch, so the step is repeated while he walks or talks. If he is
        // gone, by this or other means, the timeline is prepared in the same update.
        if (const Grimcloak2* const gunner = GetGunner())
        {
            if (!IsFree(gunner) || !IsSilent())
                break;
            KillEntityByHandle(gunner->m_handle);
        }
        AwaitTimeline("EMT_Gloomshard_05", "M09_VELMIRA_TIMELINE_REGION_3", 6);
        break;
    case 6:
        if (BeginTimeline())
            GoTo(7);
        break;
    case 7:
        if (!IsTimelineOver("M09_VELMIRA_TIMELINE_3"))
            break;
        SetState(M09_STATE_THIRD_ARENA);
        GoTo(8);
        break;
    }
    return 0;
}

void EndMission()
{
    SetState(M09_STATE_COMPLETED);
    AudioManager::PostEventByName("WV_Stop_Gloomshard_Whisper");
    AudioManager::PostEventByName("WV_Stop_Gloomshard_Rumble");
    // No case 14 exists, so the ending isn't run twice should another update reach the arena's
    // state.
    GoTo(14);
}

int StateThirdArena(void*, std::int32_t phase)
{
    constexpr char First[] = "M09_SPAWN_F_Arena";
    constexpr char Second[] = "M09_SPAWN_F_Arena2";
    constexpr char Talk[] = "REG_Dialogue_WV_SD26";
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase != STATE_UPDATE)
        return 0;
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (!IsHeroIn("M09_REG_F_NPCMove"))
            break;
        SendCompanions("M09_LOC_Tobbin_Pos_6", "M09_LOC_Velmira_Pos_6");
        GoTo(1);
        break;
    case 1:
        // Only Kelric is named, but the rest of his wave must have come too.
        if (HaveAllCome(First) && TakeRivals(First, { KELRIC }))
            GoTo(2);
        break;
    case 2:
        LetCompanionsFight();
        if (!IsAnyBeaten({ KELRIC }))
            break;
        if (Grimcloak2* const kelric = GetRival(KELRIC))
        {
            // He stays in m_rivals and fights again in step 7. Left at 1 health or less, he would
            // count as beaten there at once.
            kelric->m_health = kelric->m_maxHealth;
            kelric->SetType(GC2_TYPE_SCRIPTED);
        }
        // Everybody stops while he speaks; the companions become fighters again in step 6.
        s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
        CreateEntities({ "REG_Dialogue_WV_SD23_KDefeated" });
        GoTo(3);
        break;
    case 3:
        if (!IsSilent())
            break;
        CreateEntities({ Second });
        GoTo(4);
        break;
    case 4:
        // Kelric's handle isn't touched, so TakeOverRivals below reaches all three.
        if (!HaveAllCome(Second) || !TakeRivals(Second, { TAVISH, BRUNK }))
            break;
        TakeOverRivals();
        SendTo(GetRival(BRUNK), "M09_LOC_Brunk_Pos_7");
        SendTo(GetRival(TAVISH), "M09_LOC_Tavish_Pos_7");
        CreateEntities({ Talk });
        GoTo(6);
        break;
    case 6:
    {
        const TriggerDialogueRegion* const region = RegionMgr::FindRegion<TriggerDialogueRegion>(Talk);
        // Silence alone could mean that the talk hasn't begun, so the region must have started
        // first. Without a region only silence is asked for.
        if ((region && !region->m_started) || !IsSilent())
            break;
        s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
        LetRivalsFight({ KELRIC, TAVISH, BRUNK });
        GoTo(7);
        break;
    }
    case 7:
        LetCompanionsFight();
        // The first of the three to be beaten ends the fight for all of them.
        if (!IsAnyBeaten({ TAVISH, BRUNK, KELRIC }))
            break;
        CreateEntities({ "REG_Dialogue_WV_SD29_BDefeated" });
        Flee({ { BRUNK, "M09_LOC_Brunk_Pos_5" },
               { TAVISH, "M09_LOC_Tavish_Pos_5" },
               { KELRIC, "M09_LOC_Kelric_Pos_5" } });
        SendCompanions("M09_LOC_Tobbin_Post_Combat", "M09_LOC_Velmira_PostCombat");
        KillEntities({ "M09_PROP_F_Blocker_1" });
        GoTo(9);
        break;
    case 9:
        if (HaveFled({ TAVISH, BRUNK, KELRIC }))
            AwaitTimeline("EMT_Gloomshard_06", "M09_VELMIRA_TIMELINE_REGION_4", 10);
        break;
    case 10:
        if (!BeginTimeline())
            break;
        CreateEntities({ "REG_Dialogue_WV_SD31" });
        GoTo(11);
        break;
    case 11:
        if (!IsTimelineOver("M09_VELMIRA_TIMELINE_4"))
            break;
        LeadCompanions("M09_LOC_Tobbin_Pos_End", "M09_LOC_Velmira_Pos_End");
        // The emitter of the last timeline was stopped by IsTimelineOver just above, so its name
        // can be replaced here.
        StartEmitter("EMT_Gloomshard_07");
        GoTo(12);
        break;
    case 12:
        // No BeginTimeline runs in this step, so the sound has to be kept up to date directly.
        UpdateEmitter();
        if (IsHeroIn("M09_REG_LEVEL_END"))
            GoTo(13);
        break;
    case 13:
        // The last words are heard out before the mission is completed.
        if (IsSilent())
            EndMission();
        break;
    }
    return 0;
}

// ---- The script

void OnTriggerBlockage(const char* name, CeScreen*)
{
    // The name can be null, and is tested before it is looked up.
    if (DestructableCover* const blockage = name ? EntityRef<DestructableCover>::Find(name).Get() : nullptr)
        blockage->m_eventPending = true;
}

constexpr MissionEventEntry Events[] = { { "TriggerBlockageWow", OnTriggerBlockage } };

bool Query(void*, const EventRecord& query)
{
    // False leaves other requests unanswered. Both flags are needed: one lets BeginTimeline lock
    // the hero, the other makes IsTimelineOver start the movie after m_value seconds.
    if (query.m_action != "MissionTriggerTimeline")
        return false;
    s_mission.m_timelineRequested = s_mission.m_timelinePending = true;
    s_mission.m_timelineDelay = query.m_value;
    return true;
}

void Update(void* owner)
{
    MissionCommon::Update(owner);
    // Done here and not in a state, because a gunner may still be on his way out when the state
    // that sent him is over.
    RemoveLeaving();
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    for (const char* name : NestProps)
    {
        const DestructableCover* const nest = EntityRef<DestructableCover>::Find(name).Get();
        // A nest that no longer exists is saved with the highest stage, so that RestoreNests ends
        // it instead of bringing it back whole.
        SaveNumber(s_mission, name, nest ? nest->m_currentStage : DestructableCover::MaxStages);
    }
}

void RestoreNests()
{
    for (const char* name : NestProps)
        if (DestructableCover* const nest = EntityRef<DestructableCover>::Find(name).Get())
        {
            const int stage = LoadNumber(s_mission, name);
            // With three stages, a saved 1 goes to that stage and a 3 ends the nest. Zero leaves
            // it as it was created.
            if (stage >= nest->m_stageCount)
                nest->End();
            else if (stage > 0)
                nest->GoToStage(stage);
        }
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // The handles are looked up again on loading, and the mark that keeps companions from dying is
    // set again with them.
    s_mission.m_companions.Find("M09_NPC_Tobbin:TOBBIN_FINALE", "M09_NPC_Velmira");
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        SetCannotDie(companion);
    // The entry brings the first rivals in.
    if (s_mission.m_states.m_currentState == M09_STATE_FIRST_ARENA)
        SetState(M09_STATE_ENTRY);
    // Independent of the state, as a nest may have been damaged long before the place where the
    // game was saved.
    RestoreNests();
}

constexpr StateFunction States[] = {
    nullptr,
    MissionCommon::StateCompleted,
    StateEntry,
    StateFirstArena,
    StateFirstMachinegun,
    StateSecondArena,
    StateSecondMachinegun,
    StateThirdMachinegun,
    StateThirdArena,
};
// Checks the number only. The order, and the names below, have to be kept in step with M09_STATE
// by hand.
static_assert(std::size(States) == M09_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M09_STATE_DISABLED",          "M09_STATE_COMPLETED",        "M09_STATE_ENTRY",
    "M09_STATE_FIRST_ARENA",       "M09_STATE_FIRST_MACHINEGUN", "M09_STATE_SECOND_ARENA",
    "M09_STATE_SECOND_MACHINEGUN", "M09_STATE_THIRD_MACHINEGUN", "M09_STATE_THIRD_ARENA",
};
constexpr MissionScript Script = {
    .m_pEntityName = "Mission09", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void Mission09::Register()
{
    // Clears what an earlier run left behind, and must come before Register, whose entries it
    // would otherwise wipe out.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnQuery = Query });
    g_grimcloakNoEliteCover = true;
    // Flitstride is available in this mission only to a player who has seen the credits.
    PlayerFlitstride::Enabled = HasSeenCredits();
}

void Mission09::Start()
{
    // Only asks for the entry state; the text, the region and the first spawner come when that
    // state is entered.
    SetState(MISSION_ENTRY);
}
