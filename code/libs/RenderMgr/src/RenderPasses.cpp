/*
 * Runs the passes that turn one frame's mesh lists and settings into an image. After Init, each
 * frame goes through PrepareFrame, which sorts the lists and sets the frame's constants, and then
 * RenderFramePasses. The world is drawn as water maps, shadows, optional normals and lights,
 * depth, the forward pass, particles, distortion and post-processing, each step using what earlier
 * ones left in targets or shader constants. The hooks and debug views come last and run even when
 * the world is switched off. Device state carries over from pass to pass, so the order of the
 * state changes matters as much as that of the draws.
 */
#include "AnimMgr/AnimMgr.h"
#include "Pfx/Pfx.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/GfxVfxRenderCallback.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxHDR.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxParticleComposite.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxShadow.h"
#include "gfx/GfxSheen.h"

#include <cmath>

namespace
{
// Both hooks may be null, and Init clears them, so they have to be set after it.
RenderMgr::VideoHook s_videoHook;
RenderMgr::FrontEndHook s_frontEndHook;

// Collects debug shapes, also from callers of GetDebugSet, until RenderDebugViews draws them over
// the finished image.
GfxUtils s_debugSet;
GfxSamplerEntry s_source; // of the image that is copied

struct
{
    std::int32_t m_time;
    std::int32_t m_projection;
    std::int32_t m_tonemapScalar;
} s_params;

// The part of the field of view that the culling view leaves.
constexpr float CullingView = 0.8f;

void SetProjectionConstants(const Matrix44& projection)
{
    // The view-space z at which depth is 0, that is, the near plane. Where the projection's w
    // equals z, the first two constants turn a depth d into 1 / z = d * x + y. With m[2][2] 2 and
    // m[3][2] -2 (near 1, far 2), k is 1, x is -0.5 and y is 1, so depth 1 gives 1 / z = 0.5, or z
    // 2. The last two are half the width and half the height of the near plane, with the sign of
    // k.
    const float k = -projection.m[3][2] / projection.m[2][2];
    const Vec4 constants = { 1 / projection.m[3][2], 1 / k, k / projection.m[0][0], k / projection.m[1][1] };
    Gfx::SetConst(s_params.m_projection, &constants);
}

// RenderWorld passes -1 as the target for the back buffer.
void CopyImage(GfxTexture* image, std::int32_t target)
{
    GfxPostProcess::SetTexture(&s_source, image);
    GfxPostProcess::DrawPass(RenderMgrDS::GetColourShader(), target);
}

void RenderPerspDepthPass(RenderFrameData& frame)
{
    // The water maps leave their own view and projection behind, so the main camera has to be set
    // again here.
    RenderPasses::SetCamera(frame);
    Gfx::BeginTarget(RT_PERSP_DEPTH);
    Gfx::SetClearValues(0x00FF0000, 1); // in the red channel the far plane
    Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL);
    Gfx::SetState(1, r_depthWriteEnable);
    RenderPasses::RenderDepth(frame);
    Gfx::EndTarget(RT_PERSP_DEPTH);
}

void RenderSheenMeshes(RenderFrameData& frame, const MeshPass& mainPass)
{
    if (frame.m_lstSheen.IsEmpty())
        return;
    const GfxPerfScope event("RenderSheenMeshes");
    // A copy of the main pass, so the frustum and the excluded flags still apply. The empty state
    // mask keeps the meshes' own states from replacing those set up between BeginDraw and EndDraw.
    MeshPass pass = mainPass;
    pass.m_stateMask = 0;
    pass.m_lab = false;
    pass.m_sheen = true;
    GfxSheen::BeginDraw();
    RenderMeshes::RenderMeshList(frame, frame.m_lstSheen, pass);
    GfxSheen::EndDraw();
}

void RenderBlobShadows(RenderFrameData& frame)
{
    const GfxPerfScope event("Blob Shadows");
    const GfxStateScope states({ { r_cullMode, GFX_CULL_NONE },
                                 { r_depthWriteEnable, 0 },
                                 { r_alphaBlendEnable, 1 },
                                 { r_blendSrcAlpha, GFX_BLEND_SRCALPHA },
                                 { r_blendDstAlpha, GFX_BLEND_INVSRCALPHA },
                                 { r_alphaTestEnable, 0 } });
    for (const BlobShadowRenderData& group : frame.m_lstBlobShadows)
    {
        // A group is judged by its owner's cell, so all of its shadows are drawn or skipped
        // together.
        if (!SpPortalMgr::IsCellVisible(SpPortalMgr::GetObjectCell(group.m_pOwner)))
            continue;
        for (std::uint32_t i = 0; i < group.m_shadowCount; ++i)
        {
            const BlobShadowRenderData::Shadow& shadow = group.m_shadows[i];
            GfxShadowSimple::Draw(frame.m_view, frame.m_projection, shadow.m_position, shadow.m_groundNormal,
                                  shadow.m_height);
        }
    }
}

