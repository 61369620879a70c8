// Bodies for what others call already, until the passes and models are here.
#include "RenderMgr/GfxVfxRenderCallback.h"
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
    // GameDB already knows the model by this handle when CreateModel calls Init. The reset would
    // wipe it, and FreeModel needs it later to remove the entry.
    const GDBHandle handle = m_handle;
    *this = {};
    m_handle = handle;
    m_sheen = -1;
    m_world = MatrixIdentity;
    // -1 marks a living model. FreeModels acts on values above 0 and the texture streamer skips
    // those from 0 up, so the 0 left by the reset would shut the model out of streaming.
    m_releaseCountdown = -1;
    m_cullByFrustum = m_allowForcedShaderLOD = m_visible = m_updateEnabled = true;
    m_boundsCountdown = 2;
    m_culled = 1;
}
void RenderMgrModel::SetMesh(const char*) {}
void RenderMgrModel::AttachMeshSet(const GDBHandle&) {}
void RenderMgrModel::SetWrinkleAnim(const char*) {}
void RenderMgrModel::AttachWrinkleAnim(WrinkleAnim*) {}
// Replaces the identity matrix that Init put there.
void RenderMgrModel::SetTransform(const Matrix44& world)
{
    m_world = world;
}
void RenderMgrModel::Update(std::uint64_t) {}
void RenderMgrModel::GetMeshData(const char**) const {}
void RenderMgrModel::Term() {}
