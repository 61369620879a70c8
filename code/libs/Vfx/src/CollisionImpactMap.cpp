/*
 * Reads a text table into a square grid of cells and answers which effect definition a pair of
 * materials has. Parse takes the first non-empty line as column names and hands the later ones to
 * ParseRow, which looks up each impact through the caller's function and has Define fill a cell
 * from a fixed pool. Names are put in lower case both when stored and when sought. Init has to
 * come first, and a new Parse reuses the definitions that FindEffect returned before.
 */
#include "Vfx/src/CollisionImpactMap.h"

#include <algorithm>
#include <cstring>

using namespace std::string_view_literals;

namespace
{
// Takes it, and the separator after it, off the text.
std::string_view TakeUntil(std::string_view* text, std::string_view separators)
{
    const std::string_view taken = text->substr(0, text->find_first_of(separators));
    // The last piece has no separator after it, so the size is the limit: for "Wood", min(5, 4)
    // takes off 4 characters and leaves nothing.
    text->remove_prefix(std::min(taken.size() + 1, text->size()));
    return taken;
}

std::string_view TakeField(std::string_view* line)
{
    std::string_view field = TakeUntil(line, ",").substr(0, CollisionImpactMap::MaxField);
    // In a field of spaces alone the search finds nothing and the whole field goes; below, npos +
    // 1 wraps to 0, which gives an empty field.
    field.remove_prefix(std::min(field.find_first_not_of(' '), field.size()));
    return field.substr(0, field.find_last_not_of(' ') + 1);
}

// A field with a terminator.
class FieldText
{
public:
    explicit FieldText(std::string_view field) { m_text[field.copy(m_text, sizeof m_text - 1)] = '\0'; }
    const char* Get() const { return m_text; }
    const char* GetLowerCase() { return _strlwr(m_text); }

private:
    char m_text[CollisionImpactMap::MaxField + 1];
};
}

void CollisionImpactMap::Init(const CollisionImpactEffectType& effectType)
{
    m_effectType = effectType;
    m_materials.Init("CollisionImpactMap::CollisionMaterials", HEAP_MAIN, 1024, 1024, MaxMaterials,
                     MaxMaterials);
    m_pDefinitions = static_cast<std::byte*>(MemMgr::Alloc(16, MaxDefinitions * effectType.m_definitionSize,
                                                           "CollisionImpactMgr:EffectPool", HEAP_MAIN));
    // Clears the grid and the count, so that FindEffect finds nothing until a table is parsed.
    Parse({}, nullptr);
}

void CollisionImpactMap::Term()
{
    m_materials.Free();
    MemMgr::Free(m_pDefinitions, HEAP_MAIN);
}

void CollisionImpactMap::Parse(std::string_view text, const FindImpact& findImpact)
{
    m_materials.Clear();
    memset(m_cells, 0, sizeof m_cells);
    m_definitionCount = 0;

    bool isHeader = true;
    while (!text.empty())
    {
        // The sv literal keeps the zero character among the separators. A line end of two
        // characters leaves an empty line behind, which is skipped.
        std::string_view line = TakeUntil(&text, "\n\r\0"sv);
        if (line.empty())
            continue;
        if (!std::exchange(isHeader, false))
            ParseRow(line, findImpact);
        else
            while (!line.empty())
                if (const std::string_view name = TakeField(&line); !name.empty())
                    AddMaterial(name);
    }
}

void CollisionImpactMap::ParseRow(std::string_view line, const FindImpact& findImpact)
{
    const std::string_view material = TakeField(&line);
    if (material.empty())
        return;
    int row = FindMaterial(FieldText(material).Get());
    if (row == -1)
        row = AddMaterial(material);
    // In the header's example Stone is 0, Wood is 1 and Spell becomes 2, so Sparks goes to cell
    // [2][0] and Splinters to [2][1]. A row of -1, when the materials are full, is passed over.
    for (int column = 0; row != -1 && column < MaxMaterials && !line.empty(); ++column)
        if (const std::string_view impact = TakeField(&line); !impact.empty())
            if (const NamedData* const node = findImpact(FieldText(impact).Get()))
                Define(m_cells[row][column], node);
}

void CollisionImpactMap::Define(Cell& cell, const NamedData* node)
{
    // A cell that is named again reuses its slot. With all 2304 slots used up the pointer stays
    // null, and the && below keeps the definer from being called with it.
    if (!cell.m_pDefinition && m_definitionCount < MaxDefinitions)
        cell.m_pDefinition = m_pDefinitions + m_definitionCount++ * m_effectType.m_definitionSize;
    cell.m_hasEffect = cell.m_pDefinition && m_effectType.m_pfnDefine(cell.m_pDefinition, node);
}

int CollisionImpactMap::AddMaterial(std::string_view name)
{
    const int index = m_materials.GetNextFreeIndex();
    return index < MaxMaterials ? m_materials.Insert(FieldText(name).GetLowerCase(), index) : -1;
}

int CollisionImpactMap::FindMaterial(const char* name) const
{
    return name && strlen(name) <= MaxName ? m_materials.Find(FieldText(name).GetLowerCase()) : -1;
}

const void* CollisionImpactMap::FindEffect(const char* materialA, const char* materialB) const
{
    const int a = FindMaterial(materialA);
    const int b = FindMaterial(materialB);
    if (a == -1 || b == -1)
        return nullptr;
    // With Stone as 0 and Spell as 2, asking for Stone and Spell finds [0][2] empty and then
    // Sparks in [2][0].
    for (const Cell& cell : { m_cells[a][b], m_cells[b][a] })
        if (cell.m_hasEffect)
            return cell.m_pDefinition;
    return nullptr;
}
