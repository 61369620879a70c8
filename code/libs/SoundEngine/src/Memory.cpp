/*
 * Routes the engine's memory requests to two host hooks and keeps a table of pools, which are
 * either plain budgets or one block lent out whole. One recursive mutex guards the hooks, the
 * table and the default pool, so these functions can call each other while holding it. Init must
 * come first: until then the table is empty and an allocation gives null. Term destroys the pools
 * while the free hook still stands, then forgets both hooks.
 */
#include "Memory.h"

#include <algorithm>
#include <mutex>
#include <span>

using namespace AK::Internal;

namespace
{
struct Pool
{
    AkMemPoolId m_id; // 0: the place is free
    std::uint32_t m_size;
    std::uint32_t m_used;
    void* m_pBlock; // null for a budget
};

constexpr std::uint32_t MostPools = 64;

// Nothing else is locked under it. It is held across the hooks, which look for room before they take it.
std::recursive_mutex s_mutex;
AK::MemoryMgr::AllocHook s_pfnAlloc;
AK::MemoryMgr::FreeHook s_pfnFree;
Pool s_places[MostPools];
std::span<Pool> s_pools;
Pool s_defaultPool;
AkMemPoolId s_lastId; // never used again: a bank may outlive its pool

Pool* FindPlace(AkMemPoolId id)
{
    // With id 0 this finds the first free place, which is how CreatePool uses it.
    const auto found = std::ranges::find(s_pools, id, &Pool::m_id);
    return found == s_pools.end() ? nullptr : &*found;
}

Pool* FindPool(AkMemPoolId id)
{
    // The default pool lives outside the table, so it is matched first. The id > 0 test keeps 0
    // from matching a free place.
    if (id == AK_DEFAULT_POOL_ID)
        return &s_defaultPool;
    return id > 0 ? FindPlace(id) : nullptr;
}
}

void* AK::Internal::Allocate(std::size_t size)
{
    const std::lock_guard lock(s_mutex);
    return s_pfnAlloc ? s_pfnAlloc(size) : nullptr;
}

void AK::Internal::Release(void* address)
{
    const std::lock_guard lock(s_mutex);
    if (address)
        s_pfnFree(address);
}

const ma_allocation_callbacks AK::Internal::g_mixerMemory = {
    .onMalloc = [](std::size_t size, void*) { return Allocate(size); },
    .onFree = [](void* address, void*) { Release(address); },
};

bool AK::Internal::ChargePool(AkMemPoolId id, std::uint32_t size)
{
    const std::lock_guard lock(s_mutex);
    Pool* const pool = FindPool(id);
    // A pool with a block cannot be charged. Subtracting first avoids a sum that could wrap: with
    // size 1000 and 900 used, 100 more fits and 101 does not.
    if (!pool || pool->m_pBlock || size > pool->m_size - pool->m_used)
        return false;
    pool->m_used += size;
    return true;
}

void AK::Internal::RefundPool(AkMemPoolId id, std::uint32_t size)
{
    const std::lock_guard lock(s_mutex);
    // An id whose pool is gone is passed over, since a bank may be refunded after the pool was
    // destroyed.
    if (Pool* const pool = FindPool(id))
        pool->m_used -= size;
}

void AK::Internal::SetDefaultPoolSize(std::uint32_t size)
{
    const std::lock_guard lock(s_mutex);
    s_defaultPool = { AK_DEFAULT_POOL_ID, size };
}

AKRESULT AK::MemoryMgr::Init(std::uint32_t maxPools, AllocHook alloc, FreeHook free)
{
    if (!alloc || !free || maxPools > MostPools)
        return AK_InvalidParameter;
    const std::lock_guard lock(s_mutex);
    if (s_pfnAlloc)
        return AK_Fail;
    s_pfnAlloc = alloc;
    s_pfnFree = free;
    s_pools = std::span(s_places, maxPools);
    return AK_Success;
}

void AK::MemoryMgr::Term()
{
    const std::lock_guard lock(s_mutex);
    // Free places have id 0, which DestroyPool turns down without effect.
    for (const Pool& pool : s_pools)
        DestroyPool(pool.m_id);
    s_pools = {};
    s_defaultPool = {};
    s_pfnAlloc = nullptr;
    s_pfnFree = nullptr;
}

AkMemPoolId AK::MemoryMgr::CreatePool(std::uint32_t size, std::uint32_t blockSize, std::uint32_t attributes,
                                      std::uint32_t)
{
    const std::lock_guard lock(s_mutex);
    Pool* const place = FindPlace(0);
    if (!place || !(attributes & AkMalloc))
        return AK_INVALID_POOL_ID;
    void* block = nullptr;
    if (attributes & AkFixedSizeBlocksMode)
    {
        // A budget pool takes no memory here; only fixed-size mode asks the hook, and a refusal
        // leaves the place free.
        if (blockSize > size || !(block = Allocate(blockSize)))
            return AK_INVALID_POOL_ID;
    }
    *place = { ++s_lastId, size, 0, block };
    return place->m_id;
}

AKRESULT AK::MemoryMgr::DestroyPool(AkMemPoolId id)
{
    const std::lock_guard lock(s_mutex);
    Pool* const pool = id > 0 ? FindPlace(id) : nullptr;
    if (!pool)
        return AK_Fail;
    Release(pool->m_pBlock);
    *pool = {};
    return AK_Success;
}

AKRESULT AK::MemoryMgr::SetPoolName(AkMemPoolId, const char*)
{
    return AK_Success;
}

void* AK::MemoryMgr::GetBlock(AkMemPoolId id)
{
    const std::lock_guard lock(s_mutex);
    Pool* const pool = FindPool(id);
    if (!pool || !pool->m_pBlock || pool->m_used != 0)
        return nullptr;
    // The block goes out whole: m_used jumps from 0 to m_size, and a second call gets null until
    // ReleaseBlock sets it back to 0.
    pool->m_used = pool->m_size;
    return pool->m_pBlock;
}

AKRESULT AK::MemoryMgr::ReleaseBlock(AkMemPoolId id, void* block)
{
    const std::lock_guard lock(s_mutex);
    Pool* const pool = FindPool(id);
    if (!pool || !block || pool->m_pBlock != block)
        return AK_Fail;
    pool->m_used = 0;
    return AK_Success;
}

AK::MemoryMgr::PoolMemInfo AK::MemoryMgr::GetPoolMemoryUsed(AkMemPoolId id)
{
    const std::lock_guard lock(s_mutex);
    const Pool* const pool = FindPool(id);
    return pool ? PoolMemInfo{ pool->m_size, pool->m_used } : PoolMemInfo{};
}
