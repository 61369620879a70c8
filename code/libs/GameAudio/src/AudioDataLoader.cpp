// The loader's start and end, its pools, and the banks that stay: the global ones and the location's.
#include "GameAudio/AudioDataLoader.h"

#include "Audio/AudioManager.h"
#include "Audio/AudioMemoryMap.h"
#include "Base/FileMgr.h"
#include "Base/Log.h"
#include "Base/PooledList.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/FEMusic.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/FatalErrorScreen.h"
#include "LevelMgr/LevelMgr.h"
#include "LoaderLocal.h"
#include "Spells/SpellType.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace
{
// One row per language: the code to look up, the name that completes the package file name, and
// the folder handed to AudioManager::Init.
struct SoundLanguage
{
    const char* m_pCode;
    const char* m_pPackage;
    const char* m_pFolder;
};

// The first row doubles as the fallback of FindLanguage, so English has to stay on top.
constexpr SoundLanguage Languages[] = {
    { "eng_gb", "English", "English(UK)/" }, // and any other
    { "fre_fr", "French", "French(France)/" }, { "spa_es", "Spanish", "Spanish(Spain)/" },
    { "pol_pl", "Polish", "Polish/" },         { "rus_ru", "Russian", "Russian/" },
    { "ita_it", "Italian", "Italian/" },       { "ger_de", "German", "German/" },
};

constexpr AkUniqueID GlobalBanks[] = { AudioManager::GetIDFromString("Global"),
                                       AudioManager::GetIDFromString("Music"), 0x7CAC7F8A };
constexpr AkUniqueID GeneralSpellBanks[] = { AudioManager::GetIDFromString("Spell_General"), 0xF4420CAD };
constexpr AkUniqueID DefensiveSpellBank = 0x162D3556;
constexpr SpellType PlayerSpells[] = { SPELL_TORPEX,  SPELL_DISARMIS, SPELL_DOLORIX,
                                       SPELL_SAXIFEX, SPELL_IGNIVEX,  SPELL_TARDIVIA };

constexpr std::uint32_t PoolBlockSize = 1024;
constexpr std::uint32_t PoolAlignment = 2048;

// Static, so that the name given to AddPackage is still there after AddPackages has returned.
char s_languagePackage[32];
AkMemPoolId s_pools[AUDIO_POOL_COUNT];
PooledList<AkUniqueID> s_levelBanks;
PooledList<AkUniqueID> s_globalBanks;

// A null code is never compared; like an unknown one it ends at the first row.
const SoundLanguage& FindLanguage(const char* code)
{
    for (const SoundLanguage& language : Languages)
        if (code && strcmp(code, language.m_pCode) == 0)
            return language;
    return Languages[0];
}

// The files of a package that is missing are looked for loose.
void AddPackages(const SoundLanguage& language)
{
    // For "fre_fr" this makes "QV2_French.pck".
    snprintf(s_languagePackage, sizeof s_languagePackage, "QV2_%s.pck", language.m_pPackage);
    for (const char* const name :
         { "QV2_Data.pck", "QV2_Streamed.pck", static_cast<const char*>(s_languagePackage) })
        if (FileMgr::GetActive()->FileExists(name, FILES_SOUND))
            g_audioMemoryMap.AddPackage(name);
}

// With audio off the slot gets 0 instead of a pool. That differs from AK_INVALID_POOL_ID, so
// LoadGlobalData still counts the general pool as made.
void MakePool(int slot, const char* name, std::uint32_t size)
{
    s_pools[slot] =
        AudioManager::IsOn() ? AK::MemoryMgr::CreatePool(size, PoolBlockSize, AkMalloc, PoolAlignment) : 0;
    AK::MemoryMgr::SetPoolName(s_pools[slot], name);
}

// Counts on BankSlotCount consecutive values in the enum from `first` on. The names count from 1:
// the pool at first + 0 is "FootstepSlot1".
void MakeSlotPools(AudioPoolSlot first, const char* name, std::uint32_t size)
{
    for (int i = 0; i < BankSlotCount; ++i)
    {
        char numbered[32];
        snprintf(numbered, sizeof numbered, "%s%d", name, i + 1);
        MakePool(first + i, numbered, size);
    }
}

// Spells of the player and of allies share one pool each, sized as bank size times bank count,
// while enemy spells and footsteps get one pool per slot, so that one bank can be exchanged
// without touching its neighbours. The general pool is left to MakeGeneralPool.
void MakePools(const AudioMemoryMap& map)
{
    MakePool(AUDIO_POOL_PLAYER_SPELLS, "PlayerSpells",
             map.m_playerSpellBankSize * map.m_playerSpellBankCount);
    MakePool(AUDIO_POOL_ALLY_SPELLS, "AllySpells", map.m_spellSlotSize * map.m_allySpellBankCount);
    MakeSlotPools(AUDIO_POOL_ENEMY_SPELLS, "EnemySpellSlot", map.m_spellSlotSize);
    MakePool(AUDIO_POOL_DEFENSIVE_SPELLS, "DefensiveSpells", map.m_defensiveSpellsSize);
    MakePool(AUDIO_POOL_GENERAL_SPELLS, "GeneralSpells", map.m_generalSpellsSize);
    MakeSlotPools(AUDIO_POOL_FOOTSTEPS, "FootstepSlot", map.m_footstepSlotSize);
}

void MakeGeneralPool(AudioMemoryMap& map)
{
    // Takes the largest free block less 2048 bytes: 1,000,000 free bytes give a pool of 997,952.
    // The max comes before the subtraction because the sizes are unsigned: a block smaller than
    // 2048 gives 0 instead of wrapping round to a huge size.
    map.m_generalPoolSize = std::max(MemMgr::GetLargestFreeBlock(map.m_heap), PoolAlignment) - PoolAlignment;
    MakePool(AUDIO_POOL_GENERAL, "General", map.m_generalPoolSize);
}

// Waits for the load, so the result is that of the load itself and LoadLevelBank can judge it at
// once.
AKRESULT LoadNow(AkUniqueID bank, AudioPoolSlot slot)
{
    return AudioManager::LoadBank(bank, s_pools[slot], false);
}

// A bank whose file is missing or invalid is logged and skipped, and the location goes on without
// it. Any other failure brings up the fatal error screen.
void LoadLevelBank(const char* name)
{
    const AkUniqueID bank = AudioManager::GetIDFromString(name);
    const AKRESULT result = LoadNow(bank, AUDIO_POOL_GENERAL);
    if (result == AK_InvalidFile || result == AK_FileNotFound) // as one is that lay in a damaged package
        return LogHook("Error: Failed to load bank %s\n", name);
    // A bank that is loaded already counts as a success and is listed like the others.
    if (result != AK_Success && result != AK_BankAlreadyLoaded)
    {
        const AK::MemoryMgr::PoolMemInfo pool = AK::MemoryMgr::GetPoolMemoryUsed(s_pools[AUDIO_POOL_GENERAL]);
        ShowFatalErrorScreen(
            "Out of memory in General Audio Pool, failed to load bank %s. Pool remaining = %u\n", name,
            pool.m_reserved - pool.m_used);
    }
    // UnloadLevelBanks walks this list, so a bank that is not entered here would stay loaded when
    // the location goes.
    s_levelBanks.PushBack(bank);
}

void LoadBankList(const NamedData& node)
{
    // Without audio no load is tried, so no failed result can lead to the fatal error screen.
    if (!AudioManager::IsOn())
        return;
    // The items are numbered from 0; one with an empty text is passed over and does not end the
    // list.
    for (int i = 0, count = CountItems(node, "Bank"); i < count; ++i)
        if (const char* const name = node.GetText(NameKey::MakeIndexed("Bank", i)); *name)
            LoadLevelBank(name);
}
}

