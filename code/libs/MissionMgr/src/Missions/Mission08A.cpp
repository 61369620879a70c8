/*
 * Scripts a fight against two giants in turn, followed by a quick time event. Register clears the
 * shared record and hands over the callbacks, and Start enters ENTRY, which passes straight on to
 * INTRO; after that the mission is moved by the level's named events, by its own states and by the
 * giant's control. Update runs two machines one after the other, the mission's states and the
 * giant's control, and the states set the control's mode. Around them it sends stone knights from
 * triggers and shows texts. LoadState rebuilds what a saved wave takes for granted: giant, knights
 * and spells.
 */
#include "MissionMgr/Mission08A.h"

#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "GameUtils/OnScreenText.h"
#include "Mission08AGiant.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/StoneKnight.h"
#include "PathMgr/Path.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Spells/HitMessage.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <string>
#include <utility>

Mission08ARecord g_mission08A;

namespace
{
constexpr char Tardivia[] = "Tardivia_TkQ_M08";
constexpr char Win[] = "M08A_QTE_EventTimeline_Win";
constexpr char BridgeShakes[] = "M08A_ETL_QTESHAKE";
constexpr int KnightGroups = 4;
constexpr float UsualTime = -1; // of a text

Mission08ARecord& s_mission = g_mission08A;

// Asking for the state that is already current does nothing, so a repeated event doesn't enter it
// a second time.
void SetState(int state)
{
    if (s_mission.m_states.m_currentState != state)
        s_mission.m_states.SetState(state);
}

// ---- Tutorial texts, by the names that the level has for them

enum Text
{
    TEXT_NONE,
    TEXT_FIRST_GRIMCLOAK,
    TEXT_NEARLY_THERE,
    TEXT_ENRAGED,
    TEXT_TUTORIAL_1,
    TEXT_TUTORIAL_2,
    TEXT_TUTORIAL_3,
};
// OnShowTutorial passes an index into this table on as a Text, so both must keep the same order.
constexpr const char* TextNames[] = {
    "M08A_OST_NONE",
    "M08A_OST_FIRST_GRIMCLOAK",
    "M08A_OST_GIANT_HEALTH_NEARLY_THERE",
    "M08A_OST_FIRST_GIANT_ENRAGED",
    "M08A_OST_TUTORIAL_1",
    "M08A_OST_TUTORIAL_2",
    "M08A_OST_TUTORIAL_3",
};

void ShowTutorial(int text)
{
    // The request is remembered even if no case below shows anything for it. The same text twice
    // in a row is shown once, until another text or StateWave2 changes m_text.
    if (std::exchange(s_mission.m_text, text) == text)
        return;
    switch (text)
    {
    case TEXT_NONE:
        OnScreenText::Hide(OnScreenText::INFORMATION);
        break;
    case TEXT_NEARLY_THERE:
        MissionMgr::ShowInfoText("CHP_6_M08_CA", UsualTime);
        break;
    case TEXT_ENRAGED:
        MissionMgr::ShowInfoText("CHP_6_M08_UI", UsualTime);
        break;
    case TEXT_TUTORIAL_1:
        if (!HasSeenCredits())
            OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_6_M08_YGI", 4);
        break;
    case TEXT_TUTORIAL_2:
        MissionMgr::ShowInfoText("CHP_6_M08_SIS", UsualTime);
        break;
    case TEXT_TUTORIAL_3:
        MissionMgr::ShowInfoText("CHP_6_M08_PRT", UsualTime);
        break;
    }
}

// ---- The stone knights

std::string GetKnightName(const char* side, int group, const char* what = "")
{
    // GetKnightName("L", 3) gives "M08A_StoneKnight_L_3", and with "Locator" as the third argument
    // "M08A_StoneKnightLocator_L_3".
    return std::string("M08A_StoneKnight") + what + "_" + side + "_" + std::to_string(group);
}

std::string GetKnightTrigger(int group)
{
    // Each giant has his own set of triggers: group 2 is "M08A_StoneKnight_Trigger_2A" while the
    // index is 0 and ends in "2B" otherwise.
    return "M08A_StoneKnight_Trigger_" + std::to_string(group) + (s_mission.m_giantIndex == 0 ? "A" : "B");
}

// False when they, or those behind them, have marched before.
bool SendKnights(int group)
{
    // Group 3 has bit 8. A group is also refused while a knight of the next higher number exists
    // on either side, so group 2 can't go before both knights of group 3 are gone.
    const std::uint32_t bit = 1u << group;
    if (s_mission.m_knightGroupsUsed & bit || Exists(GetKnightName("L", group + 1).c_str()) ||
        Exists(GetKnightName("R", group + 1).c_str()))
        return false;
    s_mission.m_knightGroupsUsed |= bit;
    const Giant* const giant = s_mission.GetGiant();
    for (const char* side : { "L", "R" })
    {
        StoneKnight* const knight = EntityRef<StoneKnight>::Find(GetKnightName(side, group).c_str()).Get();
        // A missing knight doesn't hold back the one on the other side, and the group counts as
        // used in either case.
        if (!knight)
            continue;
        const std::string path = std::string("M08A_StoneKnight_") + side + "_Path_" + std::to_string(group);
        knight->WalkPath(EntityRef<Path>::Find(path.c_str()).Get());
        knight->m_guardTarget = giant ? giant->m_handle : GDBHandle();
    }
    return true;
}

void WatchKnightTriggers()
{
    if (s_mission.m_giantIndex != 0 && s_mission.m_giantIndex != 1)
        return;
    // One group at most is sent per update. A group that is refused doesn't end the search, so a
    // later trigger that the hero also stands in still gets its turn.
    for (int group = 1; group <= KnightGroups; ++group)
        if (IsHeroIn(GetKnightTrigger(group).c_str()) && SendKnights(group))
            break;
}

void KillKnights(std::initializer_list<int> groups)
{
    // The temporary strings live until the end of this statement, so the pointers hold for the
    // call; they must not be stored in variables first.
    for (const int group : groups)
        KillEntities({ GetKnightName("L", group).c_str(), GetKnightName("R", group).c_str() });
}

// ---- Events

void ReportFailure()
{
    // Both OnQTEFail and StateFail come here, and the flag lets the failure be triggered only
    // once.
    if (!std::exchange(s_mission.m_hasFailed, true))
        MissionMgr::TriggerMissionFailed();
}

// Doesn't report the failure itself: it enters M08A_STATE_FAIL, where StateFail does so once no
// objective text is shown.
void OnMissionFailed(const char*, CeScreen*)
{
    if (Giant* const giant = s_mission.GetGiant())
        giant->StartClubAttack();
    SetState(M08A_STATE_FAIL);
    s_mission.SetControl(GiantControl::Released);
}

void OnStartMission(const char*, CeScreen*)
{
    SetState(M08A_STATE_WAVE_1);
    CreateEntities({ "M08A_REG_Save_1" });
    MissionMgr::StartChallengeTimer();
}

void OnGiantControl(const char* data, CeScreen*)
{
    Giant* const giant = s_mission.GetGiant();
    // Orders match in any letter case. Without data none matches, and an unknown order leaves the
    // giant as he is.
    const auto is = [=](const char* order) { return data && _stricmp(data, order) == 0; };
    if (!giant)
        return;
    if (is("stomp"))
        giant->StartStomp();
    else if (is("attack"))
        giant->StartClubAttack();
    else if (is("travel"))
        giant->FollowPath(s_mission.GetPath());
    else if (is("roar"))
        giant->StartDisarmed();
    else if (is("taunt"))
        giant->StartTaunt();
    else if (is("stop"))
        giant->StopAction();
}

void OnQTESuccess(const char*, CeScreen*)
{
    SetState(M08A_STATE_COMPLETED);
}

void OnQTEFail(const char*, CeScreen*)
{
    // Reported at once, without the wait for the objective text; the later call from StateFail
    // then has no effect.
    ReportFailure();
    SetState(M08A_STATE_FAIL);
}

// "<number>;<name>", of which the number means nothing.
void OnShowTutorial(const char* data, CeScreen*)
{
    float number;
    char name[64];
    // The width 63 leaves room for the terminator in name. "0;M08A_OST_TUTORIAL_1" gives index 4,
    // which is TEXT_TUTORIAL_1; data without the leading number is ignored.
    if (!data || sscanf(data, "%f;%63s", &number, name) != 2)
        return;
    for (int i = 0; i < std::ssize(TextNames); ++i)
        if (_stricmp(name, TextNames[i]) == 0)
            ShowTutorial(i);
}

void OnResetKnights(const char*, CeScreen*)
{
    // The names depend on the current giant, so only his set of triggers goes and the other set is
    // untouched.
    for (int group = 1; group <= KnightGroups; ++group)
        KillEntities({ GetKnightTrigger(group).c_str() });
    for (int group = 1; group <= 2 * KnightGroups; ++group)
        for (const char* side : { "L", "R" })
        {
            const std::string locator = GetKnightName(side, group, "Locator");
            StoneKnight* const knight =
                EntityRef<StoneKnight>::Find(GetKnightName(side, group).c_str()).Get();
            // Only a knight with a locator of his own is put back and stopped; without one he is
            // left as he is.
            if (Vec3 place; knight && GetLocatorPosition(locator.c_str(), &place))
            {
                knight->m_worldMatrix = GetLocatorMatrix(locator.c_str());
                knight->Stop();
            }
        }
    // With the bits cleared the groups can be sent again, as SendKnights would otherwise refuse
    // them.
    s_mission.m_knightGroupsUsed = 0;
}

void OnFlitstrideOut(const char*, CeScreen*)
{
    CreateEntities({ "M08A_REG_FLITSTRIDE_OUT_D" });
}

void OnCameraShake(const char* data, CeScreen*)
{
    float strength;
    float seconds;
    // Both numbers are needed: "0.5;2" shakes with strength 0.5 for 2 seconds, while "0.5" alone
    // does nothing.
    if (data && sscanf(data, "%f;%f", &strength, &seconds) == 2)
        CameraMgr::StartShake(strength, seconds);
}

// Needed by the event and also by LoadState, because RestoreSpells may have taken the spell away.
void LearnTardivia()
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_loadout.AddSpell(SPELL_TARDIVIA, Tardivia);
}