void RenderMainPass(RenderFrameData& frame)
{
    const RenderSettings& settings = frame.m_settings;
    RenderPasses::SetCamera(frame);
    Gfx::SetClearValues(settings.m_clearColour, 1);
    // Only the colour is cleared. The depth must stay: with depth writes off below, it is all that
    // keeps far meshes from covering near ones.
    Gfx::Clear(D3DCLEAR_TARGET);
    // The depth pass has laid down the depth of all but the sorted meshes.
    Gfx::SetState(GFX_CMP_LESSEQUAL, r_depthFunc);
    Gfx::SetState(0, r_depthWriteEnable);
    if (settings.m_showOverlay)
        RenderMgrUtils::DrawOverlay(static_cast<float>(Gfx::GetBackBufferWidth()),
                                    static_cast<float>(Gfx::GetBackBufferHeight()));

    // Leaving depth writes out of the mask means that the value set here holds, whatever a mesh
    // asks for.
    MeshPass pass = { .m_stateMask = StateMaskWithout({ r_depthWriteEnable }),
                      .m_viewMode = settings.m_debugViewMode,
                      .m_lab = settings.m_lab };
    if (!settings.m_drawMeshGroupA)
        pass.m_excludeFlags |= GFX_MESH_OPAQUE;
    if (!settings.m_drawMeshGroupB)
        pass.m_excludeFlags |= GFX_MESH_ALPHA_TESTED;
    // The sky is drawn before the pass gets its frustum, so the frame's frustum doesn't cull it.
    RenderPasses::RenderSkyBoxMeshes(frame, pass);
    pass.m_excludeFlags |= GFX_MESH_SHADOW_ONLY | GFX_MESH_DEPTH_ONLY;
    pass.m_pFrustum = frame.m_frustum;
    RenderPasses::RenderUnsortedMeshes(frame, pass);
    RenderSheenMeshes(frame, pass);
    RenderBlobShadows(frame);

    // The water mesh is drawn directly and not through a mesh list, so its technique has to be
    // chosen here.
    Gfx::SetTechnique(RenderTechniques::Get(RENDER_VIEW_MAIN, settings.m_lab));
    RenderMgrWater::DrawSurface(frame);

    // Decals lie on surfaces whose depth is already there, so they don't write any. The sorted
    // meshes are missing from the depth pass and therefore write their own.
    Gfx::SetState(0, r_depthWriteEnable);
    RenderPasses::RenderDecalMeshes(frame, pass);
    Gfx::SetState(1, r_depthWriteEnable);
    RenderPasses::RenderSortedMeshes(frame, pass);
    // The pass lets meshes set their own cull mode, so the usual one is put back for whatever
    // follows.
    Gfx::SetState(GFX_CULL_CCW, r_cullMode);
}

// Callback for AnimMgr::DebugDraw. The data has to point to a RenderMgrModel; a hidden model
// yields null.
const AnimObj* GetShownAnimObj(const void* data)
{
    const RenderMgrModel& model = *static_cast<const RenderMgrModel*>(data);
    return model.m_visible ? model.m_pAnimObj : nullptr;
}

void RenderSceneDebug(RenderFrameData& frame)
{
    RenderMgrPrepass::DrawDebug(frame);
    RenderMgrShadow::DrawDebug(frame);
    if (frame.m_settings.m_showEffectBounds && frame.m_settings.m_warpPass)
        Pfx::DebugDrawBounds();
    AnimMgr::DebugDraw(frame.m_view, frame.m_projection, GetShownAnimObj);
    g_debugDraw.GetDrawSet().Render();
    // The debug draws may have chosen other shaders, so the remembered selection no longer holds.
    Gfx::ForgetShaderSelection();
}

void RenderForwardPass(RenderFrameData& frame)
{
    const GfxPerfScope event("Forward pass");
    RenderMgrGpuTimers::Begin(GPU_TIMER_FORWARD);
    Gfx::BeginTarget(RT_SCENE);
    RenderMgrUtils::SetTexelSize(RT_SCENE);
    RenderMainPass(frame);
    // Drawn while the scene target is still open, so these shapes go through the later passes
    // together with the scene, unlike those in s_debugSet.
    RenderSceneDebug(frame);
    Gfx::EndTarget(RT_SCENE);
    RenderMgrGpuTimers::End(GPU_TIMER_FORWARD);
}

