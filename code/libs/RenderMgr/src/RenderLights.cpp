/*
 * Makes lights, registers them in the GameDB under their type, and copies the enabled ones into
 * the frame being filled. CollectLightRenderData finds lights by walking the database, so one that
 * is taken out of it is no longer collected, though its memory stays. Two point lights with fixed
 * names are kept in s_globalLights; they must be created before the functions that take them out,
 * put them back or return them are called.
 */
#include "RenderMgr/src/RenderMgrLocal.h"

#include <cmath>

namespace
{
RenderPointLight* s_globalLights[2];
constexpr const char* GlobalLightNames[] = { "g_light1", "g_light2" };

void AddToGameDB(GDBHandle* handle, GDBResType type, const char* name, void* data)
{
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(type, fullName, sizeof fullName, name);
    GameDB::Add(handle, type, fullName, data);
}

template<class Light>
Light* Create(MemHeapId heap, const char* name, GDBResType type, const char* tag)
{
    Light* const light = static_cast<Light*>(MemMgr::Alloc(16, sizeof(Light), tag, heap));
    *light = {};
    // After the reset, which would clear it. Destroy needs it to free the light from the heap that
    // it came from.
    light->m_heap = heap;
    AddToGameDB(&light->m_handle, type, name, light);
    return light;
}

template<class Light>
void Destroy(Light* light)
{
    // First the entry, which points to the light, then the memory.
    GameDB::Remove(&light->m_handle);
    MemMgr::Free(light, light->m_heap);
}

template<class Values>
void Collect(GDBResType type, PooledList<Values>& lights)
{
    // The list holds values, so changes to a light after this don't reach the frame.
    for (const GDBEntry& entry : GameDB::GetEntries(type))
        if (const auto* light = static_cast<const RenderLight<Values>*>(entry.m_pData); light->m_enabled)
            lights.PushBack(*light);
}
}

RenderPointLight* RenderMgr::CreatePointLight(MemHeapId heap, const char* name)
{
    return Create<RenderPointLight>(heap, name, RESTYPE_POINTLIGHT, "RenderMgr::CreatePointLight");
}

RenderSpotLight* RenderMgr::CreateSpotLight(MemHeapId heap, const char* name)
{
    return Create<RenderSpotLight>(heap, name, RESTYPE_SPOTLIGHT, "RenderMgr::CreateSpotLight");
}

RenderStripLight* RenderMgr::CreateStripLight(MemHeapId heap, const char* name)
{
    return Create<RenderStripLight>(heap, name, RESTYPE_STRIPLIGHT, "RenderMgr::CreateStripLight");
}

void RenderMgr::DestroyPointLight(RenderPointLight* light)
{
    Destroy(light);
}

void RenderMgr::DestroySpotLight(RenderSpotLight* light)
{
    Destroy(light);
}

void RenderMgr::DestroyStripLight(RenderStripLight* light)
{
    Destroy(light);
}

void RenderMgr::SetSpotLightDefaults(RenderSpotLight* light)
{
    light->m_position = {};
    light->m_direction = { 0, -1, 0, 0 };
    light->m_range = 1;
    // The angles are pi/16 and pi/12, that is 11.25 and 15 degrees. The inner cosine is the larger
    // one, about 0.981 against 0.966.
    light->m_cosInnerAngle = std::cos(0.19634955f);
    light->m_cosOuterAngle = std::cos(0.2617994f);
    light->m_colour = { 1, 1, 1, 0 };
}

void RenderLights::CreateStaticPointLights()
{
    for (int i = 0; i < 2; ++i)
        s_globalLights[i] = Create<RenderPointLight>(HEAP_MAIN, GlobalLightNames[i], RESTYPE_POINTLIGHT,
                                                     "RenderMgr::CreateStaticPointLight");
}

void RenderLights::DestroyStaticPointLights()
{
    for (RenderPointLight*& light : s_globalLights)
    {
        Destroy(light);
        light = nullptr;
    }
}

RenderPointLight* RenderLights::GetGlobalLight(int index)
{
    return s_globalLights[index];
}

void RenderMgr::RemoveGlobalLights()
{
    // The lights and s_globalLights stay, so AddGlobalLights can enter the same objects again.
    for (RenderPointLight* light : s_globalLights)
        GameDB::Remove(&light->m_handle);
}

void RenderMgr::AddGlobalLights()
{
    for (int i = 0; i < 2; ++i)
        AddToGameDB(&s_globalLights[i]->m_handle, RESTYPE_POINTLIGHT, GlobalLightNames[i], s_globalLights[i]);
}

void RenderLights::CollectLightRenderData(RenderFrameData& frame)
{
    Collect(RESTYPE_DIRLIGHT, frame.m_lstDirLights);
    Collect(RESTYPE_POINTLIGHT, frame.m_lstPointLights);
    Collect(RESTYPE_SPOTLIGHT, frame.m_lstSpotLights);
    Collect(RESTYPE_STRIPLIGHT, frame.m_lstStripLights);
}
