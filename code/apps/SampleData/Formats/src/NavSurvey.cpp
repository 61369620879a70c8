/*
 * Surveys the terrain of a level and adds a navigation grid and matching cover points to a pack.
 * AddNavigation gathers the collision meshes, which must already be in the pack because nodes
 * whose mesh is not found are passed over. PlanGrid then judges each cell by ray casts, blocks
 * ledges, drops ground that cannot be reached and chooses flood seeds. FindCover works from the
 * written grid, so the grid has to be filled first. AddNavJoin is separate and only adds a level
 * node that names two grids.
 */
#include "SampleData/Formats/NavSurvey.h"

#include "Nav/GameCoverCreation.h"
#include "Physics/CollisionTypes.h"
#include "Physics/PolySoup.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/NavGridData.h"
#include "SampleData/Formats/PackWriter.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <list>
#include <optional>
#include <span>
#include <stdexcept>
#include <utility>
#include <vector>

namespace
{
constexpr float PersonHeight = 1.8f;
constexpr float PersonRadius = 0.4f;
constexpr float HighestStep = 0.35f;
constexpr float SteepestSlopeCosine = 0.8f;
constexpr float OpenSky = 50;

// The collision meshes of a location's terrain, each where it will stand.
class TerrainCollision
{
public:
    TerrainCollision(const PackWriter& pack, const LevelData& level)
    {
        for (const LevelData::Node& node : level.GetNodes())
            if (const DataBlock* const mesh = pack.Find(RESTYPE_POLYSOUP, node.GetText("CollisionMesh"));
                mesh && node.GetText("EntityType") == "Terrain")
                Add(*mesh, node.GetVector("Position"));
    }

    // The nearest of the hits that `cast` finds in each mesh.
    template<class Cast>
    std::optional<PolySoupHit> FindNearest(Cast cast) const
    {
        // Fractions of different meshes can be compared because `cast` uses the same ray for each.
        // On a tie the earlier mesh wins, and without a hit the result is empty.
        std::optional<PolySoupHit> nearest;
        for (const PolySoup* mesh : m_meshes)
            if (PolySoupHit hit; cast(*mesh, &hit) && (!nearest || hit.m_fraction < nearest->m_fraction))
                nearest = hit;
        return nearest;
    }

    std::optional<PolySoupHit> FindSolid(const Vec3& start, const Vec3& delta) const
    {
        return FindNearest([&](const PolySoup& mesh, PolySoupHit* hit)
                           { return mesh.RayCast(start, delta, TRIANGLE_NO_BODIES, hit); });
    }

    bool Overlaps(const Box& box) const
    {
        return std::ranges::any_of(m_meshes, [&](const PolySoup* mesh) { return mesh->OverlapsAABB(box); });
    }

private:
    void Add(const DataBlock& written, const Vec3& position)
    {
        PolySoup* const mesh = reinterpret_cast<PolySoup*>(m_images.emplace_back(written.GetBytes()).data());
        mesh->Fixup();
        // Only a placed mesh takes the node's position, and with no rotation. The inverse is
        // worked out from the new world matrix, so the two must be set in this order.
        if (mesh->IsPlaced())
        {
            PolySoupBatch& batch = *mesh->m_pBatches;
            MatrixFromQuatPos(&batch.m_world, QuatIdentity, position);
            MatrixInvertOrthonormal(&batch.m_inverse, batch.m_world);
        }
        m_meshes.push_back(mesh);
    }