// The particles, at the full size and at half of it.
void RenderNonWarpPass(const RenderFrameData& frame, GfxTexture* fullDepth, GfxTexture* halfDepth)
{
    const GfxPerfScope event("NonWarp pass");
    Gfx::SetTechnique(RenderTechniques::Get(frame.m_settings.m_debugViewMode, frame.m_settings.m_lab));
    const RenderTargetSlot scene = RenderTargets::GetSceneSlot();
    // Each step opens and closes its target itself, so the depth test and the texel size are set
    // anew every time. The texel size differs between the scene and the half-size target.
    const auto begin = [](RenderTargetSlot target)
    {
        Gfx::BeginTarget(target);
        Gfx::SetState(GFX_CMP_LESSEQUAL, r_depthFunc);
        RenderMgrUtils::SetTexelSize(target);
    };
    const auto drawDecals = [&]
    {
        begin(scene);
        VfxMgr::RenderDecals(fullDepth);
        Gfx::EndTarget(scene);
    };
    const auto drawFullSize = [&]
    {
        begin(scene);
        VfxMgr::RenderDeferredSortedB(fullDepth, true);
        Gfx::EndTarget(scene);
    };
    // Goes to a target of its own, so it can run at any point before compositeHalfSize; only the
    // latter puts these particles into the scene.
    const auto drawHalfSize = [&]
    {
        begin(RT_HALF_PARTICLES);
        Gfx::SetClearValues(0xFF000000, 1);
        Gfx::Clear(D3DCLEAR_TARGET);
        VfxMgr::RenderDeferredSortedA(halfDepth, true);
        Gfx::EndTarget(RT_HALF_PARTICLES);
    };
    const auto compositeHalfSize = [&]
    {
        begin(scene);
        GfxParticleComposite::Draw(static_cast<float>(Gfx::GetBackBufferWidth()),
                                   static_cast<float>(Gfx::GetBackBufferHeight()),
                                   RenderTargets::GetRecord(RT_HALF_PARTICLES));
        Gfx::EndTarget(scene);
    };
    // What is drawn into the scene last lies on top: COMBINED puts the half-size particles over
    // the full-size ones, and REV_COMBINED the other way round. The decals always go into the
    // scene before any particles. A value without a case draws nothing.
    switch (frame.m_settings.m_effectLayers)
    {
    case EFFECT_LAYERS_HIGH_ONLY:
        drawDecals();
        drawFullSize();
        break;
    case EFFECT_LAYERS_LOW_ONLY:
        drawHalfSize();
        drawDecals();
        compositeHalfSize();
        break;
    case EFFECT_LAYERS_COMBINED:
        drawDecals();
        drawFullSize();
        drawHalfSize();
        compositeHalfSize();
        break;
    case EFFECT_LAYERS_REV_COMBINED:
        drawHalfSize();
        drawDecals();
        compositeHalfSize();
        drawFullSize();
        break;
    }
}

// Returns the image with the effects that distort it.
GfxTexture* RenderWarpPass(const RenderFrameData& frame, GfxTexture* sceneColour, GfxTexture* fullDepth)
{
    // The effects read the scene's colours while they draw into the scene, and a target can't be
    // read and written at once; hence the copy. With the warp pass off, the copy itself is the
    // result.
    CopyImage(sceneColour, RT_FULL_B);
    GfxTexture* const copy = RenderTargets::GetRecord(RT_FULL_B);
    if (!frame.m_settings.m_warpPass)
        return copy;

    const GfxPerfScope event("Warp pass");
    const RenderTargetSlot scene = RenderTargets::GetSceneSlot();
    Gfx::BeginTarget(scene);
    Gfx::SetState(GFX_CMP_LESSEQUAL, r_depthFunc);
    VfxMgr::RenderDeferredSortedC(copy, fullDepth);
    Gfx::EndTarget(scene);
    return sceneColour;
}

