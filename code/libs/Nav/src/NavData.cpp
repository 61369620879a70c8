/*
 * Works on a nav grid inside the memory image it was loaded as: a header, two height tables, a
 * block table and the cell words. FitsInto judges the image, Init then sets the pointers into it
 * and adds the runtime lists, and Shutdown takes those down again. Queries turn world points into
 * cells and read the cell bits, on which CanStep and WalkLine build. The Mark methods change the
 * dynamic blocker bits and request a new flood, so the codes towards the seeds lag behind the bits
 * until that flood has run.
 */
#include "Nav/NavData.h"

#include "Nav/NavJoin.h"
#include "Nav/src/NavLocal.h"
#include "Physics/SpPortalMgr.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>
#include <new>

namespace
{
// Points further off than this share a cell, so that sums of cell numbers cannot overflow.
constexpr double FarthestCell = 1 << 20;

// Cell n is centred on origin + n * cellSize, hence the half added before the cut to an integer.
// With origin 10 and cell size 0.5, coordinate 11.2 gives 2.4 + 0.5 = 2.9, so cell 2.
int ToCellNumber(float coordinate, float origin, float cellSize)
{
    const double number = (static_cast<double>(coordinate) - origin) / cellSize + 0.5;
    // A NaN fails the comparison and becomes -FarthestCell; converting it to int would be
    // undefined.
    return static_cast<int>(number > -FarthestCell ? std::min(number, FarthestCell) : -FarthestCell);
}

float ReadHeight(const NavData& grid, const float* table, NavCell cell)
{
    // In 64 bits, because a row number of 2^20 times up to 2^15 columns would overflow an int.
    const std::int64_t index = static_cast<std::int64_t>(cell.m_row) * grid.m_columns + cell.m_column;
    return index >= 0 && index < grid.m_rows * grid.m_columns ? table[index] : 0;
}

// Init and Shutdown both go through here, so that they treat the same lists. m_seedCount must not
// change between the two, nor exceed MaxSeeds, the size of the arrays.
template<class Visit>
void ForEachPointList(NavData& grid, Visit visit)
{
    NavDataRuntime& runtime = *grid.m_pRuntime;
    visit(runtime.m_routeToPoint, "Nav:RouteToPointAList");
    visit(runtime.m_lineOfSight, "Nav:LineofSightList");
    for (std::uint32_t seed = 0; seed < grid.m_seedCount; ++seed)
    {
        visit(runtime.m_routesA[seed], "Nav:RouteAList");
        visit(runtime.m_routesB[seed], "Nav:RouteBList");
    }
}
}

// The mask is a window of bytes, stored row by row from m_first. With m_first at column 10, row 20
// and a width of 8, the cell at column 12, row 21 has byte 1 * 8 + 2 = 10. Null means that the
// cell lies outside the window.
const std::uint8_t* NavBlockerMask::Lookup(NavCell cell) const
{
    const NavCell own = cell - m_first;
    if (own.m_column < 0 || own.m_column >= m_width || own.m_row < 0 || own.m_row >= m_height)
        return nullptr;
    return &m_pBytes[own.m_row * m_width + own.m_column];
}

// Adds up the parts in the order in which FixUpPointers lays them out. A grid of 100 by 80 cells
// with blocks of 16 needs at least 7 by 5 blocks: 64000 bytes of heights, 35 table entries of 4
// bytes, and 512 bytes for each block present.
bool NavData::FitsInto(std::size_t imageSize) const
{
    constexpr std::uint32_t Largest = 1 << 15; // keeps the products below in range
    const auto isCount = [](std::uint32_t count) { return count > 0 && count <= Largest; };
    // The size comes first, since the other tests read the header. A negative count turns into a
    // huge unsigned one and fails, and the negated comparison turns down a NaN cell size.
    if (imageSize < sizeof(NavData) || m_seedCount > MaxSeeds || !(m_cellSize > 0) || !isCount(m_columns) ||
        !isCount(m_rows) || !isCount(m_blockSize) || !isCount(m_blocksAcross) || !isCount(m_blocksDown))
        return false;
    if (m_blocksAcross * m_blockSize < static_cast<std::uint32_t>(m_columns) ||
        m_blocksDown * m_blockSize < static_cast<std::uint32_t>(m_rows))
        return false;

    const std::uint64_t tableOffset = sizeof(NavData) + 2ull * m_rows * m_columns * sizeof(float);
    const std::uint64_t blockCount = m_blocksAcross * m_blocksDown;
    const std::uint64_t cellsOffset = tableOffset + blockCount * sizeof(std::uint32_t);
    // Must come before the count below, which reads the whole table.
    if (cellsOffset > imageSize)
        return false;
    const auto* table =
        reinterpret_cast<const std::uint32_t*>(reinterpret_cast<const char*>(this) + tableOffset);
    // A zero entry is a block without cells, which takes no room behind the table.
    const std::uint64_t presentCount = blockCount - std::count(table, table + blockCount, 0u);
    return cellsOffset + presentCount * m_blockSize * m_blockSize * sizeof(std::uint16_t) <= imageSize;
}

