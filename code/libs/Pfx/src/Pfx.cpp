/*
 * Brings up the particle system's pools, then its rendering and lens flares, and takes them down
 * in the reverse order. The pools and the system pointer are shared through the namespace. The
 * caller's record must stay in place until TermPools, since the pools are given the addresses of
 * its peak counters.
 */
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"

Pfx::Pools Pfx::g_pools;
PfxSystem* Pfx::g_pSystem;

// Resets the caller's record to its defaults except for the heap, which must therefore be set
// beforehand.
void Pfx::InitPools(PfxSystem* system)
{
    *system = { .m_heap = system->m_heap, .m_maxCountedEffects = PfxSystem::MaxEffects };
    g_pSystem = system;

    g_pools.m_particles.Init("Pfx:PfxParticles", "Pfx:PfxParticlesFree", "Pfx:PfxParticlesUsed",
                             Pools::MaxParticles, &system->m_peakParticles);
    g_pools.m_emitters.Init("Pfx:PfxEmitters", "Pfx:PfxEmittersFree", "Pfx:PfxEmittersUsed", 4096,
                            &system->m_peakEmitters);
    g_pools.m_blendParams.Init("Pfx:PfxEmitterBlendParams", "Pfx:PfxEmitterBlendParamsFree", 2048);
    g_pools.m_animCtrls.Init("Pfx:PfxEmitterAnimCtrls", "Pfx:PfxEmitterAnimCtrlFree", 2048);
    g_pools.m_animOutputs.Init("Pfx:PfxEmitterAnimOutputs", "Pfx:PfxEmitterAnimOutputFree", 2048);
    g_pools.m_matrices.Init("Pfx:PfxMatrices", "Pfx:PfxMatricesFree", "Pfx:PfxMatricesUsed", 4096,
                            &system->m_peakMatrices);
    g_pools.m_lights.Init("Pfx:PfxLights", "Pfx:PfxLightsFree", "Pfx:PfxLightsUsed", 1024,
                          &system->m_peakLights);
    g_pools.m_effects.Init("Pfx:PfxEffects", "Pfx:PfxEffectsFree", "Pfx:PfxEffectsUsed",
                           PfxSystem::MaxEffects, &system->m_peakEffects);
}

void Pfx::TermPools()
{
    g_pools.m_particles.Term();
    g_pools.m_emitters.Term();
    g_pools.m_blendParams.Term();
    g_pools.m_animCtrls.Term();
    g_pools.m_animOutputs.Term();
    g_pools.m_matrices.Term();
    g_pools.m_lights.Term();
    g_pools.m_effects.Term();
    g_pSystem = nullptr;
}

void Pfx::Init(PfxSystem* system)
{
    InitPools(system);
    InitRender();
    InitLensFlares();
}

void Pfx::Term()
{
    TermLensFlares(); // while their effects are there
    TermRender();
    TermPools();
}

bool Pfx::IsInitialised()
{
    // The effects pool is the last that InitPools sets up, so it answers for the others, but not
    // for rendering or lens flares, which Init starts afterwards.
    return g_pools.m_effects.IsInitialised();
}
