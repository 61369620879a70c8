/*
 * Fits a row of cascades to the camera, draws what throws shadows into one map as the key light
 * sees it, and tells the shaders how to find their place in that map. Prepare works out the
 * light's matrix and the projections and sets the constants; Render and DrawDebug use those same
 * matrices, so Prepare has to run first in a frame. Without shadows Prepare still sets constants,
 * chosen so that everything is faded out, and Render draws nothing.
 */
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShadow.h"

#include <algorithm>

namespace
{
// Init registers four projections, and constants of four floats for the scales and offsets of all
// cascades, so this number cannot change without them.
constexpr int MaxCascades = GfxShadow::MaxCascades;

// The camera that the cascades are fitted to.
struct
{
    // Kept from frame to frame, so that the cascades can be frozen while the real camera moves on.
    GfxShadowCamera m_camera;
    Matrix44 m_view;
    Matrix44 m_world;
} s_camera;

Matrix44 s_light; // as a camera's world matrix
Matrix44 s_projections[MaxCascades];

GfxSamplerEntry s_map;
GfxSamplerEntry s_noise;
struct
{
    std::int32_t m_noise;
    std::int32_t m_view;
    std::int32_t m_lightView;
    std::int32_t m_projections[MaxCascades];
    std::int32_t m_xScale;
    std::int32_t m_xOffset;
    std::int32_t m_mapSize;
    std::int32_t m_filterMethod;
    std::int32_t m_filterSize;
    std::int32_t m_fade;
} s_params;

bool HasShadows(const RenderSettings& settings)
{
    // The switch alone is not enough: the noise texture and the map itself must be there too.
    return settings.m_shadows && settings.m_pShadowNoise && RenderTargets::GetRecord(RT_SHADOW_MAP)->m_pOs;
}

// Parameter texts may ask for any number.
int GetCascadeCount(const RenderSettings& settings)
{
    // A setting of 0 or less gives 1, so the count can safely serve as a divisor in SetConstants
    // and DrawDebug.
    return std::clamp(settings.m_shadowCascades, 1, MaxCascades);
}

// Where the shadows begin to fade, and by how much a unit further takes.
Vec4 FitCascades(const RenderSettings& settings)
{
    if (!HasShadows(settings))
    {
        s_light = MatrixIdentity;
        std::fill_n(s_projections, MaxCascades, MatrixIdentity);
        // With a start of -1 and a slope of 1, distance 0 already gives (0 + 1) * 1 = 1, the full
        // fade.
        return { -1, 1, 0, 0 }; // faded out everywhere
    }
    const int count = GetCascadeCount(settings);
    // The settings hold lengths, which are added up to distances: near 1, start 0 and lengths 5,
    // 10 and 20 give splits at 1, 6, 16 and 36.
    float splits[MaxCascades + 1] = { s_camera.m_camera.m_near + settings.m_shadowStart };
    for (int i = 0; i < MaxCascades; ++i)
        splits[i + 1] = splits[i] + settings.m_shadowCascadeLengths[i];
    const Vec4& key = settings.m_keyLightDir;
    // SetupCascades is not given the splits, so they must be set before it. The key light's
    // direction is stored the other way round from what it takes, hence the signs.
    GfxShadow::SetSplits(splits, count);
    GfxShadow::SetupCascades(s_camera.m_camera, { -key.x, -key.y, -key.z }, s_camera.m_view, s_camera.m_world,
                             &s_light, s_projections);
    const float range = splits[count] - splits[0];
    // The last fifth of the range fades: a range of 35 gives start 28 and slope 1/7. The lengths
    // in use must add up to more than 0 for the slope to be finite.
    const float start = 0.8f * range;
    return { start, 1 / (range - start), 0, 0 };
}

void SetConstants(const RenderSettings& settings, const Vec4& fade)
{
    const int count = GetCascadeCount(settings);
    Matrix44 lightView;
    // The cheap inverse is enough, as the light's matrix only turns and moves.
    MatrixInvertOrthonormal(&lightView, s_light);
    Gfx::SetTransposed(s_params.m_view, s_camera.m_view);
    Gfx::SetTransposed(s_params.m_lightView, lightView);
    // The cascades lie side by side in the map.
    float xScale[MaxCascades] = {};
    float xOffset[MaxCascades] = {};
    for (int i = 0; i < MaxCascades; ++i)
    {
        // Cascades beyond the count get the identity, and scale and offset 0, so that nothing from
        // an earlier setting remains.
        Gfx::SetTransposed(s_params.m_projections[i], i < count ? s_projections[i] : MatrixIdentity);
        if (i >= count)
            continue;
        // Maps x from -1..1 to the cascade's strip. With four cascades the scale is 0.125, and
        // cascade 1 has offset 0.375, so it covers 0.25 to 0.5 of the map's width.
        xScale[i] = 0.5f / count;
        xOffset[i] = (0.5f + i) / count;
    }
    Gfx::SetConst(s_params.m_xScale, xScale);
    Gfx::SetConst(s_params.m_xOffset, xOffset);
    GfxRect map;
    bool valid;
    // If the map has no rectangle, the size constant keeps its last value.
    if (RenderTargets::GetRect(RT_SHADOW_MAP, 1, &map, &valid))
    {
        const Vec4 size = { map.width, map.height, 1 / map.width, 1 / map.height };
        Gfx::SetConst(s_params.m_mapSize, &size);
    }
    const float filterSize[2] = { settings.m_shadowFilterSize, settings.m_shadowFilterSize };
    Gfx::SetConst(s_params.m_filterSize, filterSize);
    Gfx::SetConst(s_params.m_fade, &fade);
    constexpr Vec4 filterMethod = { 0, 0, 0, 1 };
    Gfx::SetConst(s_params.m_filterMethod, &filterMethod);
    GfxPostProcess::SetTexture(&s_map, RenderTargets::GetRecord(RT_SHADOW_MAP));
    s_noise.m_pTexture = settings.m_pShadowNoise;
    Gfx::SetTexture(s_params.m_noise, &s_noise);
}

// True for what can throw a shadow into the part of the scene that the cascade covers.
bool CullCaster(const FrustumPlane* frustum, const Box& box)
{
    // The callback's signature has no room for a cascade, so it is asked for here; RenderCascade
    // must have called SetCascade before it draws. A box has to pass both tests: the light's
    // frustum for this cascade, and those of the cascade's own planes that its mask selects.
    const int cascade = GfxShadow::GetCurrentCascade();
    return Intersect::FrustumAABB(frustum, box) != FRUSTUM_OUTSIDE &&
           Intersect::FrustumAABBMasked(GfxShadow::GetCascadePlanes(cascade), box,
                                        GfxShadow::GetCascadePlaneMask(cascade)) != FRUSTUM_OUTSIDE;
}

void RenderCascade(RenderFrameData& frame, const Matrix44& lightView, int cascade)
{
    const RenderSettings& settings = frame.m_settings;
    GfxShadow::SetCascade(s_projections[cascade], settings.m_shadowScale, cascade, settings.m_shadowBias);
    Gfx::SetViewMatrix(lightView);
    // The pass holds only a pointer to this local array, so it must not outlive the function.
    FrustumPlane frustum[6];
    Intersect::FrustumFromMatrix(lightView * s_projections[cascade], frustum);

    MeshPass pass = { .m_pFrustum = frustum, .m_pfnIsVisible = CullCaster };
    // The cast lets one comparison reject negative values as well: -1 becomes 4294967295.
    // Materials then keep their own culling.
    const bool setsCulling = static_cast<std::uint32_t>(settings.m_shadowCullMode) <= GFX_CULL_CCW;
    // Sets the state to the value it already has, which changes nothing but makes the scope
    // restore it at the end.
    const GfxStateScope states({ { r_cullMode, Gfx::GetState(r_cullMode) } });
    // Without this the materials would replace the mode set below.
    if (setsCulling)
        pass.m_stateMask = StateMaskWithout({ r_cullMode });
    if (settings.m_drawMeshGroupA)
    {
        // SetState takes the value first and the state second.
        if (setsCulling)
            Gfx::SetState(settings.m_shadowCullMode, r_cullMode);
        pass.m_viewMode = RENDER_VIEW_SHADOW_DEPTH_OPAQUE;
        pass.m_excludeFlags = GFX_MESH_NO_SHADOW | GFX_MESH_DEPTH_ONLY | GFX_MESH_ALPHA_TESTED;
        RenderPasses::RenderUnsortedMeshes(frame, pass);
    }
    if (settings.m_drawMeshGroupB)
    {
        // Leaves and fences throw their shadow with both sides.
        if (setsCulling)
            Gfx::SetState(GFX_CULL_NONE, r_cullMode);
        pass.m_viewMode = RENDER_VIEW_SHADOW_DEPTH;
        pass.m_excludeFlags = GFX_MESH_NO_SHADOW | GFX_MESH_DEPTH_ONLY | GFX_MESH_OPAQUE;
        RenderPasses::RenderUnsortedMeshes(frame, pass);
    }
}
}

