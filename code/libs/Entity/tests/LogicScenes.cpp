#include "Entity/LogicController.h"

#include "Camera/CameraMgr.h"
#include "Entity/DestructableCover.h"
#include "Game/FrontEnd.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "Region/EventRecord.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Soldier.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
// Lines as the editor leaves them, also broken ones.
class RawScript
{
public:
    RawScript(Location& location, const std::string& name) : m_node(location.Entity(name, "LogicController"))
    {
    }

    template<class... Arguments>
    RawScript& Line(const char* command, Arguments... arguments)
    {
        m_node.Set("Command", command);
        (m_node.Set("Argument", arguments), ...);
        return *this;
    }
    template<class Value>
    RawScript& With(const NameKey& key, Value value)
    {
        m_node.Set(key, value);
        return *this;
    }
    RawScript& Spawn(const char* name) { return Line("SpawnObjects").With("Spawn", name); }
    RawScript& Mark(const char* label) { return Line("Label", label).Line("Finish"); }

private:
    LevelData::Node& m_node;
};

class LogicScene : public HeroSceneTest
{
protected:
    LogicScene()
    {
        m_yard.Floor(30, 30).Hero({ 0, 0, -5 });
        for (const char* name : { "A", "B", "C" })
            m_yard.Add(name).Set("EntityType", "Locator");
    }

    RawScript Script(const std::string& name = "Script") { return RawScript(m_yard, name); }
    static LogicController& Get(const std::string& name = "Script")
    {
        return *Find<LogicController>(name.c_str());
    }
    static int LineOf(const std::string& name = "Script") { return Get(name).m_currentLine; }
    static bool IsAt(const char* label, const std::string& name = "Script")
    {
        return LineOf(name) == Get(name).FindLabel(label) + 1;
    }

    Location m_yard;
};
}

TEST_F(LogicScene, AScriptWaitsSpawnsLoopsAndIsSteeredByAnother)
{
    Script()
        .Line("Label", "Again")
        .Line("NoSuchCommand")
        .Line("WaitForTime", 1.0f)
        .Spawn("A")
        .Line("Pause")
        .Line("Goto", "Again");
    Script("Waker")
        .Line("WaitForObjectExistence", "UntilAllExist")
        .With("Object", "B")
        .Line("ModifyAnotherScript", "A", "Pause") // no script
        .Line("ModifyAnotherScript", "Empty", "UnPause")
        .Line("ModifyAnotherScript", "Script", "UnPause")
        .Line("WaitForTime", 0.5f)
        .Line("ModifyAnotherScript", "Script", "JumpToLine", 99)
        .Line("Goto", "Nowhere");
    Script("Empty");
    Script("CutShort").Line("WaitForMessage");
    Enter(m_yard);

    Run(0.9f);
    EXPECT_FALSE(Exists("A"));
    Run(0.3f);
    EXPECT_TRUE(Exists("A") && Get().m_stopped);
    CreateEntity("B");
    Run(0.3f);
    EXPECT_EQ(LineOf(), 1);
    EXPECT_FALSE(Get().m_stopped);
    Run(0.5f);
    for (const char* name : { "Script", "Waker", "Empty", "CutShort" })
        EXPECT_TRUE(Get(name).m_stopped) << name;
}

TEST_F(LogicScene, ExistenceIsWaitedForInFourWays)
{
    const struct
    {
        const char* mode;
        bool metWith[3];
    } cases[] = { { "UntilAllExist", { false, false, true } },
                  { "UntilSomeExist", { false, true, true } },
                  { "UntilNotAllExist", { false, true, false } },
                  { "UntilNoneExist", { true, false, false } },
                  { "Misspelt", { true, false, false } } };
    for (const auto& c : cases)
        Script(c.mode)
            .Line("WaitForObjectExistence", c.mode)
            .With("Object", "A")
            .With("Object", "B")
            .Line("Finish");
    Enter(m_yard);

    for (int existing = 0; existing < 3; ++existing)
    {
        if (existing)
            CreateEntity(existing == 1 ? "A" : "B");
        for (const auto& c : cases)
            Get(c.mode).RunLine(0);
        Step();
        for (const auto& c : cases)
            EXPECT_EQ(LineOf(c.mode) == 1, c.metWith[existing]) << c.mode << existing;
    }
}