// The map is complete, defaults first and packages second, before AudioManager::Init receives it.
// Comes before Init, where MakePools reads the same map and asks whether audio is on.
void AudioDataLoader::InitLanguage(const char* code)
{
    const SoundLanguage& language = FindLanguage(code);
    g_audioMemoryMap.SetDefaults();
    AddPackages(language);
    AudioManager::Init(language.m_pFolder, g_audioMemoryMap);
}

void AudioDataLoader::Init()
{
    s_levelBanks.Init("Audio:DataLoader:Banks_LST", HEAP_MAIN, 16);
    s_globalBanks.Init("Audio:DataLoader:GlobalBanks_LST", HEAP_MAIN, 16);
    InitBankSlots();
    FEMusic::Reset();
    // Must come before MakePools. The general slot keeps this value afterwards, which is how
    // LoadGlobalData knows that its pool is still to be made.
    std::ranges::fill(s_pools, AK_INVALID_POOL_ID);
    MakePools(g_audioMemoryMap);
    ResetTauntSettings();
}

void AudioDataLoader::Term()
{
    s_levelBanks.Reset();
    s_globalBanks.Reset();
    TermBankSlots();
    // Runs from the last slot down to 0. Each slot is set back to AK_INVALID_POOL_ID, so no id of
    // a destroyed pool is left behind.
    for (int slot = AUDIO_POOL_COUNT; slot-- > 0;)
        AK::MemoryMgr::DestroyPool(std::exchange(s_pools[slot], AK_INVALID_POOL_ID));
}

