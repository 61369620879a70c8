/*
 * Plays through the unlocking of a door by a soldier, from his walk to the spot until the gate
 * opens, and the ring puzzle that goes with it. The fixture's constructor lays out the people, the
 * gate and the effects, and AddDoor ties them together by name in one HackDoor node. Tests then
 * wound, kill or remove one of these while the work goes on and watch the door's state, progress
 * and gate. Walking and turning are pretended: g_pretend records the orders given to soldiers and
 * says whether they are done.
 */
#include "Entity/HackDoor.h"

#include "Camera/CameraMgr.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/GameEffect.h"
#include "Entity/HackDoorPuzzle.h"
#include "Entity/Spawner2.h"
#include "GameSys/Input.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "Soldier.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/Machine.h"
#include "tests/scene/Pretend.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <cmath>
#include <xinput.h>

namespace
{
class HackDoorScene : public SceneTest
{
protected:
    // "Work" exists from the start, while "Flash" is merely described and is made when the door
    // opens.
    HackDoorScene()
    {
        m_yard.Floor(20, 20).Hero({ 0, 0, -5 });
        AddEffects(m_yard.m_pack);
        AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 5 }).Set("ControlType", "Door");
        DefineEffect(m_yard.m_level, "Work", "shield").Set("Creation", "Immediate");
        DefineEffect(m_yard.m_level, "Flash", "torch");
        DescribeSoldier(m_yard.Entity("Friend", "Grimcloak2", { 0, 0, 3 }));
        DescribeSoldier(m_yard.Entity("Watcher", "Grimcloak2", { 2, 0, 0 }));
        m_yard.Entity("Spot", "Locator", { 0, 0, 3 });
    }

    // The last node is made first: before all that it names.
    LevelData::Node& AddDoor(float seconds)
    {
        return m_yard.Entity("Hack", "HackDoor", { 0, 0, 5 })
            .Set("DoorUnlocker", "Friend")
            .Set("NPCWatcher", "Watcher")
            .Set("NPCMarker", "Spot")
            .Set("Door", "Gate")
            .Set("DoorEffect", "Work")
            .Set("DoorOpenEffect", "Flash")
            .Set("DoorUnlockTime", seconds)
            .Set("FaceDoor", true)
            .Set("HUDName", "Tobbin")
            .Set("OnCompletionGameEvent", "Opened")
            .Set("OnCompletionEventData", "Hack");
    }

    // Call AddDoor first, since the result of the search is dereferenced. The reference is good
    // only until the entity is deleted, which a completion handler may do.
    HackDoor& EnterYard()
    {
        Enter(m_yard);
        Step(3);
        return *Find<HackDoor>("Hack");
    }

    Location m_yard;
};
}

TEST_F(HackDoorScene, AWoundDelaysTheWorkAndThenTheDoorOpens)
{
    AddDoor(4);
    HackDoor& hack = EnterYard();
    // The handler receives the value of "OnCompletionEventData", here "Hack", so the door entity
    // is deleted on completion.
    GameEventManager::Register("Opened", [](const char* name, CeScreen*) { EntityMgr::DeleteByName(name); });
    const HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_FRIEND);

    Run(2);
    // 2 of 4 seconds.
    EXPECT_NEAR(hack.GetUnlockProgress(), 0.5f, 0.02f);
    EXPECT_TRUE(Find<GameEffect>("Work")->m_playing && bar.m_visible);
    EXPECT_EQ(Find<Grimcloak2>("Watcher")->m_scriptedHoldMode, ScriptedHoldMode::FaceAimPoint);
    Find<Grimcloak2>("Friend")->m_health = 60;
    // The watcher is only company: the work has to go on without him.
    EntityMgr::DeleteByName("Watcher");
    Run(2);
    // The wound has held the progress at one half for two whole seconds.
    EXPECT_NEAR(hack.GetUnlockProgress(), 0.5f, 0.02f);
    EXPECT_EQ(bar.m_value, 60);

    Run(3.8f);
    // The last use of the reference: the entity is deleted when the door opens, and from then on
    // it is looked up by name.
    EXPECT_EQ(hack.m_dialoguesPlayed, 4);
    EXPECT_TRUE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
    Run(1);
    EXPECT_FALSE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
    EXPECT_TRUE(Find<GameEffect>("Flash")->m_playing);
    EXPECT_FALSE(Find<GameEffect>("Work")->m_playing || bar.m_visible || Exists("Hack"));
}

