#include "tests/scene/SceneTest.h"

#include "Game/RunApplication.h"
#include "GameAudio/MusicConductor.h"
#include "GameUtils/GameSettings.h"
#include "Player/PlayerStats.h"
#include "tests/scene/Pretend.h"

void SceneTest::SetUp()
{
    SetFrameTime(20);
    SetSeed(0);
    Start();
    g_gameSettings.SetDefaults();
    g_gameSettings.m_brightness = 0.5f; // its default is the one that was applied last
    g_gameSettings.Apply();
    PlayerStats::Reset();
    MusicConductor::SetCurrentMusicEvent(0); // a location without music takes that of the last one
    ClearLog();
    ClearSounds();
}

void SceneTest::TearDown()
{
    g_pretend = {};
    if (!IsExitRequested())
        Leave();
    RestoreSampleData();
}

int main(int argc, char** argv)
{
    setvbuf(stdout, nullptr, _IONBF, 0); // a crash loses no line
    testing::InitGoogleTest(&argc, argv);
    const int result = RUN_ALL_TESTS();
    Scene::End();
    return result;
}
