/*
 * Keeps the player's options and the progress stored beside them, and passes them on to sound,
 * picture, subtitles, input and the first player. Values from outside need Repair before Apply,
 * since Apply uses m_speakerMode as an index without a check. A change of difficulty runs through
 * the aim assist flags to the player's health. ApplyAndSave compares the whole object with the
 * saved one to decide whether to store it.
 */
#include "GameUtils/GameSettings.h"

#include "Audio/AudioManager.h"
#include "Base/Names.h"
#include "GameAudio/Subtitles.h"
#include "GameDB/NamedData.h"
#include "GameSys/Input.h"
#include "GameUtils/Difficulty.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxBloom.h"

#include <algorithm>
#include <cstring>
#include <iterator>

GameSettings g_gameSettings;

namespace
{
float s_brightness = 0.5f; // as applied last

// The slots are filled in order, so the first free one (0) ends the list. Null when the value is not there
// and there is no room for it.
template<std::size_t Size>
std::uint32_t* FindSlot(std::uint32_t (&slots)[Size], std::uint32_t value)
{
    // Used slots come before free ones, so a value already present is found first. The caller
    // reads the slot to tell the two cases apart.
    std::uint32_t* slot =
        std::find_if(slots, slots + Size, [=](std::uint32_t used) { return used == value || used == 0; });
    return slot == slots + Size ? nullptr : slot;
}
}

void GameSettings::SetDefaults()
{
    *this = {};
    m_lookSensitivity = 0.5f;
    m_aimAssistLevel = 1;
    m_musicVolume = m_speechVolume = m_effectsVolume = 1;
    m_speakerMode = 1;
    m_difficulty = DIFFICULTY_MEDIUM;
    // -1 marks a free place; RecordChallengeResult relies on it.
    for (auto& row : m_challengeResults)
        std::fill(std::begin(row), std::end(row), -1);
    ApplyToPlayer();
    // The reset above cleared brightness and keys. They are taken back from the last applied value
    // and from Input, so restoring the defaults leaves both as they were.
    CaptureBrightnessAndKeys();
}

void GameSettings::Repair()
{
    const auto repair = [](auto& value, auto highest, auto defaultValue)
    {
        if (!(value >= 0 && value <= highest)) // no number is out of range too
            value = defaultValue;
    };
    repair(m_lookSensitivity, 1.0f, 0.5f);
    repair(m_aimAssistLevel, 2, std::int8_t(1));
    repair(m_brightness, 1.0f, 0.5f);
    repair(m_musicVolume, 1.0f, 1.0f);
    repair(m_speechVolume, 1.0f, 1.0f);
    repair(m_effectsVolume, 1.0f, 1.0f);
    repair(m_subtitles, 1, 0);
    repair(m_speakerMode, 2, 1);
    repair(m_difficulty, DIFFICULTY_HARD, DIFFICULTY_MEDIUM);
    // Keys go through Input and are read back, so the settings end up with what Input really
    // holds.
    for (int slot = 0; slot < KeyCount; ++slot)
        Input::SetSlot(slot, m_keys[slot], m_mouseControls[slot]);
    CopyKeysFromInput();
}

void GameSettings::Apply()
{
    s_brightness = m_brightness;
    // Maps 0 to 1 onto -0.2 to 0.2: a brightness of 0.75 gives 0.1.
    const float offset = (m_brightness * 2 - 1) * 0.2f;
    GfxBloom::SetBrightness(offset);
    CeFrontEndMgr::SetBrightness(offset);
    VideoPlayer::SetBrightness(offset);

    Subtitles::SetEnabled(m_subtitles != 0);

    if (AudioManager::IsOn())
    {
        constexpr AkUniqueID Music = 0x69BE05F6;   // "fe_music"
        constexpr AkUniqueID Speech = 0xEF174293;  // "fe_speech"
        constexpr AkUniqueID Effects = 0x51D65F5E; // "fe_sfx"
        constexpr AkUniqueID Speakers = 0xB746ED23;
        // One entry for each mode from 0 to 2, the range that Repair enforces; a new mode needs
        // both changed.
        constexpr float speakerModes[] = { 0.75f, 0.5f, 0.25f };
        AK::SoundEngine::SetRTPCValue(Music, m_musicVolume * 100);
        AK::SoundEngine::SetRTPCValue(Speech, m_speechVolume * 100);
        AK::SoundEngine::SetRTPCValue(Effects, m_effectsVolume * 100);
        AK::SoundEngine::SetRTPCValue(Speakers, speakerModes[m_speakerMode]);
    }

    for (int slot = 0; slot < KeyCount; ++slot)
        Input::SetSlot(slot, m_keys[slot], m_mouseControls[slot]);
    Input::UpdateKeyNames();
}

void GameSettings::ApplyAndSave()
{
    Apply();
    if (IsChangedSinceSave())
        SaveMgr::CacheSettingsData(true);
}

bool GameSettings::IsChangedSinceSave() const
{
    // A difference in any member counts, pickups and challenge results included.
    return memcmp(this, &SaveMgr::GetSavedSettings(), sizeof *this) != 0;
}