    // Owns the bytes that m_meshes points into, so an image must neither be resized nor removed
    // while its mesh is in use.
    std::list<std::vector<std::byte>> m_images;
    std::vector<const PolySoup*> m_meshes;
};

// Drops a ray from the top of the area to its bottom to find the ground. With heights from -2 to
// 10 and a hit at fraction 0.25, the ground is at 10 - 12 * 0.25 = 7. A cell with nothing below it
// is blocked and lies at the bottom of the area.
NavGridPlan::Cell SurveyCell(const TerrainCollision& terrain, const NavArea& area, Vec3 centre)
{
    const float depth = area.m_high.y - area.m_low.y;
    centre.y = area.m_high.y;
    const std::optional<PolySoupHit> ground = terrain.FindSolid(centre, WorldUp * -depth);
    if (!ground)
        return { false, area.m_low.y, area.m_low.y };
    centre.y -= depth * ground->m_fraction;

    // The ray starts one step above the ground, so the ceiling adds that step back: a hit at
    // fraction 0.05 gives 0.35 + 2.5 = 2.85 above the ground, and a miss gives 50.35.
    const std::optional<PolySoupHit> roof =
        terrain.FindSolid(centre + WorldUp * HighestStep, WorldUp * OpenSky);
    const float radius = std::max(PersonRadius, area.m_cellSize / 2); // no wall fits between two cells
    // The box begins at step height, so that things low enough to step over do not block the cell.
    const Box body = Box::FromCorners(centre + Vec3{ -radius, HighestStep, -radius },
                                      centre + Vec3{ radius, PersonHeight, radius });
    // The upward part of a unit normal is the cosine of the slope, so 0.8 admits ground up to
    // about 37 degrees.
    return { ground->m_normal.y >= SteepestSlopeCosine && !terrain.Overlaps(body), centre.y,
             centre.y + HighestStep + OpenSky * (roof ? roof->m_fraction : 1) };
}

template<class Score>
NavCell FindBest(const std::vector<NavCell>& cells, Score score)
{
    // `cells` must not be empty, as the result is dereferenced unchecked. Among equal scores the
    // first cell wins.
    return *std::ranges::max_element(cells, {}, score);
}

// Routes take no notice of heights, so the edge of a drop must be blocked.
void BlockLedges(NavGridPlan& plan)
{
    // Judged against a copy, because a cell blocked in this pass would otherwise no longer count
    // as the foot of the next drop, and the outcome would depend on the order of the cells.
    const NavGridPlan before = plan;
    // The largest drop that a step plus the steepest slope can explain over one cell: with cells
    // of 0.5 it is 0.35 + 0.5 * 0.75 = 0.725.
    const float highestRise = HighestStep + plan.m_cellSize * std::tan(std::acos(SteepestSlopeCosine));
    // Only the upper cell of a drop is blocked; the ground at its foot stays walkable.
    for (const NavCell cell : plan.GetAllCells())
        for (const NavCell step : std::span(NavSteps, 4))
            if (before.IsWalkable(cell + step) &&
                before[cell].m_ground - before[cell + step].m_ground > highestRise)
                plan[cell].m_walkable = false;
}

// Returns the cells that stay walkable.
std::vector<NavCell> KeepReachable(NavGridPlan& plan, const Vec3& start)
{
    // Holds the walkable cells not reached yet. The search spreads breadth first from the walkable
    // cell nearest to `start`, and `reached` is both its queue and its result.
    NavGridPlan left = plan;
    // Blocked cells get the lowest score, so one is chosen only when nothing at all is walkable,
    // which the check below turns into an exception.
    const auto getNearness = [&](NavCell cell)
    { return plan.IsWalkable(cell) ? -Distance(plan.GetCentre(cell), start) : -FLT_MAX; };
    std::vector<NavCell> reached = { FindBest(plan.GetAllCells(), getNearness) };
    if (!std::exchange(left[reached[0]].m_walkable, false))
        throw std::runtime_error("a navigation area has no walkable ground");
    // Goes by index because push_back may move the elements while the loop is running.
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const NavCell step : std::span(NavSteps, 4))
            if (const NavCell next = reached[i] + step; left.IsWalkable(next))
            {
                // Cleared when the cell is queued, not when it is visited, so that two neighbours
                // cannot both queue it.
                left[next].m_walkable = false;
                reached.push_back(next);
            }
    // What is still walkable in `left` was never reached, and gets blocked in the plan.
    for (const NavCell cell : plan.GetAllCells())
        plan[cell].m_walkable &= !left[cell].m_walkable;
    return reached;
}

// Far apart, so that both sides of a door that shuts are likely to keep one.
void ChooseSeeds(NavGridPlan& plan, const std::vector<NavCell>& walkable, const Vec3& middle)
{
    // The first seed is the cell nearest to the middle. `walkable` must hold at least one cell,
    // which KeepReachable ensures by throwing otherwise.
    plan.m_seeds = { FindBest(walkable,
                              [&](NavCell cell) { return -Distance(plan.GetCentre(cell), middle); }) };
    const auto getDistanceFromSeeds = [&](NavCell cell)
    {
        float nearest = FLT_MAX;
        for (const NavCell seed : plan.m_seeds)
            nearest = std::min(nearest, Distance(plan.GetCentre(cell), plan.GetCentre(seed)));
        return nearest;
    };
    // Each round takes the cell whose nearest seed is farthest away. With fewer cells than
    // MaxSeeds the scores all fall to 0 and the first cell is repeated.
    while (plan.m_seeds.size() < NavData::MaxSeeds)
        plan.m_seeds.push_back(FindBest(walkable, getDistanceFromSeeds));
}