// The block table's nonzero entries serve only as flags here and are replaced by addresses; a zero
// stays null.
void NavData::FixUpPointers()
{
    const int cellCount = m_rows * m_columns;
    m_pGroundHeights = reinterpret_cast<float*>(this + 1);
    m_pCeilingHeights = m_pGroundHeights + cellCount;
    m_pBlocks = reinterpret_cast<Ptr32<std::uint16_t>*>(m_pCeilingHeights + cellCount);
    m_pFirstBlock = reinterpret_cast<std::uint16_t*>(m_pBlocks + m_blocksDown * m_blocksAcross);

    std::uint16_t* cells = m_pFirstBlock;
    // The cell blocks lie column by column, though the table is indexed row by row. With 2 by 2
    // blocks, all present, they belong to entries 0, 2, 1 and 3 in turn.
    for (std::uint32_t x = 0; x < m_blocksAcross; ++x)
        for (std::uint32_t z = 0; z < m_blocksDown; ++z)
            if (Ptr32<std::uint16_t>& block = m_pBlocks[x + z * m_blocksAcross])
            {
                block = cells;
                cells += m_blockSize * m_blockSize;
            }
}

void NavData::Init(const char* name, MemHeapId heap)
{
    FixUpPointers();
    m_pName = name;
    m_pRuntime = new (MemMgr::AllocChecked(sizeof(NavDataRuntime), "NavData:Runtime", heap)) NavDataRuntime();
    // Shutdown needs the heap again to free the runtime.
    m_pRuntime->m_heap = heap;
    m_pRuntime->m_lstJoins.Init("NavData:NavJoins", heap, 32);
    ForEachPointList(*this,
                     [&](NavPointList& list, const char* tag)
                     {
                         list.Init(tag, heap, 2 * (m_columns + m_rows));
                         list.Reserve(1);
                     });
    GameDB::Add(&m_handle, RESTYPE_NAVMESHGRID, name, this);
    SpPortalMgr::AddObject(&m_handle, CELL_OUTSIDE, MatrixIdentity);
}

void NavData::Shutdown()
{
    // Disconnect takes the join out of this list and out of its other grid's, so the loop ends
    // once the list is empty. Joins left connected would keep pointers to a grid that is going
    // away.
    while (NavJoin** join = m_pRuntime->m_lstJoins.GetFirst())
        (*join)->Disconnect();
    m_pRuntime->m_lstJoins.Reset();
    GameDB::Remove(&m_handle);
    ForEachPointList(*this, [](NavPointList& list, const char*) { list.Reset(); });
    // Comes after the resets, because the lists live inside this block.
    MemMgr::Free(m_pRuntime, m_pRuntime->m_heap);
    m_pRuntime = nullptr;
}

// The cell is written even when it lies outside the grid and the result is false.
// FindNearestUsableCell, the Mark methods and DrawNavFlow count on that.
bool NavData::WorldToCell(const Vec3& point, NavCell* out) const
{
    *out = { ToCellNumber(point.x, m_origin.x, m_cellSize), ToCellNumber(point.z, m_origin.z, m_cellSize) };
    return IsInside(*out);
}

Vec3 NavData::GetCellCentre(NavCell cell) const
{
    return { cell.m_column * m_cellSize + m_origin.x, GetCellHeight(cell),
             cell.m_row * m_cellSize + m_origin.z };
}

