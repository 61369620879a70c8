#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <span>

struct Squad;

struct SpatialGridSettings
{
    std::int32_t m_columns = 0;
    std::int32_t m_rows = 0;
    float m_spacing = 0; // 0: a position selector spreads the cells over its greatest distance
    std::int32_t m_layers = 1;
    float m_layerHeight = 0;
    float m_heightOffset = 0; // of the lowest layer above the ground
    float m_navTolerance = 1; // how far the ground may lie above or below the centre
};

// Places to choose from, laid out on walkable ground around a centre. Main thread only.
class SpatialGrid
{
public:
    struct Cell
    {
        bool m_valid;
        Vec3 m_position;
        const char* m_pLabel; // "valid" or why not; null where there is no ground

        void Reject(const char* reason) { *this = { false, m_position, reason }; }
    };

    void Init(int layers, int rows, int columns); // room for so many, in the mission heap
    void Release();

    // False, and the cells as they were, when the settings ask for more than there is room for.
    bool Build(int portalCell, const Vec3& centre, const SpatialGridSettings& settings);
    // Rejects what lies too near to the point or the centre, too far from the centre, or where the squad, if
    // there is one, does not want that member.
    void Validate(const Vec3& point, float minDistance, float maxDistance, const GDBHandle* member,
                  Squad* squad);
    // Validates first.
    bool PickRandomValidCell(const Vec3& point, float minDistance, float maxDistance, const GDBHandle* member,
                             Squad* squad, Vec3* out);

    // Layer by layer, row by row.
    std::span<Cell> GetCells() const { return { m_pCells, m_pCells + m_count }; }
    void DebugDraw() const;

private:
    int m_maxColumns = 0;
    int m_maxRows = 0;
    int m_maxLayers = 0;
    int m_count = 0;
    Vec3 m_centre = {};
    Cell* m_pCells = nullptr;
};
