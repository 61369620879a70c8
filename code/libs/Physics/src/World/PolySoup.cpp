/*
 * Answers ray and overlap queries against a triangle mesh that is stored in a grid of cells. A
 * cell has triangles of its own and numbers of batches, each with its own frame. Rays walk the
 * grid cell by cell and stop once no later cell can hold a nearer hit, while overlap tests go
 * through AnyTriangleNear. Queries come in world space; for a placed mesh the first batch's frame
 * leads to the grid. Fixup has to run before all else, as the loaded data holds offsets in place
 * of pointers.
 */
#include "Physics/PolySoup.h"

#include "Physics/CollisionTypes.h"
#include "Physics/src/World/OffsetPointer.h"
#include "Physics/src/World/PolySoupTriangles.h"

#include <algorithm>
#include <cmath>

namespace
{
// Of a coordinate that counts in cells.
int ClampToGrid(float coordinate, std::uint32_t size)
{
    // With 8 cells, 8.0 gives 7, so a point on the far face still has a cell; -0.3 and NaN give 0.
    return coordinate >= size ? size - 1 : coordinate > 0 ? static_cast<int>(coordinate) : 0;
}

struct Segment
{
    Vec3 m_start;
    Vec3 m_delta;

    // The delta is not normalized, so a fraction means the same point in each frame, and hits from
    // different batches can be compared directly.
    Segment InFrame(const PolySoupBatch* frame) const
    {
        if (!frame)
            return *this;
        return { frame->m_inverse.TransformPoint(m_start), frame->m_inverse.TransformDirection(m_delta) };
    }
};

// Goes through the cells of the grid in the order in which a segment does. Times are fractions of the
// segment.
struct RayWalk
{
    int m_cell[3];
    int m_step[3];
    // The first index outside the grid in the direction of travel.
    int m_end[3];
    // The fraction at which the segment crosses the next cell face on each axis; m_perCell is what
    // lies between two such faces.
    float m_nextFace[3];
    float m_perCell[3];

    // False when the segment does not reach the grid.
    bool Begin(const PolySoup& mesh, const Segment& ray)
    {
        const Vec3 origin = ToVec3(mesh.m_gridMin);
        const Vec3 size = ToVec3(mesh.m_cellSize);
        float entry;
        // An entry above 1 means that the segment ends before the grid.
        if (mesh.m_blockCount == 0 ||
            !Intersect::RayAABB(ray.m_start, ray.m_delta, Box::FromCorners(origin, ToVec3(mesh.m_gridMax)),
                                &entry) ||
            entry > 1)
            return false;
        for (int axis = 0; axis < 3; ++axis)
        {
            const float start = ray.m_start[axis] - origin[axis];
            const float delta = ray.m_delta[axis];
            // Rounding can put the entry point a little outside the grid, hence the clamp.
            m_cell[axis] = ClampToGrid((start + delta * entry) / size[axis], mesh.m_gridSize[axis]);
            m_step[axis] = delta > 0 ? 1 : -1;
            m_end[axis] = delta > 0 ? mesh.m_gridSize[axis] : -1;
            // Going up, the next face is the far one of the cell, going down the near one. With
            // cells of 2, a start of 1 and a delta of 4, the first face comes at (2 - 1) / 4 =
            // 0.25 and the others 2 / 4 = 0.5 apart. An axis without movement gets FLT_MAX, so
            // Step never picks it.
            m_nextFace[axis] =
                delta == 0 ? FLT_MAX : ((m_cell[axis] + (delta > 0)) * size[axis] - start) / delta;
            m_perCell[axis] = delta == 0 ? FLT_MAX : size[axis] / std::fabs(delta);
        }
        return true;
    }

    // False when the next cell begins after `limit`, or there is none.
    bool Step(float limit)
    {
        const auto [x, y, z] = m_nextFace;
        const int axis = x < y ? (x < z ? 0 : 2) : (y < z ? 1 : 2);
        // The negated test also ends the walk on a NaN.
        if (!(m_nextFace[axis] <= limit))
            return false;
        m_nextFace[axis] += m_perCell[axis];
        m_cell[axis] += m_step[axis];
        return m_cell[axis] != m_end[axis];
    }
};

struct NearestTriangle
{
    // Accepted hits are at most 1, so a larger value means that nothing was hit.
    float m_fraction = FLT_MAX;
    PolySoupTriangles m_triangles = {};
    std::uint32_t m_index = 0;

