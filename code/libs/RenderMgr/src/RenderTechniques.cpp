/*
 * Translates view modes into technique ids and hands the scene's colours and factors to the
 * shaders. Init looks up the ids and registers the constants, so it has to run before Get and
 * SetSceneConstants, which use the stored results. FindViewMode works on the name table alone.
 */
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxShader.h"

#include <cstring>

namespace
{
// Without a pass for the lights, and with it.
constexpr const char* Names[][2] = {
    { "Main", "MainLAB" },
    { "ColourTex", "ColourTex" },
    { "WorldSpaceNormal", "WorldSpaceNormal_LAB" },
    { "SpecAndReflMaskTex", "SpecAndReflMaskTex" },
    { "SpecExpReflClarityTex", "SpecExpReflClarityTex" },
    { "DetailTex", "DetailTex" },
    { "AmbientOcclusionTex", "AmbientOcclusionTex" },
    { "BakedShadowTex", "BakedShadowTex" },
    { "VertexColour", "VertexColour" },
    { "StaticLighting", "StaticLighting_LAB" },
    { "Rim", "Rim" },
    { "SpecAndReflFresnel", "SpecAndReflFresnel" },
    { "SpecAndRefl", "SpecAndRefl_LAB" },
    { "NDotLDiffuseLighting", "NDotLDiffuseLighting_LAB" },
    { "AllLighting", "AllLighting_LAB" },
    { "ShadowmapTex", "ShadowmapTex" },
    { "PerspDepth", "PerspDepth" },
    { "ShadowmapDepth", "ShadowmapDepth" },
    { "ShadowmapDepth_Opaque", "ShadowmapDepth_Opaque" },
    { "LP_NxyzE", "LP_NxyzE" },
    { "LP_NxyzE_Opaque", "LP_NxyzE_Opaque" },
    { "LP_NxyzBlend", "LP_NxyzBlend" },
};
// The row number is the view mode, so rows must stand in the order of the modes. This check
// notices a missing or surplus row, but not two that are swapped.
static_assert(std::size(Names) == RENDER_VIEW_COUNT);

// Indexed like Names: view mode first, then 0 without and 1 with the pass for the lights.
std::int32_t s_ids[RENDER_VIEW_COUNT][2];
std::int32_t s_unsupported;

struct SceneConstants
{
    std::int32_t m_fogKonst;
    std::int32_t m_fogColour;
    std::int32_t m_keyLightColour;
    std::int32_t m_keyLightDir;
    std::int32_t m_rimKonst;
    std::int32_t m_iblColour;
    std::int32_t m_rimLightColour;
    std::int32_t m_envScale;
} s_constants;
}

void RenderTechniques::Init()
{
    for (int i = 0; i < RENDER_VIEW_COUNT; ++i)
        for (int lab = 0; lab < 2; ++lab)
            s_ids[i][lab] = Gfx::GetTechniqueId(Names[i][lab]);
    s_unsupported = Gfx::GetTechniqueId("Unsupported");

    // The size counts floats: four for the vectors and colours, one for g_envScale.
    const auto add = [](const char* name, std::uint32_t size = 4)
    { return Gfx::RegisterShaderConst(name, GFX_PARAM_FLOAT, size); };
    s_constants = {
        .m_fogKonst = add("g_fogKonst"),
        .m_fogColour = add("g_fogColour"),
        .m_keyLightColour = add("g_keyLightColour"),
        .m_keyLightDir = add("g_keyLightDir"),
        .m_rimKonst = add("g_rimKonst"),
        .m_iblColour = add("g_IBLColour"),
        .m_rimLightColour = add("g_rimLightColour"),
        .m_envScale = add("g_envScale", 1),
    };
}

// lab serves as the column, false being 0 and true 1. A mode outside the table, such as -1, gives
// the id of "Unsupported" instead of reading past the array.
std::int32_t RenderTechniques::Get(std::int32_t viewMode, bool lab)
{
    return viewMode >= 0 && viewMode < RENDER_VIEW_COUNT ? s_ids[viewMode][lab] : s_unsupported;
}

// Compares the first column only, with case: "WorldSpaceNormal" gives 2, while "MainLAB" gives -1.
std::int32_t RenderTechniques::FindViewMode(const char* name)
{
    for (std::int32_t mode = 0; mode < RENDER_VIEW_COUNT; ++mode)
        if (strcmp(Names[mode][0], name) == 0)
            return mode;
    return -1;
}

// The constants go by address, so each setting must hold as many floats as were registered for it
// in Init.
void RenderTechniques::SetSceneConstants(const RenderSettings& settings)
{
    Gfx::SetConst(s_constants.m_fogKonst, &settings.m_fogKonst);
    Gfx::SetConst(s_constants.m_fogColour, &settings.m_fogColour);
    Gfx::SetConst(s_constants.m_keyLightColour, &settings.m_keyLightColour);
    Gfx::SetConst(s_constants.m_keyLightDir, &settings.m_keyLightDir);
    Gfx::SetConst(s_constants.m_rimKonst, &settings.m_rimKonst);
    Gfx::SetConst(s_constants.m_iblColour, &settings.m_iblColour);
    Gfx::SetConst(s_constants.m_rimLightColour, &settings.m_rimLightColour);
    Gfx::SetConst(s_constants.m_envScale, &settings.m_envScale);
}
