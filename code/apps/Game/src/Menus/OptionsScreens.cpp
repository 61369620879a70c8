/*
 * Copies options between g_gameSettings and the variables of a screen, cycles the speaker mode and
 * fills the table of spell keys. The float options go both ways through one table, while the
 * on/off options are converted separately for writing and reading, so a change to one side needs
 * the matching change to the other. Both ReadOptionsFromScreen and CycleSpeakerMode change the
 * settings first and then call Apply.
 */
#include "Game/Game.h"

#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/RowName.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellType.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>
#include <iterator>

namespace
{
// Indexed directly by m_aimAssistLevel, which must be 0, 1 or 2.
constexpr const char* AimAssistTexts[] = { "AIM_ASS1", "AIM_ASS2", "AIM_ASS3" };
// Indexed by m_speakerMode. The length is also where CycleSpeakerMode wraps round, so a text added
// here adds a mode to the cycle.
constexpr const char* SpeakerModeTexts[] = { "FE_TV", "FE_STEREO", "FE_SURROUND" };

struct FloatOption
{
    const char* m_pVariable;
    // A pointer to a member, so one row of the table serves for reading and for writing the
    // setting.
    float GameSettings::*m_pValue;
};
constexpr FloatOption FloatOptions[] = {
    { "SensitivityFloat", &GameSettings::m_lookSensitivity },
    { "BrightnessFloat", &GameSettings::m_brightness },
    { "MusicVolume", &GameSettings::m_musicVolume },
    { "SpeechVolume", &GameSettings::m_speechVolume },
    { "SfxVolume", &GameSettings::m_effectsVolume },
};

// Takes the place of a SpellType in the table for the one row that depends on PlayerFlitstride and
// not on the player's spells.
constexpr int TeleportDash = -1;
struct SpellKey
{
    const char* m_pKey;
    const char* m_pSpell;
    const char* m_pDescription;
    int m_spell; // SpellType or TeleportDash
};
// The order decides the place on the screen: the first entry fills Key1, Key1a, Des1 and Col1.
constexpr SpellKey SpellKeys[] = {
    { "FE_BTN_LAY_ST_ICON", "Torpex_id", "FE_BTN_CTRL_LAY_SSC", SPELL_TORPEX },
    { "FE_BTN_PM_XDB", "Saxifex_id", "FE_BTN_CTRL_LAY_LRS", SPELL_SAXIFEX },
    { "FE_BTN_LAY_EP_ICON", "Disarmis_id", "FE_BTN_CTRL_LAY_DP", SPELL_DISARMIS },
    { "FE_BTN_PM_YDB", "Ignivex_id", "FE_BTN_CTRL_LAY_ES", SPELL_IGNIVEX },
    { "FE_BTN_LAY_EX_ICON", "Burstio_id", "FE_BTN_CTRL_LAY_MSC", SPELL_DOLORIX },
    { "FE_BTN_PM_BDB", "Tardivo_id", "FE_BTN_CTRL_LAY_MTLO", SPELL_TARDIVIA },
    { "FE_BTN_LAY_PRO_ICON", "Aegisca_id", "FE_BTN_CTRL_LAY_DS", SPELL_AEGISCA },
    { "FE_BTN_LAY_APP_ICON", "Flitstride_id", "FE_BTN_CTRL_LAY_SDT", TeleportDash },
};

// Three sources decide: a flag of PlayerFlitstride that does not depend on the player passed in,
// the player's own shield flag, and for the other rows the spells he knows.
bool IsAvailable(const Player& player, int spell)
{
    switch (spell)
    {
    case TeleportDash:
        return PlayerFlitstride::Enabled;
    case SPELL_AEGISCA:
        return player.m_shieldAvailable;
    default:
        return player.KnowsSpell(spell);
    }
}

void WriteSpeakerMode(CeScreen* screen)
{
    CeFrontEndMgr::SetScreenString(screen, "SpeakerMode", SpeakerModeTexts[g_gameSettings.m_speakerMode],
                                   true);
}
}

