/*
 * Hands commands straight to the pause menu's handler, with no scene around it, and compares the
 * settings after each one.
 */
#include "Game/GameMenus.h"

#include "Game/Game.h"
#include "GameUtils/GameSettings.h"

#include <gtest/gtest.h>

TEST(GameMenus, PauseCommandsChangeTheSettings)
{
    g_gameSettings.SetDefaults();
    GameSettings& settings = g_gameSettings;
    settings.m_brightness = 0.1f;
    settings.m_musicVolume = settings.m_speechVolume = 0;
    // The rows build on each other, so their order matters. The speaker mode goes round from 2 to
    // 0, "resetaudio" changes nothing because case counts, and a null command must leave all as it
    // was.
    const struct
    {
        const char* command;
        int speakerMode;
        int aimAssist;
        float brightness;
        float speechVolume;
    } cases[] = {
        { "ChangeSpeakerMode", 2, 1, 0.1f, 0 }, { "ChangeSpeakerMode", 0, 1, 0.1f, 0 },
        { "ChangeAimMode-", 0, 2, 0.1f, 0 },    { "ChangeAimMode+", 0, 1, 0.1f, 0 },
        { "ResetBrightness", 0, 1, 0.5f, 0 },   { "resetaudio", 0, 1, 0.5f, 0 },
        { "ResetAudio", 0, 1, 0.5f, 1 },        { nullptr, 0, 1, 0.5f, 1 },
    };
    for (const auto& c : cases)
    {
        GameMenus::OnPauseMenu(c.command, nullptr);
        EXPECT_EQ(settings.m_speakerMode, c.speakerMode) << c.command;
        EXPECT_EQ(settings.m_aimAssistLevel, c.aimAssist) << c.command;
        EXPECT_EQ(settings.m_brightness, c.brightness) << c.command;
        EXPECT_EQ(settings.m_speechVolume, c.speechVolume) << c.command;
    }

    const GameState state = Game::GetState();
    GameMenus::OnPauseMenu("Retry", nullptr); // of challenges only
    EXPECT_EQ(Game::GetState(), state);
}
