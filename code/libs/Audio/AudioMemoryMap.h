#pragma once

#include "Base/MemMgr.h"

#include <cstdint>

// What the audio manager is started with. Sizes are in bytes.
class AudioMemoryInit
{
public:
    static constexpr int MaxPackages = 8;

    // The name is kept by address. False when there is no room for another.
    virtual bool AddPackage(const char* name) = 0;
    virtual ~AudioMemoryInit() = default;

    MemHeapId m_heap = HEAP_AUDIO;
    std::uint32_t m_defaultPoolSize = 2'928'640;
    std::uint32_t m_lowerEnginePoolSize = 3'145'728;
    std::uint32_t m_preparedEventsPoolSize = 0; // 0: no such pool
    std::uint32_t m_streamMgrMemory = 20'480;
    std::uint32_t m_ioGranularity = 65'536;
    std::uint32_t m_blockingIOMemory = 917'504;
    std::uint32_t m_deferredIOMemory = 262'144;
    std::uint32_t m_maxPools = 30;
    int m_packageCount = 0;
    const char* m_packages[MaxPackages] = {};
};

// With the budgets of the game's banks.
class AudioMemoryMap : public AudioMemoryInit
{
public:
    void SetDefaults() { *this = {}; }

    bool AddPackage(const char* name) override
    {
        if (m_packageCount == MaxPackages)
            return false;
        m_packages[m_packageCount++] = name;
        return true;
    }

    std::uint32_t m_playerSpellBankSize = 473'088;
    std::uint32_t m_spellSlotSize = 262'144; // of an ally's bank, and of an enemy's slot
    std::uint32_t m_defensiveSpellsSize = 1'075'200;
    std::uint32_t m_generalSpellsSize = 1'177'600;
    std::uint32_t m_playerSpellBankCount = 6;
    std::uint32_t m_allySpellBankCount = 2;
    std::uint32_t m_footstepSlotSize = 179'200;
    std::uint32_t m_generalPoolSize = 7'571'456; // replaced by what the heap has left when the pool is made
};

extern AudioMemoryMap g_audioMemoryMap;
