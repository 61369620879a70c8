/*
 * Leads the hero through the caverns: moving, first cover, casting, second cover, the tunnel and a
 * fight, with one door state used twice. On entry the states, except the door's, call SetUp, which
 * puts the step back to 0; their updates then go from step to step as conditions are met. Events
 * of the level cut across this: some set the next state themselves, others leave flags in
 * s_mission for the states to read. LoadState therefore has to rebuild the props and guards that
 * earlier states would have left.
 */
#include "Camera/CameraMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameSys/Input.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "MissionGR.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/CameraRegions.h"
#include "Region/RegionMgr.h"
#include "Scripts.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <iterator>

// The bank, first part: the caverns in which the hero learns to move, to hide and to cast.
namespace
{
// SetUp and GetHintTexts compare these by size, so a new state must stand where it comes in play.
// States and StateNames follow the same order.
enum GR1_STATE : std::int32_t
{
    GR1_STATE_DISABLED = MISSION_DISABLED,
    GR1_STATE_COMPLETED = MISSION_COMPLETED,
    GR1_STATE_ENTRY = MISSION_ENTRY,
    GR1_STATE_FAILED,
    GR1_STATE_TUTORIAL_MOVE,
    GR1_STATE_TUTORIAL_FIRST_COVER,
    GR1_STATE_TUTORIAL_SHOOT,
    GR1_STATE_TUTORIAL_SECOND_COVER,
    GR1_STATE_OPEN_DOOR,
    GR1_STATE_TUNNEL,
    GR1_STATE_COVER_COMBAT,
    GR1_STATE_COUNT,
};

constexpr char FirstGuards[] = "M01_SPAWN_B_Guard_1";
constexpr char CartGuards[] = "M01_SPAWN_B_Guard_2";
constexpr char LastGuards[] = "M01_SPAWN_C_Guard_1";
constexpr char StateAfterDoor[] = "M01StateAfterHackDoor";
constexpr float DialoguePatience = 10;
constexpr float UsualTime = BankRecord::UsualTime;

struct MissionGR1Record : BankRecord
{
    bool m_poiTextShown = false;
    bool m_stunTextShown = false;
    bool m_cartTimelinePlayed = false;
    bool m_guardsActivated = false;
    bool m_cartShakeDone = false;
    // This and the next flag tell HasCartGone how the attack went; while neither is set, the
    // tunnel waits.
    bool m_cartAttackDone = false;
    bool m_cartAttackMissed = false;
    bool m_heroWasInCover = false;
    GDBHandle m_lastSpell; // the hero's, when others began to listen
    // Also tells the two doors apart: GR1_STATE_COMPLETED means the second, anything else the
    // first.
    int m_stateAfterDoor = GR1_STATE_COMPLETED;
};
MissionGR1Record s_mission;

// Counts from SetUp or from the last AskForCover, unscaled, so that slowed time does not stretch
// the waits.
float SecondsSinceTurn()
{
    return UnscaledNow() - s_mission.m_time;
}

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

bool IsHeroHidden()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero && hero->IsInCover();
}

bool IsHeroAiming()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero && hero->IsInCoverSubState6To8();
}

GDBHandle GetLastSpell()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero ? hero->m_castControl.m_lastCastSpell : GDBHandle();
}

// Compares with the spell noted by SetUp or SendSearchers, so whatever was cast before that does
// not count.
bool HasHeroCast()
{
    return GetLastSpell().m_id != s_mission.m_lastSpell.m_id;
}

// The permission is named by a member pointer, so one function serves moving, sprinting and
// casting. Without a hero nothing is set, and nothing tries again later.
void AllowHero(bool PlayerPermissions::*what, bool on)
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.*what = on;
}

void Speak(const char* dialogue)
{
    DialogueController::QueueScriptedDialogue(dialogue, DialoguePatience);
}

// Called in the enter phase, and relies on m_currentState being the new state by then. Torpex
// comes with GR1_STATE_TUTORIAL_SHOOT and stays from there on. Sprinting comes with the tunnel;
// before that it is taken away, but from a hero who has seen the credits it is not. The last spell
// is noted at the end, after the loadout may have changed.
void SetUp()
{
    const int state = s_mission.m_states.m_currentState;
    SetHeroSpells(state >= GR1_STATE_TUTORIAL_SHOOT);
    if (state >= GR1_STATE_TUNNEL)
        AllowHero(&PlayerPermissions::m_sprint, true);
    else if (!HasSeenCredits())
        AllowHero(&PlayerPermissions::m_sprint, false);
    s_mission.m_step = {};
    s_mission.m_time = UnscaledNow();
    s_mission.m_lastSpell = GetLastSpell();
}

