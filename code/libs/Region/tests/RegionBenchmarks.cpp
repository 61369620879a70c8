/*
 * Measures RegionMgr::Update alone: the scene is built and left outside the timed loop. Types go
 * by i % 4 and shapes by i % 3, so all twelve pairs occur.
 */
#include "Region/RegionMgr.h"
#include "SampleData/Content/Regions.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// A frame's share; it should stay below 0.5 ms. Half of them watch the hero, the others 32 entities.
void Updates500Regions(benchmark::State& state)
{
    constexpr const char* Types[] = { "EventRegion", "Region_None", "Region_AudioTrigger", "Region_NoCover" };
    constexpr const char* Shapes[] = { "Box", "Sphere", "Cylinder" };
    // Rows of 25, 2 apart: 0 gives (-24, -20) and 499 gives (24, 18) for x and z. Walker 31 takes
    // place 465, so each walker starts at a region's place.
    const auto getPlace = [](int i) { return Vec3{ i % 25 * 2 - 24.0f, 0, i / 25 * 2 - 20.0f }; };

    Scene::Start();
    Location yard;
    yard.Floor(60, 60).Hero({});
    for (int i = 0; i < 32; ++i)
        yard.Entity("Walker" + std::to_string(i), "Locator", getPlace(i * 15));
    for (int i = 0; i < 500; ++i)
    {
        LevelData::Node& region =
            AddRegion(yard.m_level, "Region" + std::to_string(i), Types[i % 4], getPlace(i));
        AddEvent(region.Change("Type", Shapes[i % 3]).Change("StartActive", true), "ON_ENTER", "EnableDOF");
        if (i >= 250)
            region.Change("TriggeredBy", "Walker" + std::to_string(i % 32));
    }
    Scene::Enter(yard);
    for (auto _ : state)
        RegionMgr::Update();
    Scene::Leave();
}
BENCHMARK(Updates500Regions)->Unit(benchmark::kMicrosecond);
}