void AudioDataLoader::LoadGlobalData()
{
    // The general pool takes what the heap has left in one piece, so it is made here and not in
    // Init, after the pools of fixed size. A second call keeps the pool that is there.
    if (s_pools[AUDIO_POOL_GENERAL] == AK_INVALID_POOL_ID)
        MakeGeneralPool(g_audioMemoryMap);

    // The game goes on without any of these; the engine has named those that it refuses.
    for (const AkUniqueID bank : GlobalBanks)
    {
        LoadNow(bank, AUDIO_POOL_GENERAL);
        s_globalBanks.PushBack(bank);
    }
    // Neither these nor the banks below enter s_levelBanks, so they stay when a location is
    // unloaded.
    for (const AkUniqueID bank : GeneralSpellBanks)
        LoadNow(bank, AUDIO_POOL_GENERAL_SPELLS);
    LoadNow(DefensiveSpellBank, AUDIO_POOL_DEFENSIVE_SPELLS);
    for (const SpellType spell : PlayerSpells)
        LoadNow(SpellAudioBanks::Get(spell).m_player, AUDIO_POOL_PLAYER_SPELLS);
}

// Needs LoadGlobalData first: the banks listed in these nodes go into the general pool.
void AudioDataLoader::ReadLevelAudioNodes()
{
    for (const NamedData* const node : LevelMgr::GetActiveNamedData())
    {
        // The global node is left out, so its banks are not listed as the location's and unloaded
        // with it.
        if (node->StringEquals("Type", "Soundbanks") && !node->StringEquals("Name", "Soundbank_Global"))
            LoadBankList(*node);
        else if (node->StringEquals("Type", "Materials_OcclusionDensity"))
            EnvMgr::ReadMaterialDensities(*node);
    }
}

void AudioDataLoader::UnloadLevelBanks()
{
    // Posted while the location's banks are still loaded; the engine can play an event only as
    // long as the bank that defines it is there.
    AudioManager::PostEventByName("Reset_States");
    for (const AkUniqueID bank : s_levelBanks)
        AudioManager::UnloadBank(bank, false);
    // Without this the next location's end would unload the same banks once more.
    s_levelBanks.RemoveAll();
}

// Between Init and LoadGlobalData the general slot gives AK_INVALID_POOL_ID.
AkMemPoolId AudioDataLoader::GetPool(AudioPoolSlot slot)
{
    return s_pools[slot];
}