TEST_F(HackDoorScene, TheUnlockerWalksToHisSpotAndTurnsBeforeHeBegins)
{
    AddDoor(4).Change("Creation", "Never"); // as a mission makes it
    Enter(m_yard);
    // Clears the record, so that it holds just the orders that this door gives.
    g_pretend.m_orders = "";
    CreateEntity("Hack");
    Matrix44& unlocker = Find<Grimcloak2>("Friend")->m_worldMatrix;
    // The door lies ahead along z, so he now has it at his side.
    MatrixFromForward(&unlocker, { 1, 0, 0 });
    Step(2);
    g_pretend.m_ordersDone = false;
    Run(1);
    // He has arrived, but a second later there is still no order to unlock because he faces the
    // wrong way.
    g_pretend.m_ordersDone = true;
    Run(1);
    EXPECT_EQ(*g_pretend.m_orders, "scripted;go 0,3;");
    MatrixFromForward(&unlocker, { 0, 0, 1 });
    Run(1);
    EXPECT_EQ(*g_pretend.m_orders, "scripted;go 0,3;unlock 0,5 from 0,3;");

    KillEntity(false, "Hack");
    // Longer than the whole unlock time of 4 seconds, so work that went on without the door entity
    // would have opened the gate.
    Run(6);
    EXPECT_TRUE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
}

TEST_F(HackDoorScene, WhoComesWithTheDoorAtHisSideTurnsToIt)
{
    AddDoor(4).Change("Creation", "Never");
    Enter(m_yard);
    Grimcloak2& unlocker = *Find<Grimcloak2>("Friend");
    MatrixFromForward(&unlocker.m_worldMatrix, { 1, 0, 0 });
    Step();
    CreateEntity("Hack");
    EXPECT_TRUE(RunUntil([] { return Find<HackDoor>("Hack")->m_state == HackDoor::UNLOCKING; }, 5));
    // The work began only after he had been turned from x towards the door along z.
    EXPECT_GT(unlocker.GetForward().z, 0.9f);
    EXPECT_EQ(unlocker.m_scriptedHoldMode, ScriptedHoldMode::ShootReady) << "as before";
}

TEST_F(HackDoorScene, ALinkedSpawnerIsMadeStoppedAndWaitedFor)
{
    // The spawner is never created by the load, so that it exists after EnterYard shows that the
    // door made it.
    DefineSoldier(m_yard.m_pack, m_yard.m_level, "Guard");
    AddSpawner(m_yard.m_level, "Guards", { { .m_members = { { "Guard", { -6, 0, -6 } } } } })
        .Change("Creation", "Never");
    AddDoor(1).Set("LinkedSpawner", "Guards");
    HackDoor& hack = EnterYard();
    hack.m_hold = true; // of no account with a spawner
    Spawner2& guards = *Find<Spawner2>("Guards");

    EXPECT_FALSE(guards.m_stopAfterWave);
    Run(4);
    EXPECT_TRUE(guards.m_stopAfterWave && guards.m_pCurrentWave->m_stopSpawning);
    // The unlock time of 1 second is long over. The door waits for the guards who are still alive.
    EXPECT_EQ(hack.m_state, HackDoor::UNLOCKING);
    guards.KillCurrentWaveMembers(true);
    Run(2.2f);
    EXPECT_EQ(hack.m_state, HackDoor::DONE);
}

TEST_F(HackDoorScene, OnlyASoldierUnlocksOrIsAskedToLeave)
{
    AddBystander(m_yard.m_pack, m_yard.m_level, "Cook", {}, { 3, 0, 0 });
    AddDoor(1).Change("DoorUnlocker", "Cook");
    // The cook is no soldier, so the work never starts with him.
    EXPECT_EQ(EnterYard().m_state, HackDoor::START);

    g_pretend.m_orders = "";
    KillEntity(true, "Cook");
    KillEntity(true, "Friend");
    // The cook is removed at once. The soldier is ordered to die and remains until he has done so.
    EXPECT_TRUE(!Exists("Cook") && Exists("Friend"));
    EXPECT_EQ(*g_pretend.m_orders, "scripted;die;");
}