void OnUnlockTardivia(const char* data, CeScreen*)
{
    if (data)
        LearnTardivia();
}

void OnKillPlayer(const char*, CeScreen*)
{
    constexpr float Overkill = 9999;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    const Giant* const giant = s_mission.GetGiant();
    if (!hero || !giant)
        return;
    hero->m_scriptedHit = true;
    HitMessage hit;
    // Points from the hero to the giant; the impulse is its opposite and so drives him away from
    // the giant.
    hit.m_direction = (giant->GetPosition() - hero->GetPosition()).Normalized();
    hit.m_impulse = -hit.m_direction;
    // Scaled by his own maximum, so the hit outweighs his health whichever damage is applied: a
    // maximum of 100 gives 999,900 for each.
    hit.m_bodyDamage = hit.m_headDamage = hit.m_shieldDamage = Overkill * hero->m_maximumHealth;
    hit.m_senderPosition = giant->GetPosition();
    hit.m_sender = giant->m_handle;
    hit.m_senderType = giant->m_npcType;
    hit.m_senderSide = TargetCategory::Evil;
    hit.m_spellType = SPELL_MELEE;
    hit.m_flags = SPELL_FLAG_SCRIPTED;
    EventSys::Send(&hero->m_handle, &hit);
}

constexpr MissionEventEntry Events[] = {
    { "M08A_TriggerMissionFailed", OnMissionFailed },
    { "M08A_StartMission", OnStartMission },
    { "M08A_GiantControl", OnGiantControl },
    { "M08A_QTESuccess", OnQTESuccess },
    { "M08A_QTEFail", OnQTEFail },
    { "M08A_ShowOST", OnShowTutorial },
    { "M08A_ResetKnights", OnResetKnights },
    { "M08A_FlitstrideOut", OnFlitstrideOut },
    { "M08A_CameraShake", OnCameraShake },
    { "M08A_UnlockTardivo", OnUnlockTardivia },
    { "M08A_KillThePlayer", OnKillPlayer },
};

