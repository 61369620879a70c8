/*
 * Runs the closing stretch of the bank as a state machine. The entry state hands over on its first
 * update to the last combat, which moves through numbered steps to the dragon dodge. Two exit
 * regions there lead to the completed state, which fades and reports the mission done. The states
 * share s_mission, whose step must be made anew on entering a state, because both its number and
 * its start time are read. Game events come in beside the states and touch the dragon, the
 * objective text and flags in the same record.
 */
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "GameAudio/DialogueController.h"
#include "MissionGR.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/Dragon.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Region/RegionMgr.h"
#include "Scripts.h"

#include <cfloat>
#include <iterator>

// The bank, last part: one more stand, and the way past the chained dragon.
namespace
{
// The values index States and StateNames below, so the three lists must keep one order. SetUp also
// compares them by size: a state added after GR1_3_STATE_LAST_COMBAT counts as one in which the
// fight has begun.
enum GR1_3_STATE : std::int32_t
{
    GR1_3_STATE_DISABLED = MISSION_DISABLED,
    GR1_3_STATE_COMPLETED = MISSION_COMPLETED,
    GR1_3_STATE_ENTRY = MISSION_ENTRY,
    GR1_3_STATE_FAILED,
    GR1_3_STATE_OPEN_DOOR,
    GR1_3_STATE_LAST_COMBAT,
    GR1_3_STATE_DRAGON_DODGE,
    GR1_3_STATE_COUNT,
};

constexpr char DragonName[] = "PROP_STATIC_DEZERURIZI_DRAGON";
constexpr char Pillar[] = "M01_EVENT_H_PillarCollapse";
constexpr float FadeTime = 0.2f;
constexpr float UsualTime = BankRecord::UsualTime;

struct MissionGR3Record : BankRecord
{
    bool m_stumbleDone = false;
    bool m_brazierDone = false;
    // Set by the ShowDragonText event and read by Encourage, so that the companions hold their
    // tongues until the objective has been shown.
    bool m_dragonTextShown = false;
    float m_brazierTime = 0; // 0: the hero has not come to them
};
MissionGR3Record s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// Runs on entering each playable state. The entry state has value 2, below GR1_3_STATE_LAST_COMBAT
// with 5, so shield, sprint and cart wait for the combat.
void SetUp()
{
    const bool hasBegun = s_mission.m_states.m_currentState >= GR1_3_STATE_LAST_COMBAT;
    SetHeroSpells(hasBegun);
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (hero && hasBegun)
    {
        hero->m_shieldAvailable = 1;
        hero->m_permissions.m_sprint = true;
    }
    if (hasBegun)
        CreateEntities({ "M01_NME_E_Cart_1" });
    // Gives a step number of 0, a start time of now and no marks; otherwise the next state would
    // go on from the previous one's step.
    s_mission.m_step = {};
}

void StingMusic()
{
    AudioManager::PostEventByName("Music_Combat_Sting");
}

// ---- Events

void SetDragonTrigger(DragonTrigger trigger)
{
    if (Dragon* const dragon = EntityRef<Dragon>::Find(DragonName).Get())
    {
        // The trigger is stored before the head's move tree is updated, so that the update works
        // with the new value.
        dragon->m_head.m_trigger = trigger;
        dragon->UpdateHeadMoveTree();
    }
}

void OnSetDragonState(const char*, CeScreen*)
{
    SetDragonTrigger(DragonTrigger::SmashStuff);
}

void OnResetDragonState(const char*, CeScreen*)
{
    SetDragonTrigger(DragonTrigger::None);
}

void OnShowDragonText(const char*, CeScreen*)
{
    MissionMgr::SetObjectiveText("CHP_1_M01_DDF", UsualTime);
    s_mission.m_dragonTextShown = true;
}

void OnCreateDragonDebris(const char*, CeScreen*)
{
    CreateEntities({ "M01_PROP_G_Cover_1", "M01_PROP_G_Cover_2" });
}

void OnDragonRoars(const char*, CeScreen*)
{
    BlastAt("M01_LOC_F_DragonHitPos", s_mission.m_companions, 2, 2);
}

constexpr MissionEventEntry Events[] = {
    { "SetDragonState", OnSetDragonState }, { "ResetDragonState", OnResetDragonState },
    { "ShowDragonText", OnShowDragonText }, { "CreateDragonDebris", OnCreateDragonDebris },
    { "DragonRoarLarge", OnDragonRoars },
};

// ---- States

int StateCompleted(void*, std::int32_t phase)
{
    constexpr int Achievement = 2;
    if (phase == STATE_ENTER)
    {
        // Restarts the clock that the update below reads. With the old start time the fade could
        // count as over at once.
        s_mission.m_step = {};
        FadeOut(FadeTime);
    }
    // Entered at 100 s, the state waits through 100.2 s and completes on the first update after
    // that, when the fade has had its time.
    if (phase != STATE_UPDATE || s_mission.m_step.GetSeconds() <= FadeTime)
        return 0;
    if (!MissionMgr::IsChallengeMode())
        PlayerStats::AwardAchievement(Achievement);
    MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

// SetUp runs here and again when the combat is entered, the second time with the fight counted as
// begun.
int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        SetUp();
    if (phase == STATE_UPDATE)
        SetState(GR1_3_STATE_LAST_COMBAT);
    return 0;
}

// A missing spawner counts as not finished, so if one of the three is absent, only the bypass
// region can end the stand.
bool IsLastStandOver()
{
    return (IsSpawnerFinished("M01_SPAWN_F_Guard_1") && IsSpawnerFinished("M01_SPAWN_F_Guard_2") &&
            IsSpawnerFinished("M01_SPAWN_F_Guard_3")) ||
           IsHeroIn("M01_REG_F_GuardsBypassed");
}

int StateLastCombat(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        SetUp();
    if (phase != STATE_UPDATE)
        return 0;
    // At most one step passes in each update. A break moves on to the next step, while a return
    // keeps the present one, so its condition is asked again next time.
    switch (step.m_step)
    {
    case 0:
        s_mission.DropOrders();
        Shoot(s_mission.m_companions.m_tobbin.Get(), false);
        s_mission.FollowHero("M01_LOC_Tobbin_LastStand", "M01_LOC_Velmira_LastStand");
        break;
    case 1:
        if (!IsHeroIn("M01_REG_F_LastStandText"))
            return 0;
        MoveLid("DO_GR_Cavern7", false);
        break;
    case 2:
        if (!IsHeroIn("M01_REG_F_Failsafe"))
            return 0;
        s_mission.DropOrders();
        s_mission.LetCompanionsFight();
        break;
    case 3:
        if (!IsLastStandOver())
            return 0;
        // The hero may have slipped past with guards still to come, so the spawners are ended on
        // both ways out of the stand.
        KillEntities({ "M01_SPAWN_F_Guard_1", "M01_SPAWN_F_Guard_2", "M01_SPAWN_F_Guard_3" });
        MissionMgr::SetObjectiveText("CHP_1_M01_AV", UsualTime);
        s_mission.TakeCompanions();
        s_mission.FollowHero("M01_LOC_Tobbin_Dragon", "M01_LOC_Velmira_Dragon");
        SetState(GR1_3_STATE_DRAGON_DODGE);
        break;
    default:
        return 0;
    }
    step.GoTo(step.m_step + 1);
    return 0;
}

void Encourage()
{
    constexpr float Pause = 10;
    // m_time is set on entering the state. A text shown after 3 s therefore still waits until 10 s
    // have passed, while one shown after 30 s lets a companion speak at once.
    if (!s_mission.m_dragonTextShown || UnscaledNow() <= s_mission.m_time + Pause)
        return;
    s_mission.m_time = UnscaledNow();
    DialogueController::QueueScriptedDialogue(
        rand() % 2 ? "Dialogue_GR_DrgEncourage_Tobbin" : "Dialogue_GR_DrgEncourage_Velmira", Pause);
}

// Advances by one step per call: the hero reaches the region, the pillar's movie is seen running,
// then it is seen to end. The middle step matters, because HasMovieFinished is also true for a
// movie that has not started.
void DropPillar(Player* hero)
{
    ScriptStep& step = s_mission.m_step;
    if (step.m_step == 0 && IsHeroIn("M01_H_DragonText"))
    {
        StingMusic();
        step.GoTo(1);
    }
    else if (step.m_step == 1 && !IsScreenMovieDone(Pillar))
    {
        if (hero)
            hero->m_cover.m_wanted = false;
        StingMusic();
        step.GoTo(2);
    }
    else if (step.m_step == 2 && HasMovieFinished(Pillar))
    {
        MissionMgr::SetObjectiveText("CHP_1_M01_TCBP", FLT_MAX);
        CreateEntities({ "M01_LOC_Pillar_Objective" });
        step.GoTo(3);
    }
}

// Acts once, and goes by its own flag and time instead of the step that DropPillar uses. The hero
// must be in cover and in the region both when the wait starts and when it ends.
void LightBraziers(const Player* hero)
{
    if (s_mission.m_brazierDone || !hero || !hero->IsInCover() || !IsHeroIn("M01_TRIG_H_BrazierSting"))
        return;
    // The first update that gets here at 50 s sets the time to 51 s. Leaving cover does not set it
    // back, so a hero who returns later than that sets off the braziers at once.
    if (s_mission.m_brazierTime == 0)
        s_mission.m_brazierTime = UnscaledNow() + 1;
    if (UnscaledNow() <= s_mission.m_brazierTime)
        return;
    s_mission.m_brazierDone = true;
    MissionMgr::SetObjectiveText("CHP_1_M01_DDB", UsualTime);
    PlayScreenMovie("M01_STING_H_Brazier");
    StingMusic();
    KillEntities({ "M01_LOC_Pillar_Objective" });
    CreateEntities({ "M01_H_ExplodingBrazier1:brazier_PU", "M01_H_ExplodingBrazier2:brazier_PU",
                     "M01_H_ExplodingBrazier3:brazier_PU", "M01_H_ExplodingBrazier4:brazier_PU",
                     "M01_H_ExplodingBrazier5:brazier_PU", "M01_LOC_ExitLevel_Objective" });
    SetExitObjectiveMarker(false);
}

// Entering creates the dragon and restarts the timers; each update then runs the independent
// helpers, the single stumble and the test for the way out.
int StateDragonDodge(void*, std::int32_t phase)
{
    constexpr float FollowDistance = 5;
    if (phase == STATE_ENTER)
    {
        SetUp();
        CreateEntities({ DragonName });
        // The other uses of the dragon pass silently over a missing one, so its absence has to be
        // caught here.
        if (!Exists(DragonName))
            FATAL("Did not create dragon!!");
        s_mission.m_brazierTime = 0;
        s_mission.m_dragonTextShown = false;
        s_mission.m_time = UnscaledNow();
    }
    if (phase != STATE_UPDATE)
        return 0;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        SetCannotBePushed(companion);
    Encourage();
    DropPillar(hero);
    LightBraziers(hero);
    // Left unset until GetLocatorPosition succeeds. That call stands last in the condition, so the
    // value is read only once filled, and a missing locator leaves the stumble undone.
    Vec3 danger;
    if (hero && !s_mission.m_stumbleDone && IsHeroIn("M01_AldrenStumbleAnim") &&
        GetLocatorPosition("M01_LOC_AldrenWobbleDirection", &danger))
    {
        s_mission.m_stumbleDone = true;
        hero->GetHit(danger);
    }
    if (hero)
        hero->RestartBlendTimers(FollowDistance);
    if (IsHeroIn("M01_REG_H_MissionComplete1") || IsHeroIn("M01_REG_H_MissionComplete2"))
    {
        AudioManager::PostEventByName("Music_ExitCombat_Silence");
        SetState(GR1_3_STATE_COMPLETED);
    }
    return 0;
}

// ---- The script

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    s_mission.FindCast();
}