void RenderWorld(RenderFrameData& frame)
{
    const RenderSettings& settings = frame.m_settings;
    // The maps and shadows have targets of their own and must be finished before the forward pass,
    // which draws the surfaces that use them.
    RenderMgrWater::RenderMaps(frame);
    RenderMgrShadow::Render(frame);
    SetProjectionConstants(frame.m_projection);
    if (settings.m_lab)
    {
        // The normals come before the lights, and the targets are bound only once both are done,
        // so that the forward pass can read them.
        RenderMgrPrepass::RenderNormals(frame);
        RenderMgrPrepass::RenderLights(frame);
        RenderMgrPrepass::BindTargets();
    }
    RenderPerspDepthPass(frame);
    RenderForwardPass(frame);

    GfxTexture* sceneColour;
    GfxTexture* fullDepth;
    GfxTexture* halfDepth;
    // Fills in the three images that the particle, warp and post-processing steps work on.
    RenderMgrDS::Render(&sceneColour, &fullDepth, &halfDepth);
    // The timers run even if the pass is skipped, so each Begin keeps its End.
    RenderMgrGpuTimers::Begin(GPU_TIMER_NON_WARP);
    if (settings.m_warpPass)
        RenderNonWarpPass(frame, fullDepth, halfDepth);
    RenderMgrGpuTimers::End(GPU_TIMER_NON_WARP);
    RenderMgrGpuTimers::Begin(GPU_TIMER_WARP);
    GfxTexture* image = RenderWarpPass(frame, sceneColour, fullDepth);
    RenderMgrGpuTimers::End(GPU_TIMER_WARP);

    RenderMgrGpuTimers::Begin(GPU_TIMER_POST_PROCESS);
    image = RenderMgrPostProcess::Render(frame, image, settings.m_warpPass);
    RenderMgrGpuTimers::End(GPU_TIMER_POST_PROCESS);
    // Post-processing may already have drawn to the back buffer; otherwise its result still has to
    // be copied there.
    if (!RenderMgrPostProcess::DrawsToBackBuffer(frame))
        CopyImage(image, -1);
}

// The narrower screen that meshes are culled for, and the boxes of those that are left. Colours tell the
// instances of a mesh apart.
void DrawCullingView(RenderFrameData& frame)
{
    constexpr std::uint32_t Colours[] = { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFF00,
                                          0xFFFF00FF, 0xFF00FFFF, 0xFFFFFFFF, 0xFF000000 };
    // The share of the screen that the narrower view fills, which is a ratio of tangents and not
    // of angles. For a field of view of 90 degrees it is tan 36 / tan 45, about 0.727, so on a
    // screen 1280 wide the frame runs from about x 175 to 1105. Both views have the same aspect,
    // so the share holds for the height too.
    const float part = std::tan(frame.m_fieldOfView * CullingView / 2) / std::tan(frame.m_fieldOfView / 2);
    const auto width = static_cast<float>(Gfx::GetBackBufferWidth());
    const auto height = static_cast<float>(Gfx::GetBackBufferHeight());
    const float left = width * (1 - part) / 2;
    const float top = height * (1 - part) / 2;
    for (const float x : { left, width - left })
        s_debugSet.DrawLine2D(x, top, x, height - top, 0xFF00FF00);
    for (const float y : { top, height - top })
        s_debugSet.DrawLine2D(left, y, width - left, y, 0xFF00FF00);
    for (GfxMBDeferredList* list : { &frame.m_lstUnsorted, &frame.m_lstDecals, &frame.m_lstSorted })
        for (const GfxMBDeferredNode& node : *list)
        {
            // A node with a draw function doesn't carry mesh data, so the cast below would be
            // wrong for it.
            if (node.m_pfnDraw)
                continue;
            const MeshRenderData& mesh = *static_cast<const MeshRenderData*>(node.m_pData);
            std::size_t number = 0;
            // State 0 marks the instances that culling has kept. The numbering starts again for
            // each mesh, and the colours repeat after eight instances.
            for (const MeshInstanceRenderData* i = mesh.m_pFirstInstance; i; i = i->m_pNext)
                if (i->m_cullState == 0)
                    s_debugSet.DrawBox(i->m_pBox->m_centre, i->m_pBox->m_half,
                                       Colours[number++ % std::size(Colours)]);
        }
}

void RenderDebugViews(RenderFrameData& frame)
{
    const RenderSettings& settings = frame.m_settings;
    if (settings.m_showGrid)
        RenderMgrUtils::DrawDebugGrid(s_debugSet, frame.m_camera.GetTranslation());
    if (settings.m_showCube)
        RenderMgrUtils::DrawDebugCube(s_debugSet);
    if (settings.m_showAxes)
        s_debugSet.DrawAxes(10);
    if (settings.m_showWaterMaps)
        RenderMgrWater::DrawDebug(frame);
    if (settings.m_showShadowMap && settings.m_shadows)
        GfxShadow::DrawDebugView();
    if (settings.m_showCulling)
        DrawCullingView(frame);
    // Both sets are drawn after the views above, which have been adding their shapes to
    // s_debugSet.
    g_cameraDebugDraw.GetDrawSet().Render();
    s_debugSet.Render();
}
}

