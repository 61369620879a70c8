/*
 * Times the spell manager's three per-frame passes with its pool refilled at intervals, in a yard
 * with walls and fighters. Every 30 frames the pool is emptied and a full set of bolts is launched
 * in a fan, and a scene step runs before each measurement. Only the three passes count towards the
 * reported time.
 */
#include "Spells/SpellsMgr.h"
#include "Spells/tests/Fighter.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace
{
// Outwards from the middle, over the soldiers' heads.
void FillPoolWithBolts()
{
    // Makes room first, for the loop below casts as many spells as the pool holds.
    SpellsMgr::TerminateAllSpells();
    Matrix44 wand = MatrixIdentity;
    wand.SetTranslation({ 0, 2, 0 });
    for (int i = 0; i < SpellsMgr::MaxSpells; ++i)
    {
        const Vec3 direction = RotateAboutVertical({ 0, 0, 1 }, i * 0.05f);
        GDBHandle spell;
        SpellsMgr::CastTorpex(&spell, SpellsMgr::FindSpellData("Torpex_Dallin", SPELL_TORPEX),
                              { .m_aim = { &wand, &wand, &direction } });
        SpellsMgr::LaunchSpell(&spell);
    }
}

// The three passes, with an effect on each shot. It should take at most 1 ms.
void FliesAFullPoolOfSpells(benchmark::State& state)
{
    constexpr int FramesInFlight = 60;
    Location yard;
    yard.Floor(100, 100).Hero({ 0, 0, -3 });
    for (int i = 0; i < 24; ++i)
        yard.Wall(RotateAboutVertical({ 0, 0, 10.0f + i }, i), { 3, 1.5f, 1 });
    Scene::Start();
    Scene::Enter(yard);
    for (int i = 0; i < 24; ++i)
        Fighter::Spawn(RotateAboutVertical({ 0, 0, 8.0f + i }, 2 * i));

    int frame = 0;
    for (auto _ : state)
    {
        // The old value of frame is tested, so frame 0 fills the pool before anything is timed;
        // 600 iterations refill it 20 times, at 0, 30, 60 and so on to 570.
        if (frame++ % (FramesInFlight / 2) == 0)
            FillPoolWithBolts();
        Scene::Step(); // which takes the commands for their effects away
        const auto start = std::chrono::steady_clock::now();
        SpellsMgr::Update();
        SpellsMgr::UpdateAfterMissions();
        SpellsMgr::LateUpdate();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    int shots = 0;
    // Counts the shots still there 30 updates after the last refill.
    for (const LiveSpell& spell : SpellsMgr::GetSpells())
        shots += spell.m_shotCount;
    state.counters["shots"] = shots;
    Scene::Leave();
}
BENCHMARK(FliesAFullPoolOfSpells)->Iterations(600)->UseManualTime()->Unit(benchmark::kMillisecond);
}
