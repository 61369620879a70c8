/*
 * Packs a cloth as one main record plus a separate part for each non-empty list, with the record's
 * pointers referring to those parts by name. The settings are copied first, then counts and
 * pointers are written over them. Shapes nest the same way: their records share one part, and each
 * refers to further parts for its own lists.
 */
#include "SampleData/Formats/ClothData.h"

void ClothData::Write(PackWriter& pack, const std::string& name) const
{
    const std::string owner = "CLTH/" + name;
    const auto addList = [&](DataBlock& data, std::uint32_t* count, auto* pointer, const auto& records)
    {
        *count = records.size();
        if (records.empty())
            return;
        PackPart part = pack.AddPart(owner);
        part.m_data.AddCopy(records);
        data.Refer(*pointer, part.m_name);
    };

    DataBlock& data = pack.Add(RESTYPE_CLOTH, name);
    AnimCloth& cloth = data[data.Add<AnimCloth>()] = m_settings;
    addList(data, &cloth.m_particleCount, &cloth.m_pParticles, m_particles);
    addList(data, &cloth.m_distanceCount, &cloth.m_pDistanceConstraints, m_distances);
    addList(data, &cloth.m_angleCount, &cloth.m_pAngleConstraints, m_angles);
    addList(data, &cloth.m_linkCount, &cloth.m_pLinks, m_links);
    if (m_shapes.empty())
        return;

    PackPart shapes = pack.AddPart(owner);
    cloth.m_shapeCount = m_shapes.size();
    data.Refer(cloth.m_pShapes, shapes.m_name);
    for (const Shape& source : m_shapes)
    {
        // Looked up afresh for each shape, since the next Add grows the block and may move its
        // records.
        AnimClothShape& shape = shapes.m_data[shapes.m_data.Add<AnimClothShape>()] = source.m_settings;
        addList(shapes.m_data, &shape.m_particleCount, &shape.m_pParticleIndices, source.m_particles);
        addList(shapes.m_data, &shape.m_edgeCount, &shape.m_pEdges, source.m_edges);
    }
}
