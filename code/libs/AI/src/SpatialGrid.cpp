/*
 * Lays a box of candidate points over the navigation grid around a centre and records for each
 * whether it is usable and why. Init allocates room for the largest layout, Build fills it for one
 * centre, and Validate or the caller then rejects points. PickRandomValidCell does the validating
 * and the draw in one call.
 */
#include "AI/SpatialGrid.h"

#include "AI/Squad.h"
#include "GameUtils/DebugShapes.h"
#include "Nav/NavMgr.h"

#include <algorithm>
#include <cstdlib>

// Forgets any earlier array without freeing it, so Release must come before a second Init.
void SpatialGrid::Init(int layers, int rows, int columns)
{
    *this = {};
    m_maxColumns = std::max(columns, 0);
    m_maxRows = std::max(rows, 0);
    m_maxLayers = std::max(layers, 0);
    m_pCells = static_cast<Cell*>(MemMgr::AllocChecked(sizeof(Cell) * m_maxColumns * m_maxRows * m_maxLayers,
                                                       "SpatialGrid:m_pGrid", HEAP_MISSION));
}

void SpatialGrid::Release()
{
    if (m_pCells)
        MemMgr::Free(m_pCells, HEAP_MISSION);
    *this = {};
}

bool SpatialGrid::Build(int portalCell, const Vec3& centre, const SpatialGridSettings& settings)
{
    // A layout may be smaller than the allocated one but not larger. On failure the previous
    // points remain.
    if (settings.m_columns > m_maxColumns || settings.m_rows > m_maxRows || settings.m_layers > m_maxLayers)
        return false;
    m_centre = centre;
    m_count = 0;
    // Centres the points: 3 columns at a spacing of 2 start 2 before the centre and lie at -2, 0
    // and 2.
    const Vec3 corner =
        centre - Vec3{ settings.m_columns - 1.0f, 0, settings.m_rows - 1.0f } * (settings.m_spacing / 2);
    for (int layer = 0; layer < settings.m_layers; ++layer)
        for (int row = 0; row < settings.m_rows; ++row)
            for (int column = 0; column < settings.m_columns; ++column)
            {
                Cell& cell = m_pCells[m_count++] = {};
                Vec3 place = corner + Vec3{ float(column), 0, float(row) } * settings.m_spacing;
                const NavData* const grid = NavMgr::FindNavDataAt(portalCell, place, settings.m_navTolerance);
                NavCell ground;
                // A point off the navigation grid keeps its blank entry without a label, which
                // DebugDraw skips.
                if (!grid || !grid->WorldToCell(place, &ground))
                    continue;
                // Height is measured from the ground: ground at 3, layer 2, a layer height of 2
                // and an offset of 0.5 give 7.5.
                place.y =
                    grid->GetCellHeight(ground) + layer * settings.m_layerHeight + settings.m_heightOffset;
                cell = { true, place, "valid" };
            }
    return true;
}

// The minimum distance applies both to the given point and to the centre of the grid, the maximum
// to the centre only.
void SpatialGrid::Validate(const Vec3& point, float minDistance, float maxDistance, const GDBHandle* member,
                           Squad* squad)
{
    for (Cell& cell : GetCells())
    {
        if (!cell.m_valid)
            continue;
        const float fromCentre = Distance(cell.m_position, m_centre);
        if (Distance(cell.m_position, point) < minDistance)
            cell.Reject("entarea");
        else if (fromCentre < minDistance)
            cell.Reject("entarea trgt");
        else if (fromCentre > maxDistance)
            cell.Reject("max dist piv");
        else if (squad && !squad->IsPositionValidForMember(member, cell.m_position))
            cell.Reject("squad inv");
    }
}

bool SpatialGrid::PickRandomValidCell(const Vec3& point, float minDistance, float maxDistance,
                                      const GDBHandle* member, Squad* squad, Vec3* out)
{
    Validate(point, minDistance, maxDistance, member, squad);
    int seen = 0;
    for (const Cell& cell : GetCells())
    {
        if (!cell.m_valid)
            continue;
        ++seen;
        // The n-th valid point replaces the choice with a chance of 1 in n, which makes all
        // equally likely without counting them first. Of three, the first survives with 1/2 * 2/3
        // = 1/3. Without a valid point, out is untouched.
        if (rand() % seen == seen - 1)
            *out = cell.m_position;
    }
    return seen > 0;
}

void SpatialGrid::DebugDraw() const
{
    for (const Cell& cell : GetCells())
        if (cell.m_pLabel)
        {
            DebugDrawCube(cell.m_position, 0.1f, cell.m_valid ? 0x800000FF : 0x80FF0000);
            DebugDrawText3D(cell.m_position, cell.m_pLabel);
        }
}
