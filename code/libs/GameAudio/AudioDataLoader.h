#pragma once

#include "Base/Math.h"
#include "SoundEngine/SoundEngine.h"

enum AudioPoolSlot
{
    AUDIO_POOL_PLAYER_SPELLS = 0,
    AUDIO_POOL_ALLY_SPELLS = 1,
    AUDIO_POOL_ENEMY_SPELLS = 2, // the first of four
    AUDIO_POOL_DEFENSIVE_SPELLS = 6,
    AUDIO_POOL_GENERAL_SPELLS = 7,
    AUDIO_POOL_FOOTSTEPS = 8, // the first of four
    AUDIO_POOL_GENERAL = 12,
    AUDIO_POOL_COUNT,
};

// The banks of one type of spell; 0: none.
struct SpellAudioBanks
{
    AkUniqueID m_player;
    AkUniqueID m_ally;
    AkUniqueID m_enemy;

    static SpellAudioBanks Get(int spellType);
};

// A location may replace them.
struct TauntSettings
{
    float m_enemyMinTime = 10;
    float m_enemyMaxTime = 20;
    float m_playerMinTime = 0;
    float m_playerMaxTime = 0;
    float m_probability = 0.5f;
};

// Which sound banks are loaded: the global ones, the location's, those of spells and footsteps. Main thread,
// or the loading thread while the main thread shows the loading screen.
class AudioDataLoader
{
public:
    // Starts the audio manager for a language code; English when it is null or unknown.
    static void InitLanguage(const char* language);
    static void Init();
    static void Term();

    static void LoadGlobalData(); // after AudioManager::LoadLevelPackages

    // The location's data: the banks when it is loaded, then the settings of its sound. A bank that is
    // damaged or missing is logged and left out; one that finds no room ends the game on the fatal-error
    // screen.
    static void ReadLevelAudioNodes();
    static void ReadAudioData();
    static void UnloadLevelBanks();

    // Loaded in the background from the first request to the last unload. False when the load is refused.
    static bool LoadBankRefCounted(AkUniqueID bank, AudioPoolSlot slot);
    static void UnloadBankRefCounted(AkUniqueID bank);
    static bool IsBankLoaded(AkUniqueID bank); // of these

    // The enemies' banks share four slots. False when all are taken by other spells.
    static bool LoadSpellBank(int spellType);
    static void UnloadSpellBank(int spellType);

    // Four slots hold the banks of the floors nearest to the listener; the protected one is the player's.
    static void RequestFootstepBank(const Vec3& position, AkUniqueID bank, bool isProtected);
    static void ApplyFootstepBanks(); // once a frame

    static AkMemPoolId GetPool(AudioPoolSlot slot);
    static const TauntSettings& GetTauntSettings();
};