TEST_F(LogicScene, MessagesWaitForALineThatLooksAndAreThenDropped)
{
    Script()
        .Line("WaitForTime", 0.5f)
        .Line("WaitForMessage", "LOGIC_A", -1.0f, "First", "")
        .Line("Label", "First")
        .Line("WaitForMessage", "LOGIC_B", 1.0f, "Heard", "Late")
        .Mark("Heard")
        .Mark("Late");
    RawScript sender = Script("Sender");
    for (const int line : { 0, 1 })
        sender.Line("RegionEvent")
            .With(NameKey::MakeIndexed("Event", line), "LogicMessage")
            .With(NameKey::MakeIndexed("TargetEntity", line), "Script")
            .With(NameKey::MakeIndexed("MessageType", line), line ? "LOGIC_A" : "LOGIC_B");
    Enter(m_yard);

    Run(0.2f);
    EXPECT_EQ(Get().AddMessage(LOGIC_A), 1);
    Run(1.0f);
    EXPECT_EQ(LineOf(), 3);
    Run(0.6f);
    EXPECT_TRUE(IsAt("Late"));

    for (int message = 1; message <= LogicController::MaxMessages; ++message)
        Get().AddMessage(message);
    EXPECT_FATAL(Get().AddMessage(9), "LogicController::AddMessage - No rrom for message 9!\n");
    EXPECT_FATAL(Get().HandleEvent({ .m_action = "Open" }), "Unknown event Open sent to Script!\n");
}

TEST_F(LogicScene, LongScriptsAndLongNamesFitButElevenStepsInAFrameDoNot)
{
    const std::string name(40, 'x');
    RawScript script = Script(name);
    script.Line("Goto", "99");
    for (int i = 0; i < 100; ++i)
        script.Mark(std::to_string(i).c_str());
    RawScript hasty = Script("Hasty");
    hasty.Line("Pause");
    for (int i = 0; i < 10; ++i)
        hasty.Line("WaitForObjectExistence", "UntilNoneExist");
    hasty.Line("Finish");
    Enter(m_yard);

    Step(2);
    EXPECT_TRUE(IsAt("99", name));
    EXPECT_EQ(Get(name).m_name, name.substr(0, 31));

    Get("Hasty").ApplyResult({ LogicResult::JUMP, 2 });
    Step();
    EXPECT_EQ(LineOf("Hasty"), 11);
    LogicController& stuck = Get("Hasty");
    stuck.RunLine(1);
    EXPECT_FATAL(stuck.m_callbacks.m_pfnUpdate(&stuck), "Stuck in logic Hasty");
    stuck.m_updating = false;
}

TEST_F(LogicScene, HealthIsSetComparedAndWaitedFor)
{
    const struct
    {
        const char* comparison;
        bool holdsFor[3]; // 39, 40, 41
    } cases[] = { { "Equal", { 0, 1, 0 } },   { "NotEqual", { 1, 0, 1 } },  { "Less", { 0, 0, 1 } },
                  { "Greater", { 1, 0, 0 } }, { "LessEqual", { 0, 1, 1 } }, { "GreaterEqual", { 1, 1, 0 } } };
    m_yard.Entity("Foe", GetBareSoldierType());
    Script("Setter").Line("SetNPCHealth", "Foe", 40.0f).Line("SetNPCHealth", "A", 1.0f);
    for (const auto& c : cases)
        for (const int threshold : { 39, 40, 41 })
            Script(c.comparison + std::to_string(threshold))
                .Line("WaitForTime", 0.01f)
                .Line("GotoIfNPCHealth", "Foe", c.comparison, threshold, "Yes")
                .Mark("No")
                .Mark("Yes");
    Script()
        .Line("WaitForNPCHealthLessThan", "Foe", 40.0f)
        .Line("WaitForPlayerHealthLessThan", 10.0f)
        .Line("WaitForPlayerInCover", "OutOfCover")
        .Line("WaitForPlayerInCover", "InCover");
    Enter(m_yard);

    Step(6);
    for (const auto& c : cases)
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(IsAt(c.holdsFor[i] ? "Yes" : "No", c.comparison + std::to_string(39 + i)))
                << c.comparison << i;
    EXPECT_EQ(LineOf(), 0);
    EntityMgr::DeleteByName("Foe");
    Step(3);
    EXPECT_EQ(LineOf(), 1);
    Hero().m_health = 5;
    Hero().m_healthRechargeRate = 0;
    Step(4);
    EXPECT_EQ(LineOf(), 3);
    EXPECT_FALSE(Get().m_stopped);
}