    Vec3 GetWorldNormal() const
    {
        const Vec3 corner = m_triangles.GetVertex(m_index, 0);
        const Vec3 normal =
            (m_triangles.GetVertex(m_index, 1) - corner).Cross(m_triangles.GetVertex(m_index, 2) - corner);
        const PolySoupBatch* const frame = m_triangles.m_pFrame;
        // The inverse carries the normal, not the world matrix, so that it stays perpendicular to
        // the face when the frame scales unevenly.
        return (frame ? Matrix33::AxesOf(frame->m_inverse).Project(normal) : normal).Normalized();
    }
};

// The ray is in the frame of the triangles.
template<class Accept>
void CastAtTriangles(const PolySoupTriangles& triangles, const Segment& ray, Accept accept,
                     NearestTriangle* nearest)
{
    // Tests four triangles at once. Of 6 triangles the second round takes 4, 5, 5, 5; the repeats
    // can't replace an accepted hit, because a new one must be strictly nearer.
    for (std::uint32_t first = 0; first < triangles.m_count; first += 4)
    {
        // The last triangle fills the places that are left over.
        const auto getIndex = [&](int lane) { return std::min(first + lane, triangles.m_count - 1); };
        const Vec4* vertices[4][3];
        for (int lane = 0; lane < 4; ++lane)
            for (int corner = 0; corner < 3; ++corner)
                vertices[lane][corner] = &triangles.GetStoredVertex(getIndex(lane), corner);
        float fractions[4];
        const int hits = Intersect::RayTriangle4(ray.m_start, ray.m_delta, vertices, fractions);
        // Ends when no hit is left in the higher lanes. `accept` comes last, so it is asked only
        // about hits that would become the nearest.
        for (int lane = 0; hits >> lane; ++lane)
            if ((hits >> lane & 1) && fractions[lane] <= 1 && fractions[lane] < nearest->m_fraction &&
                accept(fractions[lane], triangles.GetAttribute(getIndex(lane))))
                *nearest = { fractions[lane], triangles, getIndex(lane) };
    }
}

// The nearest of the hits for which accept(fraction, attribute) holds.
template<class Accept>
bool Cast(const PolySoup& mesh, const Segment& ray, Accept accept, PolySoupHit* hit)
{
    const Segment inGrid = ray.InFrame(mesh.IsPlaced() ? mesh.m_pBatches.Get() : nullptr);
    RayWalk walk;
    if (!walk.Begin(mesh, inGrid))
        return false;

    // A triangle reaches beyond its cell, so a hit counts only once the walk has come that far.
    NearestTriangle nearest;
    do
    {
        const PolySoupCell* const cell = mesh.GetCell(walk.m_cell[0], walk.m_cell[1], walk.m_cell[2]);
        // In a do-while, continue goes on to the condition, so an empty cell still leads to the
        // next one.
        if (!cell)
            continue;
        CastAtTriangles(PolySoupTriangles::Of(mesh, *cell), inGrid, accept, &nearest);
        for (int i = 0; i < cell->m_batchCount; ++i)
        {
            const PolySoupBatch& batch = mesh.m_pBatches[cell->m_pBatches[i]];
            // Starts from the world ray, not from the one in the grid's frame, since a batch's
            // inverse leads out of world space.
            CastAtTriangles(PolySoupTriangles::Of(batch), ray.InFrame(&batch), accept, &nearest);
        }
    } while (walk.Step(std::min(nearest.m_fraction, 1.0f)));

    if (nearest.m_fraction > 1)
        return false;
    *hit = { nearest.m_fraction, nearest.GetWorldNormal(),
             nearest.m_triangles.GetAttribute(nearest.m_index) };
    return true;
}
}

// The outer tables come first, because the loops below go through them to reach the pointers
// inside.
void PolySoup::Fixup()
{
    const auto resolve = [this](auto&... fields) { (ResolveOffset(fields, this), ...); };
    resolve(m_pBlocks, m_pCellPointers, m_pCells, m_pBatches, m_pMaterials, m_pFlags);
    for (auto& table : m_pToolTables)
        resolve(table);
    for (auto& block : std::span(m_pBlocks.Get(), m_blockCount))
        resolve(block);
    for (auto& cell : std::span(m_pCellPointers.Get(), m_cellPointerCount))
        resolve(cell);
    for (PolySoupCell& cell : std::span(m_pCells.Get(), m_cellCount))
        resolve(cell.m_pVertices, cell.m_pTriangles, cell.m_pBatches, cell.m_pAttributes);
    // Without a batch table the count is not used.
    for (PolySoupBatch& batch : std::span(m_pBatches.Get(), m_pBatches ? m_batchCount : 0))
        resolve(batch.m_pVertices, batch.m_pTriangles, batch.m_pAttributes);
}

Box PolySoup::GetBounds() const
{
    return Box::FromCorners(ToVec3(m_min), ToVec3(m_max));
}

Box PolySoup::GetWorldBox() const
{
    // The box around the turned box, which may be larger than the mesh needs.
    Box box = GetBounds();
    if (IsPlaced())
        Intersect::TransformAABB(m_pBatches->m_world, box, &box);
    return box;
}

