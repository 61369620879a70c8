#include "Entity/HackDoor.h"

#include "Camera/CameraMgr.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/GameEffect.h"
#include "Entity/HackDoorPuzzle.h"
#include "GameSys/Input.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "Soldier.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/Machine.h"
#include "tests/scene/SceneTest.h"

#include <cmath>
#include <xinput.h>

namespace
{
class HackDoorScene : public SceneTest
{
protected:
    HackDoorScene()
    {
        m_yard.Floor(20, 20).Hero({ 0, 0, -5 });
        AddEffects(m_yard.m_pack);
        AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 5 }).Set("ControlType", "Door");
        DefineEffect(m_yard.m_level, "Work", "shield").Set("Creation", "Immediate");
        DefineEffect(m_yard.m_level, "Flash", "torch");
        m_yard.Entity("Friend", GetBareSoldierType(), { 0, 0, 3 });
        m_yard.Entity("Watcher", "BareSoldier", { 2, 0, 0 });
        m_yard.Entity("Spot", "Locator", { 0, 0, 3 });
    }

    HackDoor& EnterWithDoor(float seconds)
    {
        // Made as a mission makes it: when all that it names is there.
        m_yard.Entity("Hack", "HackDoor", { 0, 0, 5 })
            .Change("Creation", "Never")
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
        Enter(m_yard);
        CreateEntity("Hack");
        Step(4);
        return *Find<HackDoor>("Hack");
    }

    Location m_yard;
};
}

TEST_F(HackDoorScene, AWoundDelaysTheWorkAndThenTheDoorOpens)
{
    HackDoor& hack = EnterWithDoor(4);
    GameEventManager::Register("Opened", [](const char* name, CeScreen*) { EntityMgr::DeleteByName(name); });
    const HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_FRIEND);

    Run(2);
    EXPECT_NEAR(hack.GetUnlockProgress(), 0.5f, 0.02f);
    EXPECT_TRUE(Find<GameEffect>("Work")->m_playing && bar.m_visible);
    EXPECT_EQ(Find<Grimcloak2>("Watcher")->m_scriptedHoldMode, ScriptedHoldMode::FaceAimPoint);
    Find<Grimcloak2>("Friend")->m_health = 60;
    EntityMgr::DeleteByName("Watcher");
    Run(2);
    EXPECT_NEAR(hack.GetUnlockProgress(), 0.5f, 0.02f);
    EXPECT_EQ(bar.m_value, 60);

    Run(3.8f);
    EXPECT_EQ(hack.m_dialoguesPlayed, 4);
    EXPECT_TRUE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
    Run(1);
    EXPECT_FALSE(Find<AnimPhysObj>("Gate")->IsDoorClosed());
    EXPECT_TRUE(Find<GameEffect>("Flash")->m_playing);
    EXPECT_FALSE(Find<GameEffect>("Work")->m_playing || bar.m_visible || Exists("Hack"));
}

TEST_F(HackDoorScene, AHeldDoorWithoutATimeWaitsForItsRelease)
{
    m_yard.Entity("Bare", "HackDoor");
    HackDoor& hack = EnterWithDoor(0);
    hack.m_hold = true;
    EntityMgr::DeleteByName("Gate");
    EntityMgr::DeleteByName("Work");

    Run(3);
    EXPECT_EQ(hack.GetUnlockProgress(), 1);
    hack.m_release = true;
    Run(2.2f);
    EXPECT_EQ(hack.m_state, HackDoor::DONE);
    EXPECT_EQ(Find<HackDoor>("Bare")->m_state, HackDoor::START);
}

TEST_F(HackDoorScene, TheUnlockersDeathFailsTheMission)
{
    HackDoor& hack = EnterWithDoor(4);
    Find<Grimcloak2>("Friend")->m_health = 0;
    EntityMgr::Update();
    EXPECT_TRUE(hack.m_failed && g_missionRequests.m_missionFailed);
    g_missionRequests.m_missionFailed = false;
    EntityMgr::DeleteByName("Friend");
    EntityMgr::Update();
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
    const auto pastDeadZone = [](float value) { return std::copysign(0.3f, value) + 0.7f * value; };
    const auto turnTo = [&](float angle)
    {
        Machine::SetPadStick(true, 0, 1);
        Step(2);
        const float turn = (angle - puzzle.m_pActiveRing->GetAngle()) * DegreesToRadians;
        Machine::SetPadStick(true, pastDeadZone(std::sin(turn)), pastDeadZone(std::cos(turn)));
        Run(1.5f);
        EXPECT_NEAR(puzzle.m_pActiveRing->GetAngle(), angle, 1);
        Machine::SetPadStick(true, 0, 0);
        Machine::SetPadButtons(XINPUT_GAMEPAD_A, true);
        Step();
        Machine::SetPadButtons(XINPUT_GAMEPAD_A, false);
        Step();
    };

    turnTo(143);
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 1);
    turnTo(135);
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 0);
    TakePicture("ring-puzzle");
    turnTo(135);
    EXPECT_EQ(puzzle.m_pActiveRing->m_index, 1);
    EXPECT_NE(puzzle.m_pActiveRing->m_offset, 0);
}
