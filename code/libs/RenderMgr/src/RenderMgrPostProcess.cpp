/*
 * Leads a frame's image through the screen effects. GetEnabled decides which effects count,
 * AssignTargets settles in advance where each one draws, and Render then hands the image from one
 * to the next, while effects that do not read it draw on top of the latest target.
 * DrawsToBackBuffer asks the same GetEnabled, so its answer agrees with what Render does for that
 * frame. Between frames only the vignettes, the shader constant's handle and the last game time
 * are kept here.
 */
#include "Pfx/Pfx.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"

namespace
{
GfxLensVignetteEffect s_vignettes[2];
std::uint64_t s_lastTime; // microseconds of the scaled game clock
std::int32_t s_tonemapScalar;

// An effect that samples the image cannot draw into the same texture, so it needs another target;
// the three named here only add to what is there.
bool ReadsImage(int effect)
{
    return effect != RenderMgrPostProcess::LENS_FLARES && effect != RenderMgrPostProcess::LENS_VIGNETTES &&
           effect != RenderMgrPostProcess::FRONT_END_EFFECTS;
}

// What colour grading adds to the image, unless bloom makes it brighter anyway.
float GetGradingBrightness(const RenderFrameData& frame)
{
    return frame.m_settings.m_bloom.m_enabled ? 0 : frame.m_screen.m_brightness;
}

float GetSeconds(const RenderFrameData& frame)
{
    // The product is formed in double, and only the finished seconds are rounded to float: 2500000
    // becomes 2.5.
    return static_cast<float>(frame.m_unscaledTime * 0.000001);
}

void GetEnabled(const RenderFrameData& frame, bool enabled[RenderMgrPostProcess::EFFECT_COUNT])
{
    const RenderSettings& settings = frame.m_settings;
    // An effect that would change nothing must not count: the image would never reach the back buffer.
    enabled[RenderMgrPostProcess::DEPTH_OF_FIELD] =
        GfxDOF::IsVisible(settings.m_dof, frame.m_screen.m_lut.GetScreenBlur(GetSeconds(frame)));
    enabled[RenderMgrPostProcess::MOTION_BLUR] = frame.m_screen.m_motionBlur.m_enabled;
    // Judged with the same brightness that Render hands to the effect, so that the two cannot
    // disagree.
    enabled[RenderMgrPostProcess::COLOUR_GRADING] =
        GfxLUT::IsVisible(settings.m_lut, GetGradingBrightness(frame));
    enabled[RenderMgrPostProcess::BLOOM] = settings.m_bloom.m_enabled;
    enabled[RenderMgrPostProcess::LENS_FLARES] = settings.m_lensFlares;
    enabled[RenderMgrPostProcess::FILM_GRAIN] = frame.m_screen.m_filmGrain.m_enabled;
    enabled[RenderMgrPostProcess::LENS_VIGNETTES] =
        settings.m_lensVignetteOn[0] || settings.m_lensVignetteOn[1];
    // Does not influence the targets, as this effect does not read the image. Whether it is drawn
    // depends on `warp` in Render.
    enabled[RenderMgrPostProcess::FRONT_END_EFFECTS] = true;
}

void DrawLensFlares(std::int32_t target)
{
    const GfxPerfScope event("LensFlarePass");
    Gfx::BeginTarget(target);
    Pfx::RenderLensFlares();
    Gfx::EndTarget(target);
}

void DrawLensVignettes(const RenderSettings& settings, std::int32_t target)
{
    const GfxPerfScope event("LensVignettePass");
    for (int i = 0; i < 2; ++i)
    {
        // A vignette that is switched on is still left out while its first inner radius is 0.
        if (!settings.m_lensVignetteOn[i] || settings.m_lensVignettes[i].m_innerRadii[0] == 0)
            continue;
        s_vignettes[i].SetParams(settings.m_lensVignettes[i]);
        s_vignettes[i].Render(target);
    }
}

void RenderFrontendEffects(GfxTexture* depth, std::int32_t target)
{
    const GfxPerfScope event("FrontendEffects");
    constexpr float Unadapted = 1;
    // Nothing here puts the old value back, so later draws that read this constant find 1 until it
    // is set again.
    Gfx::SetConst(s_tonemapScalar, &Unadapted);
    Gfx::SetTechnique(Gfx::GetTechniqueId("Main"));
    Gfx::BeginTarget(target);
    VfxMgr::RenderDeferredByGroup(depth, 0, 0);
    Gfx::EndTarget(target);
}
}

void RenderMgrPostProcess::Init()
{
    // Entries with the same index belong together: a result and a work target of the same size.
    constexpr std::int32_t BloomResults[] = { RT_QUARTER_B, RT_EIGHTH_B, RT_SIXTEENTH_B };
    constexpr std::int32_t BloomWork[] = { RT_QUARTER_A, RT_EIGHTH_A, RT_SIXTEENTH_A };
    GfxPostProcess::Init();
    GfxHDR::Init();
    GfxLUT::Init();
    GfxSheen::Init();
    GfxBloom::Init(BloomResults, BloomWork);
    GfxDOF::Init();
    for (GfxLensVignetteEffect& vignette : s_vignettes)
        vignette.Init();
    GfxMotionBlur::Init();
    GfxFilmGrain::Init();
    s_tonemapScalar = Gfx::RegisterShaderConst("g_TonemapScalar", GFX_PARAM_FLOAT, 1);
    s_lastTime = 0;
}

