/*
 * Turns cells of a navigation grid into cover points. CreateCoverPoints walks a block of cells,
 * FindFacingCell picks those that stand against a blocked cell, and CreateCoverPoint drops such a
 * cell onto the ground, looks around it for a wall with the probes of GameCoverSys and appends the
 * result to the context's output. Ray casts and rejection tests go through g_coverCallbacks, so
 * they can be replaced. The number of points made so far also selects which creation is traced,
 * provided InitDebugLists has set up the lists.
 */
#include "Nav/GameCoverCreation.h"

#include "Base/Utils.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// A null reject test turns nothing away, and without a ground ray cast the cell's own position
// serves as the base. The wall ray cast must be set, since GameCoverSys calls it without a test.
GameCoverCallbacks g_coverCallbacks = { GameCoverSys::DefaultRayCast, GameCoverSys::DefaultRayCast, nullptr,
                                        GameCoverCreation::IsNearExistingPoint };
GameCoverSettings g_coverSettings;

namespace
{
constexpr std::uint32_t MaxAngleSamples = 360;

// Raised by each point made and never reset, so it runs on across calls and grids.
int s_creationCount;
GameCoverTrace s_trace;
bool s_hasTraceLists;

// While the count equals the trace index, each attempt that gets this far clears the lists again.
// With an index of 3 they end up holding the attempt that made the fourth point, since the count
// then moves on to 4.
void BeginTrace(float baseAngle, const Vec3& base, const Vec3& facingPoint)
{
    s_trace.m_lstAngleOffsets.RemoveAll();
    s_trace.m_lstIntersections.RemoveAll();
    s_trace.m_lstInvalidIntersections.RemoveAll();
    s_trace.m_lstAngleTestPositions.RemoveAll();
    s_trace.m_baseAngle = baseAngle;
    s_trace.m_base = base;
    s_trace.m_facingPoint = facingPoint;
}

// The angles from the base angle in which a blocked cell lies next to the cell: first those at whole steps
// around it, then those between.
std::span<float> FindAngleOffsets(const GameCoverCreationContext& context, const Vec3& cellPoint,
                                  float baseAngle, float (&offsets)[MaxAngleSamples])
{
    const NavData& grid = *context.m_pGrid;
    // The clamp keeps the writes inside `offsets`. With no samples the loop does not run, so
    // nothing is divided by zero.
    const std::uint32_t samples = std::min(context.m_angleSamples, MaxAngleSamples);
    const bool tracing = GameCoverCreation::IsTracing();
    std::uint32_t count = 0;
    for (std::uint32_t i = 0; i < 2 * samples && count < samples; ++i)
    {
        // With 8 samples the first round gives 0, 45 and so on up to 315. The second starts at i =
        // 8 with 8.5 * 45 = 382.5, which points the same way as 22.5; the offset is stored
        // unwrapped, as its user only takes the sine and cosine.
        const float offset = (i + (i < samples ? 0 : 0.5f)) * 360 / samples;
        const float angle = WrapAngle360(baseAngle + offset) * DegreesToRadians;
        const Vec3 tested = cellPoint + Vec3{ std::cos(angle), 0, std::sin(angle) } * grid.m_cellSize;
        if (tracing)
            s_trace.m_lstAngleTestPositions.PushBack(tested);
        NavCell cell;
        // A direction that leaves the grid does not count as blocked.
        if (!grid.WorldToCell(tested, &cell) || grid.IsCellWalkable(cell))
            continue;
        offsets[count++] = offset;
        if (tracing)
            s_trace.m_lstAngleOffsets.PushBack(offset);
    }
    return { offsets, count };
}

// Casts from the high probe height above the cell down to 0.5 below it, so ground a little lower
// than the grid is still found.
bool FindBasePoint(const GameCoverCreationContext& context, const Vec3& cellPoint, Vec3* out)
{
    constexpr float Depth = 0.5f;
    const float height = g_coverSettings.m_highProbeHeight;
    *out = cellPoint;
    return !g_coverCallbacks.m_pfnGroundRayCast ||
           GameCoverCreation::FindGround(context, cellPoint, cellPoint + WorldUp * height,
                                         WorldUp * -(height + Depth), out);
}

bool FindCover(const GameCoverCreationContext& context, const Vec3& cellPoint, const Vec3& base,
               const Vec3& facingPoint, GameCoverPoint* out)
{
    constexpr float HeightStep = 0.05f;
    constexpr float WallOffset = 0.25f;
    const Vec3 direction = Flattened(facingPoint - base);
    const float baseAngle = WrapAngle360(std::atan2(direction.z, direction.x) * RadiansToDegrees);
    if (GameCoverCreation::IsTracing())
        BeginTrace(baseAngle, base, facingPoint);
    float room[MaxAngleSamples];
    const std::span<float> offsets = FindAngleOffsets(context, cellPoint, baseAngle, room);
    // FindCoverAtHeight takes an empty list to mean straight ahead, so a cell with nothing blocked
    // around it has to stop here.
    if (offsets.empty())
        return false;
    // Climbs in steps of 0.05 and ends at the first height that gives cover. When the cell's
    // position is kept, the offset is 0, so the point comes back on the wall itself and
    // CreateCoverPoint can derive the facing from it.
    for (std::uint32_t i = 0; i < context.m_heightSamples; ++i)
        if (GameCoverSys::FindCoverAtHeight(
                direction, context, base, g_coverSettings.m_lowProbeHeight + HeightStep * i,
                context.m_probeLength, offsets, context.m_keepCellPosition ? 0 : WallOffset, out))
            return true;
    return false;
}

bool IsRejectedBy(GameCoverCallbacks::Reject test, const GameCoverCreationContext& context,
                  const Vec3& position)
{
    return test && test(context, position, context.m_nearRadius);
}
}