void RenderPasses::Init()
{
    s_videoHook = nullptr;
    s_frontEndHook = nullptr;
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_source, "g_MSAATex");
    const auto add = [](const char* name, std::uint32_t size)
    { return Gfx::RegisterShaderConst(name, GFX_PARAM_FLOAT, size); };
    s_params = { .m_time = add("g_time", 1),
                 .m_projection = add("o_projConstants", 4),
                 .m_tonemapScalar = add("g_TonemapScalar", 1) };

    RenderMgrUtils::Init();
    RenderMgrShadow::Init();
    RenderMgrPrepass::Init();
    RenderMgrWater::Init();
    RenderMgrPostProcess::Init();
    RenderMgrDS::Init();
    RenderMgrGpuTimers::Init();
    GfxParticleComposite::Init();
    GfxShadowSimple::Init();
    s_debugSet.Init();
}

// Takes things down in the reverse order of Init.
void RenderPasses::Term()
{
    s_debugSet.Term();
    GfxShadowSimple::Term();
    GfxParticleComposite::Term();
    RenderMgrGpuTimers::Term();
    RenderMgrDS::Term();
    RenderMgrPostProcess::Term();
    RenderMgrWater::Term();
    RenderMgrPrepass::Term();
    RenderMgrShadow::Term();
    RenderMgrUtils::Term();
}

void RenderPasses::SetVideoHook(RenderMgr::VideoHook hook)
{
    s_videoHook = hook;
}

void RenderPasses::SetFrontEndHook(RenderMgr::FrontEndHook hook)
{
    s_frontEndHook = hook;
}

GfxUtils& RenderPasses::GetDebugSet()
{
    return s_debugSet;
}

void RenderPasses::PrepareFrame(RenderFrameData& frame)
{
    const RenderSettings& settings = frame.m_settings;
    // Replaces the frame's frustum by a narrower one while the camera stays the same, so meshes
    // visibly vanish inside the screen's edges. This has to come before anything culls with the
    // frustum. DrawCullingView outlines the same view.
    if (settings.m_showCulling)
    {
        Matrix44 projection;
        MatrixPerspective(&projection, frame.m_fieldOfView * CullingView, frame.m_aspect, frame.m_near,
                          frame.m_far);
        Intersect::FrustumFromMatrix(frame.m_view * projection, frame.m_frustum);
    }
    RenderMgrShadow::Prepare(frame);
    RenderMgrWater::UpdatePlane(frame);
    RenderMgrUtils::SetOverlay(settings.m_pOverlay);
    s_debugSet.SetViewMatrix(frame.m_view);
    s_debugSet.SetProjectionMatrix(frame.m_projection);

    // Starts again before a float grows too coarse.
    const float time = frame.m_gameTime % 300'000'000 / 1'000'000.0f;
    Gfx::SetConst(s_params.m_time, &time);
    RenderTechniques::SetSceneConstants(settings);
    // Counting starts afresh with each frame, so PrintStatistics should be called after the passes
    // and before the next PrepareFrame.
    RenderMeshes::GetStatistics() = {};

    frame.m_lstSkyBox.Sort<GfxMB::CompareGroup>();
    frame.m_lstDecals.Sort<GfxMB::CompareGroup>();
    // Far first, because blending needs what lies behind to be there already. The unsorted meshes
    // go near first, which lets the depth test reject hidden pixels early.
    frame.m_lstSorted.Sort<GfxMB::CompareGroupFarFirst>();
    frame.m_lstUnsorted.Sort<GfxMB::CompareGroupNearFirst>();
}

void RenderPasses::RenderFramePasses(RenderFrameData& frame)
{
    Gfx::ForgetShaderSelection();
    if (frame.m_settings.m_renderWorld)
        RenderWorld(frame);

    // Hands the depth of this frame's world to the effects that the front end draws through the
    // callback.
    GfxVfxRenderCallback effects(RenderTargets::GetRecord(RT_PERSP_DEPTH));
    if (s_videoHook)
        s_videoHook();
    if (s_frontEndHook)
        s_frontEndHook(&effects);
    // Set after the world's passes, so the value reaches only the draws that follow them.
    const float tonemapScalar = GfxHDR::GetTonemapScalar();
    Gfx::SetConst(s_params.m_tonemapScalar, &tonemapScalar);
    // Must stay behind the front-end hook, which may still be drawing effects through the
    // callback.
    VfxMgr::ClearFrontendEffects();
    Gfx::SetState(GFX_CMP_LESS, r_depthFunc);
    RenderDebugViews(frame);
}

