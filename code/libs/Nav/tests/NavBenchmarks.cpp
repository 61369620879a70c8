/*
 * Measures two costs on grids of 128 x 128 cells: plotting a route between opposite corners of a
 * partly walled grid, and a steering update for each of 32 members in an open one. Both build the
 * world and load the grid before the timed loop.
 */
#include "Nav/tests/NavWorld.h"
#include "tests/support/Ground.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int Size = 128;

// Seeds near the corners, as the survey puts them; the ends of the routes are kept free.
NavGridPlan MakeWalledGrid()
{
    NavGridPlan plan = RandomGrid(Size, 0.2f, 12);
    plan.m_blockSize = 8;
    plan.m_seeds = { { 64, 64 }, { 4, 4 }, { 4, Size - 5 }, { Size - 5, 4 } };
    // Clears 9 x 9 cells round each seed and round the far corner, which has no seed. The outer
    // centres lie 4 cells from the edge, so the indices stay in range: 4 - 4 = 0 and 123 + 4 =
    // 127.
    for (const NavCell centre : { plan.m_seeds[0], plan.m_seeds[1], plan.m_seeds[2], plan.m_seeds[3],
                                  NavCell{ Size - 5, Size - 5 } })
        for (int row = -4; row <= 4; ++row)
            for (int column = -4; column <= 4; ++column)
                plan[centre + NavCell{ column, row }].m_walkable = true;
    return plan;
}

// At most 0.5 ms.
void PlotsARouteBetweenFarCorners(benchmark::State& state)
{
    const Ground ground;
    NavWorld world;
    world.StartWorld();
    world.LoadGrid(MakeWalledGrid());
    NavRoute route;
    NavPath::InitNodeList(&route, HEAP_MISSION, true);
    for (auto _ : state)
    {
        Vec3 a = { 0, 0, 0 };
        Vec3 b = { Size - 1, 0, Size - 1 };
        // Each round starts from an empty route, so the count reported below is that of the last
        // plot alone.
        route.RemoveAll();
        if (!NavMgr::PlotRoute(&a, CELL_ANY, CELL_ANY, &b, &route))
            state.SkipWithError("no route");
    }
    state.counters["points"] = route.GetCount();
    route.Reset();
    world.StopWorld();
}
BENCHMARK(PlotsARouteBetweenFarCorners)->Unit(benchmark::kMillisecond);

// A crowd in the open, each with a goal 40 cells away: at most 0.3 ms a frame.
void Steers32Members(benchmark::State& state)
{
    constexpr int Count = 32;
    const Ground ground;
    NavWorld world;
    world.StartWorld();
    world.LoadGrid(OpenGrid(Size));
    GDBHandle handles[Count];
    Matrix44 places[Count];
    SteeringOwner owners[Count];
    for (int i = 0; i < Count; ++i)
    {
        handles[i].m_id = i;
        MatrixRotationY(&places[i], RandFloat(6.3f, 0));
        places[i].SetTranslation({ 56 + 2.0f * (i % 8), 0, 60 + 2.0f * (i / 8) });
        owners[i].Init(nullptr, &places[i], 1);
        // The goal lies 40 ahead in the member's own random direction. From x = 56 to 70 and z =
        // 60 to 66 that stays between 16 and 110, within the grid.
        owners[i].m_goal = places[i].TransformPoint({ 0, 0, 40 });
        SteeringMgr::AddMember(&handles[i], &owners[i]);
    }
    for (auto _ : state)
        for (const GDBHandle& handle : handles)
            SteeringMgr::Update(&handle);
    world.StopWorld();
}
BENCHMARK(Steers32Members)->Unit(benchmark::kMillisecond);
}