std::span<const char* const> GetHintTexts(void*)
{
    static constexpr const char* Texts[] = { "CHP_1_QVT_DPAS", "CHP_1_QVT_DDFS", "CHP_1_QVT_SWCI",
                                             "CHP_1_QVT_DCUD", "CHP_1_QVT_TCHS", "CHP_1_QVT_SMEC",
                                             "CHP_1_QVT_CPDE", "CHP_1_QVT_UPD" };
    // The first two hints belong to the dragon dodge alone: there all eight are offered, elsewhere
    // the last six. The array is static, so the span stays valid after the return.
    const bool flees = s_mission.m_states.m_currentState == GR1_3_STATE_DRAGON_DODGE;
    return std::span(Texts).subspan(flees ? 0 : 2);
}

constexpr StateFunction States[] = {
    nullptr,         StateCompleted,   StateEntry, nullptr,
    nullptr, // this part has no such door
    StateLastCombat, StateDragonDodge,
};
// Catches a state added to the enum without an entry here, but not a wrong order. StateNames has
// no such check and must be kept in step by hand.
static_assert(std::size(States) == GR1_3_STATE_COUNT);
constexpr const char* StateNames[] = {
    "GR1_3_STATE_DISABLED",  "GR1_3_STATE_COMPLETED",   "GR1_3_STATE_ENTRY",        "GR1_3_STATE_FAILED",
    "GR1_3_STATE_OPEN_DOOR", "GR1_3_STATE_LAST_COMBAT", "GR1_3_STATE_DRAGON_DODGE",
};
constexpr MissionScript Script = {
    .m_pEntityName = "MissionGR3", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void MissionGR3::Register()
{
    // Clears flags left by an earlier run. It has to come before Begin, or it would wipe what
    // Begin sets up in the record.
    s_mission = {};
    s_mission.Begin(Script, { .m_pfnUpdate = BankRecord::Update,
                              .m_pfnSaveState = MissionCommon::SaveState,
                              .m_pfnLoadState = LoadState,
                              .m_pfnSkip = MissionCommon::Skip,
                              .m_pfnGetHintTexts = GetHintTexts });
}

void MissionGR3::Start()
{
    SetState(MISSION_ENTRY);
}
