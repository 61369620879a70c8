/*
 * Measures what a physics step costs with falling and with sleeping boxes, and what a ray costs
 * over a large mesh. Each benchmark builds its own Yard, which starts the physics and stops it
 * again, and prepares the scene before the timed loop. The iteration counts are fixed because they
 * decide which part of the scene's life is measured.
 */
#include "Physics/tests/PhysicsWorld.h"
#include "tests/support/Ground.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace
{
// Ground comes first among the bases, so it is constructed before Start runs and destroyed after
// Stop.
struct Yard : Ground, PhysicsWorld
{
    Yard() { Start(); }
    ~Yard() { Stop(); }

    // 200 of them, in 20 columns.
    void DropBoxes()
    {
        AddBlock({ 0, -0.5f, 0 }, { 60, 1, 60 });
        PhysicsMgr::BuildQuadTree();
        // Ten layers of 5 by 4, with 5 cm between the layers. Box 27, for example, has x = 4, z =
        // 2 and lies in the second layer at 0.85.
        for (int i = 0; i < 200; ++i)
            AddCrate({ i % 5 * 2.0f, 0.3f + i / 20 * 0.55f, i / 5 % 4 * 2.0f });
    }
};

// The first three seconds: at most 3 ms a step.
void StepsFallingBoxes(benchmark::State& state)
{
    Yard yard;
    yard.DropBoxes();
    for (auto _ : state)
        PhysicsMgr::Step(1 / 60.0f);
}
// 180 steps of 1/60 s make the three seconds; more would mix in boxes that have settled.
BENCHMARK(StepsFallingBoxes)->Iterations(180)->Unit(benchmark::kMillisecond);

// At most 0.2 ms a step.
void StepsSleepingBoxes(benchmark::State& state)
{
    Yard yard;
    yard.DropBoxes();
    // Settling is not timed, and is given up after a minute.
    for (int second = 0; second < 60 && yard.CountAwake() > 0; ++second)
        yard.Simulate(1);
    for (auto _ : state)
        PhysicsMgr::Step(1 / 60.0f);
    // Anything but 0 here means that the figure is not one for sleeping boxes.
    state.counters["awake"] = yard.CountAwake();
}
BENCHMARK(StepsSleepingBoxes)->Iterations(3000)->Unit(benchmark::kMillisecond);

// 30 m over hills of 100,000 triangles: at most 10 microseconds.
void CastsARayOverHills(benchmark::State& state)
{
    constexpr int Quads = 224; // along each side, of half a metre
    const auto getGround = [](float x, float z) { return Vec3{ x, std::sin(x / 3) * std::cos(z / 4), z }; };
    CollisionMeshData hills;
    for (float x = 0; x < Quads / 2; x += 0.5f)
        for (float z = 0; z < Quads / 2; z += 0.5f)
            hills.AddTriangle(getGround(x, z), getGround(x, z + 0.5f), getGround(x + 0.5f, z))
                .AddTriangle(getGround(x + 0.5f, z), getGround(x, z + 0.5f), getGround(x + 0.5f, z + 0.5f));
    Yard yard;
    yard.AddStatic(hills);
    PhysicsMgr::BuildQuadTree();

    Dice dice;
    int hits = 0;
    for (auto _ : state)
    {
        // Starting between 30 and 82, a ray of 30 m along the ground stays within the 112 m of the
        // hills.
        const Vec3 start = getGround(dice.Between(30, 82), dice.Between(30, 82)) + WorldUp * 1.5f;
        const Vec3 direction = Flattened(dice.Direction()).Normalized() - WorldUp * dice.Between(0, 0.05f);
        RayQueryResult hit;
        hits += PhysIntersect::RayTest(&hit, start, direction * 30, CELL_ANY, PHYS_ANY);
    }
    state.counters["hits"] = benchmark::Counter(hits, benchmark::Counter::kAvgIterations);
}
BENCHMARK(CastsARayOverHills)->Iterations(200000)->Unit(benchmark::kMicrosecond);
}
