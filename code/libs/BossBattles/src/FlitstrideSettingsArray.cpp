/*
 * Builds the rules for choosing a locator from a flat run of script elements, and draws one of
 * them by weight. The order of the elements gives the structure: what follows a "MinDistance"
 * belongs to its entry until the next one. Read has to come before Get and ChooseWeighted.
 */
#include "FlitstrideSettingsArray.h"

#include "BossBattles/EnumTable.h"

#include <algorithm>
#include <cstring>

namespace
{
// "Any" is a second word for "Random".
constexpr EnumTable::Entry Choices[] = {
    { "Any", static_cast<int>(FlitstrideChoice::Random) },
    { "Random", static_cast<int>(FlitstrideChoice::Random) },
    { "Furthest", static_cast<int>(FlitstrideChoice::Furthest) },
    { "Nearest", static_cast<int>(FlitstrideChoice::Nearest) },
};
// The script's cone is divided by this, so 90 becomes the 0.25 that ChooseLocator compares with.
constexpr float FullTurn = 360;
}

// The array is emptied first, so a second call replaces the rules and does not add to them.
void FlitstrideSettingsArray::Read(const BossSettings& settings)
{
    *this = {};
    for (const NamedDataElement& element : settings.m_elements)
    {
        const char* const name = settings.GetName(element);
        const auto is = [name](const char* key) { return strcmp(name, key) == 0; };
        if (is("MinDistance"))
        {
            if (m_count == MaxEntries)
                FATAL("FlitstrideSettingsArray: too many settings");
            m_entries[m_count++].m_minDistance = element.GetFloat();
        }
        // Elements before the first "MinDistance" have no entry to go to and are skipped.
        if (m_count == 0)
            continue;
        FlitstrideSettings& entry = m_entries[m_count - 1];
        if (is("MaxDistance"))
            entry.m_maxDistance = element.GetFloat();
        else if (is("FOVCone"))
            entry.m_viewCone = element.GetFloat() / FullTurn;
        else if (is("InLos"))
            entry.m_inLineOfSight = element.m_value != 0;
        else if (is("AllowLastLocation"))
            entry.m_allowLastLocation = element.m_value != 0;
        else if (is("Weight"))
            entry.m_weight = element.GetFloat();
        else if (is("Algorithm"))
            entry.m_choice =
                static_cast<FlitstrideChoice>(EnumTable{ Choices }.Find(settings.GetText(element)));
    }
}

const FlitstrideSettings& FlitstrideSettingsArray::Get(int index) const
{
    if (index < 0 || index >= m_count)
        FATAL("FlitstrideSettingsArray: index is out of range (0, %d)", m_count);
    return m_entries[index];
}

int FlitstrideSettingsArray::ChooseWeighted() const
{
    // Only the first m_count are filled, and the span for PickWeighted ends there. The others stay
    // uninitialised and must not be read.
    float weights[MaxEntries];
    std::ranges::transform(std::span(m_entries, m_count), weights, &FlitstrideSettings::m_weight);
    return m_count > 0 ? PickWeighted({ weights, static_cast<std::size_t>(m_count) }) : -1;
}
