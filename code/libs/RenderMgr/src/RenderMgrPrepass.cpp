/*
 * Lights the scene ahead of the main pass. RenderNormals writes normals and lays down depth,
 * RenderLights first draws a depth image against that depth and then adds up the lights from both
 * images, and BindTargets offers normals and light to later shaders. The order is fixed, since
 * each step reads what the one before has left in its targets.
 */
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxPreLight.h"
#include "gfx/GfxScopes.h"

namespace
{
GfxSamplerEntry s_normals;
GfxSamplerEntry s_light;

// Calls draw(light, ...) for all lights with a volume.
template<class Draw>
void ForEachVolumeLight(RenderFrameData& frame, Draw draw)
{
    // Each call gets both the lighting function and the debug function of the light's type, and
    // the caller uses the one it needs. As the three types differ, `draw` must be generic.
    // Directional lights have no volume and are left to DrawLights.
    for (const PointLightValues& light : frame.m_lstPointLights)
        draw(light, GfxPreLight::DrawPoint, GfxPreLight::DrawPointVolumeDebug);
    for (const SpotLightValues& light : frame.m_lstSpotLights)
        draw(light, GfxPreLight::DrawSpot, GfxPreLight::DrawSpotVolumeDebug);
    for (const StripLightValues& light : frame.m_lstStripLights)
        draw(light, GfxPreLight::DrawStrip, GfxPreLight::DrawStripVolumeDebug);
}

template<class Light>
const Vec4& GetPosition(const Light& light)
{
    return light.m_position;
}

// Strip lights have a centre in place of a position. For them this overload is preferred to the
// template, so callers can treat all volume lights alike.
const Vec4& GetPosition(const StripLightValues& light)
{
    return light.m_centre;
}

void DrawLights(RenderFrameData& frame)
{
    // Directional lights reach the whole view, so they are passed no frustum, camera position or
    // scale.
    for (const DirLightValues& light : frame.m_lstDirLights)
        GfxPreLight::DrawDirectional(light);
    ForEachVolumeLight(frame,
                       [&](const auto& light, auto drawLight, auto) {
                           drawLight(light, frame.m_frustum, frame.m_camera.GetTranslation(),
                                     frame.m_settings.m_lodScales.x);
                       });
}

void RenderLightDepth(RenderFrameData& frame)
{
    // The inner block ends before the timer does, so what its scopes do on closing is still
    // measured.
    RenderMgrGpuTimers::Begin(GPU_TIMER_LIGHT_DEPTH);
    {
        const GfxPerfScope event("DepthOnlyForLightingPrepass");
        Gfx::BeginTarget(RT_LIGHT_DEPTH);
        Gfx::SetClearValues(0x00FF0000, 1); // in the red channel the far plane
        // Clears colour only: the depth from RenderNormals must survive, because RenderDepth draws
        // with depth writing off.
        Gfx::Clear(D3DCLEAR_TARGET);
        // The normals' pass has laid down the depth.
        const GfxStateScope states({ { r_depthWriteEnable, 0 } });
        RenderPasses::RenderDepth(frame);
        Gfx::EndTarget(RT_LIGHT_DEPTH);
    }
    RenderMgrGpuTimers::End(GPU_TIMER_LIGHT_DEPTH);
}
}

void RenderMgrPrepass::Init()
{
    GfxPreLight::Init();
    // Read where they were written: pixel by pixel.
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_normals, "g_t_NxyzE");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_light, "g_t_LAB");
}

void RenderMgrPrepass::Term()
{
    GfxPreLight::Term();
}

