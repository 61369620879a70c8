/*
 * Reads the arguments of script commands from level data by place and name, and gives script lines
 * their memory. FindAt does the bounds check for all the readers, so a command with too few
 * arguments still gets usable values.
 */
#include "LogicLine.h"

#include <bit>
#include <cstring>

static const NamedDataElement* FindAt(std::span<const NamedDataElement> elements, int place)
{
    return place <= static_cast<int>(elements.size()) ? &elements[place - 1] : nullptr;
}

const char* LogicArguments::GetText(int place) const
{
    const NamedDataElement* const element = FindAt(m_elements, place);
    // A text element holds a key into the name table of the node's header. Callers get "" in place
    // of null and may compare it directly.
    const char* const text = element ? m_node.m_pHeader->m_names.GetText(element->m_value) : nullptr;
    return text ? text : "";
}

std::int32_t LogicArguments::GetInt(int place) const
{
    const NamedDataElement* const element = FindAt(m_elements, place);
    return element ? element->m_value : 0;
}

float LogicArguments::GetFloat(int place) const
{
    // The element stores the bits of the float: 0x3F800000 reads as 1.0, and a missing element as
    // 0.0.
    return std::bit_cast<float>(GetInt(place));
}

bool LogicArguments::IsNamed(int place, const char* name) const
{
    const NamedDataElement* const element = FindAt(m_elements, place);
    const char* const text = element ? m_node.m_pHeader->m_names.GetText(element->m_name) : nullptr;
    return text && strcmp(text, name) == 0;
}

LogicNames::LogicNames(const LogicArguments& arguments, int first, const char* elementName)
    : m_arguments(arguments), m_first(first)
{
    while (arguments.IsNamed(first + m_count, elementName))
        ++m_count;
}

void* LogicLine::operator new(std::size_t size)
{
    return MemMgr::AllocChecked(size, "LogicController:Line", HEAP_MISSION);
}

void LogicLine::operator delete(void* line)
{
    MemMgr::Free(line, HEAP_MISSION);
}