// Its hack door leads to that state.
void OpenHackDoor(int next)
{
    // Written before the state changes, because StateOpenDoor chooses its door by it on entry.
    s_mission.m_stateAfterDoor = next;
    SetState(GR1_STATE_OPEN_DOOR);
}

// ---- Events

void OnShowChapterTitle(const char*, CeScreen*)
{
    MissionMgr::ShowText("CHP_1_FE_NA", UsualTime);
}

void OnGuardCart(const char*, CeScreen*)
{
    constexpr const char* places[] = { "M01_LOC_B_GuardWander_1", "M01_LOC_B_GuardWander_2" };
    for (int i = 0; i < 2; ++i)
        if (Grimcloak2* const guard = GetSpawnedSoldier(FirstGuards, i))
        {
            guard->m_walk = true;
            WalkTo(guard, places[i]);
            guard->SetVisible(true);
        }
}

void OnGuardCartExit(const char*, CeScreen*)
{
    // A second firing would throw the hero back from a later state to the casting lesson.
    if (std::exchange(s_mission.m_guardsActivated, true))
        return;
    SetState(GR1_STATE_TUTORIAL_SHOOT);
    CreateEntities({ "M01_REG_B_ActivateGuards" });
    // Gives back the movement that StateFirstCover took from him when he hid.
    AllowHero(&PlayerPermissions::m_move, true);
}

// The event table holds plain functions without a parameter of their own, so the difference
// between the two events goes into the template, as it does in OnGuardPassive.
template<bool Open>
void OnVaultDoor(const char*, CeScreen*)
{
    MoveLid("M01_PROP_B_VaultDoor", Open);
}

void OnShowTorpexText(const char*, CeScreen*)
{
    if (!HasSeenCredits())
        OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_1_M01_YGS", 4);
}

template<int Guard>
void OnGuardPassive(const char*, CeScreen*)
{
    if (Grimcloak2* const guard = GetSpawnedSoldier(FirstGuards, Guard))
        guard->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
}

void OnNextGuardTarget(const char*, CeScreen*)
{
    KillEntities({ "M01_REG_B_GuardTarget_1" });
    CreateEntities({ "M01_REG_B_GuardTarget_2" });
}

void OnCartPasses(const char*, CeScreen*)
{
    // Fired again, it would restart the tunnel. Whether he hides is judged at this moment and
    // chooses just the dialogue; the tunnel follows either way.
    if (std::exchange(s_mission.m_cartShakeDone, true))
        return;
    CameraMgr::StartShake(2, 2);
    Speak(IsHeroHidden() ? "Dialogue_GR_SD04_Hide" : "Dialogue_GR_SD04_Didnt_Hide");
    CreateEntities({ "M01_LOC_Safety_Objective" });
    SetState(GR1_STATE_TUNNEL);
}

void OnCartAttack(const char*, CeScreen*)
{
    // Outside the danger zone there is no fight, and the flag lets StateTunnel go on without one.
    // A repeat after a fight sets the flag too, but HasCartGone asks for the fight first.
    if (s_mission.m_cartAttackDone || !IsHeroIn("M01_REG_B_InCartDangerZone"))
    {
        s_mission.m_cartAttackMissed = true;
        return;
    }
    CreateEntities({ "M09_NME_B_CartTurret", CartGuards });
    s_mission.LetCompanionsFight();
    MissionMgr::SetObjectiveText("CHP_1_M01_FTG", UsualTime);
    Speak("Dialogue_GR_GuardCartSpotted_Velmira");
    s_mission.m_cartAttackDone = true;
}

void OnStartSecondCart(const char*, CeScreen*)
{
    MissionMgr::SetObjectiveText("CHP_1_M01_SP2", UsualTime);
    // SetUp grants this as well from the tunnel on, which serves a hero who begins there from a
    // checkpoint.
    AllowHero(&PlayerPermissions::m_sprint, true);
}

