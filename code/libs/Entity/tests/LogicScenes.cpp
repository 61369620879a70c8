/*
 * Plays scripts made of lines through the logic controller and checks which line they have
 * reached, whether they have stopped and what they have done to the game. A test writes its lines
 * into the level's nodes, enters the yard, and lets frames pass or steers the controller directly
 * by jumps, resumes and single updates. Line numbers count from 0, and much of the checking rests
 * on them, so a line inserted into a script shifts the numbers expected further down. The last
 * test listens to real sound instead.
 */
#include "Entity/LogicController.h"

#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Entity/DestructableCover.h"
#include "Game/FrontEnd.h"
#include "GameAudio/tests/SoundSceneTest.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "Region/EventRecord.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "SampleData/Formats/ScriptData.h"
#include "Soldier.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/Pretend.h"

namespace
{
// A floor, a hero and three locators that do not exist at first. Scripts spawn them or wait for
// them, so their existence shows how far a script has come.
class LogicScene : public HeroSceneTest
{
protected:
    LogicScene()
    {
        m_yard.Floor(30, 30).Hero({ 0, 0, -5 });
        for (const char* name : { "A", "B", "C" })
            m_yard.Add(name).Set("EntityType", "Locator");
    }

    ScriptData Script(const std::string& name = "Script") { return ScriptData(m_yard.m_level, name); }
    static LogicController& Get(const std::string& name = "Script")
    {
        return *Find<LogicController>(name.c_str());
    }
    static int LineOf(const std::string& name = "Script") { return Get(name).m_currentLine; }
    // An ending takes two lines, its label and the one that stops the script. A script that has
    // finished there rests one past the label, hence the + 1.
    static bool IsAt(const char* label, const std::string& name = "Script")
    {
        return LineOf(name) == Get(name).FindLabel(label) + 1;
    }

