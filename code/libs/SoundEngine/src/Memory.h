#pragma once

#include "SoundEngine/SoundEngine.h"

#include <list>
#include <map>
#include <memory>
#include <miniaudio.h>
#include <new>
#include <vector>

// All memory of the engine comes from its host's hooks, which may refuse. Any thread may call.
namespace AK::Internal
{
void* Allocate(std::size_t size); // null when refused
void Release(void* address);
extern const ma_allocation_callbacks g_mixerMemory;

// Banks count against the budget of a pool. False, and nothing charged, when it has too little left.
bool ChargePool(AkMemPoolId pool, std::uint32_t size);
void RefundPool(AkMemPoolId pool, std::uint32_t size);
void SetDefaultPoolSize(std::uint32_t size);

// Throws std::bad_alloc, which no entry point lets out.
template<class T>
struct Allocator
{
    using value_type = T;

    Allocator() = default;
    template<class Other>
    Allocator(const Allocator<Other>&)
    {
    }

    T* allocate(std::size_t count)
    {
        if (void* const address = Allocate(count * sizeof(T)))
            return static_cast<T*>(address);
        throw std::bad_alloc();
    }
    void deallocate(T* address, std::size_t) { Release(address); }
    bool operator==(const Allocator&) const = default;
};

template<class T>
using Vector = std::vector<T, Allocator<T>>;
template<class T>
using List = std::list<T, Allocator<T>>;
template<class T>
using IdMap = std::map<std::uint32_t, T, std::less<>, Allocator<std::pair<const std::uint32_t, T>>>;

template<class T, class... Arguments>
std::shared_ptr<T> MakeShared(Arguments&&... arguments)
{
    return std::allocate_shared<T>(Allocator<T>(), std::forward<Arguments>(arguments)...);
}

// Null when absent.
template<class Map>
auto* FindIn(Map& map, std::uint32_t id)
{
    const auto found = map.find(id);
    return found == map.end() ? nullptr : &found->second;
}
}
