/*
 * Times the entity passes of a frame over a thousand barrels at rest. The yard is filled first and
 * runs until no body is awake, so that the settling stays out of the measured loop.
 */
#include "Entity/Clutter.h"
#include "Physics/PhysObj.h"
#include "SampleData/Content/Props.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// The three passes of a frame: at most 0.5 ms.
void PassesOverRestingProps(benchmark::State& state)
{
    constexpr int Count = 1000;
    const auto getName = [](int index) { return "Barrel" + std::to_string(index); };
    Location yard;
    yard.Floor(100, 100);
    // Rows of 32, two units apart: barrel 33 stands at x = -30, z = -30.
    for (int i = 0; i < Count; ++i)
        AddBarrel(yard.m_pack, yard.m_level, getName(i), { i % 32 * 2.0f - 32, 0, i / 32 * 2.0f - 32 });
    Scene::Start();
    Scene::Enter(yard);
    const auto countAwake = [&]
    {
        int awake = 0;
        for (int i = 0; i < Count; ++i)
            awake += Scene::Find<Clutter>(getName(i).c_str())->m_pBody->m_pBody->m_awake;
        return awake;
    };
    Scene::RunUntil([&] { return countAwake() == 0; }, 30);

    for (auto _ : state)
    {
        EntityMgr::Update();
        EntityMgr::PostAnimUpdate();
        EntityMgr::PostPhysicsUpdate();
    }
    // Tells whether bodies were awake at the end of the timing.
    state.counters["awake"] = countAwake();
    Scene::Leave();
}
BENCHMARK(PassesOverRestingProps)->Iterations(2000)->Unit(benchmark::kMillisecond);
}