// The level also fires "DragonRoarSmall", at which nothing happens here.
constexpr MissionEventEntry Events[] = {
    { "ShowChapterTitle", OnShowChapterTitle },  { "GuardCartEvent", OnGuardCart },
    { "GuardCartExit", OnGuardCartExit },        { "VaultDoorOpen", OnVaultDoor<true> },
    { "VaultDoorClose", OnVaultDoor<false> },    { "ShowUnlockedTorpexText", OnShowTorpexText },
    { "Guard1Passive", OnGuardPassive<0> },      { "Guard2Passive", OnGuardPassive<1> },
    { "GuardTarget1Remove", OnNextGuardTarget }, { "CartCameraShake", OnCartPasses },
    { "CartCameraShake2", ShakeBank },           { "CartAttack", OnCartAttack },
    { "StartSecondCart", OnStartSecondCart },
};

// ---- Learning to move

int StateEntry(void*, std::int32_t phase)
{
    constexpr char Vista[] = "M01_STING_A_Vista";
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        SetUp();
    if (phase != STATE_UPDATE)
        return 0;
    // The movie starts a moment after entry, the companions and the challenge timer wait for its
    // end, and the next state follows 3.5 seconds later.
    if (step.m_step == 0 && step.GetSeconds() > 0.1f)
    {
        PlayScreenMovie(Vista);
        step.GoTo(1);
    }
    else if (step.m_step == 1 && HasMovieFinished(Vista))
    {
        s_mission.Walk("M01_LOC_Tobbin_Overhang", "M01_LOC_Velmira_Overhang");
        MissionMgr::SetObjectiveText("CHP_1_M01", UsualTime);
        MissionMgr::StartChallengeTimer();
        step.GoTo(2);
    }
    else if (step.m_step == 2 && step.GetSeconds() > 3.5f)
        SetState(GR1_STATE_TUTORIAL_MOVE);
    return 0;
}

void OfferLockOn()
{
    // Asked on easy, and if keyboard and mouse were used last. In other cases, or without the
    // screen, the lesson simply goes on.
    if (g_gameSettings.GetDifficulty() == DIFFICULTY_EASY &&
        Input::GetLastDevice() == InputDevice::KeyboardAndMouse)
        if (CeScreen* const screen = CeFrontEndMgr::FindScreen("SELECT_SCN"))
            CeFrontEndMgr::DisplayScreen(screen, 0);
}

int StateTutorialMove(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        SetUp();
    if (phase != STATE_UPDATE)
        return 0;
    // The region that each step waits for, by its number; null means that it does not wait for
    // one. Step 7 returns before the number is raised, so the index stays within the eight
    // entries.
    constexpr const char* regions[] = { nullptr,
                                        "M01_REG_A_CameraPrompt",
                                        "M01_REG_A_PostDragonRoar",
                                        "M01_REG_A_NPCToObjectiveHelp",
                                        "M01_REG_A_POIObjective",
                                        nullptr,
                                        "M01_REG_A_NPCMoveToFirstCover",
                                        nullptr };
    if (regions[step.m_step] && !IsHeroIn(regions[step.m_step]))
        return 0;
    switch (step.m_step)
    {
    case 0:
        MissionMgr::SetObjectiveText(
            IsHeroIn("M01_REG_A_TvelMoveToVista") ? "CHP_1_M01_MH2" : "CHP_1_M01_FTvel", UsualTime);
        break;
    case 1:
        MissionMgr::ShowInfoText("CHP_1_M01_LAS", UsualTime);
        break;
    case 2:
        s_mission.FollowHero("M01_LOC_Tobbin_FirstVista", "M01_LOC_Velmira_FirstVista");
        break;
    case 3:
        // The same places as in the step before, but as a plain walk instead of following the
        // hero.
        s_mission.Walk("M01_LOC_Tobbin_FirstVista", "M01_LOC_Velmira_FirstVista");
        break;
    case 4:
        CreateEntities({ "M01_LOC_Tunnel_Objective" });
        MissionMgr::ShowInfoText("CHP_1_M01_WGN2", UsualTime);
        break;
    case 5:
        // Returning keeps the step, so the question is put again at the next update; a break would
        // go on to the next step. The lock-on screen thus waits until the objective text is gone.
        if (OnScreenText::IsShown(OnScreenText::OBJECTIVE))
            return 0;
        OfferLockOn();
        s_mission.Walk("M01_LOC_Tobbin_Tunnel", "M01_LOC_Velmira_Tunnel");
        break;
    case 6:
        // A second region besides the one in the table: he must be in both at once before the way
        // opens.
        if (!IsHeroIn("M01_REG_A_MoveToFirstCover"))
            return 0;
        MoveLid("DO_GR_Cavern", true);
        KillEntities({ "M01_LOC_Tunnel_Objective" });
        break;
    case 7:
        SetState(GR1_STATE_TUTORIAL_FIRST_COVER);
        return 0;
    }
    step.GoTo(step.m_step + 1);
    return 0;
}