// ---- States

void ShowAnger(const Giant* giant)
{
    // The boss bar shows the giant's anger, not his health. Null gives 0 of 0, which the wave
    // states use outside their updates.
    ShowHealth(HEALTH_BAR_BOSS, giant ? giant->m_angerHealth : 0, giant ? giant->m_maxAngerHealth : 0,
               "CHP_MIS_GIA");
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        SetState(M08A_STATE_INTRO);
    return 0;
}

int StateIntro(void*, std::int32_t phase)
{
    if (phase != STATE_ENTER)
        return 0;
    // Makes ShowTexts start over with the title. Nothing here leads on to the first wave; that is
    // left to the event M08A_StartMission.
    s_mission.m_textStep = 0;
    s_mission.BringNextGiant();
    s_mission.SetControl(GiantControl::Released);
    return 0;
}

int StateWave1(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.SetControl(GiantControl::Chase);
    ShowAnger(phase == STATE_UPDATE ? s_mission.GetGiant() : nullptr);
    return 0;
}

int StateWave2(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        s_mission.BringNextGiant();
        s_mission.SetControl(GiantControl::Rocks);
        // Both are needed for the second giant: the first lets Update notice his rage, and the
        // second keeps ShowTutorial from dropping the text as a repeat of the first giant's.
        s_mission.m_enragedNoted = false;
        s_mission.m_text = TEXT_NONE;
    }
    Giant* const giant = s_mission.GetGiant();
    ShowAnger(phase == STATE_UPDATE ? giant : nullptr);
    if (phase == STATE_UPDATE && giant && s_mission.m_pathIndex > 2)
    {
        giant->m_attackAgainEnabled = false;
        // Taken from m_stompAttackDistance each time, so repeating it on every update doesn't
        // shrink it further: 10 gives 8 however often it runs.
        giant->m_stompDistance = 0.8f * giant->m_stompAttackDistance;
    }
    return 0;
}

