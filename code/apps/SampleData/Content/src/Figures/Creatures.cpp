#include "SampleData/Content/Creatures.h"

#include "SampleData/Content/src/Figures/Moves.h"

#include <algorithm>
#include <stdexcept>

static constexpr struct
{
    const char* m_pKind;
    void (*m_pfnMake)(PackWriter&, LevelData&);
} Kinds[] = {
    { "BigSpider", MakeBigSpider },
    { "Pixlet", MakePixlet },
    { "SmallSpider", MakeSmallSpider },
    { "Wraithel", MakeWraithel },
};

LevelData::Node& AddCreature(PackWriter& pack, LevelData& level, const std::string& kind,
                             const std::string& name, const Vec3& position, float degrees)
{
    const auto* const found = std::ranges::find(Kinds, kind, [](const auto& row) { return row.m_pKind; });
    if (found == std::end(Kinds))
        throw std::invalid_argument("There is no creature " + kind);
    if (!pack.Has(RESTYPE_MESH, kind))
        found->m_pfnMake(pack, level);
    return level.Add(name)
        .Set("EntityType", kind)
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("SkinMesh", kind)
        .SetText("AnimFile", kind)
        .SetText("LayersName", "layers")
        .Set("NPCAttributes", kind + "_Attributes");
}
