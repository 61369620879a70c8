/*
 * Lets the triangles of a cell and those of a batch be read in the same way, and searches both
 * around a box. The view copies nothing, so it must not outlive the mesh, whose pointers must
 * already be resolved. AnyTriangleNear picks the cells that the box meets, brings their triangles
 * into world space, drops those that are flagged or too far off, and leaves the exact test to its
 * visitor.
 */
#pragma once

#include "Physics/PolySoup.h"

// The triangles of a cell or of a batch.
struct PolySoupTriangles
{
    const Vec4* m_pVertices;
    const PolySoupIndices* m_pIndices;
    const std::uint8_t* m_pAttributes;
    std::uint32_t m_count;
    const PolySoupBatch* m_pFrame; // null: world space

    // The triangles of a placed mesh's cells are stored in the frame of its first batch.
    static PolySoupTriangles Of(const PolySoup& mesh, const PolySoupCell& cell)
    {
        return { cell.m_pVertices, cell.m_pTriangles, cell.m_pAttributes, cell.m_triangleCount,
                 mesh.IsPlaced() ? mesh.m_pBatches.Get() : nullptr };
    }
    static PolySoupTriangles Of(const PolySoupBatch& batch)
    {
        return { batch.m_pVertices, batch.m_pTriangles, batch.m_pAttributes, batch.m_triangleCount, &batch };
    }

    std::uint8_t GetAttribute(std::uint32_t triangle) const
    {
        // A mesh may come without attributes; its triangles then count as attribute 0.
        return m_pAttributes ? m_pAttributes[triangle] : 0;
    }
    const Vec4& GetStoredVertex(std::uint32_t triangle, int corner) const
    {
        return m_pVertices[m_pIndices[triangle].m_vertices[corner]];
    }
    Vec3 GetVertex(std::uint32_t triangle, int corner) const
    {
        const Vec4& v = GetStoredVertex(triangle, corner);
        return { v.x, v.y, v.z };
    }
    // The frame turns the winding round.
    bool IsMirrored() const
    {
        if (!m_pFrame)
            return false;
        const auto& world = m_pFrame->m_world;
        // The sign of the determinant of the three axes. A scale of (-1, 1, 1) gives -1, so it is
        // mirrored.
        return world.GetRow(0).Cross(world.GetRow(1)).Dot(world.GetRow(2)) < 0;
    }
    Vec3 GetWorldVertex(std::uint32_t triangle, int corner) const
    {
        const Vec3 v = GetVertex(triangle, corner);
        return m_pFrame ? m_pFrame->m_world.TransformPoint(v) : v;
    }
};

// Calls visit(triangle in world space, attribute, frame) for the triangles around a box that have no flag of
// the mask, until it returns true. A triangle that lies in several cells comes once for each.
template<class Visit>
bool AnyTriangleNear(const PolySoup& mesh, const Box& box, std::uint32_t skipMask, Visit visit)
{
    const Vec3 low = box.GetMin();
    const Vec3 high = box.GetMax();
    const auto anyOf = [&](const PolySoupTriangles& triangles)
    {
        const bool mirrored = triangles.IsMirrored();
        for (std::uint32_t i = 0; i < triangles.m_count; ++i)
        {
            const std::uint8_t attribute = triangles.GetAttribute(i);
            // Tested first, as it spares the transforms of skipped triangles.
            if (mesh.GetFlags(attribute) & skipMask)
                continue;
            const Vec3 a = triangles.GetWorldVertex(i, 0);
            // In a mirrored frame two corners change places, so that the normal from MakeTriangle
            // keeps to its side of the face.
            const Vec3 b = triangles.GetWorldVertex(i, mirrored ? 2 : 1);
            const Vec3 c = triangles.GetWorldVertex(i, mirrored ? 1 : 2);
            // The space between the bounds of the triangle and the box on each axis, negative
            // where they overlap. A triangle from x 5 to 7 and a box up to 3 leave 2, so it is
            // dropped; one that just touches stays.
            const Vec3 gap =
                Vec3::Max(Vec3::Min(Vec3::Min(a, b), c) - high, low - Vec3::Max(Vec3::Max(a, b), c));
            if (gap.x <= 0 && gap.y <= 0 && gap.z <= 0 &&
                visit(PolySoup::MakeTriangle(a, b, c), attribute, triangles.m_pFrame))
                return true;
        }
        return false;
    };
    const auto anyInCell = [&](const PolySoupCell& cell)
    {
        if (anyOf(PolySoupTriangles::Of(mesh, cell)))
            return true;
        for (int i = 0; i < cell.m_batchCount; ++i)
            if (anyOf(PolySoupTriangles::Of(mesh.m_pBatches[cell.m_pBatches[i]])))
                return true;
        return false;
    };

    PolySoupCellRange range;
    if (!mesh.GetCellRange(box, &range))
        return false;
    // The range includes its upper ends. A visitor that never returns true gets to see all the
    // triangles that pass.
    for (int i = range.m_low[0]; i <= range.m_high[0]; ++i)
        for (int j = range.m_low[1]; j <= range.m_high[1]; ++j)
            for (int k = range.m_low[2]; k <= range.m_high[2]; ++k)
                if (const PolySoupCell* const cell = mesh.GetCell(i, j, k); cell && anyInCell(*cell))
                    return true;
    return false;
}