// ---- Learning to hide

void HideGuard(Grimcloak2& guard)
{
    // RevealGuard undoes the rest but not this: a guard who is shown again still obeys the script,
    // which OnGuardCart needs to send him on his way. A flag added here must be put back there.
    TakeOver(&guard);
    guard.SetVisible(false);
    guard.m_active = false;
    SetTargetEnabled(guard.m_handle, false);
    guard.m_invulnerable = true;
}

void RevealGuard(Grimcloak2& guard)
{
    guard.SetVisible(true);
    guard.m_active = true;
    SetTargetEnabled(guard.m_handle, true);
    guard.m_invulnerable = false;
}

// Off from the first cover until the first guards are beaten, when StateTutorialShoot turns it on
// again.
void SetCompanionsTargetable(bool on)
{
    for (const Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            SetTargetEnabled(companion->m_handle, on);
}

void AskForCover()
{
    MissionMgr::ShowInfoText("CHP_1_M01_CT", UsualTime);
    // The wait for the next reminder counts from here.
    s_mission.m_time = UnscaledNow();
}

bool AreCompanionsReady()
{
    // A companion who is missing counts as ready, or the lesson would stop for good.
    for (const Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && companion->GetState() != GC2_STATE_SCRIPTED)
            return false;
    return true;
}

// The guards come by while he hides.
void SendMineCart()
{
    // He cannot cast until StateTutorialShoot allows it again; moving was already taken from him
    // when he hid.
    AllowHero(&PlayerPermissions::m_cast, false);
    OnScreenText::Hide(OnScreenText::INFORMATION);
    KillEntities({ "M01_LOC_Cover_Objective" });
    CreateEntities({ "GG_MusT_Tension1" });
    PlayScreenMovie("M01_SE_Minecart_EventTimeline");
    for (int i = 0; i < 2; ++i)
        if (Grimcloak2* const guard = GetSpawnedSoldier(FirstGuards, i))
            RevealGuard(*guard);
}

int StateFirstCover(void*, std::int32_t phase)
{
    constexpr float AskAgain = 20;
    constexpr float Settled = 1.5f;
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        s_mission.FollowHero("M01_LOC_Tobbin_Station", "M01_LOC_Velmira_Station");
    }
    if (phase != STATE_UPDATE)
        return 0;
    switch (step.m_step)
    {
    case 0:
    {
        // The guards may appear in different updates. Each is hidden when first found, and the
        // step goes on when both have been; a guard who never came would hold the lesson here. The
        // pointer is tested before Once, so that its mark is not spent on an absent guard.
        Grimcloak2* const guards[] = { GetSpawnedSoldier(FirstGuards, 0), GetSpawnedSoldier(FirstGuards, 1) };
        for (int i = 0; i < 2; ++i)
            if (guards[i] && step.Once(i))
                HideGuard(*guards[i]);
        if (step.Has(0) && step.Has(1))
            step.GoTo(1);
        break;
    }
    case 1:
        if (!HasHeroReached("M01_REG_B_ScriptGuards"))
            break;
        SetCompanionsTargetable(false);
        s_mission.m_companions.SendToCover("M01_LOC_Tobbin_FirstCover", "M01_LOC_Velmira_FirstCover");
        // Closes the way that StateTutorialMove, or RestoreCaverns after a checkpoint, has opened.
        MoveLid("DO_GR_Cavern", false);
        step.GoTo(2);
        break;
    case 2:
        if (!IsHeroIn("M01_REG_B_StartFirstCover"))
            break;
        CreateEntities({ "M01_LOC_Cover_Objective" });
        MissionMgr::SetObjectiveText("CHP_1_M01_GCO", UsualTime);
        step.GoTo(3);
        break;
    case 3:
        if (!IsHeroIn("M01_REG_B_CloseToCover"))
            break;
        AskForCover();
        step.GoTo(5);
        break;
    case 5:
        if (!AreCompanionsReady())
            break;
        // Steps 5 and 6 go back and forth: hiding near the place stops the hero, and leaving cover
        // frees him and brings the request again. If he does not hide, it is repeated after 20
        // seconds.
        if (IsHeroHidden() && IsHeroIn("M01_REG_B_CloseToCover"))
        {
            AllowHero(&PlayerPermissions::m_move, false);
            step.GoTo(6);
        }
        else if (SecondsSinceTurn() > AskAgain)
            AskForCover();
        break;
    case 6:
        if (!IsHeroHidden())
        {
            AllowHero(&PlayerPermissions::m_move, true);
            AskForCover();
            step.GoTo(5);
        }
        else if (!IsHeroAiming() && step.GetSeconds() > Settled)
        {
            SendMineCart();
            step.GoTo(7); // the event "GuardCartExit" leads on
        }
        break;
    }
    return 0;
}