void RenderMgrShadow::Init()
{
    GfxShadow::Init();
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_map, "g_t_shadowSampler");
    GfxTexture::InitSamplerEntry(&s_noise);
    // Sizes count floats: 16 for a matrix, 4 for a vector unless told otherwise.
    const auto add = [](const char* name, std::uint32_t size = 4)
    { return Gfx::RegisterShaderConst(name, GFX_PARAM_FLOAT, size); };
    s_params = { .m_noise = Gfx::RegisterShaderConst("g_t_shadowNoise", GFX_PARAM_TEXTURE, 1),
                 .m_view = add("g_view", 16),
                 .m_lightView = add("g_shadowView", 16),
                 .m_projections = { add("g_shadowProj0", 16), add("g_shadowProj1", 16),
                                    add("g_shadowProj2", 16), add("g_shadowProj3", 16) },
                 .m_xScale = add("g_shadowCascadeXScale"),
                 .m_xOffset = add("g_shadowCascadeXOffset"),
                 .m_mapSize = add("g_smSize"),
                 .m_filterMethod = add("g_filterMethodMask"),
                 .m_filterSize = add("g_shadowFilterSize", 2),
                 .m_fade = add("o_shadowFade") };
}

void RenderMgrShadow::Term()
{
    GfxShadow::Term();
}

