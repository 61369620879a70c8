/*
 * Reads a mode's settings from its run of elements by a linear search. The lookups by name go
 * through Find, stop the game when nothing is found, and then read the element's value as the type
 * asked for.
 */
#include "BossSettings.h"

#include <algorithm>
#include <cstring>

const char* BossSettings::GetName(const NamedDataElement& element) const
{
    const char* const name = m_pHeader->m_names.GetText(element.m_name);
    return name ? name : "";
}

const char* BossSettings::GetText(const NamedDataElement& element) const
{
    // The value of a text element is itself an index into the header's table of names, so texts
    // and names share one lookup.
    const char* const text = m_pHeader->m_names.GetText(static_cast<std::int32_t>(element.m_value));
    return text && *text ? text : nullptr;
}

const NamedDataElement* BossSettings::Find(const char* name) const
{
    // strcmp needs two valid strings. GetName turns a name outside the table into an empty one,
    // and the caller's must not be null.
    const auto found = std::ranges::find_if(m_elements, [&](const NamedDataElement& element)
                                            { return strcmp(GetName(element), name) == 0; });
    return found == m_elements.end() ? nullptr : &*found;
}

float BossSettings::GetFloat(const char* name) const
{
    const NamedDataElement* const element = Find(name);
    if (!element)
        FATAL("Float %s not found!", name);
    return element->GetFloat();
}

std::int32_t BossSettings::GetInt(const char* name) const
{
    const NamedDataElement* const element = Find(name);
    if (!element)
        FATAL("Int %s not found!", name);
    return static_cast<std::int32_t>(element->m_value);
}

const char* BossSettings::GetText(const char* name) const
{
    const NamedDataElement* const element = Find(name);
    if (!element)
        FATAL("String %s not found!", name);
    return GetText(*element);
}