// ---- Learning to cast

void AlertGuards()
{
    Speak("Dialogue_GR_GuardAlert_B");
    KillEntities({ "M01_REG_B_GuardTarget_2" });
    if (Grimcloak2* const first = GetSpawnedSoldier(FirstGuards, 0))
    {
        // The first guard is released to fight by himself. The second stays scripted for one more
        // walk, and step 1 of StateTutorialShoot waits for its end before it gives him the high
        // cover.
        first->SetType(GC2_TYPE_COVER);
        first->m_walk = false;
        first->ClearScriptedRequest();
    }
    if (Grimcloak2* const second = GetSpawnedSoldier(FirstGuards, 1))
    {
        second->m_walk = false;
        WalkTo(second, "M01_LOC_B_GuardCover_1");
    }
}

void LeadToFirstDoor()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->m_walk = true;
    s_mission.Walk("M01_LOC_Tobbin_Door_1", "M01_LOC_Velmira_Door_1");
    MissionMgr::SetObjectiveText("CHP_1_M01_JTvelD", UsualTime);
}

int StateTutorialShoot(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        AllowHero(&PlayerPermissions::m_cast, true);
        OnScreenText::ShowObjective(OnScreenText::INFORMATION, "CHP_1_M01_FSB", 10);
    }
    if (phase != STATE_UPDATE)
        return 0;
    // Stands outside the steps, so the text comes 4 seconds after entry however far the fight has
    // got, and once.
    if (!s_mission.m_stunTextShown && SecondsSinceTurn() > 4)
    {
        s_mission.m_stunTextShown = true;
        MissionMgr::SetObjectiveText("CHP_1_M01_FS2", UsualTime);
    }
    switch (step.m_step)
    {
    case 0:
    {
        // He is noticed when he aims from cover or stands uncovered inside the region; uncovered
        // elsewhere he is not. A spell cast since the lesson began gives him away in any place.
        const bool isSeen = IsHeroAiming() || (!IsHeroHidden() && IsHeroIn("M01_REG_B_ActivateGuards"));
        if (!isSeen && !HasHeroCast())
            break;
        AlertGuards();
        step.GoTo(1);
        break;
    }
    case 1:
    {
        Grimcloak2* const guard = GetSpawnedSoldier(FirstGuards, 1);
        // A guard who has fallen on the way is null and must not hold up the step.
        if (guard && guard->IsScriptedRequestBusy())
            break;
        if (guard)
            guard->ClearScriptedRequest();
        TakeHighCover(guard, "M01_High_Cover_1", GC2_TYPE_COVER_HIGH_LEFT);
        step.GoTo(2);
        break;
    }
    case 2:
        if (!IsSpawnerFinished(FirstGuards))
            break;
        SetCompanionsTargetable(true);
        CreateEntities({ "M01_LOC_B_Door_Objective" });
        step.GoTo(3);
        break;
    case 3:
        if (step.GetSeconds() <= 2)
            break;
        LeadToFirstDoor();
        step.GoTo(4);
        break;
    case 4:
        if (!IsHeroIn("M01_REG_B_DoorReady"))
            break;
        OpenHackDoor(GR1_STATE_TUTORIAL_SECOND_COVER);
        CreateEntities({ "REG_Dialogue_GR_SD06" });
        // No case has this number, so a further update of this state would not open the door
        // twice. StateSecondCover begins at 0 again through SetUp.
        step.GoTo(5);
        break;
    }
    return 0;
}

int StateOpenDoor(void*, std::int32_t phase)
{
    const char* const door =
        s_mission.m_stateAfterDoor == GR1_STATE_COMPLETED ? "M01_HackDoor_2" : "M01_HackDoor_1";
    if (phase == STATE_ENTER)
        CreateEntities({ door });
    // A door that does not exist counts as done, so that the hero is not shut in.
    if (phase == STATE_UPDATE && (!Exists(door) || IsHackDoorDone(door)))
        SetState(s_mission.m_stateAfterDoor);
    return 0;
}

// ---- The tunnel of the carts