void RenderMgrShadow::Prepare(const RenderFrameData& frame)
{
    // While frozen, the last camera goes on serving the splits and "g_view", but the light's
    // direction and the other settings still follow the frame.
    if (!frame.m_settings.m_freezeCascades)
        s_camera = { { frame.m_near, frame.m_far, frame.m_fieldOfView, frame.m_aspect },
                     frame.m_view,
                     frame.m_camera };
    // FitCascades runs first, as an argument, and fills the light's matrix and the projections
    // that SetConstants then sends.
    SetConstants(frame.m_settings, FitCascades(frame.m_settings));
}

void RenderMgrShadow::Render(RenderFrameData& frame)
{
    if (!HasShadows(frame.m_settings))
        return;
    RenderMgrGpuTimers::Begin(GPU_TIMER_SHADOWS);
    {
        // Has its counterpart in the EndTarget below, after the last cascade, as all of them share
        // one target.
        GfxShadow::BeginShadowMap();
        const GfxStateScope states(
            { { r_depthFunc, GFX_CMP_LESS }, { r_depthTestEnable, 1 }, { r_depthWriteEnable, 1 } });
        Matrix44 lightView;
        MatrixInvertOrthonormal(&lightView, s_light);
        for (int i = 0; i < GetCascadeCount(frame.m_settings); ++i)
            RenderCascade(frame, lightView, i);
        Gfx::EndTarget(RT_SHADOW_MAP);
    }
    RenderMgrGpuTimers::End(GPU_TIMER_SHADOWS);
}

void RenderMgrShadow::DrawDebug(const RenderFrameData& frame)
{
    const RenderSettings& settings = frame.m_settings;
    if (settings.m_showCascade < 0 || !HasShadows(settings))
        return;
    // A number beyond the count wraps round: 5 with three cascades shows cascade 2.
    const int cascade = settings.m_showCascade % GetCascadeCount(settings);
    // The frustum is placed by the stored camera, not the frame's, so with frozen cascades it can
    // be looked at from outside.
    GfxShadow::DrawCascadeFrustumDebug(cascade, RenderPasses::GetDebugSet(), s_camera.m_world);
    GfxShadow::DrawCascadeBoxDebug(cascade, RenderPasses::GetDebugSet(), s_light);
}
