/*
 * Plays the bridge battle as a chain of states: forced walk, snipers, ravine, ambush. Each waits
 * in its update phase for a region, a finished spawner or a look at a place, and then sets the
 * next; StateSniper can jump ahead when the hero runs on. The ambush has no function, so the chain
 * ends there. Events of the level run beside the states and show texts or create entities. The
 * step in s_mission is shared by StateSniper and StateCompleted, and each clears it on entry.
 */
#include "Bridge.h"
#include "Entity/EntityRecord.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Scripts.h"

// The battle on the covered bridge without its charges, for trying out battles.
namespace
{
enum BT_STATE : std::int32_t
{
    BT_STATE_DISABLED = MISSION_DISABLED,
    BT_STATE_COMPLETED = MISSION_COMPLETED,
    BT_STATE_ENTRY = MISSION_ENTRY,
    BT_STATE_CUTSCENE,
    BT_STATE_FORCEWALK,
    BT_STATE_SNIPER,
    BT_STATE_SNIPER2,
    BT_STATE_RAVINE_SETUP,
    BT_STATE_RAVINE_FIGHT,
    BT_STATE_AMBUSH,
};

struct MissionBTRecord : MissionRecord
{
    // Owned by the record: Register reads it and Terminate frees it.
    std::span<NameKey> m_locators;
    int m_sectionIndex = -1;
    ScriptStep m_step;
};
MissionBTRecord s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// ---- Events

struct SectionText
{
    int m_section;
    const char* m_pText;
};
constexpr char UseCover[] = "CHP_5_M07A_DFPC";
constexpr char NoClearShot[] =
    "Corwen: Be careful up here Dallin, I can't get a clear shot, I don't think you should go any further";
// A section without a row shows no text. The search goes on after a match, so two rows for one
// section would both be shown.
constexpr SectionText SectionTexts[] = {
    { 3, "Corwen: Dallin! Look out! There's snipers on the other side of the ravine!" },
    { 4, "Corwen: Be careful and move between the cover, your spells can't reach that far" },
    { 5, UseCover },
    { 7,
      "Corwen: Careful Dallin, there's too many of them, try to stay in cover and find a safe place so I can "
      "focus on taking them out" },
    { 8, UseCover },
    { 10, UseCover },
    { 17, UseCover },
    { 19, UseCover },
    { 21, UseCover },
    { 22, NoClearShot },
    { 23, NoClearShot },
};

void OnSectionEntered(const char* region, CeScreen*)
{
    // Sections from 0 to BridgeSectionCount - 2 count here. Any other result leaves even
    // m_sectionIndex as it was.
    const int section = FindBridgeSection(region);
    if (section < 0 || section >= BridgeSectionCount - 1) // the last one is not in this battle
        return;
    s_mission.m_sectionIndex = section;
    if (section == 0)
        MissionMgr::SetObjectiveText("Plant the charges along the bridge at the objective markers", -1);
    for (const SectionText& text : SectionTexts)
        if (text.m_section == section)
            OnScreenText::ShowObjective(OnScreenText::INFORMATION, text.m_pText, 10);
}

void OnRockEnemies(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_F_GCES_2" });
}

void OnKillTurrets(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_KILL_HW_SHOTS" });
}

constexpr MissionEventEntry Events[] = {
    { "SectionEntered", OnSectionEntered },
    { "KillSnipersA", OnKillSnipers },
    { "GrimcloakTrails", OnGrimcloakTrails },
    { "RockExplo", OnRockExplodes },
    { "RockBlow", OnRockBlows },
    { "RockNME", OnRockEnemies },
    { "KillTurrets", OnKillTurrets },
};

// ---- States

int StateCompleted(void*, std::int32_t phase)
{
    constexpr float Delay = 10;
    // Without a fresh step the wait would count from the time that StateSniper left behind, and
    // could be over at once.
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > Delay)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        RelaxBridgeCompanions();
    if (phase == STATE_UPDATE)
        SetState(BT_STATE_CUTSCENE);
    return 0;
}

int StateCutscene(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE)
    {
        // No movie is played or waited for: the first update shows this text and moves on, and
        // leaving the state shows the next one.
        MissionMgr::ShowText("CHP_5_NO", 6);
        SetState(BT_STATE_FORCEWALK);
    }
    if (phase == STATE_EXIT)
        MissionMgr::ShowText("CHP_5_NA", -1);
    return 0;
}

int StateForceWalk(void*, std::int32_t phase)
{
    // If he need not walk, the first update already goes on. The exit phase lifts the walk
    // whichever way the state is left.
    if (phase == STATE_ENTER && IsForcedToWalk())
        SetForcedWalk(true);
    if (phase == STATE_UPDATE && !IsForcedToWalk())
        SetState(BT_STATE_SNIPER);
    if (phase == STATE_EXIT)
        SetForcedWalk(false);
    return 0;
}

// Once the first of them has fallen, the others come out.
void RouseSnipers(Spawner2Wave& wave)
{
    // A handle that is none means that the first has not come yet; one that is set but leads to no
    // soldier means that he has fallen. Once is asked last, so that it is not used up before that.
    // It holds for the whole state, so a later wave is not roused again.
    const Spawner2Member* const first = wave.GetMember(0);
    if (!first || first->m_handle.IsNone() || first->GetGrimcloak2() || !s_mission.m_step.Once(0))
        return;
    for (int i = 0; i < wave.GetMemberCount(); ++i)
        SetSoldierType(GetWaveSoldier(&wave, i), GC2_TYPE_DUELER);
}

