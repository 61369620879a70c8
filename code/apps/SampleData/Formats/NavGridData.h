#pragma once

#include "Nav/GameCoverPoint.h"
#include "Nav/NavData.h"
#include "SampleData/Formats/DataBlock.h"

#include <span>
#include <vector>

// What a navigation grid is written from. See NavSurvey.h for making one from collision.
struct NavGridPlan
{
    struct Cell
    {
        bool m_walkable = false;
        float m_ground = 0;
        float m_ceiling = 0;
    };

    NavGridPlan(const Vec3& origin, float cellSize, int columns, int rows)
        : m_origin(origin), m_cellSize(cellSize), m_columns(columns), m_rows(rows), m_cells(columns * rows)
    {
    }

    Cell& operator[](NavCell cell) { return m_cells[cell.m_row * m_columns + cell.m_column]; }
    const Cell& operator[](NavCell cell) const { return m_cells[cell.m_row * m_columns + cell.m_column]; }
    bool IsWalkable(NavCell cell) const; // false outside
    Vec3 GetCentre(NavCell cell) const;  // on its ground
    std::vector<NavCell> GetAllCells() const;

    Vec3 m_origin; // the centre of cell (0, 0)
    float m_cellSize;
    int m_columns;
    int m_rows;
    std::vector<Cell> m_cells;
    std::vector<NavCell> m_seeds; // up to four
    int m_blockSize = 8;          // blocks without a walkable cell are left out
};

// A "NAVG:" resource, with the ways to its seeds.
void WriteNavGrid(DataBlock& out, const NavGridPlan& plan);

// A copy of such a resource that answers the queries about cells, as if it were loaded.
class NavGridImage
{
public:
    explicit NavGridImage(const DataBlock& written);
    NavGridImage(const NavGridImage&) = delete;
    NavData& Get() { return *reinterpret_cast<NavData*>(m_bytes.data()); }

private:
    std::vector<std::byte> m_bytes;
};

// A "COVER:" resource.
void WriteCoverPoints(DataBlock& out, std::span<const GameCoverPoint> points);