    Location m_yard;
};

class LogicSoundScene : public SoundSceneTest
{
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
    // Neither a script without lines nor a wait that lacks its arguments may hang or fail; both
    // just stop.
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
    // Script was sent beyond its last line and Waker to a label that does not exist; either of
    // these ends a script.
    for (const char* name : { "Script", "Waker", "Empty", "CutShort" })
        EXPECT_TRUE(Get(name).m_stopped) << name;
}

TEST_F(LogicScene, ExistenceIsWaitedForInFourWays)
{
    const struct
    {
        const char* mode;
        // Indexed by how many of the two objects exist: none, A alone, or both.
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
        .Ending("Heard")
        .Ending("Late");
    // Both messages arrive while the script still waits for time, in the opposite order to that in
    // which it asks for them.
    ScriptData sender = Script("Sender");
    for (const char* message : { "LOGIC_B", "LOGIC_A" })
        sender.Send("LogicMessage", "Script").With("MessageType", message);
    Enter(m_yard);

    Run(0.2f);
    EXPECT_EQ(Get().AddMessage(LOGIC_A), 1);
    Run(1.0f);
    EXPECT_EQ(LineOf(), 3);
    Run(0.6f);
    // 1.8 seconds have passed and the one-second wait that began at 0.5 has run out. Had the early
    // LOGIC_B been kept, the script would be at Heard.
    EXPECT_TRUE(IsAt("Late"));

    // The queue holds MaxMessages. It is filled to the brim here, so that one more ends the
    // program.
    for (int message = 1; message <= LogicController::MaxMessages; ++message)
        Get().AddMessage(message);
    EXPECT_FATAL(Get().AddMessage(9), "LogicController::AddMessage - No rrom for message 9!\n");
    EXPECT_FATAL(Get().HandleEvent({ .m_action = "Open" }), "Unknown event Open sent to Script!\n");
}

TEST_F(LogicScene, LongScriptsAndLongNamesFitButElevenStepsInAFrameDoNot)
{
    const std::string name(40, 'x');
    ScriptData script = Script(name);
    // The goto and a hundred endings of two lines make 201 lines, with the wanted label near the
    // far end.
    script.Line("Goto", "99");
    for (int i = 0; i < 100; ++i)
        script.Ending(std::to_string(i));
    ScriptData hasty = Script("Hasty");
    hasty.Line("Pause");
    // No object is named, so these waits are met at once and the script runs through them without
    // a pause.
    for (int i = 0; i < 10; ++i)
        hasty.Line("WaitForObjectExistence", "UntilNoneExist");
    hasty.Line("Finish");
    Enter(m_yard);

    Step(2);
    EXPECT_TRUE(IsAt("99", name));
    // The stored name is cut to 31 characters, yet the entity is still found by all 40.
    EXPECT_EQ(Get(name).m_name, name.substr(0, 31));

    Get("Hasty").ApplyResult({ LogicResult::JUMP, 2 });
    Step();
    EXPECT_EQ(LineOf("Hasty"), 11);
    LogicController& stuck = Get("Hasty");
    stuck.RunLine(1);
    // The update is called directly so that the expected fatal error is raised inside the check
    // and not in the middle of a frame.
    EXPECT_FATAL(stuck.m_callbacks.m_pfnUpdate(&stuck), "Stuck in logic Hasty");
    // The fatal error left the update halfway, with this flag still set, so it is cleared by hand
    // for the frames and the teardown that follow.
    stuck.m_updating = false;
}

TEST_F(LogicScene, HealthIsSetComparedAndWaitedFor)
{
    const struct
    {
        const char* comparison;
        // The health of 40 stands on the left of the comparison: Less holds for 41 because 40 <
        // 41.
        bool holdsFor[3]; // 39, 40, 41
    } cases[] = { { "Equal", { 0, 1, 0 } },   { "NotEqual", { 1, 0, 1 } },  { "Less", { 0, 0, 1 } },
                  { "Greater", { 1, 0, 0 } }, { "LessEqual", { 0, 1, 1 } }, { "GreaterEqual", { 1, 1, 0 } } };
    DescribeSoldier(m_yard.Entity("Foe", "Grimcloak2"));
    // The second line names something that is no living NPC, and the script has to pass over it.
    Script("Setter").Line("SetNPCHealth", "Foe", 40.0f).Line("SetNPCHealth", "A", 1.0f);
    for (const auto& c : cases)
        for (const int threshold : { 39, 40, 41 })
            Script(c.comparison + std::to_string(threshold))
                .Line("WaitForTime", 0.01f)
                .Line("GotoIfNPCHealth", "Foe", c.comparison, threshold, "Yes")
                .Ending("No")
                .Ending("Yes");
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
    // Less than is strict: 40 does not meet a threshold of 40, so the script is still on its first
    // line.
    EXPECT_EQ(LineOf(), 0);
    // An NPC that is gone counts as having fallen below the threshold.
    EntityMgr::DeleteByName("Foe");
    Step(3);
    EXPECT_EQ(LineOf(), 1);
    Hero().m_health = 5;
    // Without this his health would climb back and might pass 10 before the script has looked.
    Hero().m_healthRechargeRate = 0;
    Step(4);
    // He is not in cover, so the wait for OutOfCover was met at once and the one for InCover
    // holds.
    EXPECT_EQ(LineOf(), 3);
    EXPECT_FALSE(Get().m_stopped);
}

TEST_F(LogicScene, ChancesThatFallShortOfAHundredSometimesEndTheScript)
{
    // The chances add up to 80, and in the remaining 20 of a hundred the script ends where it
    // stands.
    Script()
        .Line("GotoRandom")
        .With("Label", "Rare")
        .With("Probability", 20)
        .With("Label", "Often")
        .With("Probability", 60)
        .Ending("Rare")
        .Ending("Often");
    Enter(m_yard);

    int counts[4] = {};
    for (int i = 0; i < 1000; ++i)
    {
        // The jump also sets a stopped script going again, and the direct update then runs it once
        // without a whole frame.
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
    // Nobody presses anything, so the event that opens at 0.2 and lasts 0.5 is lost at 0.7
    // seconds, between the first two checks.
    Script()
        .Line("StartTimeline", "Leap")
        .Line("WaitForQTEResult", "Dodge", "Won", false, "Lost", false)
        .Ending("Won")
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
        .Ending("End");
    Script("Other").Line("Finish");
    Enter(m_yard);
    EXPECT_EQ(Get("BossFight").m_lines.size(), 9u);

    const ScreenPicture plain = TakePicture("logic-plain");
    // The switch and the filter are shared by the whole program, and the switch is turned off
    // again below.
    g_entitySwitches.m_logic = true;
    strcpy(LogicController::DebugFilter, "Fight");
    // The filter matches a part of the name: Fight is found in BossFight but not in Other.
    EXPECT_FALSE(Get("Other").MatchesDebugFilter());
    const ScreenPicture overlay = TakePicture("logic-overlay");
    EXPECT_GT(overlay.GetDifference(plain), 0.001f);
    EXPECT_LT(TakePicture("logic-overlay").GetDifference(overlay), 0.001f) << "it stays while no time passes";
    g_entitySwitches.m_logic = false;

    Get("BossFight").RunLine(3); // none of these has its target
    Step(6);
    EXPECT_TRUE(IsAt("End", "BossFight"));
}

TEST_F(LogicScene, AScriptGoesOnFromItsSavedLineAfterARestart)
{
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", { -4, 0, 4 });
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Fallen", { 8, 0, 4 });
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Breached", { 4, 0, 4 });
    AddCrate(m_yard.m_pack, m_yard.m_level, "Crate", { 0, 0, 8 }).Change("Creation", "Never");
    AddBarrel(m_yard.m_pack, m_yard.m_level, "Barrel", { 1.2f, 0, 9 }).Change("Creation", "Never");
    AddZoomCamera(m_yard.m_level, "Zoom", "Crate");
    m_yard.Entity("Timer", "EntityTimer");
    AddLocationSound(m_yard.m_level); // only music that plays takes events
    ScriptData script = Script();
    // Saving and restoring have to name the same entities, so one helper writes both lines. The
    // script itself is among them, which is how its line is kept.
    const auto persist = [&](const char* mode)
    {
        script.Line("Persistence", "Fight", mode);
        for (const char* name :
             { "Script", "Wall", "Fallen", "Breached", "Timer", "FollowCamera", "Aldren", "Bystander" })
            script.With("PersistentEntity", name);
    };
    // On the first run nothing has been saved, and the script simply goes on. After the restart
    // this same line brings everything back.
    persist("RestoreFromSave");
    // Saved here while standing and again below when it is gone; the later state has to win.
    script.Line("Persistence", "Fight", "Save").With("PersistentEntity", "Fallen"); // while it stands
    script.Line("WaitForTime", 0.5f)
        .Spawn("Barrel")
        .With("Spawn", "Crate")
        .Line("StartZoomCamera", "Zoom")
        .Line("MusicEvent", "Play_Objective")
        .Line("WaitForObjectExistence", "UntilNoneExist")
        .With("Object", "Wall");
    persist("Save");
    script.Line("Persistence", "Fight", "Commit").Line("WaitForTime", 2.0f).Spawn("B").Ending("End");
    Script("Bystander").Line("WaitForTime", 100.0f);
    Enter(m_yard);

    ASSERT_TRUE(RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_ZOOM_TO_ENTITY; }));
    Run(1.2f);
    TakePicture("logic-zoom");
    const Matrix44 view = *CameraMgr::GetActiveCameraMatrix();
    const Vec3 toCrate = Vec3{ 0, 1, 8 } - view.GetTranslation();
    EXPECT_TRUE(Exists("Barrel") && toCrate.Length() < 4.5f);
    // Row 2 is the direction of view, and a product above 0.95 means that the crate lies within
    // about 18 degrees of it.
    EXPECT_GT(toCrate.Normalized().Dot(view.GetRow(2)), 0.95f);
    ASSERT_TRUE(RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_FOLLOW; }));
    EXPECT_TRUE(WasHeard("Play_Objective"));
    // From here on the world is given the state to be saved. The wall has to be deleted last of
    // these changes in time, since its absence lets the script reach the save.
    PutAt({ 3, 0, -2 });
    Find<DestructableCover>("Breached")->GoToStage(1);
    for (const char* name : { "Wall", "Fallen", "Bystander" })
        EntityMgr::DeleteByName(name);
    Run(1.0f);
    // The script is in its wait of two seconds after the commit, so the restart falls between the
    // save and the spawning of B.
    ASSERT_FALSE(Exists("B"));

    Restart();
    ClearSounds();
    g_missionRequests.m_loadSave = true; // what "Continue" does
    FrontEnd::LeaveForGame();
    // B comes from a line after the save. Crate, which an earlier line spawns, must stay away, and
    // so must the music.
    ASSERT_TRUE(RunUntil([] { return Exists("B"); }));
    TakePicture("logic-restored");
    EXPECT_FALSE(Exists("Crate") || Exists("Wall") || Exists("Fallen") || WasHeard("Play_Objective"));
    EXPECT_EQ(Find<DestructableCover>("Breached")->m_currentStage, 1);
    // Bystander was deleted before the save, but a script that was missing then starts afresh.
    EXPECT_FALSE(Get("Bystander").m_stopped);
    EXPECT_NEAR(Where().x, 3, 0.1f);
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW);

    // A damaged save file.
    PersistentDataChunk& chunk = *PersistentDataMgr::FindChunk(NameHash("Fight"));
    // One number below and one far above what a line, a stage or a camera type can be. Both are
    // written straight into the committed chunk.
    for (const int number : { -7, 1000000 })
    {
        for (const char* name : { "Bystander", "Breached", "FollowCamera" })
            chunk.SetS32(chunk.AddS32(name), number);
        Get().RunLine(0);
        Run(1.0f);
        EXPECT_TRUE(Get("Bystander").m_stopped);
        // A negative stage leaves the wall standing, while one past the last counts as destroyed.
        EXPECT_EQ(Exists("Breached"), number < 0);
        EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW);
    }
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
        .Ending("End");
    Enter(m_yard);

    EXPECT_TRUE(Get().m_stopped && PersistentDataMgr::FindChunk(NameHash("Fight")));
    // A single resume carries the script to its end, so just one of its two PauseIfSaveAvailable
    // lines has stopped it.
    Get().ApplyResult(LogicResult::RESUME);
    Step(2);
    EXPECT_TRUE(IsAt("End"));
    EXPECT_FALSE(PersistentDataMgr::FindChunk(NameHash("Fight")));
}

