// The loader's banks that come and go with the characters: those of spells and of footsteps.
#include "Audio/AudioManager.h"
#include "Base/PooledList.h"
#include "GameAudio/AudioDataLoader.h"
#include "LoaderLocal.h"
#include "Spells/SpellType.h"

#include <algorithm>
#include <cfloat>
#include <mutex>
#include <utility>

namespace
{
// One entry per bank, however many users it has. m_isLoaded stays false until OnBankLoaded reports
// success.
struct BankRef
{
    AkUniqueID m_bank;
    std::int32_t m_count;
    bool m_isLoaded;
};

// What is wanted, and what still has to go. Requests change these fields alone; ApplyFootstepBanks
// does the loading.
struct FootstepSlot
{
    AkUniqueID m_wanted = 0;
    AkUniqueID m_toUnload = 0;
    bool m_isProtected = false;
    float m_distanceSquared = FLT_MAX; // of the nearest step that asked for it
    bool m_isChangePending = false;
};

constexpr struct
{
    SpellType m_type;
    SpellAudioBanks m_banks;
} SpellBanks[] = {
    { SPELL_TORPEX, { 0xB3DF366C, 0xE6F5296B, 0x712E9DC5 } },
    { SPELL_DISARMIS, { 0x6318BCD7, 0xA3901B80, 0xF1CFB566 } },
    { SPELL_IGNIVEX, { 0xA1A9190F, 0x072D2EE8, 0x3CC1D21E } },
    { SPELL_DOLORIX, { 0x3F872E9C, 0xFD0EA95B, 0x7AD7EDB5 } },
    { SPELL_TARDIVIA, { 0x79E431DF, 0, 0 } },
    { SPELL_SAXIFEX, { 0xB70C25CE, 0x4F0D9BF5, 0xBC4F489F } },
};
constexpr int LastEnemySpell = 15;

// Characters are made on the loading thread while the main thread hears of finished loads.
std::mutex s_refsMutex;
PooledList<BankRef> s_refs;
AkUniqueID s_enemyBanks[BankSlotCount];
FootstepSlot s_footsteps[BankSlotCount];

// Callers hold s_refsMutex for as long as they use the pointer.
BankRef* FindRef(AkUniqueID bank)
{
    for (BankRef& ref : s_refs)
        if (ref.m_bank == bank)
            return &ref;
    return nullptr;
}

// Takes the lock itself, so it must not be called with s_refsMutex held: the mutex is not
// recursive.
bool IsReferenced(AkUniqueID bank)
{
    const std::lock_guard lock(s_refsMutex);
    return FindRef(bank) != nullptr;
}

void OnBankLoaded(AkUniqueID bank, AKRESULT result, AkMemPoolId, void*)
{
    const std::lock_guard lock(s_refsMutex);
    // A bank released before its load has finished has no entry any more, and its result is
    // dropped.
    if (BankRef* const ref = FindRef(bank))
        ref->m_isLoaded = result == AK_Success;
}

// Asked for bank 0, it finds a free slot.
AkUniqueID* FindEnemySlot(AkUniqueID bank)
{
    AkUniqueID* const slot = std::ranges::find(s_enemyBanks, bank);
    return slot == std::end(s_enemyBanks) ? nullptr : slot;
}

// The last free one, or one whose steps are further away than those before it. Only one is ever protected.
FootstepSlot& ChooseFootstepSlot()
{
    FootstepSlot* choice = nullptr;
    // With distances 25, 100 and 64 the second slot is chosen. An untouched slot still has
    // FLT_MAX, which no later slot can exceed.
    for (FootstepSlot& slot : s_footsteps)
        if (!slot.m_isProtected &&
            (!choice || slot.m_wanted == 0 || slot.m_distanceSquared > choice->m_distanceSquared))
            choice = &slot;
    // Counts on there being more than one slot, since one may be protected.
    return *choice;
}

FootstepSlot& TakeFootstepSlot(AkUniqueID bank, float distanceSquared)
{
    for (FootstepSlot& slot : s_footsteps)
        if (slot.m_wanted == bank)
        {
            // Keeps the nearest request: 100 followed by 25 leaves 25, and a later 64 changes
            // nothing.
            slot.m_distanceSquared = std::min(slot.m_distanceSquared, distanceSquared);
            return slot;
        }
    FootstepSlot& slot = ChooseFootstepSlot();
    // Between two calls of ApplyFootstepBanks a slot may change hands more than once. If it holds
    // A and is given to B, then to C, A is still the one to unload, as B was never loaded.
    if (!slot.m_isChangePending)
        slot.m_toUnload = slot.m_wanted;
    slot.m_wanted = bank;
    slot.m_distanceSquared = distanceSquared;
    slot.m_isChangePending = true;
    return slot;
}
}

