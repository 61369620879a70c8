// The links and tracks through which a movie sets the render parameters.
#include "Game/FrontEndGameBindings.h"
#include "GameDB/GameDB.h"
#include "Links.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/RenderSettings.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "gfx/Gfx.h"
#include "gfx/GfxTexture.h"

#include <algorithm>
#include <cstring>

namespace
{
// The lowest byte becomes the first component, and the factor scales all four, the last included.
// For example, 0xFF0000FF with a factor of 2 gives (2, 0, 0, 2).
Vec4 ToFloats(std::uint32_t colour, float factor = 1)
{
    const auto channel = [&](int shift) { return Gfx::ByteToUnit(colour >> shift & 255) * factor; };
    return { channel(0), channel(8), channel(16), channel(24) };
}

// Creates the texture's m_pOs from memory on first use; later calls find it set and return at
// once. Null passes through.
GfxTexture* MakeUsable(GfxTexture* texture)
{
    if (texture && !texture->m_pOs)
        texture->CreateFromMemory();
    return texture;
}

// Copies the values whose bits are set, from the lowest bit on.
class MaskedCopy
{
public:
    explicit MaskedCopy(std::uint32_t mask) : m_mask(mask) {}

    // Hands out the lowest bit and shifts the rest down, so each call uses up one bit. A mask of 5
    // answers yes, no, yes, and then no from there on.
    bool IsNextUsed() { return std::exchange(m_mask, m_mask >> 1) & 1; }
    void operator()(auto& setting, auto value)
    {
        // The bit is used up even when the value is not copied, which keeps later calls in step
        // with the mask.
        if (IsNextUsed())
            setting = value;
    }

private:
    std::uint32_t m_mask;
};

// Has no mask: the whole struct is replaced, and members not named here go back to their defaults.
void Apply(const CeDepthOfFieldLink& data, GfxDOFSettings* settings)
{
    *settings = { .m_enabled = data.m_enabled != 0,
                  .m_amount = data.m_amount,
                  .m_focalDistance = data.m_focalDistance,
                  .m_blurMinDistance = data.m_blurMinDistance,
                  .m_blurMaxDistance = data.m_blurMaxDistance };
}

void Apply(const CeToneMappingLink& data, GfxHDRSettings* settings)
{
    // The order of the calls is the layout of the mask, from bit 0 for m_enabled to bit 8 for
    // m_adaptationConstant. Moving, adding or removing a line shifts the meaning of the bits after
    // it. A mask of 6 sets just the two scalars.
    MaskedCopy copy(data.m_used);
    copy(settings->m_enabled, data.m_enabled != 0);
    copy(settings->m_maxScalar, data.m_maxScalar);
    copy(settings->m_minScalar, data.m_minScalar);
    copy(settings->m_percentA, data.m_percentA);
    copy(settings->m_luminanceA, data.m_luminanceA);
    copy(settings->m_percentB, data.m_percentB);
    copy(settings->m_luminanceB, data.m_luminanceB);
    copy(settings->m_adaptationSpeed, data.m_adaptationSpeed);
    copy(settings->m_adaptationConstant, data.m_adaptationConstant);
}

void Apply(const CeBloomLink& data, GfxBloomSettings* settings)
{
    MaskedCopy copy(data.m_used);
    copy(settings->m_enabled, data.m_enabled != 0);
    copy(settings->m_threshold, data.m_threshold);
    copy(settings->m_power, data.m_power);
    copy(settings->m_scale, data.m_scale);
    // Uses bits 4 to 7, one for each factor, which leaves bit 8 for the tint.
    for (int i = 0; i < 4; ++i)
        copy(settings->m_mipFactors[i], data.m_mipFactors[i]);
    // Unlike the colours of the other links, this one has blue in its lowest byte.
    constexpr int Shifts[] = { 16, 8, 0, 24 };
    // One bit covers all four channels, so it is read once, outside the loop. A tint of 0x80112233
    // is stored as 0x11, 0x22, 0x33, 0x80.
    if (copy.IsNextUsed())
        for (int i = 0; i < 4; ++i)
            settings->m_tint[i] = static_cast<std::uint8_t>(data.m_tint >> Shifts[i]);
}

void Apply(const CeLensVignetteLink& data, RenderSettings* settings)
{
    // Movies drive only the first of the lens vignettes.
    GfxLensVignetteSettings& vignette = settings->m_lensVignettes[0];
    settings->m_lensVignetteOn[0] = data.m_enabled != 0;
    std::ranges::copy(data.m_innerRadii, vignette.m_innerRadii);
    std::ranges::copy(data.m_outerRadii, vignette.m_outerRadii);
    // One colour fills all the entries, with its top byte passed on as an alpha from 0 to 255.
    std::ranges::fill(vignette.m_colours, CeFrontEndRender::ToVertexColour(
                                              data.m_colour, static_cast<float>(data.m_colour >> 24)));
    vignette.m_tessellation = data.m_tessellation;
    vignette.m_pTexture = MakeUsable(data.m_pTexture);
}

void Apply(const CeKeyLightLink& data, const Quat& rotation, RenderSettings* settings)
{
    Matrix44 frame;
    MatrixFromQuat(&frame, rotation);
    const Vec3 forward = frame.GetRow(2);
    // This is the reversed forward axis, mirrored in z for the game's space: reversing negates all
    // three parts and the mirror turns z back. The w component is kept as it was.
    settings->m_keyLightDir = { -forward.x, -forward.y, forward.z, settings->m_keyLightDir.w };
    settings->m_keyLightColour = ToFloats(data.m_colour, data.m_intensity);
    settings->m_rimKonst = data.m_rimKonst;
}

void Apply(const CeFogLink& data, RenderSettings* settings)
{
    settings->m_fogColour = ToFloats(data.m_colour);
    settings->m_fogKonst = data.m_fogKonst;
}

void Apply(const CeColourGradingLink& data, GfxLUTSettings* settings)
{
    settings->m_enabled = data.m_enabled != 0;
    settings->m_strength = data.m_strength;
    settings->m_blend = data.m_blend;
    GfxLUT::ClearActiveLUT();
    GfxLUT::SetBaseLUTFromParam(MakeUsable(data.m_pTexture));
}
}