int StateSecondCover(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        SetUp();
    if (phase != STATE_UPDATE)
        return 0;
    if (step.m_step == 0 && IsHeroIn("M01_REG_B_AldrenAtDoor"))
    {
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            if (companion)
                companion->m_walk = false;
        KillEntities({ "M01_LOC_B_Door_Objective" });
        s_mission.Walk("M01_LOC_Tobbin_PreSecondCover", "M01_LOC_Velmira_PreSecondCover");
        step.GoTo(1);
    }
    // Not an else, and step 0 is accepted too: a hero who runs ahead goes from 0 straight to 2, or
    // through both in one update.
    if (step.m_step <= 1 && IsHeroIn("M01_REG_B_MoveToSecondCover"))
    {
        MissionMgr::SetObjectiveText("CHP_1_M01_CT2", UsualTime);
        s_mission.m_companions.SendToCover("M01_LOC_Tobbin_SecondCover", "M01_LOC_Velmira_SecondCover");
        step.GoTo(2);
    }
    else if (step.m_step == 2 && IsHeroIn("M01_REG_B_CloseDoor"))
    {
        MoveLid("DO_GR_Cavern1", false);
        step.GoTo(3); // the event "CartCameraShake" leads on
    }
    return 0;
}

bool HasCartGone()
{
    // More than a question: when it answers true it has killed the cart's guards or created the
    // music trigger, so StateTunnel leaves the step at once and does not ask again. After an
    // attack it is enough that the guards are beaten or that the hero has got to the far region.
    if (s_mission.m_cartAttackDone)
    {
        if (!IsSpawnerFinished(CartGuards) && !IsHeroIn("M01_KILL_B_Spawn_A_2"))
            return false;
        KillEntities({ CartGuards });
    }
    else if (s_mission.m_cartAttackMissed)
        CreateEntities({ "GG_MusT_Wandering2" });
    else
        return false;
    return true;
}

int StateTunnel(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        // The cover orders from the state before are dropped first, then the new walk is given.
        s_mission.DropOrders();
        s_mission.Walk("M01_LOC_Tobbin_ExitTunnel", "M01_LOC_Velmira_ExitTunnel");
    }
    if (phase != STATE_UPDATE)
        return 0;
    switch (step.m_step)
    {
    case 0:
        if (!HasCartGone())
            break;
        // OnCartAttack may have let the companions fight, and those who do would ignore the order
        // to follow.
        s_mission.TakeCompanions();
        s_mission.FollowHero("M01_LOC_Tobbin_B_Interim", "M01_LOC_Velmira_B_Interim");
        CreateEntities({ "M01_LOC_Waypoint_1_Objective" });
        KillEntities({ "M01_LOC_Safety_Objective" });
        MissionMgr::ClearObjectiveText();
        OnScreenText::SetObjective(0);
        step.GoTo(1);
        break;
    case 1:
        if (!HasHeroReached("M01_REG_B_UpdateWaypoint_1"))
            break;
        KillEntities({ "M01_LOC_Waypoint_1_Objective" });
        CreateEntities({ "M01_LOC_Waypoint_2_Objective" });
        step.GoTo(2);
        break;
    case 2:
        if (!HasHeroReached("M01_REG_B_UpdateWaypoint_2"))
            break;
        KillEntities({ "M01_LOC_Waypoint_2_Objective" });
        SetState(GR1_STATE_COVER_COMBAT);
        break;
    }
    return 0;
}

// ---- The first real fight

void WatchTheVista()
{
    // Runs at every update of step 0. The text and the cart are extras, each with its own flag;
    // the last region alone leads on, whether or not they were seen. The marker is therefore
    // killed there too, for a hero who passed the text by.
    constexpr char View[] = "M01_POI_REG_SecondVista";
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        SetCannotBePushed(companion);
    if (!s_mission.m_poiTextShown && IsHeroIn("M01_REG_A_POIText"))
    {
        s_mission.m_poiTextShown = true;
        MissionMgr::ShowInfoText("CHP_1_M01_LAPI", UsualTime);
        KillEntities({ "M01_LOC_POI_Objective" });
    }
    // Looked up anew each time, and null once the region has been killed.
    const POICameraRegion* const view = RegionMgr::FindRegion<POICameraRegion>(View);
    if (!s_mission.m_cartTimelinePlayed && view && view->m_lookedAt)
    {
        s_mission.m_cartTimelinePlayed = true;
        PlayScreenMovie("M01_EVENT_H_Cart_1");
        CreateEntities({ "REG_Dialogue_GR_SD07a" });
    }
    if (!IsHeroIn("M01_REG_C_TriggerToWave"))
        return;
    KillEntities({ "M01_LOC_POI_Objective" });
    s_mission.m_companions.SendToCover("M01_LOC_Tobbin_B_Combat", "M01_LOC_Velmira_B_Combat");
    KillEntities({ View });
    s_mission.m_step.GoTo(1);
}