void GameSettings::UpdateAimAssistFlags()
{
    // The flags keep their old values here, and the two getters below answer false in this mode by
    // themselves.
    if (MissionMgr::IsChallengeMode())
        return;
    // Level 0 on easy sets all three flags, level 1 below hard sets the first and third, and
    // everything else clears them.
    const bool all = m_difficulty == DIFFICULTY_EASY && m_aimAssistLevel == 0;
    const bool some = m_difficulty != DIFFICULTY_HARD && m_aimAssistLevel == 1;
    m_aimAssist1 = m_aimAssist3 = all || some;
    m_aimAssist2 = all;
}

void GameSettings::StepAimAssistLevel(int step)
{
    const int lowest = GetDifficulty();
    const int level = m_aimAssistLevel + step;
    // Wraps around between the lowest allowed level and 2. With a lowest level of 1, a step up
    // from 2 gives 1 and a step down from 1 gives 2.
    m_aimAssistLevel = static_cast<std::int8_t>(level < lowest ? 2 : level > 2 ? lowest : level);
    UpdateAimAssistFlags();
}

int GameSettings::GetDifficulty() const
{
    // Challenge mode plays at medium; the stored choice is untouched and counts again afterwards.
    return MissionMgr::IsChallengeMode() ? DIFFICULTY_MEDIUM : m_difficulty;
}

void GameSettings::SetDifficulty(int difficulty)
{
    m_difficulty = difficulty;
    m_aimAssistLevel = static_cast<std::int8_t>(GetDifficulty()); // the least help that the level allows
    ApplyToPlayer();
}

void GameSettings::ApplyToPlayer()
{
    UpdateAimAssistFlags();
    Player* player = PlayerMgr::GetFirstPlayer();
    if (!player)
        return;
    const DifficultySettings& difficulty = GetDifficultySettings();
    // The share of health survives the new maximum: 150 of 300 becomes 100 of 200. A maximum of 0
    // counts as full health.
    const float fraction = player->m_maximumHealth > 0 ? player->m_health / player->m_maximumHealth : 1;
    player->m_maximumHealth = difficulty.m_playerHealth;
    player->m_health = fraction * player->m_maximumHealth;
    player->m_healthRechargeRate = player->m_pNode ? player->m_pNode->GetFloat("HealthRechargeRate") : 0;
    player->m_difficultyFactor = difficulty.m_playerRegenDelay;
}

bool GameSettings::GetAimAssistSwitch2() const
{
    return !MissionMgr::IsChallengeMode() && m_aimAssist2;
}

bool GameSettings::GetAimAssistSwitch3() const
{
    return !MissionMgr::IsChallengeMode() && m_aimAssist3;
}

bool GameSettings::MarkPickupFound(const char* name)
{
    // Only the hash is stored, so names with equal hashes count as one pickup.
    const std::uint32_t hash = NameHash(name);
    std::uint32_t* slot = FindSlot(m_pickups, hash);
    if (!slot)
        return false;
    if (*slot == 0)
    {
        *slot = hash;
        m_pickupsChanged = 1;
    }
    return true;
}

bool GameSettings::IsPickupFound(const char* name) const
{
    const std::uint32_t hash = NameHash(name);
    // The first free slot ends the search, as nothing is stored behind it.
    for (const std::uint32_t found : m_pickups)
        if (found == hash || found == 0)
            return found == hash;
    return false;
}

bool GameSettings::AddUnlockedKey(std::uint32_t key)
{
    std::uint32_t* slot = FindSlot(m_unlockedKeys, key);
    if (!slot)
        return false;
    // True means that the key was there before. A newly added key gives false, and so does a full
    // table.
    if (*slot == key)
        return true;
    *slot = key;
    SaveMgr::CopySettings(); // written with the next save
    return false;
}

bool GameSettings::RecordChallengeResult(int row, std::int32_t value)
{
    // Row 0 is refused, too.
    if (row < 1 || row >= ChallengeRows)
        return false;
    std::int32_t* const results = m_challengeResults[row];
    std::int32_t* const end = results + ChallengeResults;
    // Results are kept in ascending order. In a full row of 10, 20, 30 a 25 takes the place of 30,
    // the last one dropping out; a 35 finds no place and gives false.
    std::int32_t* place = std::find(results, end, -1);
    if (place == end)
    {
        place = std::find_if(results, end, [=](std::int32_t result) { return result >= value; });
        if (place == end)
            return false;
        std::copy_backward(place, end - 1, end);
    }
    *place = value;
    // Only the filled part is sorted, as the -1 marks would otherwise move to the front.
    std::sort(results, std::find(results, end, -1));
    return true;
}

void GameSettings::CopyKeysFromInput()
{
    for (int slot = 0; slot < KeyCount; ++slot)
    {
        m_keys[slot] = Input::GetSlotKey(slot);
        m_mouseControls[slot] = Input::GetSlotMouseControl(slot);
    }
}

void GameSettings::CaptureBrightnessAndKeys()
{
    m_brightness = s_brightness;
    CopyKeysFromInput();
}