int StateWave3(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        PlayScreenMovie(BridgeShakes);
        CreateEntities({ "M08A_REG_D_GC_1", "M08A_REG_D_GC_2", "M08A_REG_D_GC_3" });
    }
    // The wave lasts as long as the movie that its entry started; the new Grimcloaks need not be
    // beaten for it to end.
    if (phase == STATE_UPDATE && IsScreenMovieDone(BridgeShakes))
    {
        SetState(M08A_STATE_QUICK_TIME_EVENT);
        s_mission.SetControl(GiantControl::Released);
    }
    return 0;
}

int StateQuickTimeEvent(void*, std::int32_t phase)
{
    // If the movie doesn't start, the mission completes at once. Otherwise this state does nothing
    // more and waits for the event of success or failure.
    if (phase == STATE_ENTER && !PlayScreenMovie(Win))
        SetState(M08A_STATE_COMPLETED);
    return 0;
}

int StateFail(void*, std::int32_t phase)
{
    // Leaves an objective text its time on screen before the failure is triggered.
    if (phase == STATE_UPDATE && !OnScreenText::IsShown(OnScreenText::OBJECTIVE))
        ReportFailure();
    return 0;
}

// ---- The script

// When all his paths are behind him, nobody stops him any more.
void ChargeToTheEnd(Giant* giant)
{
    // Waits for the idle state, so whatever the giant is doing on his last path isn't broken off.
    if (s_mission.m_pathIndex <= Mission08ARecord::Paths || !giant || giant->GetState() != GIANT_STATE_IDLE)
        return;
    giant->StartIgnorantCharge(EntityRef<Path>::Find("M08A_GIANT_PATH_5").Get());
    PlayScreenMovie("M08A_ETL_PlayerFail", true);
}

void ShowTexts()
{
    // Step 0 shows the title, step 1 waits until it is gone and sets the objective, and step 2
    // does nothing, so each appears once after StateIntro.
    if (s_mission.m_textStep == 0)
    {
        MissionMgr::ShowText("CHP_6_FE_NA", UsualTime);
        s_mission.m_textStep = 1;
    }
    else if (s_mission.m_textStep == 1 && !OnScreenText::IsShown(OnScreenText::TITLE))
    {
        MissionMgr::SetObjectiveText("CHP_6_M08_MO", UsualTime);
        s_mission.m_textStep = 2;
    }
}

void Update(void* owner)
{
    const auto isCalm = [] { return s_mission.GetGiant() && s_mission.GetGiant()->m_isCalm; };
    // The check of the current mode keeps Defeated from being set again on every update while the
    // giant stays calm.
    if (isCalm() && s_mission.m_giantControl.m_currentState != static_cast<int>(GiantControl::Defeated))
        s_mission.SetControl(GiantControl::Defeated);
    MissionCommon::Update(owner);
    // Comes after the mission's states, so that a mode they have just set is the one that is run.
    s_mission.m_giantControl.Update();
    // Fetched only now, because a state entered during the update above may have brought the next
    // giant.
    Giant* const giant = s_mission.GetGiant();
    ChargeToTheEnd(giant);
    WatchKnightTriggers();
    if (giant && !s_mission.m_enragedNoted && (giant->IsRaging() || giant->m_angerHealth <= 0))
    {
        s_mission.m_enragedNoted = true;
        ShowTutorial(TEXT_ENRAGED);
    }
    ShowTexts();
}

