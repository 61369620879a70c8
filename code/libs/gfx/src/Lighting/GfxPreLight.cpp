/*
 * Adds up the light that falls on each pixel, from normals and depth drawn beforehand, in the
 * target that is bound at the time. After Init, normals are drawn between their Begin and End,
 * with decals blended over them. BeginLights then stores the camera and far distance and sets the
 * additive blending that the light drawing relies on. Point, spot and strip lights share one path:
 * a closed volume, a fade by distance, shader constants, then two stencil passes. A directional
 * light covers the whole viewport instead. The debug volumes reuse the same shapes and the camera
 * of the last BeginLights.
 */
#include "gfx/GfxPreLight.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderLight.h"
#include "gfx/shaders/compiled/PreLight.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>

namespace
{
// Set last in Init and cleared first in Term, so the lights are drawn only while their shaders and
// constants exist.
bool s_enabled;

GfxShader* s_directionalShader;
GfxShader* s_pointShader;
GfxShader* s_spotShader;
GfxShader* s_stripShader;
GfxDB s_ring;

// Handles from RegisterShaderConst, filled in by Init.
struct Params
{
    std::int32_t m_cameraMat;
    std::int32_t m_projConstants;
    std::int32_t m_lightColour;
    std::int32_t m_lightDir;
    std::int32_t m_lightInfo[3];
    std::int32_t m_texelSizeUV;
};
Params s_params;
GfxSamplerEntry s_normals;
GfxSamplerEntry s_depth;

// Between a Begin function and its End.
GfxStateScope s_normalStates;
GfxStateScope s_decalStates;
GfxStateScope s_lightStates;
GfxStateScope s_debugStates;

// Set by BeginLights and kept after EndLights, so that debug volumes drawn later appear from the
// same view.
GfxShapeCamera s_camera;
float s_far;

// A closed shape around everything that a light can reach.
struct Volume
{
    GfxShape m_shape;
    Matrix44 m_world;
    float m_bound; // the radius around the light's position
    float m_reach; // how far before the far plane the light must lie
};

// Vectors are rows here, so scaling the rows of a rotation stretches the shape along its own axes
// before it is turned. Scaling the columns would stretch it along the world's axes and skew it.
Matrix44 Place(Matrix44 rotation, const Vec3& scale, const Vec4& position)
{
    rotation.SetRow(0, rotation.GetRow(0) * scale.x);
    rotation.SetRow(1, rotation.GetRow(1) * scale.y);
    rotation.SetRow(2, rotation.GetRow(2) * scale.z);
    rotation.SetTranslation(ToVec3(position));
    return rotation;
}

Volume GetVolume(const PointLightValues& light)
{
    // The sphere shape has a diameter of 1, so a radius of 5 needs a scale of 10.
    const float diameter = 2 * light.m_outerRadius;
    return { GFX_SHAPE_FINE_SPHERE, Place(MatrixIdentity, { diameter, diameter, diameter }, light.m_position),
             light.m_outerRadius, light.m_outerRadius };
}

Volume GetVolume(const SpotLightValues& light)
{
    // The cone shape runs along its own Y axis, starting at the light's position.
    const Vec3 axis = { 0, 1, 0 };
    const Vec3 direction = ToVec3(light.m_direction);
    Matrix44 rotation;
    MatrixRotationBetween(&rotation, axis, direction);
    // Between opposite directions there is no shortest way.
    if (rotation == MatrixIdentity && axis.Dot(direction) < 0)
        MatrixRotationX(&rotation, Pi);

    // The floor keeps the division finite for half angles of 90 degrees and more, where a cone has
    // no finite width. The width then stops at about 200 times the range.
    const float cosine = std::max(light.m_cosOuterAngle, 0.01f);
    // Sine over cosine is the tangent of the half angle. A cosine of 0.8 and a range of 10 give a
    // width of 2 * 10 * 0.6 / 0.8 = 15 and a bound of 25. The bound is generous, as the rim of
    // that cone is only 12.5 from the light.
    const float width = 2 * light.m_range * SqrtF(1 - cosine * cosine) / cosine;
    return { GFX_SHAPE_CONE, Place(rotation, { width, light.m_range, width }, light.m_position),
             width + light.m_range, std::acos(cosine) * light.m_range };
}

Volume GetVolume(const StripLightValues& light)
{
    // The capsule shape runs along its own Z axis. Opposite directions need no special case as
    // they do for the cone, because a capsule looks the same both ways round.
    Matrix44 rotation;
    MatrixRotationBetween(&rotation, { 0, 0, 1 }, ToVec3(light.m_direction));
    const float diameter = 2 * light.m_radius;
    // Measured from the centre, the capsule ends at half the length plus the radius, so this bound
    // is generous too: a length of 6 and a radius of 2 give 8, while the farthest point is 5 away.
    const float bound = light.m_length + light.m_radius;
    return { GFX_SHAPE_CAPSULE,
             Place(rotation, { diameter, diameter, light.m_length + diameter }, light.m_centre), bound,
             bound };
}

// What is left of a light at its distance from the camera; 0 for one that is not to be drawn.
float GetFade(const Volume& volume, const Vec3& colour, const FrustumPlane frustum[6], const Vec3& camera,
              float fadeDistance)
{
    const Vec3 position = volume.m_world.GetTranslation();
    if (Intersect::FrustumSphere(frustum, position, volume.m_bound) == FRUSTUM_OUTSIDE)
        return 0;
    // Measured to the far side of the volume, so a large light fades out sooner than a small one
    // at the same place.
    const float distance = (camera - position).Length() + volume.m_bound;
    if (distance >= fadeDistance || colour.x + colour.y + colour.z <= 0.01f)
        return 0;
    // Full strength lasts for three quarters of the fade distance, then falls in a straight line:
    // with 100, a distance of 75 gives 1, 90 gives 0.4 and 100 gives 0. A fade distance of zero
    // has already returned above and is not divided by.
    return std::min((fadeDistance - distance) / (0.25f * fadeDistance), 1.0f);
}

void SetInfo(int index, const Vec4& value)
{
    Gfx::SetConst(s_params.m_lightInfo[index], value);
}

// What each slot holds depends on the type of light and must match the pixel shader that DrawLight
// is given. A point light leaves slot 2 as an earlier light set it.
void SetInfos(const PointLightValues& light)
{
    const Vec4& position = light.m_position;
    SetInfo(0, { position.x, position.y, position.z, light.m_outerRadius * light.m_outerRadius });
    SetInfo(1, { light.m_innerRadius * light.m_innerRadius, 0, 0, 0 });
}

void SetInfos(const SpotLightValues& light)
{
    const Vec4& position = light.m_position;
    const Vec4& direction = light.m_direction;
    SetInfo(0, { position.x, position.y, position.z, light.m_range * light.m_range });
    SetInfo(1, { direction.x, direction.y, direction.z, light.m_innerRange * light.m_innerRange });
    SetInfo(2, { light.m_cosInnerAngle, light.m_cosOuterAngle, 0, 0 });
}

void SetInfos(const StripLightValues& light)
{
    const Vec4& direction = light.m_direction;
    // The constants describe the strip from one end: a centre at x = 10, a direction of +X and a
    // length of 6 start at 7 and end at 13. This needs a direction of length 1.
    const Vec3 start = ToVec3(light.m_centre) - ToVec3(direction) * (light.m_length / 2);
    SetInfo(0, { start.x, start.y, start.z, light.m_radius * light.m_radius });
    SetInfo(1, { direction.x, direction.y, direction.z, light.m_length });
    SetInfo(2, { light.m_innerRadius * light.m_innerRadius, 0, 0, 0 });
}

void DrawShape(const Volume& volume, const GfxShader* pixelShader)
{
    Gfx::SetPixelShader(pixelShader);
    GfxUtils::DrawShape(s_camera, volume.m_shape, volume.m_world, 0xFFFFFFFF, false);
}

// Lights the pixels whose surface lies before the far side of the volume; the near side may be behind the
// camera. Beyond the volume the shader itself gives no light.
void DrawVolume(const Volume& volume, const GfxShader* pixelShader)
{
    // The far plane clips what lies behind it, so a volume that crosses it would lose part of its
    // far side, and with it the pixels to be lit. Such a light is left out whole: with the far
    // plane at 1000, a point light of radius 20 at depth 990 has 10 left and is skipped.
    const float room = s_far - s_camera.m_view.TransformPoint(volume.m_world.GetTranslation()).z;
    if (room < volume.m_reach)
        return;
    // Culling the clockwise faces leaves the far side, which still covers its pixels when the
    // camera is inside the volume. Where the scene lies deeper than it, the depth test passes and
    // 1 is written. This needs a stencil of 0 beforehand, which BeginLights provides for the first
    // light and the second pass below for the ones after it.
    GfxStateScope states({ { r_cullMode, GFX_CULL_CW },
                           { r_depthTestEnable, 1 },
                           { r_depthFunc, GFX_CMP_LESS },
                           { r_colorWriteEnable, 0 },
                           { r_stencilTestEnable, 1 },
                           { r_stencilMask, ~0u },
                           { r_stencilWriteMask, ~0u },
                           { r_stencilRef, 1 },
                           { r_stencilFunc, GFX_CMP_ALWAYS },
                           { r_stencilPass, GFX_STENCILOP_REPLACE },
                           { r_stencilFail, GFX_STENCILOP_KEEP },
                           { r_stencilZFail, GFX_STENCILOP_KEEP } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pPlainColourVS);
    // First marks the pixels whose surface lies beyond it.
    DrawShape(volume, Gfx::GetBuiltInShaders().m_pDepthStencilOnlyPS);
    // Then draws the others, and takes the marks away for the next light.
    Gfx::SetState(0, r_depthTestEnable);
    Gfx::SetState(15, r_colorWriteEnable);
    // The test now passes where the stencil is 0. A marked pixel fails, gets no light, and has its
    // 1 replaced by this reference of 0. Both passes must draw the same shape, or marks would be
    // left over.
    Gfx::SetState(0, r_stencilRef);
    Gfx::SetState(GFX_CMP_EQUAL, r_stencilFunc);
    Gfx::SetState(GFX_STENCILOP_REPLACE, r_stencilFail);
    DrawShape(volume, pixelShader);
}

// The type of light selects the overloads of GetVolume and SetInfos, so the caller has to pass the
// pixel shader that reads the same layout.
template<class Light>
void DrawLight(const Light& light, const Vec3& colour, const GfxShader* pixelShader,
               const FrustumPlane frustum[6], const Vec3& camera, float fadeDistance)
{
    if (!s_enabled)
        return;
    const Volume volume = GetVolume(light);
    const float fade = GetFade(volume, colour, frustum, camera, fadeDistance);
    if (fade <= 0)
        return;
    // The fade is folded into the colour, so it needs no constant of its own.
    Gfx::SetConst(s_params.m_lightColour, Vec4{ colour.x * fade, colour.y * fade, colour.z * fade, 0 });
    SetInfos(light);
    DrawVolume(volume, pixelShader);
}

template<class Light>
void DrawLightDebug(const Light& light, const Vec3& colour, const FrustumPlane frustum[6], const Vec3& camera,
                    float fadeDistance)
{
    const Volume volume = GetVolume(light);
    const float fade = GetFade(volume, colour, frustum, camera, fadeDistance);
    if (fade <= 0)
        return;
    // Three shifts by 8 move this 0xFF up into the alpha byte. A colour of 1, 0.5, 0 at full
    // strength becomes 0xFFFF7F00, since 127.5 is cut down to 127.
    std::uint32_t argb = 0xFF;
    for (const float component : { colour.x, colour.y, colour.z })
        argb = argb << 8 | static_cast<std::uint32_t>(std::clamp(component * fade, 0.0f, 1.0f) * 255);
    GfxUtils::DrawShape(s_camera, volume.m_shape, volume.m_world, argb, true);
}
}

void GfxPreLight::Init()
{
    s_directionalShader = GfxShader::Create(Shaders::DirectionalLightPS, GFX_SHADER_PIXEL);
    s_pointShader = GfxShader::Create(Shaders::PointLightPS, GFX_SHADER_PIXEL);
    s_spotShader = GfxShader::Create(Shaders::SpotLightPS, GFX_SHADER_PIXEL);
    s_stripShader = GfxShader::Create(Shaders::StripLightPS, GFX_SHADER_PIXEL);
    s_ring.Init("GfxPreLight", 5, GFX_PRIM_TRIANGLESTRIP, 4, 16);
    const auto getParam = [](const char* name, std::uint32_t size)
    { return Gfx::RegisterShaderConst(name, GFX_PARAM_FLOAT, size); };
    s_params = { .m_cameraMat = getParam("o_cameraMat", 12),
                 .m_projConstants = getParam("o_projConstants", 4),
                 .m_lightColour = getParam("o_lightColour", 4),
                 .m_lightDir = getParam("o_lightDir", 4),
                 .m_lightInfo = { getParam("o_lightInfo0", 4), getParam("o_lightInfo1", 4),
                                  getParam("o_lightInfo2", 4) },
                 .m_texelSizeUV = getParam("g_texelSizeUV", 2) };
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_normals, "t_NxyzE");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_depth, "g_t_Zbuffer");
    s_enabled = true;
}