TEST_F(HackDoorScene, AHeldDoorWithoutATimeWaitsForItsRelease)
{
    m_yard.Entity("Bare", "HackDoor");
    AddDoor(0);
    HackDoor& hack = EnterYard();
    hack.m_hold = true;
    // Gate and effect vanish before the end, and the door still has to reach its final state
    // without them.
    EntityMgr::DeleteByName("Gate");
    EntityMgr::DeleteByName("Work");

    Run(3);
    // An unlock time of 0 must count as complete and not be divided by. The door is nevertheless
    // held until m_release is set.
    EXPECT_EQ(hack.GetUnlockProgress(), 1);
    hack.m_release = true;
    Run(2.2f);
    EXPECT_EQ(hack.m_state, HackDoor::DONE);
    // A door without keys has nobody to unlock it and never leaves its first state.
    EXPECT_EQ(Find<HackDoor>("Bare")->m_state, HackDoor::START);
}

TEST_F(HackDoorScene, TheUnlockersDeathFailsTheMission)
{
    AddDoor(4);
    HackDoor& hack = EnterYard();
    ASSERT_TRUE(RunUntil([&] { return hack.m_state == HackDoor::UNLOCKING; }));
    Find<Grimcloak2>("Friend")->m_health = 0;
    // Updates the entities alone and not a whole step, so the request to fail the mission can be
    // read and taken back before anything else runs.
    EntityMgr::Update();
    EXPECT_TRUE(hack.m_failed && g_missionRequests.m_missionFailed);
    g_missionRequests.m_missionFailed = false;
    EntityMgr::DeleteByName("Friend");
    EntityMgr::Update();
    // With the unlocker gone altogether, the failed door stays where it was.
    EXPECT_EQ(hack.m_state, HackDoor::UNLOCKING);
}

TEST_F(HackDoorScene, TheRingsAreSetFromTheOutsideInAndThenShuffled)
{
    m_yard.Entity("Puzzle", "HackDoorPuzzle").Set("NumRings", 2);
    m_yard.Entity("NoRings", "HackDoorPuzzle");
    Enter(m_yard);
    Machine::ConnectPad(true, 1); // the puzzle listens to the second pad
    Input::SetLastDevice(InputDevice::Pad);
    HackDoorPuzzle& puzzle = *Find<HackDoorPuzzle>("Puzzle");
    EXPECT_FALSE(Find<HackDoor>("Puzzle"));
    // Maps a wanted deflection to the raw one beyond a dead zone of 0.3: 0.5 becomes 0.65, and 1
    // stays 1.
    const auto pastDeadZone = [](float value) { return std::copysign(0.3f, value) + 0.7f * value; };
    // Turns the active ring to an angle and confirms it. The stick first points straight up as a
    // reference, and the ring then follows the change of its direction. For a turn of 90 degrees
    // the stick goes from up to the right.
    const auto turnTo = [&](float angle)
    {
        Machine::SetPadStick(true, 0, 1);
        Step(2);
        const float turn = (angle - puzzle.m_pActiveRing->GetAngle()) * DegreesToRadians;
        Machine::SetPadStick(true, pastDeadZone(std::sin(turn)), pastDeadZone(std::cos(turn)));
        Run(1.5f);
        EXPECT_NEAR(puzzle.m_pActiveRing->GetAngle(), angle, 1);
        // The stick is let go before the button is pressed, so that the ring keeps its angle. The
        // button is released for a step, so that the next press counts as a new one.
        Machine::SetPadStick(true, 0, 0);
        Machine::SetPadButtons(XINPUT_GAMEPAD_A, true);
        Step();
        Machine::SetPadButtons(XINPUT_GAMEPAD_A, false);
        Step();
    };

    turnTo(143);
    // 8 degrees beside the mark is not accepted, and the outer ring stays active.
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 1);
    turnTo(135);
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 0);
    Machine::SetDrawing(true); // the debug shapes of frames that are not drawn pile up
    Step(3);
    const ScreenPicture rings = TakePicture("ring-puzzle");
    // With frame and notches.
    for (const std::uint32_t colour : { 0xFF00FFu, 0x00FF00u, 0x0000FFu, 0xFF0000u })
        EXPECT_GT(std::ranges::count(rings.m_pixels, colour), 200) << std::hex << colour;
    // Setting the inner ring completes the round. The puzzle returns to the outer ring, which now
    // has an offset.
    turnTo(135);
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 1);
    EXPECT_NE(puzzle.m_pActiveRing->m_offset, 0);
    KillEntity(false, "Puzzle");
    Step();
}
