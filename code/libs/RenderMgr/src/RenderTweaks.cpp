// What the development host may change of the render settings.
#include "Base/CommsMessageData.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxTexture.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
// The overloads of Bind choose the handler by the variable's type, so a setting that changes its
// type gets the fitting handler without a change in BindTweaks. The address is what gets
// registered, so the variable must stay where it is.
void Bind(bool& variable)
{
    MessageHandlerTable::Register(TweakBool, &variable);
}

void Bind(std::int32_t& variable)
{
    MessageHandlerTable::Register(TweakInt, &variable);
}

void Bind(float& variable)
{
    MessageHandlerTable::Register(TweakFloat, &variable);
}

// An array is bound element by element, each as a float of its own.
template<std::size_t Count>
void Bind(float (&variables)[Count])
{
    for (float& variable : variables)
        Bind(variable);
}

// The four parts are registered singly, so one can be changed without the others.
void Bind(Vec4& v)
{
    for (float* part : { &v.x, &v.y, &v.z, &v.w })
        Bind(*part);
}

template<class... Variables>
void BindAll(Variables&... variables)
{
    (Bind(variables), ...);
}

// Four numbers up to 255.
void ReadColourTweak(const CommsMessageData& message, void* colour)
{
    const char* text = message.GetString("Value");
    // Parsed into a local first, so that text with fewer than four numbers leaves the colour as it
    // was. "255,127.5,0,255" becomes 1, 0.5, 0, 1.
    Vec4 v;
    if (text && sscanf(text, "%f,%f,%f,%f", &v.x, &v.y, &v.z, &v.w) == 4)
        *static_cast<Vec4*>(colour) = { v.x / 255, v.y / 255, v.z / 255, v.w / 255 };
}

void ReadPackedColour(const CommsMessageData& message, void* colour)
{
    *static_cast<std::uint32_t*>(colour) = message.GetColour();
}

// One colour from the message fills the whole array. The cast restores the array type, and with it
// the length, that the void pointer lost, so the pointer registered must be that of m_colours
// itself.
void ReadVignetteColour(const CommsMessageData& message, void* colours)
{
    std::ranges::fill(*static_cast<decltype(GfxLensVignetteSettings::m_colours)*>(colours),
                      message.GetColour());
}

// The texture stays its pack's, which others may be drawing with.
void ReadTexture(const CommsMessageData& message, void* texture)
{
    *static_cast<GfxTexture**>(texture) =
        GameDB::FindData<GfxTexture>(RESTYPE_TEXTURE, message.GetString("Value"));
}

void ReadCullMode(const CommsMessageData& message, void* mode)
{
    // Missing text counts as "None". Text other than "None" and "Front" ends as GFX_CULL_CCW,
    // misspelt names included.
    const char* text = message.GetString("Value");
    *static_cast<std::int32_t*>(mode) = !text || strcmp(text, "None") == 0 ? GFX_CULL_NONE
                                        : strcmp(text, "Front") == 0       ? GFX_CULL_CW
                                                                           : GFX_CULL_CCW;
}

void ReadEffectLayers(const CommsMessageData& message, void* mode)
{
    constexpr const char* Names[] = { "High Only", "Low Only", "Combined(HL)", "RevCombined(LH)" };
    // The index becomes the enum value, so the names must follow the enum's order; the check
    // covers just their number.
    static_assert(std::size(Names) == EFFECT_LAYERS_REV_COMBINED + 1);
    const char* text = message.GetString("Value");
    // Missing text stands for "High Only". Case doesn't matter, so "low only" gives mode 1, and an
    // unknown name matches no entry and leaves the mode alone.
    for (std::size_t i = 0; i < std::size(Names); ++i)
        if (_stricmp(text ? text : Names[EFFECT_LAYERS_HIGH_ONLY], Names[i]) == 0)
            *static_cast<EffectLayerMode*>(mode) = static_cast<EffectLayerMode>(i);
}

void SetDebugViewMode(const CommsMessageData& message, void* mode)
{
    const char* text = message.GetString("Value");
    // Missing or unknown names give -1 and keep the present view. The names are those without the
    // lights' pass, since FindViewMode searches that column.
    if (const std::int32_t found = text ? RenderTechniques::FindViewMode(text) : -1; found != -1)
        *static_cast<std::int32_t*>(mode) = found;
}
}

// Registers addresses of this object's members, so the object must neither move nor die while
// messages can arrive. BindAll takes the settings whose type alone decides how they are read;
// those that come as names or in another colour format are registered with their own reader.
void RenderSettings::BindTweaks()
{
    MessageHandlerTable::Register(ReadPackedColour, &m_clearColour);
    BindAll(m_keyLightDir, m_keyLightColour, m_ambientColour, m_rimKonst, m_rimLightColour, m_iblColour,
            m_envScale);
    BindAll(m_shadows, m_shadowCascades, m_shadowStart, m_shadowCascadeLengths, m_shadowFilterSize,
            m_shadowBias, m_shadowScale);
    MessageHandlerTable::Register(ReadCullMode, &m_shadowCullMode);
    BindAll(m_clothFlap, m_lodScales, m_mipMapBias, m_renderWorld, m_lab, m_fogKonst);
    // BindAll would take this Vec4 as four separate floats; the reader takes it as one text with
    // parts up to 255.
    MessageHandlerTable::Register(ReadColourTweak, &m_fogColour);

    BindAll(m_hdr.m_enabled, m_hdr.m_minScalar, m_hdr.m_maxScalar, m_hdr.m_percentA, m_hdr.m_luminanceA,
            m_hdr.m_percentB, m_hdr.m_luminanceB, m_hdr.m_adaptationSpeed, m_hdr.m_adaptationConstant);
    BindAll(m_lut.m_enabled, m_lut.m_strength, m_lut.m_blend);
    BindAll(m_bloom.m_enabled, m_bloom.m_threshold, m_bloom.m_power, m_bloom.m_scale, m_bloom.m_mipFactors);
    MessageHandlerTable::Register(TweakColour, m_bloom.m_tint);
    BindAll(m_dof.m_enabled, m_dof.m_amount, m_dof.m_focalDistance, m_dof.m_blurMinDistance,
            m_dof.m_blurMaxDistance);

    // Of the vignettes, the first one alone can be changed from the host.
    GfxLensVignetteSettings& vignette = m_lensVignettes[0];
    BindAll(m_lensFlares, m_lensVignetteOn[0], vignette.m_innerRadii, vignette.m_outerRadii,
            vignette.m_tessellation);
    MessageHandlerTable::Register(ReadVignetteColour, &vignette.m_colours);
    // The address of the pointer is registered, so a message swaps which texture is used and
    // doesn't touch the texture's contents.
    MessageHandlerTable::Register(ReadTexture, &vignette.m_pTexture);

    BindAll(m_waterFar, m_cameraNear, m_cameraFar, m_cullParticles, m_warpPass);
    MessageHandlerTable::Register(ReadEffectLayers, &m_effectLayers);
    BindAll(m_forcedLOD, m_forcedShaderLOD, m_drawMeshGroupA, m_drawMeshGroupB);

    MessageHandlerTable::Register(SetDebugViewMode, &m_debugViewMode);
    BindAll(m_showEffectBounds, m_showWaterMaps, m_showLightVolumes, m_showPrepassBuffers, m_showShadowMap,
            m_showCascade, m_freezeCascades, m_showLODs, m_showCulling, m_showStatistics, m_showAxes,
            m_showGrid, m_showCube, m_showOverlay);
}