void RestoreSpells()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    // Before the credits have been seen the hero gets the full set without Tardivia, which he has
    // yet to learn in this mission. Afterwards his own loadout is kept.
    if (!HasSeenCredits())
    {
        hero->m_loadout.Clear();
        hero->m_loadout.GiveAllPlayerSpells();
        hero->m_loadout.RemoveSpell(SPELL_TARDIVIA);
    }
    hero->m_loadout.SelectSpell(SPELL_TORPEX, true);
}

// A retry from a lost fight would be lost at once.
void SaveState(void* owner)
{
    if (s_mission.m_states.m_currentState != M08A_STATE_FAIL)
        MissionCommon::SaveState(owner);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // Has to come before the cases below, since it can remove the Tardivia that LearnTardivia
    // gives back for the later waves.
    RestoreSpells();
    switch (s_mission.m_states.m_currentState)
    {
    case M08A_STATE_WAVE_1:
        // The first giant is brought by StateIntro, which a load into this wave passes over, and
        // StateWave1 doesn't bring one.
        s_mission.BringNextGiant();
        break;
    case M08A_STATE_WAVE_2:
        // StateWave2 brings its giant on entry, so the index is set to the one before him. Groups
        // 3 and 4 must go as well, or SendKnights would refuse group 2.
        s_mission.m_giantIndex = 0;
        KillKnights({ 3, 4 });
        LearnTardivia();
        break;
    case M08A_STATE_WAVE_3: // no giant is left
        KillKnights({ 2, 3, 4 });
        LearnTardivia();
        break;
    }
}

std::span<const char* const> GetHintTexts(void*)
{
    // The arrays are static because the returned span only points at them.
    static constexpr const char* Early[] = { "CHP_6_M08_DFTD", "CHP_6_M08_TUIME", "CHP_6_M08_GIVI",
                                             "CHP_6_M08_UIFG" };
    static constexpr const char* Late[] = { "CHP_6_M08_HTAR", "CHP_6_M08_UEBD", "CHP_6_M08_GSAD" };
    const int state = s_mission.m_states.m_currentState;
    // Relies on the order of the states: entry, intro and the first wave get the early hints, the
    // second wave to the quick time event the late ones, and the rest none.
    if (state >= M08A_STATE_ENTRY && state <= M08A_STATE_WAVE_1)
        return Early;
    if (state > M08A_STATE_WAVE_1 && state <= M08A_STATE_QUICK_TIME_EVENT)
        return Late;
    return {};
}

void Terminate(void* owner)
{
    HideBossBar();
    MissionCommon::Terminate(owner);
}

// Indexed by the mission's state, as is StateNames below, so a new state needs its place in both.
// The assertion checks the count of this table, not its order.
constexpr StateFunction States[] = {
    nullptr,    StateEntry, StateIntro,          StateWave1,
    StateWave2, StateWave3, StateQuickTimeEvent, MissionCommon::StateCompleted,
    StateFail,
};
static_assert(std::size(States) == M08A_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M08A_STATE_DISABLED",         "M08A_STATE_ENTRY",     "M08A_STATE_INTRO",
    "M08A_STATE_WAVE_1",           "M08A_STATE_WAVE_2",    "M08A_STATE_WAVE_3",
    "M08A_STATE_QUICK_TIME_EVENT", "M08A_STATE_COMPLETED", "M08A_STATE_FAIL",
};
constexpr MissionScript Script = { .m_pEntityName = "Mission08A",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_completedState = M08A_STATE_COMPLETED,
                                   .m_pfnTerminate = Terminate };
}

void Mission08A::Register()
{
    // Must come first: it wipes what an earlier run left, and would also wipe the registration and
    // the giant's control set up below.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnGetHintTexts = GetHintTexts });
    PlayerFlitstride::Enabled = false;
    s_mission.StartGiantControl();
}

void Mission08A::Start()
{
    SetState(M08A_STATE_ENTRY);
}
