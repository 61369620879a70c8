/*
 * Ties the lights of effects to the game's own through optional callbacks. Attaching takes a light
 * from the pool, asks the game for a handle and samples the keys; updating passes handle, owner
 * and values on; detaching hands the handle back and frees the rest. An owner holds just its first
 * light, and the others follow it in the pool.
 */
#include "Pfx/src/PfxLocal.h"

void Pfx::AttachLight(void* owner, PfxLight** first, const PfxLightDefinition& source, float blend)
{
    if (source.m_flags & PFX_LIGHT_DISABLED)
        return;
    // Taken next to the owner's first light, because NextOfOwner ends a run at the first light of
    // another owner.
    PfxLight* const light = g_pools.m_lights.Take(*first);
    if (!light)
        return;
    *first = light;
    *light = { .m_pSource = &source, .m_pOwner = owner };
    if (g_pSystem->m_pfnOnLightCreate)
        light->m_pHandle = g_pSystem->m_pfnOnLightCreate(source, g_pSystem->m_heap);

    // With fewer than two keys m_pParams stays null, and the update callback is passed that null.
    if (const std::span<const PfxLightParams> keys = source.m_keys.Get(); keys.size() >= 2)
    {
        light->m_pParams = static_cast<PfxLightParams*>(
            MemMgr::Alloc(16, sizeof(PfxLightParams), "PfxLightParams", g_pSystem->m_heap));
        *light->m_pParams = keys[0]; // for the value that is not blended
        SampleLightKeys(source, blend, light->m_pParams);
    }
}

void Pfx::DetachLights(PfxLight** first)
{
    for (PfxLight* light : PfxRun<PfxLight, NextOfOwner>(*first))
    {
        if (g_pSystem->m_pfnOnLightRelease)
            g_pSystem->m_pfnOnLightRelease(light->m_pHandle, *light->m_pSource);
        if (light->m_pParams)
            MemMgr::Free(light->m_pParams, g_pSystem->m_heap);
        g_pools.m_lights.Give(light);
    }
    *first = nullptr;
}

void Pfx::UpdateLights()
{
    if (g_pSystem->m_pfnOnLightUpdate)
        for (const PfxLight* light : g_pools.m_lights)
            g_pSystem->m_pfnOnLightUpdate(light->m_pHandle, light->m_pOwner, *light->m_pSource,
                                          light->m_pParams);
}
