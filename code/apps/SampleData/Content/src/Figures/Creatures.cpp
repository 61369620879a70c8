/*
 * Adds a creature of a named kind to a level by way of a table, which gives each kind its maker,
 * its entity type and what else its entity needs; the maker runs when the pack has no mesh of that
 * kind yet.
 */
#include "SampleData/Content/Creatures.h"

#include "SampleData/Content/src/Figures/Moves.h"

#include <algorithm>
#include <stdexcept>

using Node = LevelData::Node;

static constexpr struct
{
    const char* m_pKind;
    void (*m_pfnMake)(PackWriter&, LevelData&);
    // A row that stops after its maker takes its kind as its type and a function that does
    // nothing, so AddCreature can call that without a check.
    const char* m_pType = m_pKind;                                       // of its entity
    void (*m_pfnDescribe)(LevelData&, Node&) = [](LevelData&, Node&) {}; // adds what only this type reads
} Kinds[] = {
    { "BigSpider", MakeBigSpider },
    { "Dragon", MakeDragon },
    { "Giant", MakeGiant, "Giant", DescribeGiant },
    { "Gloomshard", MakeGloomshard, "Gloomshard", DescribeGloomshard },
    { "GloomshardSnake", MakeGloomshardSnake, "Sessith", DescribeGloomshardSnake },
    { "GrimcloakFlying", MakeGrimcloakFlying, "GrimcloakFlying", DescribeGrimcloakFlying },
    { "Pixlet", MakePixlet },
    { "Sessith", MakeSessith, "Sessith", DescribeSessith },
    { "SmallSpider", MakeSmallSpider },
    { "StoneKnight", MakeStoneKnight },
    { "Troll", MakeTroll },
    { "Willow", MakeWillow },
    { "Wraithel", MakeWraithel },
};

Node& AddCreature(PackWriter& pack, LevelData& level, const std::string& kind, const std::string& name,
                  const Vec3& position, float degrees)
{
    const auto* const found = std::ranges::find(Kinds, kind, [](const auto& row) { return row.m_pKind; });
    if (found == std::end(Kinds))
        throw std::invalid_argument("There is no creature " + kind);
    if (!pack.Has(RESTYPE_MESH, kind))
        found->m_pfnMake(pack, level);
    Node& node = level.Add(name);
    // Type and kind can differ: a GloomshardSnake is an entity of type Sessith, yet its mesh,
    // animations and attributes go by GloomshardSnake.
    node.Set("EntityType", found->m_pType)
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("SkinMesh", kind)
        .SetText("AnimFile", kind)
        .SetText("LayersName", "layers")
        .Set("NPCAttributes", kind + "_Attributes");
    found->m_pfnDescribe(level, node);
    return node;
}