void GfxPreLight::Term()
{
    if (!s_enabled)
        return;
    s_enabled = false;
    for (GfxShader* shader : { s_directionalShader, s_pointShader, s_spotShader, s_stripShader })
        GfxShader::Destroy(shader);
    s_ring.Term();
}

bool GfxPreLight::IsEnabled()
{
    return s_enabled;
}

void GfxPreLight::ClearNormals()
{
    if (!s_enabled)
        return;
    Gfx::SetClearValues(0x808080, 1);
    Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
}

void GfxPreLight::BeginNormals()
{
    if (s_enabled)
        s_normalStates.Begin({ { r_depthTestEnable, 1 }, { r_alphaBlendEnable, 0 } });
}

void GfxPreLight::EndNormals()
{
    s_normalStates.End();
}

// Write mask 7 is red, green and blue without alpha, so blending leaves the alpha of the surface
// alone. With depth writes off, the depth stays that of the surface too.
void GfxPreLight::BeginNormalDecals()
{
    // The surface below keeps its own highlights.
    if (s_enabled)
        s_decalStates.Begin({ { r_colorWriteEnable, 7 },
                              { r_alphaBlendEnable, 1 },
                              { r_blendOpColor, GFX_BLENDOP_ADD },
                              { r_blendSrcColor, GFX_BLEND_SRCALPHA },
                              { r_blendDstColor, GFX_BLEND_INVSRCALPHA },
                              { r_depthWriteEnable, 0 } });
}