// Writes straight into the settings that RenderMgr holds, so a value stays until something writes
// it again. The key light also needs the link's rotation, as its direction is not part of its
// data.
void ApplyRenderLink(CeGameLink& link)
{
    RenderSettings& settings = RenderMgr::GetSettings();
    switch (link.m_kind)
    {
    case CE_LINK_DEPTH_OF_FIELD:
        return Apply(link.GetData<CeDepthOfFieldLink>(), &settings.m_dof);
    case CE_LINK_TONE_MAPPING:
        return Apply(link.GetData<CeToneMappingLink>(), &settings.m_hdr);
    case CE_LINK_BLOOM:
        return Apply(link.GetData<CeBloomLink>(), &settings.m_bloom);
    case CE_LINK_LENS_VIGNETTE:
        return Apply(link.GetData<CeLensVignetteLink>(), &settings);
    case CE_LINK_KEY_LIGHT:
        return Apply(link.GetData<CeKeyLightLink>(), link.m_rotation, &settings);
    case CE_LINK_FOG:
        return Apply(link.GetData<CeFogLink>(), &settings);
    case CE_LINK_COLOUR_GRADING:
        return Apply(link.GetData<CeColourGradingLink>(), &settings.m_lut);
    default:
        return;
    }
}

void FrontEndGameBindings::LoadRenderParams(const char* fullName)
{
    // A name that is not found leaves the present parameters alone. The size is looked up by name,
    // the data through the handle.
    if (GDBHandle file; GameDB::Find(fullName, &file))
        RenderMgrComms::LoadRenderParameters(GameDB::GetDataMgr().GetChunkSize(fullName),
                                             static_cast<const char*>(GameDB::GetData(&file)));
}