bool NavData::GetCellPosition(NavCell cell, Vec3* out) const
{
    *out = GetCellCentre(cell);
    return IsInside(cell);
}

float NavData::GetCellHeight(NavCell cell) const
{
    return ReadHeight(*this, m_pGroundHeights, cell);
}

float NavData::GetCeilingHeight(NavCell cell) const
{
    return ReadHeight(*this, m_pCeilingHeights, cell);
}

// NAV_CELL_BLOCKED rules a cell out whatever the arguments. A cell with the dynamic bit is usable
// only if such blockers are ignored, or if a mask for this very grid covers the cell and holds 0
// there.
bool NavData::IsCellUsable(NavCell cell, const NavBlockerMask* mask, bool ignoreDynamic) const
{
    const std::uint16_t* const word = GetCell(cell);
    if (!word || *word & NAV_CELL_BLOCKED)
        return false;
    if (ignoreDynamic || !(*word & NAV_CELL_DYNAMIC_BLOCKER))
        return true;
    const std::uint8_t* const byte = mask && mask->m_pGrid == this ? mask->Lookup(cell) : nullptr;
    return byte && *byte == 0;
}

bool NavData::GetWalkableCellAt(const Vec3& point, float heightTolerance, NavCell* out) const
{
    NavCell cell;
    // The height test is negated so that a NaN counts as too far away.
    if (!WorldToCell(point, &cell) || !IsCellWalkable(cell) ||
        !(std::abs(GetCellHeight(cell) - point.y) < heightTolerance))
        return false;
    *out = cell;
    return true;
}

// Tries the point's own cell, then square rings 1 to ringCount - 1 around it, so a count of 5
// reaches 4 cells out. It stops after the first ring with a usable cell and gives that ring's
// nearest, though a later ring might hold a nearer one. `out` is written only on success.
bool NavData::FindNearestUsableCell(const Vec3& point, int ringCount, const NavBlockerMask* mask,
                                    bool ignoreDynamic, NavCell* out) const
{
    constexpr float OwnCellHeightTolerance = 1;
    NavCell centre;
    if (WorldToCell(point, &centre) && IsCellUsable(centre, mask, ignoreDynamic) &&
        std::abs(GetCellHeight(centre) - point.y) < OwnCellHeightTolerance)
    {
        *out = centre;
        return true;
    }

    float nearest = FLT_MAX;
    const auto consider = [&](int columnOffset, int rowOffset)
    {
        const NavCell cell = centre + NavCell{ columnOffset, rowOffset };
        if (!IsCellUsable(cell, mask, ignoreDynamic))
            return;
        const float distance = Distance(GetCellCentre(cell), point);
        if (distance < nearest)
        {
            nearest = distance;
            *out = cell;
        }
    };
    for (int ring = 1; ring < ringCount && nearest == FLT_MAX; ++ring)
    {
        // Both full rows, then both columns without the corners: for ring 2 that is 10 + 6 = 16
        // cells, each once.
        for (const int side : { -ring, ring })
            for (int column = -ring; column <= ring; ++column)
                consider(column, side);
        for (const int side : { -ring, ring })
            for (int row = 1 - ring; row < ring; ++row)
                consider(side, row);
    }
    return nearest < FLT_MAX;
}

// Onto a neighbour. A diagonal step needs both cells beside it, too.
bool NavData::CanStep(NavCell from, NavCell to, const NavBlockerMask* mask) const
{
    if (!IsCellUsable(to, mask))
        return false;
    // From (3, 3) to (4, 4), the cells (4, 3) and (3, 4) must be usable as well, or the step would
    // cut a corner.
    const bool diagonal = from.m_column != to.m_column && from.m_row != to.m_row;
    return !diagonal || (IsCellUsable({ to.m_column, from.m_row }, mask) &&
                         IsCellUsable({ from.m_column, to.m_row }, mask));
}