int StateSniper(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        // The regions must exist before they are asked for: two of them below, and
        // M07a_TRIG_F2_POI in StateRavineFight.
        CreateEntities({ "M7a_REG_B_GCC_1", "M7a_REG_F2_FIGHT", "M07a_TRIG_F2_POI", "M7a_F3_REGION" });
    }
    if (phase != STATE_UPDATE)
        return 0;
    if (Spawner2* const snipers = EntityRef<Spawner2>::Find("M7a_SPAWNER_NME_B_GCC_1").Get())
    {
        if (snipers->IsFinished())
            SetState(BT_STATE_SNIPER2);
        else if (snipers->m_pCurrentWave)
            RouseSnipers(*snipers->m_pCurrentWave);
    }
    // These tests do not exclude each other or the one for the snipers. One update can set several
    // states, the ambush last.
    if (IsHeroIn("M7a_REG_F2_FIGHT"))
        SetState(BT_STATE_RAVINE_SETUP);
    if (IsHeroIn("M7a_F3_REGION"))
        SetState(BT_STATE_AMBUSH);
    return 0;
}

bool IsInView(const char* locator)
{
    // A locator that is not found counts as out of view, so the state that asks keeps waiting.
    Vec3 position;
    return GetLocatorPosition(locator, &position) && IsPointInPlayerView(position);
}

int StateSniper2(void*, std::int32_t phase)
{
    // The hero has to look at the place before the first list is killed and the second created.
    if (phase != STATE_UPDATE || !IsInView("M07a_F1_POI_LOC"))
        return 0;
    KillEntityList(false, "F1_KillList");
    CreateEntityList("F1_CreateList");
    SetState(BT_STATE_RAVINE_SETUP);
    return 0;
}

int StateRavineSetup(void*, std::int32_t phase)
{
    if (phase != STATE_UPDATE || !IsHeroIn("M7a_REG_F2_FIGHT"))
        return 0;
    // Created before the state changes, because StateRavineFight waits for this spawner to finish.
    // Coming from StateSniper by way of the same region, the hero passes this state without a
    // further wait.
    CreateEntities({ "M7a_SPAWNER_F2" });
    SetState(BT_STATE_RAVINE_FIGHT);
    return 0;
}

int StateRavineFight(void*, std::int32_t phase)
{
    // All of it must hold in the same update. A look at the place before the fight is over does
    // nothing; he has to be looking once the spawner is finished.
    if (phase != STATE_UPDATE || !IsHeroIn("M07a_TRIG_F2_POI") || !IsSpawnerFinished("M7a_SPAWNER_F2") ||
        !IsInView("M07a_F2_POI_LOC"))
        return 0;
    KillEntityList(false, "F2_KillList");
    CreateEntityList("F2_CreateList");
    SetState(BT_STATE_AMBUSH);
    return 0;
}

// ---- The script

void Transport(const char* region, const char* locator)
{
    Vec3 position;
    Quat rotation;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Asked at every update in whatever state, with nothing to remember that it was done. The
    // locator must therefore lie outside the region, or he would be put back again and again.
    if (hero && IsHeroIn(region) && GetCreationTransform(locator, &position, &rotation))
        hero->m_worldMatrix = MissionMgr::MakeSpawnMatrix(position, rotation);
}

void Update(void* owner)
{
    MissionCommon::Update(owner);
    Transport("F2_TRANSPORTER", "F2_TELEPORT_LOC");
    Transport("F3_TRANSPORTER", "F3_TELEPORT_LOC");
}

void Terminate(void* owner)
{
    FreeArray(&s_mission.m_locators);
    MissionCommon::Terminate(owner);
}

// The number of a state is its index. The last entry, 10, has a name but no enumerator, and no
// state here leads to it.
constexpr StateFunction States[] = {
    nullptr,      StateCompleted,   StateEntry,       StateCutscene, StateForceWalk, StateSniper,
    StateSniper2, StateRavineSetup, StateRavineFight, nullptr, // the battle rests in the last two
    nullptr,
};
constexpr const char* StateNames[] = {
    "BT_STATE_DISABLED",
    "BT_STATE_COMPLETED",
    "BT_STATE_ENTRY",
    "BT_STATE_CUTSCENE",
    "BT_STATE_FORCEWALK",
    "BT_STATE_SNIPER",
    "BT_STATE_SNIPER2",
    "BT_STATE_RAVINE_SETUP",
    "BT_STATE_RAVINE_FIGHT",
    "BT_STATE_AMBUSH",
    "M07A_STATE_PLANTING_EXPLOSIVES",
};
constexpr MissionScript Script = { .m_pEntityName = "MissionBT",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_pfnTerminate = Terminate };
}

void MissionBT::Register()
{
    // This forgets m_locators without freeing it, so Terminate must have run since the last time.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update, .m_pfnSkip = MissionCommon::Skip });
    s_mission.m_locators = ReadReferences(BridgePlaces);
}

void MissionBT::Start()
{
    SetState(MISSION_ENTRY);
}