void SendSearchers()
{
    CameraMgr::StartShake(0.5f, 1);
    constexpr const char* places[] = { "M01_LOC_C_GuardSearch_1", "M01_LOC_C_GuardSearch_2",
                                       "M01_LOC_C_GuardSearch_3" };
    for (int i = 0; i < 3; ++i)
        if (Grimcloak2* const guard = GetSpawnedSoldier(LastGuards, i))
        {
            // Comes before WalkTo, which ignores a soldier who is not scripted.
            TakeOver(guard);
            guard->m_walk = true;
            guard->m_wandLight = i == 0;
            WalkTo(guard, places[i]);
        }
    // Noted again, or a spell cast since the state began would give him away before the search has
    // started.
    s_mission.m_lastSpell = GetLastSpell();
    PlayScreenMovie("M01_EVENT_C_Guard");
    MoveLid("DO_GR_Cavern2", true);
    KillEntities({ "REG_Dialogue_GR_SD07b" });
}

// At the latest when the first of them has come to the place that he searches.
bool IsHeroFound()
{
    // Any one of these is enough, so aiming betrays him even though he is in cover.
    return HasHeroCast() || !IsHeroHidden() || IsHeroAiming() || IsFree(GetSpawnedSoldier(LastGuards, 0));
}

void AlertSearchers()
{
    Speak("Dialogue_GR_GuardAlert_C");
    for (int i = 0; i < 3; ++i)
        if (Grimcloak2* const guard = GetSpawnedSoldier(LastGuards, i))
        {
            guard->m_wandLight = false;
            guard->ClearScriptedRequest();
            guard->SetType(GC2_TYPE_COVER);
            guard->m_walk = false;
        }
}

int StateCoverCombat(void*, std::int32_t phase)
{
    constexpr char Ambush[] = "M01_REG_C_AldrenTriggerWave";
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        s_mission.DropOrders();
        s_mission.Walk("M01_LOC_Tobbin_B_Interim", "M01_LOC_Velmira_B_Interim");
        CreateEntities({ "M01_LOC_POI_Objective" });
        s_mission.m_heroWasInCover = false;
    }
    if (phase != STATE_UPDATE)
        return 0;
    switch (step.m_step)
    {
    case 0:
        WatchTheVista();
        break;
    case 1:
        if (!IsHeroIn(Ambush))
            break;
        MissionMgr::SetObjectiveText("CHP_1_M01_RC2", UsualTime);
        step.GoTo(2);
        break;
    case 2:
        // Goes on when he hides, when he leaves the region, or after 6 seconds. If he hides after
        // 2 seconds, the next step waits half a second more and the guards come at about 2.5;
        // uncovered, he meets them just after 6.
        if (!IsHeroHidden() && step.GetSeconds() <= 6 && IsHeroIn(Ambush))
            break;
        s_mission.m_heroWasInCover = IsHeroHidden();
        step.GoTo(3);
        break;
    case 3:
        if (s_mission.m_heroWasInCover && step.GetSeconds() <= 0.5f)
            break;
        CreateEntities({ LastGuards });
        step.GoTo(4);
        break;
    case 4:
        // SendSearchers runs once and looks for the three by number, so a guard who came later
        // would get no order.
        if (!HaveAllCome(LastGuards))
            break;
        SendSearchers();
        step.GoTo(5);
        break;
    case 5:
        if (!HasMovieFinished("M01_EVENT_C_Guard"))
            break;
        // Shut again once the guards' movie is over; SendSearchers opened it for them.
        MoveLid("DO_GR_Cavern2", false);
        step.GoTo(6);
        break;
    case 6:
        if (!IsHeroFound())
            break;
        AlertSearchers();
        step.GoTo(7);
        break;
    case 7:
        if (step.GetSeconds() <= 2)
            break;
        // The companions join 2 seconds after the alarm, and until then they keep to the cover
        // they were sent to.
        s_mission.LetCompanionsFight();
        KillEntities({ "M01_REG_C_NoCover_2" });
        step.GoTo(8);
        break;
    case 8:
        if (IsSpawnerFinished(LastGuards))
            step.GoTo(9);
        break;
    case 9:
        if (step.GetSeconds() <= 2)
            break;
        // They have been fighting by themselves, and WalkTo would pass over Tobbin unless he is
        // scripted again.
        s_mission.TakeCompanions();
        WalkTo(s_mission.m_companions.m_tobbin.Get(), "M01_LOC_Tobbin_Door_2");
        // This target selects the second door, and behind it the mission is complete. The step
        // after it has no case, so nothing is done twice.
        OpenHackDoor(GR1_STATE_COMPLETED);
        step.GoTo(10);
        break;
    }
    return 0;
}

