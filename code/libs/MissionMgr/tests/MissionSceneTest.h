/*
 * Helpers for scenes that drive a mission from outside: they put the hero somewhere, wait a
 * limited time for a named state or the closing screen, and take him through a failure and its
 * retry.
 */
#pragma once

#include "Game/FrontEnd.h"
#include "Game/tests/MenuSceneTest.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Regions.h"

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
        // The handle is read before the failure, since the retry is known by this hero's data
        // being gone; read later, it could already be the new hero's.
        const GDBHandle hero = Hero().m_handle;
        MissionMgr::TriggerMissionFailed();
        ASSERT_TRUE(RunUntil([&] { return !GameDB::GetData(&hero); }, 15));
        Step(2);
    }
};
