#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/NavSurvey.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// Frames that are not drawn, with and without twenty creatures of mixed kinds that fight the hero: the
// difference of the column "CPU" should stay below 1.5 ms.
void FightsCreatures(benchmark::State& state)
{
    constexpr const char* Kinds[] = { "Wraithel", "Pixlet", "SmallSpider", "BigSpider", "Troll" };
    const int count = state.range(0);
    Location yard;
    yard.Floor(60, 60).Hero({});
    AddNavigation(yard.m_pack, yard.m_level, "yard", { { -30, -1, -30 }, { 30, 4, 30 }, {} });
    AddEffects(yard.m_pack);
    for (int i = 0; i < count; ++i)
        AddCreature(yard.m_pack, yard.m_level, Kinds[i % std::size(Kinds)], "Creature" + std::to_string(i),
                    { i % 5 * 5.0f - 10, 0.5f, i / 5 * 3.0f + 5 }, 180);
    Scene::Start();
    Scene::Enter(yard);
    PlayerMgr::GetCurrentPlayer()->m_invulnerable = true;
    Scene::Run(2);
    for (auto _ : state)
        Scene::Step();
    Scene::Leave();
}
BENCHMARK(FightsCreatures)->Arg(0)->Arg(20)->Iterations(1000)->Unit(benchmark::kMillisecond);
}