void GfxPreLight::EndNormalDecals()
{
    s_decalStates.End();
}

void GfxPreLight::BeginLights(const Matrix44& projection, GfxTexture* normals, GfxTexture* depth,
                              const Matrix44& view)
{
    if (!s_enabled)
        return;
    // Black is the start of the sum, as each light is added to what is there. The stencil has to
    // start at 0 for DrawVolume.
    Gfx::SetClearValues(0, 1);
    Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_STENCIL);
    s_lightStates.Begin({ { r_alphaBlendEnable, 1 },
                          { r_blendOpColor, GFX_BLENDOP_ADD },
                          { r_blendSrcColor, GFX_BLEND_ONE },
                          { r_blendDstColor, GFX_BLEND_ONE },
                          { r_separateAlphaBlendEnable, 0 },
                          { r_alphaTestEnable, 0 },
                          { r_depthTestEnable, 0 },
                          { r_depthWriteEnable, 0 } });

    GfxPostProcess::SetTexture(&s_normals, normals);
    GfxPostProcess::SetTexture(&s_depth, depth);
    Gfx::SetProjectionMatrix(projection);
    s_camera = { view, projection };
    // Both planes are recovered from the depth terms of the projection, f / (f - n) and -n * f /
    // (f - n). Planes at 1 and 5 give 1.25 and -1.25: the near plane is 1.25 / 1.25 = 1, and the
    // far plane 1.25 * 1 / 0.25 = 5.
    const float nearPlane = -projection.m[3][2] / projection.m[2][2];
    s_far = projection.m[2][2] * nearPlane / (projection.m[2][2] - 1);

    Matrix44 cameraMatrix = MatrixIdentity;
    MatrixInverse(&cameraMatrix, view);
    // The constant is registered with 12 values, which is three rows of four. Transposing moves
    // the camera's position from the fourth row into the last column, so that it is among them.
    MatrixTranspose(&cameraMatrix, cameraMatrix);
    Gfx::SetConst(s_params.m_cameraMat, &cameraMatrix);
    // A stored depth times the first value plus the second is 1 over the view depth. With planes
    // at 1 and 5, depth 0 gives 1 and depth 1 gives -0.8 + 1 = 0.2, which is 1 / 5. The other two
    // are half the width and half the height of the near plane.
    Gfx::SetConst(s_params.m_projConstants,
                  Vec4{ 1 / projection.m[3][2], 1 / nearPlane, nearPlane / projection.m[0][0],
                        nearPlane / projection.m[1][1] });
    // Pixels are counted from 0: this way the last one gets the texture's other end.
    const GfxViewport& viewport = Gfx::GetContext().m_viewport;
    // With a viewport 1024 wide at x = 0, the factor is 1 / 1023, and pixel 1023 lands on exactly
    // 1.
    Gfx::SetConst(s_params.m_texelSizeUV, Vec4{ 1.0f / (viewport.m_x + viewport.m_width - 1),
                                                1.0f / (viewport.m_y + viewport.m_height - 1), 0, 0 });
}

