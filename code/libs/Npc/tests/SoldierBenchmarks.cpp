/*
 * Times what soldiers cost per frame in a staged fight with 0, 10 and 32 of them. Three callbacks
 * of each soldier are swapped for wrappers that add their running time to one shared total. Each
 * iteration steps the scene once and hands that total to the benchmark as manual time, so the rest
 * of the frame is not counted.
 */
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <vector>

namespace
{
using Clock = std::chrono::steady_clock;

// What is measured is the time in the soldiers' own passes.
EntityCallbacks s_soldier;
// Summed over the soldiers' three passes in one frame; the loop sets it to zero before each step.
Clock::duration s_spent;

template<auto Pass>
void MeasurePass(void* soldier)
{
    const Clock::time_point start = Clock::now();
    (s_soldier.*Pass)(soldier);
    s_spent += Clock::now() - start;
}

// Low walls all over the yard, and every other soldier is one who takes cover.
void Describe(Location& yard, int count)
{
    yard.Floor(60, 60).Hero({});
    // The distances grow from 7 to 25.4, so the walls stay on a floor that reaches 30 each way.
    for (int i = 0; i < 24; ++i)
        yard.Wall(RotateAboutVertical({ 0, 0, 7 + i * 0.8f }, i * 1.1f), { 3, 1, 0.4f });
    AddNavigation(yard.m_pack, yard.m_level, "yard", { { -30, -1, -30 }, { 30, 2.5f, 30 }, {} });
    constexpr const char* Types[] = { "Cover",      "Dueler", "Cover",         "EliteDueler",
                                      "EliteCover", "Sniper", "HeavyMGMobile", "Vexholt" };
    std::vector<std::string> names;
    for (int i = 0; i < count; ++i)
    {
        names.push_back("Soldier " + std::to_string(i));
        AddSoldier(yard.m_pack, yard.m_level, names.back(), Types[i % std::size(Types)],
                   RotateAboutVertical({ 0, 0, 14.0f + i % 3 * 4 }, i * 0.6f));
    }
    yard.Entity("Squad", "Squad").SetItems("Member", names);
}

// Their searches for cover and ways included. Ten should take at most 1 ms, and 32, the most there can be, 3
// ms.
void SoldiersFight(benchmark::State& state)
{
    Location yard;
    Describe(yard, state.range(0));
    Scene::Start();
    Scene::Enter(yard);
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (IsEntityOfType<Grimcloak2>(entry))
        {
            EntityCallbacks& callbacks = Soldier::Of(entry.m_pData).m_callbacks;
            // The copy has to come before the three assignments: taken after them, it would hold
            // the wrappers, and MeasurePass would call itself without end.
            s_soldier = callbacks;
            callbacks.m_pfnUpdate = MeasurePass<&EntityCallbacks::m_pfnUpdate>;
            callbacks.m_pfnPostAnimUpdate = MeasurePass<&EntityCallbacks::m_pfnPostAnimUpdate>;
            callbacks.m_pfnPostPhysicsUpdate = MeasurePass<&EntityCallbacks::m_pfnPostPhysicsUpdate>;
        }
    std::vector<double> frames;
    for (auto _ : state)
    {
        s_spent = {};
        // Refilled each frame, so that wounds don't add up over 1500 steps and end the fight
        // early.
        PlayerMgr::GetCurrentPlayer()->m_health = 1000;
        Scene::Step();
        const double seconds = std::chrono::duration<double>(s_spent).count();
        state.SetIterationTime(seconds);
        frames.push_back(seconds * 1000);
    }
    std::ranges::sort(frames);
    // The frames are sorted, so with 1500 of them this is index 1425, and 75 frames are as slow or
    // slower.
    state.counters["95%"] = frames[frames.size() * 95 / 100];
    state.counters["99%"] = frames[frames.size() * 99 / 100];
    Scene::Leave();
}
BENCHMARK(SoldiersFight)
    ->Arg(0)
    ->Arg(10)
    ->Arg(32)
    ->Iterations(1500)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}
