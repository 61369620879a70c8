// A frame's debug geometry has room for a few thousand vertices, and a grid has more cells than that. So
// level neighbours are drawn as one piece, and the arrows from the camera outwards.
#include "Nav/src/NavLocal.h"

#include "GameUtils/DebugShapes.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

namespace
{
constexpr std::uint32_t CellColour = 0xFF30C060;
constexpr std::uint32_t ArrowColour = 0xFFFFFF00;
constexpr float Lift = 0.02f; // clear of the floor itself

// Calls draw(first centre, last centre) for each run of walkable cells of one height, along one step.
template<class Draw>
void ForEachRun(const NavData& grid, bool atCeiling, NavCell step, Draw draw)
{
    // The shapes lie a little inside the room: above the floor, or below the ceiling.
    const auto getCentre = [&](NavCell cell)
    {
        Vec3 centre = grid.GetCellCentre(cell);
        centre.y = atCeiling ? grid.GetCeilingHeight(cell) - Lift : centre.y + Lift;
        return centre;
    };
    // An exact comparison will do, because equal table heights go through the same sum. The least
    // difference ends a run.
    const auto continues = [&](NavCell cell, NavCell next)
    { return grid.IsCellWalkable(next) && getCentre(next).y == getCentre(cell).y; };

    for (int row = 0; row < grid.m_rows; ++row)
        for (int column = 0; column < grid.m_columns; ++column)
        {
            const NavCell first = { column, row };
            // Only a cell that does not continue the one before it starts a run, so each run is
            // drawn once. With level walkable cells in columns 4 to 7, column 4 draws all four and
            // 5 to 7 are passed over.
            if (!grid.IsCellWalkable(first) || continues(first, first - step))
                continue;
            NavCell last = first;
            while (continues(last, last + step))
                last = last + step;
            draw(getCentre(first), getCentre(last));
        }
}
}

void DrawNavCells(const NavData& grid, bool solid, bool atCeiling)
{
    if (PlaceDebugText(grid.m_origin))
        GfxFont::Printf("Nav name: %s", grid.m_pName.Get());

    GfxDebugDraw debug;
    // Half a cell each way, to get from the centres to the edges.
    const Vec3 x = { grid.m_cellSize / 2, 0, 0 };
    const Vec3 z = { 0, 0, grid.m_cellSize / 2 };
    if (solid)
    {
        ForEachRun(grid, atCeiling, { 1, 0 },
                   [&](const Vec3& first, const Vec3& last)
                   {
                       // The two triangles share a diagonal, so a run of any length costs 6
                       // vertices.
                       debug->DrawTriangle(first - x - z, first - x + z, last + x + z, CellColour);
                       debug->DrawTriangle(first - x - z, last + x + z, last + x - z, CellColour);
                   });
        return;
    }
    // Draws just the long sides of a run; its ends come from the pass in the other direction. A
    // level square of 10 by 10 cells takes 40 lines, where cell by cell it would take 400.
    const auto outline = [&](NavCell step, const Vec3& along, const Vec3& across)
    {
        ForEachRun(grid, atCeiling, step,
                   [&](const Vec3& first, const Vec3& last)
                   {
                       debug->DrawLine(first - along - across, last + along - across, CellColour);
                       debug->DrawLine(first - along + across, last + along + across, CellColour);
                   });
    };
    outline({ 1, 0 }, x, z);
    outline({ 0, 1 }, z, x);
}

void DrawNavFlow(const NavData& grid, int seed)
{
    // Rings 0 to 31 hold 63 * 63 = 3969 cells, which bounds the number of arrows.
    constexpr int RingCount = 32;
    Matrix44 camera;
    // The inverse of the view matrix places the camera in the world.
    MatrixInvertOrthonormal(&camera, RenderMgr::GetCamera().m_view);
    NavCell nearest;
    grid.WorldToCell(camera.GetTranslation(), &nearest);
    // The camera may be off the grid; the rings then start from a cell at its edge.
    nearest = { std::clamp(nearest.m_column, 0, grid.m_columns - 1),
                std::clamp(nearest.m_row, 0, grid.m_rows - 1) };

    GfxDebugDraw debug;
    const auto drawArrow = [&](NavCell cell)
    {
        if (!grid.IsCellWalkable(cell))
            return;
        const NavCell step = NavData::GetStepToSeed(*grid.GetCell(cell), seed);
        // Normalized, so that a diagonal arrow is as long as a straight one: half a cell from tip
        // to base.
        const Vec3 half =
            Vec3{ float(step.m_column), 0, float(step.m_row) }.Normalized() * (grid.m_cellSize / 4);
        const Vec3 side = WorldUp.Cross(half) * 0.5f;
        const Vec3 centre = grid.GetCellCentre(cell) + WorldUp * (2 * Lift);
        debug->DrawTriangle(centre + half, centre - half + side, centre - half - side, ArrowColour, true);
    };
    // A ring's top and bottom rows take every column, and the rows between jump 2 * ring from one
    // side to the other. Ring 0 counts as a top row, which keeps the jump from being 0 and the
    // loop from never ending.
    for (int ring = 0; ring < RingCount; ++ring)
        for (int row = -ring; row <= ring; ++row)
            for (int column = -ring; column <= ring; column += std::abs(row) == ring ? 1 : 2 * ring)
                drawArrow(nearest + NavCell{ column, row });
}