void RenderPasses::SetCamera(const RenderFrameData& frame)
{
    Gfx::SetProjectionMatrix(frame.m_projection);
    Gfx::SetViewMatrix(frame.m_view);
}

// Depth-only meshes are drawn here, while the main pass leaves them out. The caller has to open
// the target, set the camera and turn depth writes on.
void RenderPasses::RenderDepth(RenderFrameData& frame)
{
    const GfxStateScope states({ { r_alphaBlendEnable, 0 }, { r_depthFunc, GFX_CMP_LESSEQUAL } });
    RenderUnsortedMeshes(frame, { .m_stateMask = StateMaskWithout({ r_alphaBlendEnable }),
                                  .m_pFrustum = frame.m_frustum,
                                  .m_excludeFlags = GFX_MESH_SHADOW_ONLY,
                                  .m_viewMode = RENDER_VIEW_PERSP_DEPTH });
    RenderMgrWater::DrawSurface(frame);
}

void RenderPasses::RenderSkyBoxMeshes(RenderFrameData& frame, const MeshPass& pass)
{
    constexpr float Far = 5000;
    const GfxPerfScope event("SkyBoxMeshes");
    const GfxStateScope states({ { r_depthWriteEnable, 0 } });
    // Saved from the device and not taken from the frame, because the water maps draw the sky
    // under a projection with another far plane, which the meshes after it still need.
    const Matrix44 projection = Gfx::GetContext().m_projection;
    RenderMgrUtils::SetPerspective(frame.m_fieldOfView, frame.m_aspect, frame.m_near, Far);
    RenderMeshes::RenderMeshList(frame, frame.m_lstSkyBox, pass);
    Gfx::SetProjectionMatrix(projection);
}

void RenderPasses::RenderUnsortedMeshes(RenderFrameData& frame, const MeshPass& pass)
{
    const GfxPerfScope event("UnsortedMeshes");
    RenderMeshes::RenderMeshList(frame, frame.m_lstUnsorted, pass);
}

void RenderPasses::RenderDecalMeshes(RenderFrameData& frame, const MeshPass& pass)
{
    const GfxPerfScope event("DecalMeshes");
    RenderMeshes::RenderMeshList(frame, frame.m_lstDecals, pass);
}

void RenderPasses::RenderSortedMeshes(RenderFrameData& frame, const MeshPass& pass)
{
    const GfxPerfScope event("SortedMeshes");
    // Works on a copy, so the caller's pass stays as it was. This is the pass that also handles
    // the nodes with a draw function of their own.
    MeshPass sorted = pass;
    sorted.m_lab = false; // the lights' pass knows only what lies behind them
    sorted.m_drawsCallbacks = true;
    RenderMeshes::RenderMeshList(frame, frame.m_lstSorted, sorted);
}

void RenderPasses::PrintStatistics()
{
    const RenderMeshes::Statistics& meshes = RenderMeshes::GetStatistics();
    const RenderResources::LoadStatistics& loaded = RenderResources::GetLoadStatistics();
    GfxFont::SetCharSize(8, 9);
    GfxFont::SetColour(255, 255, 255, 255);
    GfxFont::SetCursor(100, 100);
    GfxFont::Printf("Meshes culled %d from total %d", meshes.m_culled, meshes.m_tested);
    GfxFont::SetCursor(100, 120);
    GfxFont::Printf("Mesh count=%d", loaded.m_meshCount);
    GfxFont::SetCursor(100, 140);
    GfxFont::Printf("Prim count=%d", loaded.m_primitiveCount);
    GfxFont::SetCursor(100, 160);
    GfxFont::Printf("Num draw calls=%u", Gfx::GetFrameStats().m_drawCalls);
}

// Returns false without drawing when the groups hold no effects, so the caller can tell whether
// anything was drawn. The depth is the one given when the callback was made.
bool GfxVfxRenderCallback::RenderGroups(int groupA, int groupB)
{
    if (!VfxMgr::FindDeferredInGroup(groupA, groupB))
        return false;
    VfxMgr::RenderDeferredByGroup(m_pDepth, groupA, groupB);
    return true;
}