// The cell opposite the blocked one must be walkable too: cell (5, 5) faces a blocked (5, 4) only
// if (5, 6) is free, so a passage one cell wide gives no facing across it. In a corner the order
// of Sides decides.
bool GameCoverCreation::FindFacingCell(const GameCoverCreationContext& context, NavCell cell, NavCell* facing)
{
    constexpr NavCell Sides[] = { { 0, -1 }, { 0, 1 }, { 1, 0 }, { -1, 0 } };
    const NavData& grid = *context.m_pGrid;
    if (!grid.IsCellWalkable(cell))
        return false;
    for (const NavCell side : Sides)
    {
        const NavCell neighbour = cell + side;
        if (neighbour.m_column >= 0 && neighbour.m_row >= 0 && !grid.IsCellWalkable(neighbour) &&
            grid.IsCellWalkable(cell - side))
        {
            *facing = neighbour;
            return true;
        }
    }
    return false;
}

GameCoverPoint* GameCoverCreation::CreateCoverPoint(const GameCoverCreationContext& context, NavCell cell,
                                                    NavCell facing)
{
    Vec3 cellPoint;
    Vec3 facingPoint;
    if (cell == facing || !context.m_pGrid->GetCellPosition(cell, &cellPoint) ||
        !context.m_pGrid->GetCellPosition(facing, &facingPoint) ||
        IsRejectedBy(g_coverCallbacks.m_pfnRejectCandidate, context, cellPoint))
        return nullptr;

    Vec3 base;
    GameCoverPoint point;
    if (!FindBasePoint(context, cellPoint, &base) ||
        !FindCover(context, cellPoint, base, facingPoint, &point))
        return nullptr;
    if (context.m_keepCellPosition)
    {
        // The point still lies on the wall here, at the height of the base, so the facing comes
        // out level. It has to be worked out before the position is overwritten.
        const Vec3 toWall = point.m_position - base;
        point.m_facing = toWall.IsZero() ? toWall : toWall.Normalized();
        point.m_position = base;
    }
    if (IsRejectedBy(g_coverCallbacks.m_pfnRejectPoint, context, point.m_position))
        return nullptr;

    point.m_cellPosition = cellPoint;
    ++s_creationCount;
    return context.m_pOutput->PushBack(point);
}

