// Bodies for what others call already, until the passes and models are here.
#include "RenderMgr/GfxVfxRenderCallback.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"

void RenderPasses::Init() {}
void RenderPasses::Term() {}
void RenderPasses::PrepareFrame(RenderFrameData&) {}
void RenderPasses::RenderFramePasses(RenderFrameData&) {}
void RenderPasses::ReleaseFrameData(RenderFrameData&) {}
void RenderPasses::RenderSkyBoxMeshes(RenderFrameData&, const MeshPass&) {}
void RenderPasses::RenderUnsortedMeshes(RenderFrameData&, const MeshPass&) {}
void RenderPasses::RenderDecalMeshes(RenderFrameData&, const MeshPass&) {}
void RenderPasses::RenderSortedMeshes(RenderFrameData&, const MeshPass&) {}

bool GfxVfxRenderCallback::RenderGroups(int, int)
{
    return false;
}

void RenderMgrModel::Init()
{
    const GDBHandle handle = m_handle;
    *this = {};
    m_handle = handle;
    m_sheen = -1;
    m_world = MatrixIdentity;
    m_releaseCountdown = -1;
    m_cullByFrustum = m_allowForcedShaderLOD = m_visible = m_updateEnabled = true;
    m_boundsCountdown = 2;
    m_culled = 1;
}
void RenderMgrModel::SetMesh(const char*) {}
void RenderMgrModel::AttachMeshSet(const GDBHandle&) {}
void RenderMgrModel::SetWrinkleAnim(const char*) {}
void RenderMgrModel::AttachWrinkleAnim(WrinkleAnim*) {}
void RenderMgrModel::SetTransform(const Matrix44& world)
{
    m_world = world;
}
void RenderMgrModel::Update(std::uint64_t) {}
void RenderMgrModel::GetMeshData(const char**) const {}
void RenderMgrModel::Term() {}

void RenderMgr::ApplyQualitySettings() {}
RenderMgrModel* RenderMgr::CreateModel(const char*)
{
    RenderMgrModel* model = static_cast<RenderMgrModel*>(
        MemMgr::Alloc(16, sizeof(RenderMgrModel), "RenderMgr:Model", HEAP_LOCATION));
    model->Init();
    return model;
}
void RenderMgr::FreeReleasedModels() {}

template<class Light>
static Light* CreateLight(MemHeapId heap)
{
    Light* light = static_cast<Light*>(MemMgr::Alloc(16, sizeof(Light), "RenderMgr::CreateLight", heap));
    *light = {};
    light->m_heap = heap;
    return light;
}
RenderPointLight* RenderMgr::CreatePointLight(MemHeapId heap, const char*)
{
    return CreateLight<RenderPointLight>(heap);
}
RenderSpotLight* RenderMgr::CreateSpotLight(MemHeapId heap, const char*)
{
    return CreateLight<RenderSpotLight>(heap);
}
RenderStripLight* RenderMgr::CreateStripLight(MemHeapId heap, const char*)
{
    return CreateLight<RenderStripLight>(heap);
}
void RenderMgr::DestroyPointLight(RenderPointLight* light)
{
    MemMgr::Free(light, light->m_heap);
}
void RenderMgr::DestroySpotLight(RenderSpotLight* light)
{
    MemMgr::Free(light, light->m_heap);
}
void RenderMgr::DestroyStripLight(RenderStripLight* light)
{
    MemMgr::Free(light, light->m_heap);
}
void RenderMgr::SetSpotLightDefaults(RenderSpotLight*) {}
void RenderMgr::AddGlobalLights() {}
void RenderMgr::RemoveGlobalLights() {}
void RenderMgr::OnMeshLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnMeshUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnMeshCompact(GDBResType, const char*, void*, int, const DataMove*) {}
void RenderMgr::OnTextureLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnTextureUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnTextureCompact(GDBResType, const char*, void*, int, const DataMove*) {}
void RenderMgr::OnLightAnimLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnLightAnimUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnShaderSetLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnShaderSetUnload(GDBResType, const char*, void*, int) {}

void RenderTargets::InstallHooks() {}
GfxTexture* RenderTargets::GetRecord(std::int32_t)
{
    return nullptr;
}
bool RenderTargets::GetRect(std::int32_t, std::uint32_t, GfxRect*, bool*)
{
    return false;
}
bool RenderTargets::IsMultisampled()
{
    return false;
}

void RenderMgrComms::LoadLocationRenderInfos() {}
void RenderMgrComms::SetCurentRenderInfo(std::int32_t, float) {}
std::int32_t RenderMgrComms::GetCurrentRenderInfo()
{
    return -1;
}
void RenderMgrComms::LoadRenderParameters(std::size_t, const char*) {}
GfxTexture* RenderMgrComms::GetTextureParam(const char*)
{
    return nullptr;
}