TEST_F(LogicScene, WhatCannotBeSavedEndsTheProgram)
{
    // The pause gives the test time to create A, a locator, which is a kind of entity that has no
    // state to save.
    Script().Line("Pause").Line("Persistence", "Fight", "Save").With("PersistentEntity", "A");
    Enter(m_yard);
    CreateEntity("A");
    LogicController& script = Get();
    script.ApplyResult(LogicResult::RESUME);
    EXPECT_FATAL(script.m_callbacks.m_pfnUpdate(&script), "Can't save state of object called A");
    // The failed update left the flag set and the script on the same line. Stopping it keeps a
    // later frame from running into the fatal error again.
    script.m_updating = false;
    script.m_stopped = true;
}

TEST_F(LogicScene, ABossGetsItsModeWithTheSettingsAndNobodyElseDoes)
{
    // A boss without a fight of its own: the pretend side records what it is ordered and says when
    // that is done.
    m_yard.Entity("Boss", RegisterBareType<BossEntity>("BareBoss"));
    AddBystander(m_yard.m_pack, m_yard.m_level, "Cook", {}, { 3, 0, 0 });
    Script()
        .Line("Pause")
        .Line("SetBossMode", "Sulk")
        .With("Boss", "Cook")
        .Line("SetBossMode", "Duel")
        .With("Range", 8.0f)
        .With("Command", "Finish") // a setting, whatever its name
        .With("Boss", "Boss")
        .Line("WaitForBossModeFinished", "Boss")
        .Line("WaitForBossModeFinished", "Cook");
    Enter(m_yard);
    g_pretend.m_orders = "";
    g_pretend.m_ordersDone = false;

    Get().ApplyResult(LogicResult::RESUME);
    Step(5);
    // Sulk is missing because the cook is no boss. The order lists the settings by name, Range and
    // Command, while Boss merely picks who receives it.
    EXPECT_EQ(*g_pretend.m_orders, "Duel Range Command;");
    EXPECT_EQ(LineOf(), 3);
    g_pretend.m_ordersDone = true;
    Step(3);
    // The boss has reported that it is done. The wait for the cook, who has no boss mode to
    // finish, goes on.
    EXPECT_TRUE(LineOf() == 4 && !Get().m_stopped);
}