NavGridPlan PlanGrid(const TerrainCollision& terrain, const NavArea& area)
{
    // The cover hash loses what lies this near to the far sides of the grids, so they get a blocked margin.
    constexpr float FarMargin = 5;
    const float size = area.m_cellSize;
    // An area 20 long with cells of 0.5 gets 25 / 0.5 = 50 cells, of which the first 40 are
    // surveyed and the rest form the margin.
    const auto count = [&](float length) { return static_cast<int>(std::ceil((length + FarMargin) / size)); };
    NavGridPlan plan(area.m_low + Vec3{ size / 2, 0, size / 2 }, size, count(area.m_high.x - area.m_low.x),
                     count(area.m_high.z - area.m_low.z));
    // Only x and z of the centre matter here, since SurveyCell replaces the height.
    for (const NavCell cell : plan.GetAllCells())
        if (const Vec3 centre = plan.GetCentre(cell); centre.x < area.m_high.x && centre.z < area.m_high.z)
            plan[cell] = SurveyCell(terrain, area, centre);
    // Ledges go first, because blocking them can cut off ground that KeepReachable then has to
    // drop. That call is an argument, so it has finished changing the plan before ChooseSeeds
    // begins.
    BlockLedges(plan);
    ChooseSeeds(plan, KeepReachable(plan, area.m_start), (area.m_low + area.m_high) * 0.5f);
    return plan;
}

// Carries the terrain to CastAtTerrain, which is handed only the base context. The cast there is
// valid only while these callbacks run with a SurveyContext.
struct SurveyContext : GameCoverCreationContext
{
    const TerrainCollision* m_pTerrain;
};

bool CastAtTerrain(const GameCoverCreationContext& context, const Vec3& origin, const Vec3& ray, Vec3* normal,
                   Vec3* point)
{
    const std::optional<PolySoupHit> hit = static_cast<const SurveyContext&>(context).m_pTerrain->FindNearest(
        [&](const PolySoup& mesh, PolySoupHit* out) { return mesh.RayCastDir(origin, ray, out); });
    // Either output may be null, and neither is touched when nothing is hit.
    if (hit && normal)
        *normal = hit->m_normal;
    if (hit && point)
        *point = origin + ray * hit->m_fraction;
    return hit.has_value();
}

std::vector<GameCoverPoint> FindCover(const TerrainCollision& terrain, const NavData& grid)
{
    PooledList<GameCoverPoint> made;
    made.Init("NavSurvey:CoverPoints", HEAP_INTERNAL, 64);
    const SurveyContext context = { { .m_pOutput = &made, .m_pGrid = &grid, .m_singleRay = false },
                                    &terrain };
    // The callbacks are global, so they are borrowed for this one call and then put back. Two
    // surveys must not overlap.
    const GameCoverCallbacks former = std::exchange(
        g_coverCallbacks, { CastAtTerrain, nullptr, nullptr, GameCoverCreation::IsNearExistingPoint });
    // The second corner names the last cell, hence the minus one.
    GameCoverCreation::CreateCoverPoints(context, { 0, 0 }, { grid.m_columns - 1, grid.m_rows - 1 });
    g_coverCallbacks = former;

    // The points have to be copied out before the list is reset.
    std::vector<GameCoverPoint> points;
    for (const GameCoverPoint& point : made)
        points.push_back(point);
    made.Reset();
    return points;
}
}

void AddNavigation(PackWriter& pack, const LevelData& level, const std::string& name, const NavArea& area)
{
    const TerrainCollision terrain(pack, level);
    DataBlock& grid = pack.Add(RESTYPE_NAVMESHGRID, name);
    // The temporary image lives until the end of the whole statement, so the grid inside it stays
    // valid while FindCover uses it.
    WriteNavGrid(grid, PlanGrid(terrain, area));
    WriteCoverPoints(pack.Add(RESTYPE_COVER, name), FindCover(terrain, NavGridImage(grid).Get()));
}

void AddNavJoin(LevelData& level, const std::string& name, const Vec3& position, const std::string& grid0,
                const std::string& grid1)
{
    level.Add(name)
        .Set("EntityType", "NavJoin")
        .Set("Creation", "Immediate")
        .Set("Position", position)
        .SetText("NavigationMesh0", grid0)
        .SetText("NavigationMesh1", grid1);
}
