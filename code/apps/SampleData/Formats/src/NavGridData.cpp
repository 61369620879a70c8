/*
 * Lays out a planned navigation grid, and a list of cover points, as the bytes of a data block.
 * WriteNavGrid puts down the head from MakeHead, the two height arrays, a table of blocks and then
 * the words of those blocks from MakeBlock. The order of the Add calls is the layout itself. Once
 * all of it is written, a NavGridImage made from the block is flooded from the seeds, and the
 * resulting words replace the ones first written.
 */
#include "SampleData/Formats/NavGridData.h"

#include "Nav/GameCoverMgr.h"

#include <algorithm>

namespace
{
NavData MakeHead(const NavGridPlan& plan)
{
    NavData head = {};
    // Seeds past MaxSeeds are dropped, so the loop stays inside the head's fixed array.
    head.m_seedCount = std::min<std::uint32_t>(plan.m_seeds.size(), NavData::MaxSeeds);
    for (std::uint32_t i = 0; i < head.m_seedCount; ++i)
        head.m_seeds[i].m_position = plan.GetCentre(plan.m_seeds[i]);
    head.m_origin = plan.m_origin;
    head.m_cellSize = plan.m_cellSize;
    head.m_columns = plan.m_columns;
    head.m_rows = plan.m_rows;
    head.m_blockSize = plan.m_blockSize;
    // Rounds up, so a partly filled block still counts: 33 columns in blocks of 16 give (33 + 15)
    // / 16 = 3.
    head.m_blocksAcross = (plan.m_columns + plan.m_blockSize - 1) / plan.m_blockSize;
    head.m_blocksDown = (plan.m_rows + plan.m_blockSize - 1) / plan.m_blockSize;

    // The origin is the centre of the first cell, so the bounds start half a cell before it:
    // origin 10.5 with 20 columns of size 1 spans 10 to 30.
    head.m_boundsMin = plan.m_origin - Vec3{ 0.5f, 0, 0.5f } * plan.m_cellSize;
    head.m_boundsMax =
        head.m_boundsMin + Vec3{ float(plan.m_columns), 0, float(plan.m_rows) } * plan.m_cellSize;
    for (const NavGridPlan::Cell& cell : plan.m_cells)
        if (cell.m_walkable)
        {
            // Only walkable cells stretch the height range, which starts out as the origin's
            // height and so always contains it.
            ++head.m_walkableCellCount;
            head.m_boundsMin.y = std::min(head.m_boundsMin.y, cell.m_ground);
            head.m_boundsMax.y = std::max(head.m_boundsMax.y, cell.m_ceiling);
        }
    return head;
}

std::vector<std::uint16_t> MakeBlock(const NavGridPlan& plan, int blockX, int blockZ)
{
    const NavCell first = { blockX * plan.m_blockSize, blockZ * plan.m_blockSize };
    std::vector<std::uint16_t> words;
    // The last blocks may stick out past the grid. IsWalkable refuses cells out there, so they
    // become blocked words.
    for (int row = 0; row < plan.m_blockSize; ++row)
        for (int column = 0; column < plan.m_blockSize; ++column)
            words.push_back(plan.IsWalkable(first + NavCell{ column, row }) ? 0 : NAV_CELL_BLOCKED);
    return words;
}
}

bool NavGridPlan::IsWalkable(NavCell cell) const
{
    // The range tests must come first, since they keep the index operator from being used outside
    // the grid.
    return cell.m_column >= 0 && cell.m_column < m_columns && cell.m_row >= 0 && cell.m_row < m_rows &&
           (*this)[cell].m_walkable;
}

Vec3 NavGridPlan::GetCentre(NavCell cell) const
{
    return { m_origin.x + cell.m_column * m_cellSize, (*this)[cell].m_ground,
             m_origin.z + cell.m_row * m_cellSize };
}

std::vector<NavCell> NavGridPlan::GetAllCells() const
{
    std::vector<NavCell> cells;
    for (int row = 0; row < m_rows; ++row)
        for (int column = 0; column < m_columns; ++column)
            cells.push_back({ column, row });
    return cells;
}

void WriteNavGrid(DataBlock& out, const NavGridPlan& plan)
{
    const NavData head = MakeHead(plan);
    out[out.Add<NavData>()] = head;
    // All the ground heights go before all the ceilings; the two are not interleaved cell by cell.
    for (const auto height : { &NavGridPlan::Cell::m_ground, &NavGridPlan::Cell::m_ceiling })
        for (const NavGridPlan::Cell& cell : plan.m_cells)
            out[out.Add<float>()] = cell.*height;

    const Place<std::uint32_t> table = out.Add<std::uint32_t>(head.m_blocksAcross * head.m_blocksDown);
    // Adds no words, but marks where the first block will start, for the rewrite at the end.
    const Place<std::uint16_t> words = out.Add<std::uint16_t>(0);
    std::size_t wordCount = 0;
    // Words are stored with x as the outer loop, while the table is indexed row by row: with 3
    // blocks across, block (1, 2) has entry 7.
    for (std::uint32_t x = 0; x < head.m_blocksAcross; ++x)
        for (std::uint32_t z = 0; z < head.m_blocksDown; ++z)
        {
            const std::vector<std::uint16_t> block = MakeBlock(plan, x, z);
            // A block without a single free cell gets no words, and its entry is not set.
            if (std::ranges::find(block, 0) == block.end())
                continue;
            out[table + (x + z * head.m_blocksAcross)] = 1;
            out.AddCopy(block);
            wordCount += block.size();
        }

    // The flood works on the image. Its words come back with NAV_CELL_FLOODED cleared, so that the
    // mark of this run is not stored.
    NavGridImage flooded(out);
    flooded.Get().FloodAllSeeds(HEAP_INTERNAL);
    for (std::size_t i = 0; i < wordCount; ++i)
        out[words + i] = flooded.Get().m_pFirstBlock[i] & ~NAV_CELL_FLOODED;
}

NavGridImage::NavGridImage(const DataBlock& written) : m_bytes(written.GetBytes())
{
    Get().FixUpPointers();
}

void WriteCoverPoints(DataBlock& out, std::span<const GameCoverPoint> points)
{
    const Place<GameCoverBlock> head = out.Add<GameCoverBlock>();
    out[head] = { GameCoverBlock::Version, GameCoverBlock::ListMarker,
                  static_cast<std::uint32_t>(points.size()), sizeof(GameCoverPoint) };
    out.AddCopy(points);
}