TEST_F(LogicScene, AScriptWaitsForARegionAndMayEndItselfInItsOwnLine)
{
    AddRegion(m_yard.m_level, "Arena", "Region_None", { 0, 0, 5 });
    FrontEndPackage package;
    // The event fires from the timeline's start, so the script is deleted while it is still
    // running the line that started it. B, on the next line, must then not appear.
    MovieWriter(package, "Farewell").Fire("Remove", "Script");
    package.Write(m_yard.m_pack, "fight");
    Script().Line("WaitForRegionActive", "Arena").Spawn("A").Line("StartTimeline", "Farewell").Spawn("B");
    Enter(m_yard);
    // The movie's event carries a name, and the handler deletes the entity that bears it.
    GameEventManager::Register("Remove", [](const char* name, CeScreen*) { EntityMgr::DeleteByName(name); });

    Run(0.5f);
    EXPECT_FALSE(Exists("A"));
    PutAt({ 0, 0, 5 });
    EXPECT_TRUE(Exists("A"));
    EXPECT_FALSE(Exists("Script") || Exists("B"));
}

TEST_F(LogicScene, AScriptStartsTheClockOfAChallenge)
{
    Script().Line("Pause").Line("StartChallengeTimer").Line("WaitForTime", 1.0f).Line("StartChallengeTimer");
    Provide(m_yard, 0);
    FrontEnd::RequestStart(1, true);
    ASSERT_TRUE(RunUntil([] { return Exists("Script"); }));
    Run(1);
    // The second before this and the second after it must not count, since the script has not yet
    // started the clock.
    MissionMgr::ResetChallengeTimer();
    Run(1);
    Get().ApplyResult(LogicResult::RESUME);
    Run(2);
    // Two seconds after the resume the score is 2000. The second start, one second in, must not
    // restart the clock, or it would be about 1000.
    EXPECT_NEAR(MissionMgr::ComputeChallengeScore(nullptr, ~0u), 2000, 100);
}