bool NavData::WalkLine(NavCell from, NavCell to, NavPointList* points, const NavBlockerMask* mask) const
{
    constexpr int StartRingCount = 3;
    if (!IsInside(from) || !IsInside(to))
        return false;
    NavCell cell = from;
    // An unusable start moves by up to 2 cells. The stepper still follows the direction from the
    // first `from`, so the walk then runs beside the line.
    if (!IsCellUsable(from, mask) &&
        !FindNearestUsableCell(GetCellCentre(from), StartRingCount, mask, false, &cell))
        return false;

    // A start that was moved past the end walks on until it leaves the usable cells.
    for (NavLineStepper line(from, to);;)
    {
        // Added before the test for the end, so that both end cells are in the list. A walk that
        // fails leaves the points it has passed.
        if (points)
            *points->Add() = GetCellCentre(cell);
        if (line.HasReachedEnd(cell))
            return true;
        const NavCell next = line.Step(cell);
        if (!CanStep(cell, next, mask))
            return false;
        cell = next;
    }
}

bool NavData::IsLineWalkable(const Vec3& from, const Vec3& to, NavPointList* points,
                             const NavBlockerMask* mask) const
{
    NavCell fromCell;
    NavCell toCell;
    return WorldToCell(from, &fromCell) && WorldToCell(to, &toCell) &&
           WalkLine(fromCell, toCell, points, mask);
}

// One bit keeps no count: clearing one shape also frees the cells it shares with another.
// NavMgr::Update answers the request with a flood.
void NavData::MarkRow(int row, int firstColumn, int lastColumn, bool clear)
{
    // An empty span, INT_MAX to INT_MIN, marks nothing.
    for (int column = std::max(firstColumn, 0); column <= std::min(lastColumn, m_columns - 1); ++column)
        if (std::uint16_t* const word = GetCell({ column, row }))
            *word = clear ? *word & ~NAV_CELL_DYNAMIC_BLOCKER : *word | NAV_CELL_DYNAMIC_BLOCKER;
    m_refloodRequested = true;
}

void NavData::MarkRectCells(const Vec3& low, const Vec3& high, bool clear)
{
    NavCell first;
    NavCell last;
    // The results can be ignored, as rows and columns are cut to the grid later. `low` must not
    // lie beyond `high` in x or z, or no cell is marked.
    WorldToCell(low, &first);
    WorldToCell(high, &last);
    for (int row = std::max(first.m_row, 0); row <= std::min(last.m_row, m_rows - 1); ++row)
        MarkRow(row, first.m_column, last.m_column, clear);
}

// Finds for each row the outermost columns that the lines between the corners touch, then marks
// everything from one to the other. A row touched at columns 3 and 9 is marked from 3 to 9.
void NavData::MarkQuadCells(const Vec3 corners[4], bool clear)
{
    IndexedPool<NavRowSpan>& spans = g_navScratch.m_rowSpans;
    spans.RemoveAll();
    for (int row = 0; row < m_rows; ++row)
        *spans.Add() = { INT_MAX, INT_MIN };

    NavCell cells[4];
    for (int i = 0; i < 4; ++i)
        WorldToCell(corners[i], &cells[i]);

    // Diagonals too, and both ways: the corners may come in any order, and a line is not its own reverse.
    for (const NavCell from : cells)
        for (const NavCell to : cells)
        {
            NavLineStepper line(from, to);
            for (NavCell cell = from;; cell = line.Step(cell))
            {
                // Rows outside have no span. Columns outside are kept, so that the span reaches
                // the grid's edge once MarkRow has cut it.
                if (cell.m_row >= 0 && cell.m_row < m_rows)
                {
                    NavRowSpan& span = spans[cell.m_row];
                    span = { std::min(span.m_firstColumn, cell.m_column),
                             std::max(span.m_lastColumn, cell.m_column) };
                }
                if (line.HasReachedEnd(cell))
                    break;
            }
        }
    for (int row = 0; row < m_rows; ++row)
        MarkRow(row, spans[row].m_firstColumn, spans[row].m_lastColumn, clear);
}

// Requests no flood; a caller that frees blockers this way does so itself, as NavMgr::EndLevel
// does.
void NavData::ClearCellBits(std::uint16_t bits)
{
    for (std::uint32_t i = 0; i < m_blocksAcross * m_blocksDown; ++i)
        if (std::uint16_t* const block = m_pBlocks[i])
            for (std::uint32_t cell = 0; cell < m_blockSize * m_blockSize; ++cell)
                block[cell] &= ~bits;
}
