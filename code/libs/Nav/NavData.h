#pragma once

#include "Base/IndexedPool.h"
#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct NavData;
struct NavDataRuntime;

// Columns run along x, rows along z.
struct NavCell
{
    std::int32_t m_column;
    std::int32_t m_row;

    constexpr NavCell operator+(NavCell step) const
    {
        return { m_column + step.m_column, m_row + step.m_row };
    }
    constexpr NavCell operator-(NavCell step) const
    {
        return { m_column - step.m_column, m_row - step.m_row };
    }
    constexpr bool operator==(const NavCell&) const = default;
};

// Of a cell's word. Its low 12 bits hold, for each seed, the index in NavSteps of the way towards it.
enum NavCellBits : std::uint16_t
{
    NAV_CELL_FLOODED = 0x2000,         // reached by the latest flood
    NAV_CELL_DYNAMIC_BLOCKER = 0x4000, // a shut door, a prop that is still whole
    NAV_CELL_BLOCKED = 0x8000,
};

inline constexpr NavCell NavSteps[8] = { { 0, 1 }, { 1, 0 },  { 0, -1 },  { -1, 0 },
                                         { 1, 1 }, { 1, -1 }, { -1, -1 }, { -1, 1 } };

// Lets a query pass some dynamic blockers of one grid: those on the cells whose byte is 0.
struct NavBlockerMask
{
    const NavData* m_pGrid;
    NavCell m_first;
    std::int32_t m_width;
    std::int32_t m_height;
    const std::uint8_t* m_pBytes; // row by row

    const std::uint8_t* Lookup(NavCell cell) const; // null outside the rectangle
};

using NavPointList = IndexedPool<Vec3>;

// The walkable ground of one area, as square cells. This is the head of a "NAVG:" resource, which is used
// where it was loaded. After it lie:
//
//   float ground[rows][columns]
//   float ceiling[rows][columns]
//   uint32 blocks[blocksDown][blocksAcross]    0: the block is absent
//   uint16 cells[blockSize][blockSize]         for each block that is present, block column by block column
//
// Nothing is searched when a route is asked for: each cell knows the way to each of up to four seeds, and a
// route joins the ways of its two ends. Main thread, or the loading thread while a location is loaded.
struct NavData
{
    static constexpr std::uint32_t MaxSeeds = 4;

    struct Seed
    {
        Vec3 m_position;
        std::uint32_t m_unused;
    };

    Ptr32<const char> m_pName; // the full one
    Seed m_seeds[MaxSeeds];
    std::uint32_t m_seedCount;
    std::uint32_t m_unused0;
    Vec3 m_boundsMin;
    float m_unused1;
    Vec3 m_boundsMax;
    float m_unused2;
    Vec3 m_origin; // the centre of cell (0, 0)
    float m_unused3;
    float m_cellSize;
    std::uint32_t m_blockSize; // in cells
    std::uint32_t m_blocksAcross;
    std::uint32_t m_blocksDown;
    std::int32_t m_columns;
    std::int32_t m_rows;
    std::uint32_t m_unused4;
    std::uint32_t m_walkableCellCount;
    Ptr32<std::uint16_t> m_pFirstBlock;
    Ptr32<Ptr32<std::uint16_t>> m_pBlocks;
    GDBHandle m_handle;
    std::uint32_t m_unused5;
    Ptr32<NavDataRuntime> m_pRuntime; // its joins and scratch lists
    std::byte m_unused6[1836];
    std::uint8_t m_refloodRequested; // NavMgr::Update then renews the ways to the seeds
    std::uint8_t m_unused7[3];
    Ptr32<float> m_pGroundHeights;
    Ptr32<float> m_pCeilingHeights;
    std::byte m_unused8[84];

    // Whether the head is sound and all its tables lie within an image of that size. Before Init.
    bool FitsInto(std::size_t imageSize) const;
    void Init(const char* name, MemHeapId heap);
    void Shutdown();
    // The part of Init that the cell queries and the flood need: enough for tools.
    void FixUpPointers();