void GfxPreLight::DrawDirectional(const DirLightValues& light)
{
    if (!s_enabled)
        return;
    // The direction may come in any length but zero; the spot and strip lights send theirs as it
    // is.
    const Vec3 direction = ToVec3(light.m_direction).Normalized();
    Gfx::SetConst(s_params.m_lightDir, ToVec4(direction));
    Gfx::SetConst(s_params.m_lightColour, ToVec4(light.m_colour));
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(s_directionalShader);
    const GfxViewport& viewport = Gfx::GetContext().m_viewport;
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, viewport.m_width, viewport.m_height);
}

void GfxPreLight::DrawPoint(const PointLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                            float fadeDistance)
{
    DrawLight(light, light.m_colour, s_pointShader, frustum, camera, fadeDistance);
}

void GfxPreLight::DrawSpot(const SpotLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                           float fadeDistance)
{
    DrawLight(light, ToVec3(light.m_colour), s_spotShader, frustum, camera, fadeDistance);
}

void GfxPreLight::DrawStrip(const StripLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                            float fadeDistance)
{
    DrawLight(light, light.m_colour, s_stripShader, frustum, camera, fadeDistance);
}

void GfxPreLight::EndLights()
{
    s_lightStates.End();
    Gfx::ForgetShaderSelection();
}