TEST_F(LogicScene, ChancesThatFallShortOfAHundredSometimesEndTheScript)
{
    Script()
        .Line("GotoRandom")
        .With("Label", "Rare")
        .With("Probability", 20)
        .With("Label", "Often")
        .With("Probability", 60)
        .Mark("Rare")
        .Mark("Often");
    Enter(m_yard);

    int counts[4] = {};
    for (int i = 0; i < 1000; ++i)
    {
        Get().ApplyResult({ LogicResult::JUMP, 0 });
        Get().m_callbacks.m_pfnUpdate(&Get());
        ++counts[LineOf()];
    }
    EXPECT_NEAR(counts[0], 200, 50);
    EXPECT_NEAR(counts[1], 200, 50);
    EXPECT_NEAR(counts[3], 600, 50);
}

TEST_F(LogicScene, TimelinesAreRunAndTheirQuickTimeEventsBranch)
{
    FrontEndPackage package;
    ScreenWriter prompt(package, "Prompt");
    MovieWriter(package, "Leap")
        .At(0.2f)
        .QuickTimeEvent({ .m_name = "Dodge", .m_screen = "Prompt" }, 0.5f)
        .Length(2);
    MovieWriter(package, "Long").Length(60);
    package.Write(m_yard.m_pack, "fight");
    Script()
        .Line("StartTimeline", "Leap")
        .Line("WaitForQTEResult", "Dodge", "Won", false, "Lost", false)
        .Mark("Won")
        .Line("Label", "Lost")
        .Line("WaitForTimelineFinished", "Leap")
        .Line("StartTimeline", "Long")
        .Line("EndTimeline", "Long")
        .Line("WaitForTimelineFinished", "Long")
        .Line("ShowText", "Run", 0.0f, false)
        .Line("StartTimeline", "Missing");
    Enter(m_yard);

    Run(0.5f);
    EXPECT_EQ(LineOf(), 1);
    Run(1.0f);
    EXPECT_TRUE(IsAt("Lost"));
    Run(1.0f);
    EXPECT_EQ(LineOf(), 10);
    EXPECT_FALSE(Get().m_stopped);
    EXPECT_STREQ(MissionMgr::GetObjectiveText(), "Run");
}

TEST_F(LogicScene, TheOverlayListsTheScriptsOfItsFilter)
{
    Script("BossFight")
        .Line("WaitForBossModeFinished", "Boss")
        .Line("SetBossMode", "Idle", 2.0f)
        .With("Boss", "Boss")
        .Line("WaitForRegionActive", "Arena")
        .Line("SetWWiseState", "Mood", "Grim", "None")
        .Line("StartChallengeTimer")
        .Line("Persistence", "Fight", "PauseIfSaveAvailable")
        .Spawn("A")
        .Mark("End");
    Script("Other").Line("Finish");
    Enter(m_yard);
    EXPECT_EQ(Get("BossFight").m_lines.size(), 9u);

    const ScreenPicture plain = TakePicture("logic-plain");
    g_entitySwitches.m_logic = true;
    strcpy(LogicController::DebugFilter, "Fight");
    EXPECT_FALSE(Get("Other").MatchesDebugFilter());
    EXPECT_GT(TakePicture("logic-overlay").GetDifference(plain), 0.001f);
    g_entitySwitches.m_logic = false;

    Get("BossFight").RunLine(3); // none of these has its target
    Step(6);
    EXPECT_TRUE(IsAt("End", "BossFight"));
}

