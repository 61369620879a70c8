/*
 * Renders the reflection and refraction maps for the frame's water mesh and draws the surface with
 * them. UpdatePlane derives the world-space plane from the mesh's first triangle and keeps it in
 * s_plane. RenderMaps then draws the scene into the maps that the mesh asks for, clipped at that
 * plane, and DrawSurface binds both maps and draws the mesh. UpdatePlane has to come before
 * RenderMaps, because both the mirrored view and the clipping depend on the plane.
 */
#include "Pfx/Pfx.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"

#include <cstring>

namespace
{
GfxSamplerEntry s_reflection;
GfxSamplerEntry s_refraction;
GfxSamplerEntry s_debugView;
std::int32_t s_normalReflect;
GfxDB s_ring;

Vec4 s_plane; // x, y, z: upwards; a point p lies on it when p . xyz + w is 0

bool IsWaterVisible(const RenderFrameData& frame)
{
    return frame.m_water.m_pMesh &&
           Intersect::FrustumAABB(frame.m_frustum, frame.m_water.m_box) != FRUSTUM_OUTSIDE;
}

// Of the mesh's first triangle; false when there is none.
bool GetCorners(const GfxMesh& mesh, Vec3 corners[3])
{
    const GfxVertexDecl& decl = Gfx::GetVertexDecl(mesh.m_vertexDecl);
    const std::uint16_t stream = decl.m_elements[0].m_stream; // that of the positions
    const auto* const vertices = static_cast<const std::byte*>(mesh.m_streams[stream].m_pData.Get());
    const void* const indices = mesh.m_indices.m_pData;
    if (!vertices || !indices || mesh.m_indices.m_indexCount < 3)
        return false;
    for (int i = 0; i < 3; ++i)
    {
        // Format 1 is read as 32-bit indices and any other as 16-bit.
        const std::uint32_t index = mesh.m_indices.m_format == 1
                                        ? static_cast<const std::uint32_t*>(indices)[i]
                                        : static_cast<const std::uint16_t*>(indices)[i];
        if (index >= mesh.m_vertexCount)
            return false;
        // The position is taken from the very start of the vertex, whatever else the stride
        // covers.
        memcpy(&corners[i], vertices + index * decl.m_strides[stream], sizeof corners[i]);
    }
    return true;
}

// Made for row vectors: a point q becomes q - 2 (q . n + w) n, which is a mirror image only if n
// has length 1. With the plane (0, 1, 0, -2), y 5 becomes -5 + 4 = -1, as far below height 2 as it
// was above.
Matrix44 GetReflection(const Vec4& p)
{
    return { { { 1 - 2 * p.x * p.x, -2 * p.x * p.y, -2 * p.x * p.z, 0 },
               { -2 * p.x * p.y, 1 - 2 * p.y * p.y, -2 * p.y * p.z, 0 },
               { -2 * p.x * p.z, -2 * p.y * p.z, 1 - 2 * p.z * p.z, 0 },
               { -2 * p.x * p.w, -2 * p.y * p.w, -2 * p.z * p.w, 1 } } };
}

// What lies on the upper side of the plane, seen with that view.
void RenderMap(RenderFrameData& frame, RenderTargetSlot target, const Matrix44& view, const Vec4& plane,
               std::uint64_t stateMask)
{
    Gfx::BeginTarget(target);
    Gfx::SetClearValues(0xFF000000, 1);
    Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
    Gfx::SetViewMatrix(view);
    // Culling needs planes made from this view, since the mirrored one sees other meshes than the
    // main camera does.
    FrustumPlane frustum[6];
    Intersect::FrustumFromMatrix(view * frame.m_projection, frustum);
    const MeshPass pass = { .m_stateMask = stateMask,
                            .m_pFrustum = frustum,
                            .m_excludeFlags = GFX_MESH_SHADOW_ONLY | GFX_MESH_DEPTH_ONLY,
                            .m_viewMode = frame.m_settings.m_debugViewMode };
    RenderPasses::RenderSkyBoxMeshes(frame, pass);
    {
        // After the sky, which has a projection of its own.
        Gfx::SetClipPlane(plane);
        const GfxStateScope states({ { r_clipPlaneEnable, 1 }, { r_depthFunc, GFX_CMP_LESSEQUAL } });
        RenderPasses::RenderUnsortedMeshes(frame, pass);
        RenderPasses::RenderDecalMeshes(frame, pass);
        // A named object, so that it lives to the end of the block and covers both the sorted
        // meshes and the effects.
        const Pfx::OtherCameraScope particles(target == RT_REFLECTION);
        RenderPasses::RenderSortedMeshes(frame, pass);
        if (target == RT_REFLECTION && frame.m_settings.m_warpPass)
        {
            VfxMgr::RenderDeferredSortedA(nullptr, false);
            VfxMgr::RenderDeferredSortedB(nullptr, false);
        }
    }
    Gfx::EndTarget(target);
}

void RenderReflection(RenderFrameData& frame)
{
    const GfxPerfScope event("WaterReflectionMap");
    // A mirror turns the faces round.
    const GfxStateScope states({ { r_cullMode, GFX_CULL_CW } });
    // Turned round for this map only; it is set back to 1 below so that later draws don't inherit
    // it.
    float normalReflect = -1;
    Gfx::SetConst(s_normalReflect, &normalReflect);
    // With row vectors the left matrix acts first, so points are mirrored and then viewed. The
    // mask leaves out the cull mode, so that the meshes' own states don't undo the reversed
    // culling.
    RenderMap(frame, RT_REFLECTION, GetReflection(s_plane) * frame.m_view, s_plane,
              StateMaskWithout({ r_cullMode }));
    normalReflect = 1;
    Gfx::SetConst(s_normalReflect, &normalReflect);
}

void RenderRefraction(RenderFrameData& frame)
{
    const GfxPerfScope event("WaterRefractionMap");
    // Turning all four signs keeps the lower side instead: water at height 2 gives (0, -1, 0, 2),
    // for which y 1 yields 1 and y 3 yields -1.
    RenderMap(frame, RT_REFRACTION, frame.m_view, { -s_plane.x, -s_plane.y, -s_plane.z, -s_plane.w }, ~0ull);
}
}