void Game::WriteOptionsToScreen(CeScreen* screen)
{
    const GameSettings& settings = g_gameSettings;
    for (const FloatOption& option : FloatOptions)
        CeFrontEndMgr::SetScreenFloat(screen, option.m_pVariable, settings.*option.m_pValue);
    // The variable holds the opposite of the setting: an m_invertLook of 1 is written as false.
    // ReadOptionsFromScreen negates it again, so the two must change together.
    CeFrontEndMgr::SetScreenBool(screen, "INVERT_BOOL", settings.m_invertLook != 1);
    CeFrontEndMgr::SetScreenBool(screen, "SubBool", settings.m_subtitles == 1);
    CeFrontEndMgr::SetScreenString(screen, "AimType", AimAssistTexts[settings.m_aimAssistLevel], true);
    WriteSpeakerMode(screen);

    const bool isChallenge = MissionMgr::IsChallengeMode();
    // A challenge sets both flags. In the story, hard sets both, easy sets neither, and a
    // difficulty between them sets only NoLock.
    CeFrontEndMgr::SetScreenBool(screen, "NoAim", isChallenge || settings.m_difficulty == DIFFICULTY_HARD);
    CeFrontEndMgr::SetScreenBool(screen, "NoLock", isChallenge || settings.m_difficulty != DIFFICULTY_EASY);
    CeFrontEndMgr::SetScreenBool(screen, "RemoveInvert", false);

    const Player* player = PlayerMgr::GetFirstPlayer();
    CeFrontEndMgr::SetScreenBool(screen, "GodBool", player && player->m_invulnerable);
    CeFrontEndMgr::SetScreenBool(screen, "HELP_BOOL", g_missionRequests.m_helpOn);
}

void Game::ReadOptionsFromScreen(CeScreen* screen)
{
    GameSettings& settings = g_gameSettings;
    for (const FloatOption& option : FloatOptions)
        CeFrontEndMgr::GetScreenFloat(screen, option.m_pVariable, &(settings.*option.m_pValue));
    bool value;
    // The setting changes only if the screen supplies a value; otherwise it keeps the one it had.
    if (CeFrontEndMgr::GetScreenBool(screen, "INVERT_BOOL", &value))
        settings.m_invertLook = !value;
    if (CeFrontEndMgr::GetScreenBool(screen, "SubBool", &value))
        settings.m_subtitles = value;
    // Called once the values are all in, so the settings take effect together.
    settings.Apply();

    // This belongs to the player and not to the settings. Without a player the variable is not
    // read.
    if (Player* player = PlayerMgr::GetFirstPlayer();
        player && CeFrontEndMgr::GetScreenBool(screen, "GodBool", &value))
        player->m_invulnerable = value;
    CeFrontEndMgr::GetScreenBool(screen, "HELP_BOOL", &g_missionRequests.m_helpOn);
}

void Game::CycleSpeakerMode(CeScreen* screen, bool backwards)
{
    constexpr int count = std::size(SpeakerModeTexts);
    // A step back adds count - 1 instead of subtracting 1, because % gives a negative result for a
    // negative number. From mode 0 with three modes, (0 + 2) % 3 gives 2, the last one.
    g_gameSettings.m_speakerMode = (g_gameSettings.m_speakerMode + (backwards ? count - 1 : 1)) % count;
    g_gameSettings.Apply();
    WriteSpeakerMode(screen);
}

void Game::FillSpellKeysScreen(CeScreen* screen)
{
    constexpr std::uint32_t availableColour = 0xFF808080;
    constexpr std::uint32_t lockedColour = 0xFF686354;

    const Player* player = PlayerMgr::GetFirstPlayer();
    if (!player)
        return;
    // With nothing available the texts are written empty, so the page is blank and not a column of
    // LOCKED_SPELL_ID. The colours are still written.
    const bool hasAny = std::any_of(std::begin(SpellKeys), std::end(SpellKeys),
                                    [&](const SpellKey& row) { return IsAvailable(*player, row.m_spell); });
    int number = 1;
    for (const SpellKey& row : SpellKeys)
    {
        const bool isAvailable = IsAvailable(*player, row.m_spell);
        // Captures number by reference, so each call writes to the row the loop has reached.
        const auto write = [&](const char* format, const char* text)
        { CeFrontEndMgr::SetScreenString(screen, RowName(format, number), hasAny ? text : "", true); };
        write("Key%d", row.m_pKey);
        write("Key%da", isAvailable ? row.m_pSpell : "LOCKED_SPELL_ID");
        write("Des%d", isAvailable ? row.m_pDescription : "LOCKED_SPELL_ID");
        CeFrontEndMgr::SetScreenInt(screen, RowName("Col%d", number),
                                    isAvailable ? availableColour : lockedColour);
        ++number;
    }
}
