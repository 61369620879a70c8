#include "Player/PlayerMgr.h"
#include "tests/scene/Machine.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// Whole frames in a room of the castle, drawn, while the hero throws fire at what is ahead. The column "CPU"
// is the main thread's share, without its waits; it should stay below 3 ms. It is too high by the mixing of
// the sound, which only a scene does on that thread.
void PlaysAFrame(benchmark::State& state, Vec3 place)
{
    Scene::Start();
    Scene::Enter();
    PlayerMgr::GetFirstPlayer()->m_worldMatrix.SetTranslation(place);
    Scene::Press('4');
    Scene::Run(1);
    Machine::SetDrawing(true);
    for (bool isDown = false; auto _ : state)
    {
        Machine::SetMouseButton(static_cast<int>(MouseButton::Left), isDown = !isDown);
        Scene::Step();
    }
    Machine::SetDrawing(false);
    Scene::Leave();
}

void ForFourSeconds(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Iterations(200)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(PlaysAFrame, gatehouse, { 0, 0, 8 })->Apply(ForFourSeconds);
BENCHMARK_CAPTURE(PlaysAFrame, storeroom, { -1.5f, 0, 27 })->Apply(ForFourSeconds); // all its crates burst
BENCHMARK_CAPTURE(PlaysAFrame, corridor, { 0, 0, 42 })->Apply(ForFourSeconds);
BENCHMARK_CAPTURE(PlaysAFrame, ramparts, { 0, 0, 97 })->Apply(ForFourSeconds);
BENCHMARK_CAPTURE(PlaysAFrame, court, { 0, 0, 140 })->Apply(ForFourSeconds);
}