// ---- The script

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    // The door state alone does not tell which of the two doors it is for.
    SaveNumber(s_mission, StateAfterDoor, s_mission.m_stateAfterDoor);
}

// What led him there does not happen again: the guards come, and he finds his way open.
void RestoreCaverns(int state)
{
    // StateFirstCover waits for both guards in its first step, and StateTutorialShoot for their
    // spawner to finish, so both need the spawner back.
    if (state == GR1_STATE_TUTORIAL_FIRST_COVER || state == GR1_STATE_TUTORIAL_SHOOT)
        CreateEntities({ FirstGuards });
    if (state == GR1_STATE_TUTORIAL_FIRST_COVER)
        MoveLid("DO_GR_Cavern", true);
    if (state == GR1_STATE_TUTORIAL_SECOND_COVER)
        MoveLid("DO_GR_Cavern1", true);
}

void LoadState(void* owner)
{
    // First, since the lines below read the state that it restores.
    MissionCommon::LoadState(owner);
    // Just this one value is taken over. Anything else, such as a number that was not saved,
    // leaves the second door as set by default.
    if (LoadNumber(s_mission, StateAfterDoor) == GR1_STATE_TUTORIAL_SECOND_COVER)
        s_mission.m_stateAfterDoor = GR1_STATE_TUTORIAL_SECOND_COVER;
    // What sends it has passed.
    s_mission.m_cartAttackMissed = s_mission.m_states.m_currentState == GR1_STATE_TUNNEL;
    s_mission.FindCast();
    RestoreCaverns(s_mission.m_states.m_currentState);
}

std::span<const char* const> GetHintTexts(void*)
{
    // Static, because the span that is returned points into it.
    static constexpr const char* Texts[] = { "CHP_1_QVT_SMEC", "CHP_1_QVT_TCHS" };
    const bool hasSpell = s_mission.m_states.m_currentState > GR1_STATE_TUTORIAL_SHOOT;
    // Up to and including the casting lesson the first text is left out, and one remains; from the
    // second cover on both are given.
    return std::span(Texts).subspan(hasSpell ? 0 : 1);
}

constexpr StateFunction States[] = {
    nullptr,
    MissionCommon::StateCompleted,
    StateEntry,
    nullptr,
    StateTutorialMove,
    StateFirstCover,
    StateTutorialShoot,
    StateSecondCover,
    StateOpenDoor,
    StateTunnel,
    StateCoverCombat,
};
// Checks the number of entries, not their order; a swapped pair would pass unnoticed.
static_assert(std::size(States) == GR1_STATE_COUNT);
constexpr const char* StateNames[] = {
    "GR1_STATE_DISABLED",       "GR1_STATE_COMPLETED",
    "GR1_STATE_ENTRY",          "GR1_STATE_FAILED",
    "GR1_STATE_TUTORIAL_MOVE",  "GR1_STATE_TUTORIAL_FIRST_COVER",
    "GR1_STATE_TUTORIAL_SHOOT", "GR1_STATE_TUTORIAL_SECOND_COVER",
    "GR1_STATE_OPEN_DOOR",      "GR1_STATE_TUNNEL",
    "GR1_STATE_COVER_COMBAT",
};
constexpr MissionScript Script = {
    .m_pEntityName = "MissionGR1", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void MissionGR1::Register()
{
    // Wiped before Begin, which registers the record and sets its hint flag; afterwards both would
    // be lost.
    s_mission = {};
    s_mission.Begin(Script, { .m_pfnUpdate = BankRecord::Update,
                              .m_pfnSaveState = SaveState,
                              .m_pfnLoadState = LoadState,
                              .m_pfnSkip = MissionCommon::Skip,
                              .m_pfnGetHintTexts = GetHintTexts });
}

void MissionGR1::Start()
{
    SetState(MISSION_ENTRY);
}