void RenderMgrPostProcess::Term()
{
    // In the reverse order of Init, so that the common part goes last.
    GfxFilmGrain::Term();
    GfxMotionBlur::Term();
    for (GfxLensVignetteEffect& vignette : s_vignettes)
        vignette.Term();
    GfxDOF::Term();
    GfxBloom::Term();
    GfxSheen::Term();
    GfxLUT::Term();
    GfxHDR::Term();
    GfxPostProcess::Term();
}

void RenderMgrPostProcess::AssignTargets(const bool enabled[EFFECT_COUNT], std::int32_t targets[EFFECT_COUNT])
{
    // Finds the last enabled effect that reads the image, since that one must deliver into the
    // back buffer. With none, `last` ends at -1 and all targets stay the scene's slot.
    int last = EFFECT_COUNT - 1;
    while (last >= 0 && !(enabled[last] && ReadsImage(last)))
        --last;
    std::int32_t image = RenderTargets::GetSceneSlot();
    // With depth of field, grading and bloom on and a scene slot other than RT_FULL_A, depth of
    // field draws into RT_FULL_A, grading into RT_FULL_B, and bloom into the back buffer, as do
    // the effects after it. If the scene is itself in RT_FULL_A, the first effect takes RT_FULL_B
    // and so never draws over its own input.
    for (int i = 0; i < EFFECT_COUNT; ++i)
    {
        if (i == last)
            image = RT_BACK_BUFFER;
        else if (enabled[i] && ReadsImage(i))
            image = image == RT_FULL_A ? RT_FULL_B : RT_FULL_A;
        targets[i] = image;
    }
}

bool RenderMgrPostProcess::DrawsToBackBuffer(const RenderFrameData& frame)
{
    // The condition is that of AssignTargets: true exactly when its search for the last reader
    // finds one.
    bool enabled[EFFECT_COUNT];
    GetEnabled(frame, enabled);
    for (int i = 0; i < EFFECT_COUNT; ++i)
        if (enabled[i] && ReadsImage(i))
            return true;
    return false;
}

GfxTexture* RenderMgrPostProcess::Render(const RenderFrameData& frame, GfxTexture* input, bool warp)
{
    const RenderSettings& settings = frame.m_settings;
    const GfxScreenState& screen = frame.m_screen;
    const float now = GetSeconds(frame);
    bool enabled[EFFECT_COUNT];
    std::int32_t targets[EFFECT_COUNT];
    GetEnabled(frame, enabled);
    AssignTargets(enabled, targets);
    GfxTexture* const depth = RenderTargets::GetRecord(RT_PERSP_DEPTH);
    GfxTexture* image = input;
    {
        const GfxPerfScope event("HDR");
        // The result is not part of the chain, and the image goes on unchanged. A frame without
        // meshes passes null. The step is the game time since the previous call: from 2000000 to
        // 2016000 it is 0.016 seconds.
        GfxHDR::Render(settings.m_hdr, frame.m_lstMeshes.IsEmpty() ? nullptr : image,
                       static_cast<float>((frame.m_gameTime - s_lastTime) * 0.000001));
        s_lastTime = frame.m_gameTime;
    }
    {
        const GfxPerfScope event("DOF");
        // The effects are called even when they are off. The target of such an effect is the one
        // that already holds the image, so the chain relies on it returning its input without
        // drawing.
        image = GfxDOF::Render(settings.m_dof, screen.m_lut.GetScreenBlur(now), image, depth,
                               targets[DEPTH_OF_FIELD]);
    }
    {
        const GfxPerfScope event("MotionBlur");
        image = GfxMotionBlur::Render(screen.m_motionBlur, image, depth, targets[MOTION_BLUR]);
    }
    {
        const GfxPerfScope event("LUT");
        image = GfxLUT::Render(settings.m_lut, screen.m_lut, now, GetGradingBrightness(frame), image,
                               targets[COLOUR_GRADING]);
    }
    {
        const GfxPerfScope event("Bloom");
        image = GfxBloom::Render(settings.m_bloom, screen.m_brightness, image, targets[BLOOM]);
    }
    // Comes between bloom and film grain, so that the grain, when it is on, reads an image that
    // has the flares in it.
    if (settings.m_lensFlares)
        DrawLensFlares(targets[LENS_FLARES]);
    {
        const GfxPerfScope event("FilmGrain");
        image = GfxFilmGrain::Render(screen.m_filmGrain, image, targets[FILM_GRAIN]);
    }
    if (enabled[LENS_VIGNETTES])
        DrawLensVignettes(settings, targets[LENS_VIGNETTES]);
    // Drawn last, so that none of the effects above changes it.
    if (warp)
        RenderFrontendEffects(depth, targets[FRONT_END_EFFECTS]);
    return image;
}