// The camera comes from BeginLights, which must have run before. The shaders set here serve all
// volumes up to EndVolumeDebug, and with culling off a volume still shows from the inside.
void GfxPreLight::BeginVolumeDebug()
{
    s_debugStates.Begin({ { r_depthTestEnable, 1 },
                          { r_depthWriteEnable, 1 },
                          { r_alphaBlendEnable, 0 },
                          { r_cullMode, GFX_CULL_NONE } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pPlainColourVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
}

void GfxPreLight::EndVolumeDebug()
{
    s_debugStates.End();
    Gfx::ForgetShaderSelection();
}

void GfxPreLight::DrawPointVolumeDebug(const PointLightValues& light, const FrustumPlane frustum[6],
                                       const Vec3& camera, float fadeDistance)
{
    DrawLightDebug(light, light.m_colour, frustum, camera, fadeDistance);
}

void GfxPreLight::DrawSpotVolumeDebug(const SpotLightValues& light, const FrustumPlane frustum[6],
                                      const Vec3& camera, float fadeDistance)
{
    DrawLightDebug(light, ToVec3(light.m_colour), frustum, camera, fadeDistance);
}

void GfxPreLight::DrawStripVolumeDebug(const StripLightValues& light, const FrustumPlane frustum[6],
                                       const Vec3& camera, float fadeDistance)
{
    DrawLightDebug(light, light.m_colour, frustum, camera, fadeDistance);
}

void GfxPreLight::DrawDebugViews(GfxTexture* depth, GfxTexture* light, GfxTexture* normals)
{
    if (!s_enabled)
        return;
    static GfxSamplerEntry s_texture;
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_texture, "g_Tex");
    GfxStateScope states({ { r_alphaBlendEnable, 0 }, { r_depthTestEnable, 0 }, { r_depthWriteEnable, 0 } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
    const struct
    {
        GfxTexture* m_pTexture;
        float m_x;
        float m_size;
    } views[] = { { light, 768, 256 }, { depth, 512, 256 }, { normals, 0, 512 } };
    // The normals take x from 0 to 512, the depth 512 to 768 and the light 768 to 1024, so the
    // views touch without overlapping. A null texture leaves its place empty.
    for (const auto& view : views)
    {
        if (!view.m_pTexture)
            continue;
        GfxPostProcess::SetTexture(&s_texture, view.m_pTexture);
        GfxUtils::DrawScreenQuadSimple(s_ring, view.m_x, 0, view.m_size, view.m_size);
    }
    Gfx::ForgetShaderSelection();
}
