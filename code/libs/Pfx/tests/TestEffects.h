/*
 * Gives a test fixture effects of its own and a clock to run them by. Load writes an effect
 * description to a pack file, reads it back through the stream manager and returns the definition
 * that OnLoad caught; Start and Update then take it through time. The pools have to be set up
 * before the first Start. Definitions belong to the loaded packs and end with KillAll, so they
 * must not be kept beyond it.
 */
#pragma once

#include "Base/StreamMgr.h"
#include "Pfx/src/PfxLocal.h"
#include "SampleData/Formats/EffectData.h"
#include "tests/support/Near.h"
#include "tests/support/TestFolder.h"

#include <cmath>
#include <gtest/gtest.h>
#include <vector>

// Runs effects of a test's own, out of a pack but without their materials. Times are seconds from the start.
class TestEffects
{
public:
    // In microseconds. Starting well above zero leaves room for times before the start, such as
    // At(-0.2), in an unsigned clock.
    static constexpr std::uint64_t Origin = 100'000'000;

    static PfxClocks At(double seconds)
    {
        const std::uint64_t time = Origin + std::llround(seconds * 1e6);
        return { time, time };
    }

    // With whatever else the pack holds.
    const PfxEffectDefinition* Load(const EffectData& data, PackWriter pack = {})
    {
        const std::string name = "effect" + std::to_string(m_packs.size());
        data.Write(pack, name);
        const TestFolder folder;
        // The callback carries no context of its own, so the result passes through the static
        // s_loaded. It is registered only around the load.
        StreamMgr::RegisterLoadCallback(RESTYPE_EFFECT_DEFINITION, OnLoad);
        m_packs.push_back(
            StreamMgr::LoadFile(folder.Write(name + ".bin", pack.Write()).c_str(), 0, HEAP_LOCATION_BIN));
        StreamMgr::UnregisterLoadCallback(RESTYPE_EFFECT_DEFINITION, OnLoad);
        return s_loaded;
    }

    static PfxEffect* Start(const PfxEffectDefinition* definition)
    {
        PfxEffect* const effect = Pfx::CreateEffect(definition);
        Pfx::StartEffect(effect, At(0));
        return effect;
    }
    PfxEffect* Start(const EffectData& data) { return Start(Load(data)); }

    static void Update(std::initializer_list<double> times)
    {
        for (const double time : times)
            Pfx::UpdateEffects(At(time), nullptr, false, 0);
    }
    // In tenths of a second, with both ends.
    static void Run(double from, double to)
    {
        // The slack keeps the last step in, although repeated adding of 0.1 is not exact.
        for (double time = from; time < to + 0.01; time += 0.1)
            Update({ time });
    }

    // Of its first emitter, if it has any, the oldest first.
    static std::vector<PfxParticle*> GetParticles(const PfxEffect* effect)
    {
        std::vector<PfxParticle*> particles;
        if (!effect->m_pFirstEmitter)
            return particles;
        for (PfxParticle* particle : Pfx::GetParticles(effect->m_pFirstEmitter))
            particles.insert(particles.begin(), particle);
        return particles;
    }

    // Every record must then be back in its pool.
    void KillAll()
    {
        // Effects go before the packs below, since they use the definitions in them. The loop
        // frees the record it stands on, which the pool's iteration has to allow.
        for (PfxEffect* effect : Pfx::g_pools.m_effects)
            Pfx::KillEffect(effect);
        EXPECT_EQ(Pfx::g_pools.m_emitters.GetCount(), 0);
        EXPECT_EQ(Pfx::g_pools.m_particles.GetCount(), 0);
        EXPECT_EQ(Pfx::g_pools.m_matrices.GetCount(), 0);
        EXPECT_EQ(Pfx::g_pools.m_lights.GetCount(), 0);
        EXPECT_EQ(m_system.m_countedEffects, 0u);
        for (; !m_packs.empty(); m_packs.pop_back())
            StreamMgr::Unload(m_packs.back());
    }

    PfxSystem m_system = { .m_heap = HEAP_LOCATION };

private:
    static void OnLoad(GDBResType, const char*, void* data, int)
    {
        s_loaded = static_cast<PfxEffectDefinition*>(data);
        Pfx::FixUpEffectDefinition(s_loaded, nullptr);
    }

    static inline PfxEffectDefinition* s_loaded;
    std::vector<StreamPack*> m_packs;
};
