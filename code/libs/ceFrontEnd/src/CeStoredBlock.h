#pragma once

#include "GameDB/ChunkSearch.h"
#include "GameDB/GameDB.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CePackage.h"
#include "ceFrontEnd/CeScreen.h"
#include "ceFrontEnd/CeTrack.h"

#include <cstddef>
#include <cstdint>
#include <type_traits>

// A resource of the front end while it is made ready for use in place. Its records point at each other and
// tracks write into them, so a damaged one could reach anywhere. Its loader therefore tells here what lies
// where and what it takes each target for, in any order, and asks at the end whether all of that agrees.
//
// Until then only what was claimed may be looked at.
class CeStoredBlock
{
public:
    enum Use : std::uint8_t
    {
        READ = 0,
        STRUCTURE = 1,    // a pointer, count or type: it leads to other data
        WRITTEN = 2,      // with any value, while the game runs
        TEXT_POINTER = 4, // written only from another one, or by the game's code
    };

    CeStoredBlock(const char* fullName, void* data); // as a load callback gets them
    ~CeStoredBlock();                                // logs the damage, if there is any
    CeStoredBlock(const CeStoredBlock&) = delete;

    bool IsSound() const;

    bool Require(bool condition);
    std::size_t GetBytesFrom(const void* address) const; // up to the end; 0 outside the block

    // Those that return a bool tell whether the bytes may be looked at.

    // Bytes that belong to one record alone.
    bool ClaimBytes(const void* start, std::uint64_t size);
    template<class T>
    bool Claim(const T* first, std::uint32_t count = 1)
    {
        if (!ClaimBytes(first, std::uint64_t(count) * sizeof(T)))
            return false;
        for (std::uint32_t i = 0; i < count; ++i)
            Declare(first + i);
        return true;
    }
    // Makes a part of what was claimed a target of its own.
    template<class T>
    void Declare(const T* record)
    {
        GetWord(record).m_is |= Kinds<T>;
    }

    bool Mark(const void* start, std::uint64_t size, Use use);
    template<class... Fields>
    void Protect(const Fields&... fields)
    {
        (Mark(&fields, sizeof fields, STRUCTURE), ...);
    }

    // Unless it is null, a record of that type must be claimed there.
    template<class T>
    void Expect(const T* target)
    {
        static_assert(Kinds<T> != 0);
        if (target && Require(IsAligned(target)) && Mark(target, sizeof(T), READ))
            GetWord(target).m_expected |= Kinds<T>;
    }

    // The target of a field that holds its distance from the field. The caller claims or marks it.
    template<class T>
    T* Follow(Ptr32<T>& field)
    {
        Protect(field);
        field.Relocate();
        return field;
    }
    template<class... T>
    void Resolve(Ptr32<T>&... fields)
    {
        (Expect(Follow(fields)), ...);
    }
    // Claims the items, as `Item`, and resolves their links; `resolveItem` sees to the rest of each.
    template<class Item = void, class T, class ResolveItem>
    void ResolveList(Ptr32<T>& first, ResolveItem resolveItem)
    {
        using Claimed = std::conditional_t<std::is_void_v<Item>, T, Item>;
        const auto getItem = [this](auto& link)
        { return static_cast<Claimed*>(static_cast<void*>(Follow(link))); };
        for (Claimed* item = getItem(first); item && Claim(item); item = getItem(item->m_pNext))
            resolveItem(*this, *item);
    }

    // For a pointer that is set while the game runs.
    template<class T>
    void Clear(Ptr32<T>& field, Use use = STRUCTURE)
    {
        Mark(&field, sizeof field, use);
        field = nullptr;
    }
    // For a pointer that the pack's load has filled: null, unless it leads to a resource of that type.
    // Returns the size of that resource.
    template<class T>
    std::uint32_t CheckReference(Ptr32<T>& field, GDBResType type)
    {
        Protect(field);
        const std::uint32_t size = GetSizeOfChunkAt(field.Get(), type);
        if (size < sizeof(T))
            field = nullptr;
        return size;
    }

    // Whether all claimed records of a type meet the condition.
    template<class T, class Condition>
    bool AllOf(Condition condition) const
    {
        for (std::size_t i = 0; i < m_wordCount; ++i)
            if ((m_pWords[i].m_is & Kinds<T>) == Kinds<T> &&
                !condition(*reinterpret_cast<const T*>(m_pStart + i * WordSize)))
                return false;
        return true;
    }

private:
    static constexpr std::size_t WordSize = 4;

    struct Word
    {
        std::uint32_t m_is; // the kinds of the record that begins here
        std::uint32_t m_expected;
        std::uint8_t m_uses;
        bool m_isClaimed;
    };

    template<class T, class... Bases>
    static constexpr std::uint32_t GetKinds()
    {
        std::uint32_t kinds = 0;
        ((kinds = kinds << 1 | std::is_base_of_v<Bases, T>), ...);
        return kinds;
    }
    // A bit for each of the types that records are pointed at as.
    template<class T>
    static constexpr std::uint32_t
        Kinds = GetKinds<T, CeTransform, CeObject, CeDrawable, CeButton, CeText, CeScreen, CeGameLink,
                         CeInstance, CeNodeSet, CeSpline, CeMovie, CeCurve, CeEulerRecord, CeShaderParams,
                         CeTextureRef, CePackage, NameTable, BmpFontPage>();

    static bool IsAligned(const void* address);
    Word& GetWord(const void* address) const;

    const char* m_pName;
    const std::byte* m_pStart;
    std::size_t m_size;
    std::size_t m_wordCount;
    Word* m_pWords;
    bool m_isSound = true;
};