// Both corners are included. When IsNearExistingPoint is the reject test, the scan order matters:
// of two cells too close together, the one in the lower row, then the lower column, gets the
// point.
void GameCoverCreation::CreateCoverPoints(const GameCoverCreationContext& context, NavCell first,
                                          NavCell last)
{
    for (int row = first.m_row; row <= last.m_row; ++row)
        for (int column = first.m_column; column <= last.m_column; ++column)
        {
            NavCell facing;
            if (!FindFacingCell(context, { column, row }, &facing))
                continue;
            if (GameCoverPoint* const point = CreateCoverPoint(context, { column, row }, facing))
            {
                point->m_column = column;
                point->m_row = row;
            }
        }
}

// Takes the nearest acceptable hit of up to three parallel rays, spaced 0.1 around the start.
// `out` is written only on success, and the ground ray cast must be set.
bool GameCoverCreation::FindGround(const GameCoverCreationContext& context, const Vec3& reference,
                                   const Vec3& start, const Vec3& ray, Vec3* out)
{
    constexpr float LeastUpwardCosine = 0.5f;
    constexpr float Agreement = 0.000797f;
    Matrix44 frame;
    MatrixFromForward(&frame, ray.Normalized());
    const Vec3 right = frame.GetRow(0);
    const Vec3 up = frame.GetRow(1);

    float nearest = FLT_MAX;
    for (const Vec3& offset : { up * 0.1f, (right - up) * 0.0707f, (-right - up) * 0.0707f })
    {
        Vec3 normal;
        Vec3 hit;
        // The cosine of 0.5 admits slopes up to 60 degrees. A negative maximum distance switches
        // that limit off.
        if (!g_coverCallbacks.m_pfnGroundRayCast(context, start + offset, ray, &normal, &hit) ||
            (context.m_groundMustFaceUp && normal.y < LeastUpwardCosine) ||
            (context.m_maxGroundDistance >= 0 && Distance(reference, hit) > context.m_maxGroundDistance))
            continue;
        const float distance = Distance(hit, start + offset);
        // Two rays that agree settle the matter and save the third. The first hit cannot end the
        // loop, being compared with FLT_MAX.
        if (std::abs(distance - nearest) < Agreement)
            break;
        if (distance < nearest)
        {
            nearest = distance;
            *out = hit;
        }
    }
    return nearest < FLT_MAX;
}

bool GameCoverCreation::IsNearExistingPoint(const GameCoverCreationContext& context, const Vec3& position,
                                            float radius)
{
    for (const GameCoverPoint& point : *context.m_pOutput)
        if (Distance(point.m_position, position) <= radius)
            return true;
    return false;
}

int GameCoverCreation::GetCreationCount()
{
    return s_creationCount;
}

// Ending the old lists first allows repeated calls. The flag goes up last, because IsTracing lets
// others push into the lists.
void GameCoverCreation::InitDebugLists()
{
    TermDebugLists();
    s_trace.m_lstAngleOffsets.Init("GameCoverCreation::gDbgGameCoverAngleOffsets", HEAP_MISSION, 32);
    s_trace.m_lstIntersections.Init("GameCoverCreation::gDbgGameCoverIntersectionPoints", HEAP_MISSION, 32);
    s_trace.m_lstInvalidIntersections.Init("GameCoverCreation::gDbgGameCoverInvalidIntersectionPoints",
                                           HEAP_MISSION, 32);
    s_trace.m_lstAngleTestPositions.Init("GameCoverCreation::gDbgGameCoverAngleTestPos", HEAP_MISSION, 32);
    s_hasTraceLists = true;
}

void GameCoverCreation::TermDebugLists()
{
    s_trace.m_lstAngleOffsets.Reset();
    s_trace.m_lstIntersections.Reset();
    s_trace.m_lstInvalidIntersections.Reset();
    s_trace.m_lstAngleTestPositions.Reset();
    s_hasTraceLists = false;
}

GameCoverTrace& GameCoverCreation::GetTrace()
{
    return s_trace;
}

bool GameCoverCreation::IsTracing()
{
    return s_hasTraceLists && g_coverSettings.m_traceIndex == s_creationCount;
}