TEST_F(LogicSoundScene, AScriptSetsAStateForAllAndASwitchForOne)
{
    // Four tones that can be told apart by their pitch, so a recording shows which state and which
    // switch were in force.
    for (const auto& [name, hertz] :
         { std::pair("Calm", 300.0f), { "Grim", 400.0f }, { "Dry", 500.0f }, { "Wet", 600.0f } })
        m_bank.Sound(name, "World", Tone(hertz, 0.3f, 0.2f));
    // Any is the branch for values not listed: without the script one would hear Calm at 300 and
    // Dry at 500.
    m_bank.State("Tune", "Mood", { { "Grim", "Grim" }, { Any, "Calm" } });
    m_bank.Switch("Drip", "Ground", { { "Wet", "Wet" }, { Any, "Dry" } });
    m_bank.Event("Sound").Play("Tune").Play("Drip");
    for (const char* name : { "Well", "Post" })
        m_yard.Entity(name, "AnimatedObject").Set("IsEmitter", 1);
    ScriptData(m_yard.m_level, "Script")
        .Line("SetWWiseState", "Mood", "Grim", "None")
        .Line("SetWWiseState", "Ground", "Wet", "Nobody")
        .Line("SetWWiseState", "Ground", "Wet", "Well");
    EnterYard();
    StandAt({});
    Step(3);

    for (const bool isWet : { true, false })
    {
        // One event is posted on either object in turn, and both sound from the same place, so
        // only the switch can make them differ.
        AK::SoundEngine::PostEvent(Id("Sound"), GetHandle(isWet ? "Well" : "Post").m_id);
        const Recording heard = Listen(0.2f);
        EXPECT_TRUE(heard.Has(400) && !heard.Has(300));
        EXPECT_TRUE(heard.Has(600) == isWet && heard.Has(500) != isWet);
        // The tones have to die away first, or those of Well would still be heard in the recording
        // of Post.
        Run(0.3f);
    }
}
