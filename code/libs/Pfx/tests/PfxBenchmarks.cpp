/*
 * Measures one frame of particle work, a step and a build, on 64 fountains of three layers. The
 * scene is first run until the particle records are spread about, and the loop then calls the
 * particle functions directly in the order of a frame: update, reset of the slot, build. Counters
 * report how many particles and quads there were at the end and by how much memory grew.
 */
#include "Pfx/PfxVB.h"
#include "Pfx/src/PfxLocal.h"
#include "RenderMgr/RenderFrameData.h"
#include "RenderMgr/RenderMgr.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/EffectData.h"
#include "Vfx/VfxMgr.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int EffectCount = 64;

// A mixture as a fight has it. The slot has room for the quads of half the pool, and is filled.
EffectData MakeFountain()
{
    EffectData fountain;
    fountain.AddLayer("fx_spark")
        .InWorld()
        .As(PFX_MOTION_QUADS)
        .Rate(100)
        .Life(0.8f, 1.2f)
        .Scatter(3)
        .Drag(1)
        .Gravity(1);
    fountain.AddLayer("fx_puffs")
        .InWorld()
        .Flipbook(2, 2)
        .Spin(2)
        .Rate(80)
        .Life(0.8f, 1.2f)
        .Scatter(1)
        .Grow(1)
        .Colours({ 0xFFFFD880, 0xE0FF8A28, 0x00802008 });
    fountain.AddLayer("fx_glow").Rate(90).Life(0.8f, 1.2f).Scatter(1).Fade(0.2f, 0.5f);
    return fountain;
}

// It should take at most 3 ms.
void StepsAndBuildsAFullPool(benchmark::State& state)
{
    Location yard;
    yard.Floor(20, 20);
    AddEffects(yard.m_pack);
    MakeFountain().Write(yard.m_pack, "fountain");
    // A grid of 8 by 8, seen from a camera at the origin: effect 9 stands at x -3, z 21.
    for (int i = 0; i < EffectCount; ++i)
        PlaceEffect(yard.m_level, "Fountain" + std::to_string(i), "fountain",
                    { i % 8 - 4.0f, 1, i / 8 + 20.0f });
    Scene::Start();
    Scene::Enter(yard);
    RenderMgr::SetCameraMatrix(MatrixIdentity);
    Scene::Run(5); // the records have been shuffled
    VfxMgr::WaitUntilIdle();

    std::uint64_t time = RenderMgr::GetDrawFrame().m_gameTime;
    // Taken after the warm-up, so that the counter shows just what has been allocated and kept
    // since.
    const std::uint32_t used = MemMgr::GetUsed(HEAP_MAIN) + MemMgr::GetUsed(HEAP_LOCATION);
    for (auto _ : state)
    {
        time += 33'333;
        Pfx::UpdateEffects({ time, time }, nullptr, false, 0);
        Pfx::BeginRenderFrame();
        Pfx::PrepareRender(0);
    }
    state.counters["particles"] = Pfx::g_pools.m_particles.GetCount();
    // A quad takes six indices, and this is the last build alone, as BeginRenderFrame resets the
    // count.
    state.counters["quads"] = Pfx::GetBuildSlot().m_indexCount / 6;
    state.counters["allocated"] = MemMgr::GetUsed(HEAP_MAIN) + MemMgr::GetUsed(HEAP_LOCATION) - used;
    VfxMgr::SignalIdle();
    Scene::Leave();
}
BENCHMARK(StepsAndBuildsAFullPool)->Iterations(1000)->Unit(benchmark::kMillisecond);
}
