#pragma once

#include "Game/FrontEnd.h"
#include "Game/tests/MenuSceneTest.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Locations.h"

// Scenes of the missions. Each begins in the main menu, without a save.
class MissionSceneTest : public MenuSceneTest
{
protected:
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }
    static void GoTo(const Vec3& position)
    {
        Hero().m_worldMatrix.SetTranslation(position);
        Step(3);
    }

    // A box of two units that the hero sets off.
    static LevelData::Node& AddBox(Location& location, const std::string& name, const char* type,
                                   const Vec3& position)
    {
        return location.Entity(name, type, position)
            .Set("Type", "Box")
            .Set("Size", Vec3{ 2, 4, 2 })
            .Set("TriggeredBy", "Aldren");
    }
    static LevelData::Node& AddEventBox(Location& location, const std::string& name, const char* action,
                                        const Vec3& position)
    {
        return AddBox(location, name, "EventRegion", position)
            .Set("StartActive", true)
            .SetItems("Event", { action });
    }

    static std::string GetState() // of the mission
    {
        const char* name = MissionMgr::GetMissionStateName();
        return name ? name : "";
    }
    static bool Reaches(const char* state, float seconds = 10)
    {
        return RunUntil([&] { return GetState() == state; }, seconds);
    }
    static bool EndsOnTheUpsellScreen()
    {
        return RunUntil([] { return IsInMainMenu() && IsShown("END:FE_QUIT_UPSELL_SCN"); });
    }
    static void FailAndRetry()
    {
        const GDBHandle hero = Hero().m_handle;
        MissionMgr::TriggerMissionFailed();
        ASSERT_TRUE(RunUntil([&] { return !GameDB::GetData(&hero); }, 15));
        Step(2);
    }
};
