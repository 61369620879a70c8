/*
 * Ties the text names of render parameters to fields of RenderSettings. Both functions hand the
 * callback one name and one field at a time, so a single list serves for reading and for writing,
 * also with const settings. Nothing is returned and the walk can't be stopped: a callback that
 * looks for one name is still called for the others of that list. It must accept each field type
 * that occurs, among them Vec4, float, bool and integers. Values pass through as they are, with no
 * range check.
 */
#pragma once

#include "RenderMgr/RenderSettings.h"

// Which render parameter sets which setting. Whoever reads or writes parameters goes through these lists with
// a function that takes a name and its field: a number, a switch, or a colour in any of its forms.

// The light, the fog and the vignette.
template<class Settings, class Use>
void ForEachLightParameter(Settings& settings, Use&& use)
{
    use("g_keyLightDir", settings.m_keyLightDir);
    use("g_keyLightColour", settings.m_keyLightColour);
    use("g_AmbientColour", settings.m_ambientColour);
    use("g_rimKonst", settings.m_rimKonst);
    use("g_rimLightColour", settings.m_rimLightColour);
    use("g_IBLColour", settings.m_iblColour);
    use("g_envScale", settings.m_envScale);
    // The clear colour is a packed ARGB integer, while the colours above it are Vec4, so the
    // callback needs a form for both.
    use("g_ClearColor", settings.m_clearColour);
    use("g_fogColour", settings.m_fogColour);
    use("g_fogKonst", settings.m_fogKonst);

    // Index 0 is the render parameters' own vignette. The game's, at index 1, has no names here
    // and stays as the game set it.
    use("LensVignette_enable", settings.m_lensVignetteOn[0]);
    use("LensVignette_innerradii", settings.m_lensVignettes[0].m_innerRadii);
    use("LensVignette_outerradii", settings.m_lensVignettes[0].m_outerRadii);
    use("LensVignette_colour", settings.m_lensVignettes[0].m_colours);
    use("LensVignette_tesselation", settings.m_lensVignettes[0].m_tessellation);
}

// The rest: shadows, detail levels, the effects on the finished picture, and the clip distances.
template<class Settings, class Use>
void ForEachImageParameter(Settings& settings, Use&& use)
{
    use("Shadow_enable", settings.m_shadows);
    use("Shadow_cull_mode", settings.m_shadowCullMode);
    use("ShadowFilterSize", settings.m_shadowFilterSize);
    use("Shadow_num_cascades", settings.m_shadowCascades);
    // Names count the cascades from 1, the array from 0: ShadowCascade4Length sets element 3.
    use("ShadowCascade1Length", settings.m_shadowCascadeLengths[0]);
    use("ShadowCascade2Length", settings.m_shadowCascadeLengths[1]);
    use("ShadowCascade3Length", settings.m_shadowCascadeLengths[2]);
    use("ShadowCascade4Length", settings.m_shadowCascadeLengths[3]);
    use("Shadow_z_start", settings.m_shadowStart);
    use("Shadow_scale", settings.m_shadowScale);
    use("Shadow_bias", settings.m_shadowBias);

    use("ClothFlap_enable", settings.m_clothFlap);
    use("LOD_Scales", settings.m_lodScales);
    use("TEXTURE_MipMapBias", settings.m_mipMapBias);

    use("HDR_enable", settings.m_hdr.m_enabled);
    use("HDR_min_tonemap_scalar", settings.m_hdr.m_minScalar);
    use("HDR_max_tonemap_scalar", settings.m_hdr.m_maxScalar);
    use("HDR_percent_A", settings.m_hdr.m_percentA);
    use("HDR_luminance_A", settings.m_hdr.m_luminanceA);
    use("HDR_percent_B", settings.m_hdr.m_percentB);
    use("HDR_luminance_B", settings.m_hdr.m_luminanceB);
    use("HDR_adaptation_speed", settings.m_hdr.m_adaptationSpeed);
    use("HDR_adaptation_constant", settings.m_hdr.m_adaptationConstant);

    use("DOF_enable", settings.m_dof.m_enabled);
    use("DOF_focal_distance", settings.m_dof.m_focalDistance);
    use("DOF_amount", settings.m_dof.m_amount);
    use("DOF_blur_min_distance", settings.m_dof.m_blurMinDistance);
    use("DOF_blur_max_distance", settings.m_dof.m_blurMaxDistance);

    use("BLOOM_enable", settings.m_bloom.m_enabled);
    use("BLOOM_threshold", settings.m_bloom.m_threshold);
    use("BLOOM_power", settings.m_bloom.m_power);
    use("BLOOM_scale", settings.m_bloom.m_scale);
    // These names count from 0, as the array does.
    use("BLOOM_mip_factor0", settings.m_bloom.m_mipFactors[0]);
    use("BLOOM_mip_factor1", settings.m_bloom.m_mipFactors[1]);
    use("BLOOM_mip_factor2", settings.m_bloom.m_mipFactors[2]);
    use("BLOOM_mip_factor3", settings.m_bloom.m_mipFactors[3]);
    use("BLOOM_tint_RGBA", settings.m_bloom.m_tint);

    use("LUT_enable", settings.m_lut.m_enabled);
    use("LUT_strength", settings.m_lut.m_strength);
    use("LUT_blend", settings.m_lut.m_blend);

    use("WATER_ZFar", settings.m_waterFar);
    // Fills the settings only: RenderMgr::SetProjection takes its planes as arguments.
    use("CAMERA_ZNear", settings.m_cameraNear);
    use("CAMERA_ZFar", settings.m_cameraFar);
}