// Looks the cell up in two levels: the block, then the place within it. With blocks of 4 and a
// grid of 16 x 8 x 8, cell (5, 6, 2) is in block (0 * 2 + 1) * 4 + 1 = 5 at place (2 * 4 + 2) * 4
// + 1 = 41. Null when the block or the cell is empty. The indices must lie within the grid; they
// are not checked.
const PolySoupCell* PolySoup::GetCell(int i, int j, int k) const
{
    const std::uint32_t b = m_blockSize;
    const Ptr32<PolySoupCell>* const block =
        m_pBlocks[(k / b * (m_gridSize[1] / b) + j / b) * (m_gridSize[0] / b) + i / b];
    return block ? block[(k % b * b + j % b) * b + i % b].Get() : nullptr;
}

// Gives the inclusive range of cells that a world box meets. With 4 cells of size 2, a box from -1
// to 3 gives 0 to 1. On false, `out` may be partly written.
bool PolySoup::GetCellRange(const Box& box, PolySoupCellRange* out) const
{
    Box inGrid = box;
    if (IsPlaced())
        Intersect::TransformAABB(m_pBatches->m_inverse, box, &inGrid);
    const Vec3 low = inGrid.GetMin() - ToVec3(m_gridMin);
    const Vec3 high = inGrid.GetMax() - ToVec3(m_gridMin);
    const Vec3 size = ToVec3(m_cellSize);
    for (int axis = 0; axis < 3; ++axis)
    {
        // Checked before the clamp, which would otherwise move a box outside the grid onto its
        // border cells.
        if (m_blockCount == 0 || !(high[axis] >= 0 && low[axis] <= m_gridSize[axis] * size[axis]))
            return false;
        out->m_low[axis] = ClampToGrid(low[axis] / size[axis], m_gridSize[axis]);
        out->m_high[axis] = ClampToGrid(high[axis] / size[axis], m_gridSize[axis]);
    }
    return true;
}

// `triangleMask` names the flags whose triangles the ray passes through.
bool PolySoup::RayCast(const Vec3& start, const Vec3& delta, std::uint32_t triangleMask,
                       PolySoupHit* hit) const
{
    // A fraction and not a length: on a ray of 100 units it skips the first 0.001.
    constexpr float OffTheSurface = 1e-5f; // a ray may start on a triangle
    const auto accept = [&](float fraction, std::uint8_t attribute)
    { return fraction > OffTheSurface && !(GetFlags(attribute) & triangleMask); };
    return Cast(*this, { start, delta }, accept, hit);
}

// Triangles that let shots or bodies through are passed over, unless they are marked as a cover
// hint. Unlike RayCast it also takes a hit right at the start.
bool PolySoup::RayCastDir(const Vec3& start, const Vec3& delta, PolySoupHit* hit) const
{
    const auto accept = [&](float fraction, std::uint8_t attribute)
    {
        const std::uint32_t flags = GetFlags(attribute);
        return fraction >= 0 &&
               (!(flags & (TRIANGLE_NO_SHOTS | TRIANGLE_NO_BODIES)) || (flags & TRIANGLE_COVER_HINT));
    };
    return Cast(*this, { start, delta }, accept, hit);
}

bool PolySoup::OverlapsAABB(const Box& box) const
{
    return AnyTriangleNear(*this, box, TRIANGLE_NO_BODIES,
                           [&](const Triangle& triangle, auto...)
                           { return Intersect::TriangleAABB(triangle, box); });
}

bool PolySoup::OverlapsOBB(const OrientedBox& box, std::uint32_t triangleMask) const
{
    // Gives the world-aligned box around the turned one. A cube with half size 1 turned by 45
    // degrees about one axis reaches 1.414 along the other two.
    const Matrix33 reach = { box.m_axes.m_x.Abs(), box.m_axes.m_y.Abs(), box.m_axes.m_z.Abs() };
    return AnyTriangleNear(*this, { box.m_centre, reach.Transform(box.m_half) }, triangleMask,
                           [&](const Triangle& triangle, auto...)
                           { return Intersect::TriangleOBB(triangle, box); });
}

bool PolySoup::OverlapsSphere(const Vec3& centre, float radius) const
{
    return AnyTriangleNear(*this, { centre, { radius, radius, radius } }, TRIANGLE_SKIP_NONE,
                           [&](const Triangle& triangle, auto...)
                           { return Intersect::SphereTriangle(centre, radius, triangle); });
}

// The edges begin as plain differences and are normalized in place, which yields their lengths.
// (0,0,2), (3,0,2), (0,4,2) gives lengths 3, 5, 4, the normal (0,0,1) and the distance 2. The
// order of the corners decides the side that the normal faces.
Triangle PolySoup::MakeTriangle(const Vec3& v0, const Vec3& v1, const Vec3& v2)
{
    Triangle triangle = { { v0, v1, v2 }, { v1 - v0, v2 - v1, v0 - v2 } };
    for (int i = 0; i < 3; ++i)
        triangle.m_edgeLengths[i] = triangle.m_edges[i].Normalize();
    triangle.m_normal = (v1 - v0).Cross(v2 - v0).Normalized();
    triangle.m_distance = triangle.m_normal.Dot(v0);
    return triangle;
}
