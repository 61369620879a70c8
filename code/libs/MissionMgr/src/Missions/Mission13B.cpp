/*
 * Runs the courtyard battle in one working state: StateEntry sends the next group when the current
 * one is finished, posts the students by the progress of the waves, and completes the mission
 * shortly after the hero has reached the end region. All of this is kept in s_mission, which
 * Register wipes before it hands over the callbacks. LoadState puts back the number of beaten
 * groups and creates what belongs to that point. The mortar is enabled by the state or by a
 * checkpoint, but driven from Update.
 */
#include "Mission13B.h"

#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/Spawner2.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <algorithm>
#include <iterator>

// The battle in the courtyard: three groups, two students who fight along, and at last the shells.
namespace
{
enum M13B_STATE : std::int32_t
{
    M13B_STATE_DISABLED = MISSION_DISABLED,
    M13B_STATE_COMPLETED = MISSION_COMPLETED,
    M13B_STATE_ENTRY = MISSION_ENTRY,
    M13B_STATE_FAILED,
    M13B_STATE_COUNT,
};

constexpr const char* Spawners[] = { "Spawner_1", "Spawner_2", "Spawner_3" };
constexpr char SpawnersVariable[] = "M13Spawner2Created";
constexpr int RetreatStage = 5;

struct Mission13BRecord : MissionRecord
{
    static constexpr int Students = 2;