void InitBankSlots()
{
    s_refs.Init("Audio:DataLoader:BankLoads_LST", HEAP_MAIN, 16);
    std::ranges::fill(s_enemyBanks, 0);
    std::ranges::fill(s_footsteps, FootstepSlot());
}

void TermBankSlots()
{
    s_refs.Reset();
}

// A type that is not in the table gets an empty set.
SpellAudioBanks SpellAudioBanks::Get(int spellType)
{
    for (const auto& row : SpellBanks)
        if (row.m_type == spellType)
            return row.m_banks;
    return {};
}

// The first user starts the load, later ones just raise the count; their `slot` is ignored, as the
// bank already has its pool. True does not mean loaded: ask IsBankLoaded for that.
bool AudioDataLoader::LoadBankRefCounted(AkUniqueID bank, AudioPoolSlot slot)
{
    if (bank == 0)
        return false;
    const std::lock_guard lock(s_refsMutex);
    if (BankRef* const ref = FindRef(bank))
    {
        ++ref->m_count;
        return true;
    }
    // The lock is held from here until the entry is in the list. OnBankLoaded has to wait for it;
    // otherwise a quick load could report before there is an entry to mark, and the bank would
    // never count as loaded.
    const AKRESULT result = AudioManager::LoadBank(bank, GetPool(slot), true, OnBankLoaded);
    if (result != AK_Success && result != AK_BankAlreadyLoaded)
        return false;
    s_refs.PushBack({ bank, 1, false });
    return true;
}

void AudioDataLoader::UnloadBankRefCounted(AkUniqueID bank)
{
    const std::lock_guard lock(s_refsMutex);
    BankRef* const ref = FindRef(bank);
    // Of two users, the first to leave takes the count from 2 to 1 and the bank stays; the second
    // unloads it. A bank without an entry is ignored.
    if (!ref || --ref->m_count > 0)
        return;
    AudioManager::UnloadBank(bank, true);
    s_refs.Remove(ref);
}

// False while the load is under way, after it has failed, and for a bank nobody holds.
bool AudioDataLoader::IsBankLoaded(AkUniqueID bank)
{
    const std::lock_guard lock(s_refsMutex);
    const BankRef* const ref = FindRef(bank);
    return ref && ref->m_isLoaded;
}

// True tells that a slot was at hand, not that the bank has been accepted or loaded. False for a
// type out of range or when all slots hold other banks.
bool AudioDataLoader::LoadSpellBank(int spellType)
{
    if (spellType < 0 || spellType > LastEnemySpell)
        return false;
    const AkUniqueID bank = SpellAudioBanks::Get(spellType).m_enemy;
    // Its own slot before a free one: of two slots with one bank, one would never be freed.
    AkUniqueID* slot = FindEnemySlot(bank);
    if (!slot && !(slot = FindEnemySlot(0)))
        return false;
    // The slot's index picks its pool, so the third slot loads into AUDIO_POOL_ENEMY_SPELLS + 2. A
    // refused bank leaves the slot as it was.
    if (LoadBankRefCounted(bank, static_cast<AudioPoolSlot>(AUDIO_POOL_ENEMY_SPELLS + (slot - s_enemyBanks))))
        *slot = bank;
    return true;
}

void AudioDataLoader::UnloadSpellBank(int spellType)
{
    const AkUniqueID bank = SpellAudioBanks::Get(spellType).m_enemy;
    AkUniqueID* const slot = FindEnemySlot(bank);
    if (!slot)
        return;
    UnloadBankRefCounted(bank);
    // Other enemies may still use the spell; the slot is free once the last of them has let go.
    if (!IsReferenced(bank))
        *slot = 0;
}

void AudioDataLoader::RequestFootstepBank(const Vec3& position, AkUniqueID bank, bool isProtected)
{
    if (!isProtected)
    {
        // Distances are just compared with each other, so the squares will do.
        TakeFootstepSlot(bank, (position - AudioManager::GetListenerPosition()).LengthSquared());
        return;
    }
    // The slot protected so far still is during this call, so a new bank goes elsewhere and the
    // old one stays until other steps push it out. FLT_MAX leaves the distance of a slot that
    // already has the bank unchanged.
    const FootstepSlot& taken = TakeFootstepSlot(bank, FLT_MAX);
    for (FootstepSlot& slot : s_footsteps)
        slot.m_isProtected = &slot == &taken;
}

void AudioDataLoader::ApplyFootstepBanks()
{
    for (int i = 0; i < BankSlotCount; ++i)
    {
        FootstepSlot& slot = s_footsteps[i];
        if (!std::exchange(slot.m_isChangePending, false))
            continue;
        // The old bank is released before the new one is requested, because both use the slot's
        // one pool. On a slot's first use there is nothing to unload, and the 0 is ignored.
        UnloadBankRefCounted(std::exchange(slot.m_toUnload, 0));
        LoadBankRefCounted(slot.m_wanted, static_cast<AudioPoolSlot>(AUDIO_POOL_FOOTSTEPS + i));
    }
}
