#pragma once

#include "GameDB/NamedData.h"

#include <span>

// What a script hands to a mode: a run of its node's elements. Every lookup takes the first of that name,
// whatever its type. One that is missing is fatal.
struct BossSettings
{
    const NamedDataHeader* m_pHeader = nullptr;
    std::span<const NamedDataElement> m_elements;

    float GetFloat(const char* name) const;
    std::int32_t GetInt(const char* name) const;
    const char* GetText(const char* name) const; // null for an empty one

    const NamedDataElement* Find(const char* name) const; // null when it is missing

    // For those who read their settings in order.
    const char* GetName(const NamedDataElement& element) const; // empty for one outside the table
    const char* GetText(const NamedDataElement& element) const; // null for an empty one
    BossSettings From(std::size_t first) const { return { m_pHeader, m_elements.subspan(first) }; }
};