    CourtyardMortarScript m_mortar;
    bool m_mortarStarted = false;
    bool m_ended = false;
    float m_endTime = 0; // on the scaled clock
    int m_beaten = 0;    // groups, as a checkpoint has it
    int m_current = 0;   // group; 3: all have been sent
    // Starts below every stage, so that the first update, also after a checkpoint, sends the
    // students to their places.
    int m_studentStage = -1;
    Vec3 m_studentGoals[Students] = {};
    bool m_hasRetreated[Students] = {};
};
Mission13BRecord s_mission;

Grimcloak2* GetStudent(int student)
{
    return EntityRef<Grimcloak2>::Find(student == 0 ? "NPC_STUDENT_1" : "NPC_STUDENT_2").Get();
}

// By the waves that have come so far.
int GetStudentStage()
{
    // The stage at which each group begins. With the third spawner in its wave index 1 the stage
    // is 3 + 1 = 4; a second one that has finished its single wave gives 2 + 1 = 3, where the
    // third begins.
    constexpr int FirstStages[] = { 0, 2, 3 };
    if (s_mission.m_mortar.m_salvo == 2)
        return RetreatStage;
    // From the last group back, so that the newest spawner decides even while an older one can
    // still be found.
    for (int i = 2; i >= 0; --i)
        if (const Spawner2* const spawner = EntityRef<Spawner2>::Find(Spawners[i]).Get())
            return FirstStages[i] + (spawner->IsFinished() ? static_cast<int>(spawner->m_waves.size())
                                                           : spawner->m_currentWaveIndex);
    // No spawner is there, as after a checkpoint with all three groups beaten: the places of wave
    // 5.
    return 4;
}

void SendStudents(int stage)
{
    constexpr const char* places[][Mission13BRecord::Students] = {
        { "Student_1_Wave_1_AND_2", "Student_2_Wave_1_AND_2" },
        { "Student_1_Wave_1_AND_2", "Student_2_Wave_1_AND_2" },
        { "Student_1_Wave_3", "Student_2_Wave_3" },
        { "Student_1_Wave_4", "Student_2_Wave_4" },
        { "Student_1_Wave_5", "Student_2_Wave_5" },
        { "Student_1_Mortar_Retreat", "Student_2_Mortar_Retreat" },
    };
    // The stage is the row of the table, so one beyond RetreatStage must send nobody. The goal is
    // noted before IsScripted is asked; a student who is not scripted gets a new goal but no
    // order.
    for (int i = 0; i < Mission13BRecord::Students && stage <= RetreatStage; ++i)
        if (Grimcloak2* const student = GetStudent(i);
            student && GetLocatorPosition(places[stage][i], &s_mission.m_studentGoals[i]) &&
            student->IsScripted())
            SendTo(student, places[stage][i]);
}

void UpdateStudents()
{
    constexpr float Near = 1;
    if (const int stage = GetStudentStage(); stage > s_mission.m_studentStage)
    {
        s_mission.m_studentStage = stage;
        SendStudents(stage);
    }
    for (int i = 0; i < Mission13BRecord::Students; ++i)
    {
        Grimcloak2* const student = GetStudent(i);
        if (!student || !student->IsScripted() ||
            Distance(student->GetPosition(), s_mission.m_studentGoals[i]) >= Near)
            continue;
        // Before the retreat, arriving turns a student into a companion. In the retreat he goes 2
        // further along z, from 10 to 12 for example, and the flag keeps a second arrival from
        // moving the goal again.
        if (s_mission.m_studentStage != RetreatStage)
            student->SetType(GC2_TYPE_COMPANION);
        else if (!std::exchange(s_mission.m_hasRetreated[i], true))
        {
            s_mission.m_studentGoals[i].z += 2;
            student->ClearScriptedRequest();
            student->RequestMoveToPos(s_mission.m_studentGoals[i]);
        }
    }
}

int StateEntry(void*, std::int32_t phase)
{
    constexpr float Delay = 0.5f;
    if (phase == STATE_ENTER)
        GiveStorySpells();
    if (phase != STATE_UPDATE)
        return 0;
    const CameraType camera = CameraMgr::GetActiveCameraType();
    if (camera != CAMERA_NONE && camera != CAMERA_CUT_SCENE)
        MissionMgr::StartChallengeTimer();
    if (!s_mission.m_mortarStarted && s_mission.m_mortar.IsTriggered())
        s_mission.m_mortarStarted = s_mission.m_mortar.m_enabled = true;
    if (!s_mission.m_ended && IsHeroIn("M13B_REG_EndMission"))
    {
        s_mission.m_ended = true;
        s_mission.m_endTime = g_gameClock.m_scaledTotalSeconds;
        SetMusicState("MaelisBattle_MortarEnd");
    }
    UpdateStudents();
    // The index stops at 2, the last spawner. After that the groups no longer matter here, and the
    // end depends on the region alone.
    if (s_mission.m_current < 2 && IsSpawnerFinished(Spawners[s_mission.m_current]))
        CreateEntities({ Spawners[++s_mission.m_current] });
    if (s_mission.m_ended && g_gameClock.m_scaledTotalSeconds > s_mission.m_endTime + Delay)
        s_mission.m_states.SetState(M13B_STATE_COMPLETED);
    return 0;
}

// ---- The script

void Update(void* owner)
{
    MissionCommon::Update(owner);
    s_mission.m_mortar.Update();
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    // The greater number is kept, because groups beaten before a checkpoint are not created again.
    // Loaded with 1, it stays 1 until Spawner_2 is finished and then becomes 2.
    for (int i = 0; i < 3; ++i)
        if (IsSpawnerFinished(Spawners[i]))
            s_mission.m_beaten = std::max(s_mission.m_beaten, i + 1);
    SaveNumber(s_mission, SpawnersVariable, s_mission.m_beaten);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // The clamp keeps the number usable as an index. One beaten group gives 1, and so creates
    // Spawner_2; 3 creates no spawner and enables the mortar without its trigger.
    s_mission.m_beaten = s_mission.m_current = std::clamp(LoadNumber(s_mission, SpawnersVariable), 0, 3);
    if (s_mission.m_current < 3)
        CreateEntities({ Spawners[s_mission.m_current] });
    if (s_mission.m_current == 1)
        CreateEntities({ "Start_trails_Wave3" });
    if (s_mission.m_current < 3)
        return;
    CreateEntities({ "OST_MID_WAVE4_COMPLETE", "Turret3_KillRegion", "Spawn_Final_Script_Controlled_WAVE5" });
    s_mission.m_mortarStarted = s_mission.m_mortar.m_enabled = true;
}

void Terminate(void* owner)
{
    s_mission.m_mortar.Shutdown();
    MissionCommon::Terminate(owner);
}

constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted, StateEntry, nullptr };
static_assert(std::size(States) == M13B_STATE_COUNT);
constexpr const char* StateNames[] = { "M13B_STATE_DISABLED", "M13B_STATE_COMPLETED", "M13B_STATE_ENTRY",
                                       "M13B_STATE_FAILED" };
constexpr MissionScript Script = { .m_pEntityName = "mis_13_b_maelis_battle",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_pfnTerminate = Terminate };
}

void Mission13B::Register()
{
    // The wipe has to come first, since it would undo both the registration and the mortar's Init.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip });
    s_mission.m_mortar.Init(LevelMgr::FindActiveNamedData("CourtyardMortarScript"));
}

void Mission13B::Start()
{
    s_mission.m_states.SetState(MISSION_ENTRY);
}
