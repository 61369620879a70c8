#pragma once

#include "Base/Log.h"

#include <cstddef>
#include <cstdint>

// A pointer of 4 bytes in every build, for the pointer fields of records that lie in files, loaded packs
// and messages. The link settings keep functions and static data, and the system keeps heaps and thread
// stacks, below 4 GB; an address above that stops the program here.
template<class T>
class Ptr32
{
public:
    constexpr Ptr32() = default;
    constexpr Ptr32(std::nullptr_t) {}
    Ptr32(T* pointer) : m_address(static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(pointer)))
    {
        if (Get() != pointer)
            FATAL("Address %p does not fit a stored pointer\n", reinterpret_cast<const void*>(pointer));
    }

    T* Get() const { return reinterpret_cast<T*>(static_cast<std::uintptr_t>(m_address)); }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

    // The stored word itself, as relocations and saved forms see it.
    std::uint32_t GetAddress() const { return m_address; }

    // Data files hold the distance from the field itself to its target, 0 for none. Once, at load.
    void Relocate()
    {
        if (m_address != 0)
            m_address += static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(this));
    }

private:
    std::uint32_t m_address = 0;
};
static_assert(sizeof(Ptr32<int>) == 4);
