#pragma once

#include "Base/Names.h"
#include "Vfx/CollisionImpactMgr.h"

#include <functional>
#include <string_view>

// Which effect a pair of materials makes. The table is text: a line of materials, then for each material a
// line with its name and, column by column, the names of impacts.
//
//     ,Stone,Wood
//     Spell,Sparks,Splinters
//
// What lies beyond the limits is ignored.
class CollisionImpactMap
{
public:
    static constexpr int MaxMaterials = 96;
    static constexpr int MaxDefinitions = 2304;
    static constexpr std::size_t MaxField = 259;
    static constexpr std::size_t MaxName = 255; // of a material that is asked for

    // The level data of the effect that an impact plays; null for an unknown one.
    using FindImpact = std::function<const NamedData*(const char* name)>;

    void Init(const CollisionImpactEffectType& effectType);
    void Term();

    // In place of the table before. The text need not be terminated.
    void Parse(std::string_view text, const FindImpact& findImpact);
    // The definition in the row of A, or else in the row of B; null when neither has one.
    const void* FindEffect(const char* materialA, const char* materialB) const;

private:
    struct Cell
    {
        void* m_pDefinition; // stays with the cell once it has one
        bool m_hasEffect;
    };

    int AddMaterial(std::string_view name); // -1 when there are too many
    int FindMaterial(const char* name) const;
    void ParseRow(std::string_view line, const FindImpact& findImpact);
    void Define(Cell& cell, const NamedData* node);

    CollisionImpactEffectType m_effectType;
    NameTable m_materials; // in lower case
    Cell m_cells[MaxMaterials][MaxMaterials];
    std::byte* m_pDefinitions;
    int m_definitionCount;
};