void RenderMgrPrepass::RenderNormals(RenderFrameData& frame)
{
    RenderMgrGpuTimers::Begin(GPU_TIMER_NORMALS);
    {
        const GfxPerfScope event("PrepassLightingNxyzE");
        Gfx::BeginTarget(RT_NORMALS);
        RenderPasses::SetCamera(frame);
        const GfxStateScope states({ { r_alphaTestEnable, 0 } });
        GfxPreLight::ClearNormals();
        GfxPreLight::BeginNormals();
        // Materials cannot switch the alpha test back on, as its bit is missing from the mask.
        // Blending is likewise out of their reach and stays as the steps above have left it.
        MeshPass pass = { .m_stateMask = StateMaskWithout({ r_alphaBlendEnable, r_alphaTestEnable }),
                          .m_pFrustum = frame.m_frustum };
        // Both draws go through the same meshes and split them by flag: this one leaves out the
        // alpha-tested ones, the next one the opaque ones. A group that is switched off is missing
        // from the depth too, not only from the normals.
        if (frame.m_settings.m_drawMeshGroupA)
        {
            pass.m_viewMode = RENDER_VIEW_NORMALS_OPAQUE;
            pass.m_excludeFlags = GFX_MESH_SHADOW_ONLY | GFX_MESH_ALPHA_TESTED;
            RenderPasses::RenderUnsortedMeshes(frame, pass);
        }
        if (frame.m_settings.m_drawMeshGroupB)
        {
            pass.m_viewMode = RENDER_VIEW_NORMALS;
            pass.m_excludeFlags = GFX_MESH_SHADOW_ONLY | GFX_MESH_OPAQUE;
            RenderPasses::RenderUnsortedMeshes(frame, pass);
        }
        // The water is not drawn through a MeshPass, which would choose the technique by view
        // mode. It has to be set here, since the draws above may have left that of the
        // alpha-tested meshes.
        Gfx::SetTechnique(RenderTechniques::Get(RENDER_VIEW_NORMALS_OPAQUE, false));
        RenderMgrWater::DrawSurface(frame);
        GfxPreLight::EndNormals();

        // Decals come after all solid surfaces, since they blend into the normals already there.
        // Their mask keeps depth writing and the alpha test from the materials but, unlike the one
        // above, leaves blending to them.
        GfxPreLight::BeginNormalDecals();
        RenderPasses::RenderDecalMeshes(
            frame, { .m_stateMask = StateMaskWithout({ r_depthWriteEnable, r_alphaTestEnable }),
                     .m_pFrustum = frame.m_frustum,
                     .m_viewMode = RENDER_VIEW_NORMALS_BLENDED });
        GfxPreLight::EndNormalDecals();
        Gfx::EndTarget(RT_NORMALS);
    }
    RenderMgrGpuTimers::End(GPU_TIMER_NORMALS);
}

void RenderMgrPrepass::RenderLights(RenderFrameData& frame)
{
    // Runs before the timer starts, so that the time for depth is not counted again under the
    // lights.
    RenderLightDepth(frame);
    RenderMgrGpuTimers::Begin(GPU_TIMER_LIGHTS);
    {
        const GfxPerfScope event("PrepassLightingLAB");
        Gfx::BeginTarget(RT_LIGHT);
        // Both targets are read as textures here, so they must have been ended before.
        GfxPreLight::BeginLights(frame.m_projection, RenderTargets::GetRecord(RT_NORMALS),
                                 RenderTargets::GetRecord(RT_LIGHT_DEPTH), frame.m_view);
        DrawLights(frame);
        GfxPreLight::EndLights();
        Gfx::EndTarget(RT_LIGHT);
    }
    RenderMgrGpuTimers::End(GPU_TIMER_LIGHTS);
}

// The light depth is not bound, as it serves only the lights themselves. The records are fetched
// anew at each call and not kept.
void RenderMgrPrepass::BindTargets()
{
    GfxPostProcess::SetTexture(&s_normals, RenderTargets::GetRecord(RT_NORMALS));
    GfxPostProcess::SetTexture(&s_light, RenderTargets::GetRecord(RT_LIGHT));
}

void RenderMgrPrepass::DrawDebug(RenderFrameData& frame)
{
    if (frame.m_settings.m_showLightVolumes)
    {
        GfxPreLight::BeginVolumeDebug();
        ForEachVolumeLight(frame,
                           [&](const auto& light, auto, auto drawVolume)
                           {
                               const Vec4& position = GetPosition(light);
                               const Matrix44 place = MakeTranslation(ToVec3(position));
                               // The axes are only collected in the debug set, which is drawn at
                               // the end of the frame, whereas the volumes are drawn at once.
                               RenderPasses::GetDebugSet().DrawAxes(0.5f, &place);
                               // The same frustum, camera position and scale as in DrawLights, so
                               // that the volumes shown match the lights drawn. Change both
                               // together.
                               drawVolume(light, frame.m_frustum, frame.m_camera.GetTranslation(),
                                          frame.m_settings.m_lodScales.x);
                           });
        GfxPreLight::EndVolumeDebug();
    }
    if (frame.m_settings.m_showPrepassBuffers)
        GfxPreLight::DrawDebugViews(RenderTargets::GetRecord(RT_LIGHT_DEPTH),
                                    RenderTargets::GetRecord(RT_LIGHT), RenderTargets::GetRecord(RT_NORMALS));
}