TEST_F(LogicScene, AScriptGoesOnFromItsSavedLineAfterARestart)
{
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", { -4, 0, 4 });
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Breached", { 4, 0, 4 });
    AddCrate(m_yard.m_pack, m_yard.m_level, "Crate", { 0, 0, 8 });
    AddZoomCamera(m_yard.m_level, "Zoom", "Crate");
    m_yard.Entity("Timer", "EntityTimer");
    AddLocationSound(m_yard.m_level); // only music that plays takes events
    RawScript script = Script();
    const auto persist = [&](const char* mode)
    {
        script.Line("Persistence", "Fight", mode);
        for (const char* name :
             { "Script", "Wall", "Breached", "Timer", "FollowCamera", "Aldren", "Bystander" })
            script.With("PersistentEntity", name);
    };
    persist("RestoreFromSave");
    script.Line("WaitForTime", 0.5f)
        .Spawn("A")
        .Line("StartZoomCamera", "Zoom")
        .Line("MusicEvent", "Play_Objective")
        .Line("WaitForObjectExistence", "UntilNoneExist")
        .With("Object", "Wall");
    persist("Save");
    script.Line("Persistence", "Fight", "Commit").Line("WaitForTime", 2.0f).Spawn("B").Mark("End");
    Script("Bystander").Line("WaitForTime", 100.0f);
    Enter(m_yard);

    ASSERT_TRUE(RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_ZOOM_TO_ENTITY; }));
    Run(1.2f);
    TakePicture("logic-zoom");
    ASSERT_TRUE(RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_FOLLOW; }));
    EXPECT_TRUE(WasHeard("Play_Objective"));
    PutAt({ 3, 0, -2 });
    Find<DestructableCover>("Breached")->GoToStage(1);
    EntityMgr::DeleteByName("Wall");
    EntityMgr::DeleteByName("Bystander");
    Run(1.0f);
    ASSERT_FALSE(Exists("B"));

    Restart();
    ClearSounds();
    g_missionRequests.m_loadSave = true; // what "Continue" does
    FrontEnd::LeaveForGame();
    ASSERT_TRUE(RunUntil([] { return Exists("B"); }));
    EXPECT_FALSE(Exists("A") || Exists("Wall") || WasHeard("Play_Objective"));
    EXPECT_EQ(Find<DestructableCover>("Breached")->m_currentStage, 1);
    EXPECT_FALSE(Get("Bystander").m_stopped);
    EXPECT_NEAR(Where().x, 3, 0.1f);
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW);

    // A damaged save file.
    PersistentDataChunk& chunk = *PersistentDataMgr::FindChunk(NameHash("Fight"));
    for (const char* name : { "Bystander", "Breached", "FollowCamera" })
        chunk.SetS32(chunk.AddS32(name), 1000000);
    Get().RunLine(0);
    Run(1.0f);
    EXPECT_TRUE(Get("Bystander").m_stopped);
    EXPECT_FALSE(Exists("Breached"));
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW);
}

TEST_F(LogicScene, WhatIsSavedAfterAResetCountsOnlyOnceItIsCommitted)
{
    Script()
        .Line("Persistence", "Fight", "Reset")
        .Line("Persistence", "Fight", "Save")
        .Line("Persistence", "Fight", "PauseIfSaveAvailable")
        .Line("Persistence", "Fight", "RestoreFromSave")
        .Line("Persistence", "Fight", "PauseIfSaveAvailable")
        .Line("Persistence", "Fight", "Commit")
        .Mark("End");
    Enter(m_yard);

    EXPECT_TRUE(Get().m_stopped && PersistentDataMgr::FindChunk(NameHash("Fight")));
    Get().ApplyResult(LogicResult::RESUME);
    Step(2);
    EXPECT_TRUE(IsAt("End"));
    EXPECT_FALSE(PersistentDataMgr::FindChunk(NameHash("Fight")));
}