    bool IsInside(NavCell cell) const
    {
        return cell.m_column >= 0 && cell.m_column < m_columns && cell.m_row >= 0 && cell.m_row < m_rows;
    }
    // Writes the cell either way; true when it is inside. Up to a cell and a half below the origin is cell 0.
    bool WorldToCell(const Vec3& point, NavCell* out) const;
    // The cell's centre on the ground, written either way; true when the cell is inside.
    bool GetCellPosition(NavCell cell, Vec3* out) const;
    Vec3 GetCellCentre(NavCell cell) const;
    float GetCellHeight(NavCell cell) const; // 0 beyond the table, and the next
    float GetCeilingHeight(NavCell cell) const;

    // Null outside the grid and in absent blocks.
    std::uint16_t* GetCell(NavCell cell) const
    {
        if (!IsInside(cell))
            return nullptr;
        const std::uint32_t column = cell.m_column;
        const std::uint32_t row = cell.m_row;
        std::uint16_t* const block = m_pBlocks[column / m_blockSize + row / m_blockSize * m_blocksAcross];
        return block ? block + row % m_blockSize * m_blockSize + column % m_blockSize : nullptr;
    }
    bool IsCellWalkable(NavCell cell) const
    {
        const std::uint16_t* const word = GetCell(cell);
        return word && !(*word & (NAV_CELL_BLOCKED | NAV_CELL_DYNAMIC_BLOCKER));
    }
    bool IsCellUsable(NavCell cell, const NavBlockerMask* mask = nullptr, bool ignoreDynamic = false) const;

    // The cell under a point, when it is walkable and its ground nearer to the point than the tolerance.
    bool GetWalkableCellAt(const Vec3& point, float heightTolerance, NavCell* out) const;
    // The point's own cell, or the nearest one of the first ring around it that has any: a ring count of 5
    // looks up to 4 cells away.
    bool FindNearestUsableCell(const Vec3& point, int ringCount, const NavBlockerMask* mask,
                               bool ignoreDynamic, NavCell* out) const;

    // Whether a straight line of cells is usable and cuts no corner. The centres of the cells passed are
    // added to the list, on failure too. A start that is not usable moves to a usable cell nearby.
    bool WalkLine(NavCell from, NavCell to, NavPointList* points = nullptr,
                  const NavBlockerMask* mask = nullptr) const;
    // False when an end lies outside the grid.
    bool IsLineWalkable(const Vec3& from, const Vec3& to, NavPointList* points = nullptr,
                        const NavBlockerMask* mask = nullptr) const;

    // These set or clear dynamic blockers, and request the new flood. A quad covers its convex hull.
    void MarkRectCells(const Vec3& low, const Vec3& high, bool clear);
    void MarkQuadCells(const Vec3 corners[4], bool clear);
    void ClearCellBits(std::uint16_t bits);

    // Writes the way to a seed into the cells that can reach it and are not marked as flooded yet.
    void FloodSeed(int seed, MemHeapId queueHeap = HEAP_MAIN);
    void FloodAllSeeds(MemHeapId queueHeap = HEAP_MAIN);
    static constexpr NavCell GetStepToSeed(std::uint16_t word, int seed)
    {
        return NavSteps[word >> 3 * seed & 7];
    }

    // These add cell centres to the list, and nothing when they fail.
    bool RouteToSeed(const Vec3& start, NavPointList* out, int seed, const NavBlockerMask* mask);
    // Where its pieces meet, the route repeats a point.
    bool PlotLocalRoute(NavPointList* out, const Vec3& a, const Vec3& b, const NavBlockerMask* mask);

private:
    bool CanStep(NavCell from, NavCell to, const NavBlockerMask* mask) const;
    void MarkRow(int row, int firstColumn, int lastColumn, bool clear);
};
static_assert(sizeof(NavData) == 2112);
static_assert(offsetof(NavData, m_seedCount) == 68);
static_assert(offsetof(NavData, m_origin) == 108);
static_assert(offsetof(NavData, m_columns) == 140);
static_assert(offsetof(NavData, m_handle) == 164);
static_assert(offsetof(NavData, m_refloodRequested) == 2016);
static_assert(offsetof(NavData, m_pGroundHeights) == 2020);