void RenderMgrWater::Init()
{
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_refraction, "g_t_refraction");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_reflection, "g_t_reflection");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_debugView, "g_Tex");
    s_normalReflect = Gfx::RegisterShaderConst("g_NormalReflect", GFX_PARAM_FLOAT, 1);
    s_ring.Init("RenderMgrWater", 5, 3, 4, 4);
    // Level water at height 0, until UpdatePlane finds a triangle.
    s_plane = { 0, 1, 0, 0 };
}

void RenderMgrWater::Term()
{
    s_ring.Term();
}

void RenderMgrWater::UpdatePlane(const RenderFrameData& frame)
{
    const GfxMesh* const mesh = frame.m_water.m_pMesh;
    Vec3 corners[3];
    // Without a usable triangle the plane keeps its last value.
    if (!mesh || !GetCorners(*mesh, corners))
        return;
    const Matrix44 world = mesh->m_local * frame.m_water.m_parent;
    for (Vec3& corner : corners)
        corner = world.TransformPoint(corner);
    // The order of the corners decides which way the normal points. World corners (0, 2, 0), (0,
    // 2, 1) and (1, 2, 0) give (0, 1, 0), and w becomes -2.
    Vec3 normal = (corners[1] - corners[0]).Cross(corners[2] - corners[0]);
    // A triangle with almost no area keeps its tiny normal, which avoids dividing by a length near
    // 0.
    if (normal.Length() >= 0.0001f)
        normal.Normalize();
    s_plane = { normal.x, normal.y, normal.z, -normal.Dot(corners[0]) };
}

void RenderMgrWater::RenderMaps(RenderFrameData& frame)
{
    if (!IsWaterVisible(frame))
        return;
    const std::uint32_t flags = frame.m_water.m_pMesh->m_flags;
    if (flags & (GFX_MESH_SHADOW_ONLY | GFX_MESH_DEPTH_ONLY))
        return;
    RenderMgrGpuTimers::Begin(GPU_TIMER_WATER);
    // The maps have a far plane of their own. This projection is still set on return, so passes
    // that follow have to set the camera again.
    RenderMgrUtils::SetPerspective(frame.m_fieldOfView, frame.m_aspect, frame.m_near,
                                   frame.m_settings.m_waterFar);
    if (flags & GFX_MESH_REFLECTS)
        RenderReflection(frame);
    if (flags & GFX_MESH_REFRACTS)
        RenderRefraction(frame);
    RenderMgrGpuTimers::End(GPU_TIMER_WATER);
}

void RenderMgrWater::DrawSurface(const RenderFrameData& frame)
{
    if (!IsWaterVisible(frame))
        return;
    const GfxPerfScope event("RenderWater");
    // The main pass calls this with depth writes off, and the surface has to write its depth all
    // the same.
    const GfxStateScope states({ { r_depthWriteEnable, 1 } });
    GfxPostProcess::SetTexture(&s_refraction, RenderTargets::GetRecord(RT_REFRACTION));
    GfxPostProcess::SetTexture(&s_reflection, RenderTargets::GetRecord(RT_REFLECTION));
    frame.m_water.m_pMesh->Draw(frame.m_water.m_parent, &frame.m_view);
}

void RenderMgrWater::DrawDebug(const RenderFrameData&)
{
    constexpr float Size = 256;
    GfxStateScope states({ { r_alphaBlendEnable, 0 }, { r_depthTestEnable, 0 }, { r_depthWriteEnable, 0 } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
    float y = static_cast<float>(Gfx::GetBackBufferHeight()) - 300;
    // On a back buffer 1080 high, the refraction map goes to y 780 and the reflection map to y
    // 524.
    for (const RenderTargetSlot target : { RT_REFRACTION, RT_REFLECTION })
    {
        GfxPostProcess::SetTexture(&s_debugView, RenderTargets::GetRecord(target));
        GfxUtils::DrawScreenQuadSimple(s_ring, Size, y, Size, Size);
        y -= Size;
    }
    Gfx::ForgetShaderSelection();
}
