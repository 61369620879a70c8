/*
 * Splits the camera's view into depth ranges and gives each its own strip of one shadow map.
 * SetSplits stores the ranges, and SetupCascades derives from them the light's matrix, the frustum
 * planes and a projection for each cascade. BeginShadowMap then clears the map, and SetCascade
 * aims the drawing at one strip at a time. The results stay in static state, which the getters and
 * the debug drawing read until the next setup.
 */
#include "gfx/GfxShadow.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderTargets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <d3d9.h>
#include <limits>

namespace
{
// Things this far from the origin, and from what the camera sees, still cast shadows.
constexpr float CasterRange = 500;

using Corners = std::array<Vec3, 8>; // four in front, around, then four behind

struct Cascade
{
    float m_near;
    float m_far;
    FrustumPlane m_planes[6];
    std::uint8_t m_facesAway[6]; // from the light
    Corners m_corners;           // in the camera's space
    Box m_box;                   // in the light's space
};

Cascade s_cascades[GfxShadow::MaxCascades];
int s_count = GfxShadow::MaxCascades;
// Stays -1 from Init to the first SetCascade, then keeps the last cascade set, even after the
// shadow map is done.
int s_current = -1;

GfxDB s_ring;
GfxSamplerEntry s_mapView;

constexpr std::uint32_t DebugColours[GfxShadow::MaxCascades] = { 0x20FF0000, 0x2000FF00, 0x200000FF,
                                                                 0x20FFFF00 };

// DrawCascadeFrustumDebug relies on the order: neighbours in a group of four share an edge, and
// corner i + 4 lies behind corner i.
Corners GetCorners(const GfxShadowCamera& camera, const Cascade& cascade)
{
    Corners corners;
    auto next = corners.begin();
    for (const float z : { cascade.m_near, cascade.m_far })
    {
        // The field of view is the horizontal one: at 90 degrees, an aspect of 2 and a depth of
        // 10, x is 10 and y is 5.
        const float x = z * std::tan(camera.m_fieldOfView / 2);
        const float y = x / camera.m_aspect;
        for (const Vec3& corner : { Vec3{ -x, -y, z }, Vec3{ x, -y, z }, Vec3{ x, y, z }, Vec3{ -x, y, z } })
            *next++ = corner;
    }
    return corners;
}

Box FitBox(const Corners& corners, const Matrix44& cameraToLight)
{
    constexpr float Infinity = std::numeric_limits<float>::infinity();
    Vec3 low = { Infinity, Infinity, Infinity };
    Vec3 high = -low;
    for (const Vec3& corner : corners)
    {
        const Vec3 point = cameraToLight.TransformPoint(corner);
        low = { std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z) };
        high = { std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z) };
    }
    // The light shines along +Z, so the box grows towards the light only. Depths of 20 to 120
    // become -500 to 120, and -30 to 70 become -530 to 70.
    low.z = std::min(low.z, 0.0f) - CasterRange;
    return { (low + high) * 0.5f, (high - low) * 0.5f };
}

Matrix44 MakeProjection(const Box& box)
{
    const Vec3& half = box.m_half;
    const Vec3& centre = box.m_centre;
    Matrix44 projection = MatrixIdentity;
    projection.m[0][0] = 1 / half.x;
    projection.m[1][1] = 1 / half.y;
    projection.m[2][2] = 0.5f / half.z;
    // The box maps to -1 to 1 across and 0 to 1 in depth. For z from -500 to 120 the centre is
    // -190 and the half size 310, so the offset is 500 / 620: -500 gives 0 and 120 gives 1. The
    // half sizes must not be zero.
    projection.SetTranslation({ -centre.x / half.x, -centre.y / half.y, (half.z - centre.z) / (2 * half.z) });
    return projection;
}

Matrix44 MakeLightMatrix(const Vec3& direction, const Matrix44& cameraWorld)
{
    const Vec3 forward = direction.Normalized();
    // Starting from the camera's right makes the light's right follow it, so the boxes turn with
    // the view. If both are parallel, the cross product is too short to normalise, and the
    // camera's up takes its place.
    Vec3 up = forward.Cross(cameraWorld.GetRow(0));
    if (up.LengthSquared() < 1e-6f) // the light shines along the camera's right
        up = cameraWorld.GetRow(1);
    up.Normalize();
    Matrix44 light = MatrixIdentity;
    light.SetRow(0, up.Cross(forward).Normalized());
    light.SetRow(1, up);
    light.SetRow(2, forward);
    return light;
}
}

void GfxShadow::Init()
{
    s_count = MaxCascades;
    s_current = -1;
    s_ring.Init("GfxShadow", 5, GFX_PRIM_TRIANGLESTRIP, 4, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_mapView, "g_Tex");
}

void GfxShadow::Term()
{
    s_ring.Term();
}

// Neighbouring cascades share a boundary, so there must be one more distance than cascades: 1, 10,
// 50 with a count of 2 gives 1 to 10 and 10 to 50.
void GfxShadow::SetSplits(const float* distances, int count)
{
    s_count = std::clamp(count, 1, MaxCascades);
    for (int i = 0; i < s_count; ++i)
    {
        s_cascades[i].m_near = distances[i];
        s_cascades[i].m_far = distances[i + 1];
    }
}

void GfxShadow::SetupCascades(const GfxShadowCamera& camera, const Vec3& lightDirection, const Matrix44& view,
                              const Matrix44& cameraWorld, Matrix44* light, Matrix44 projections[MaxCascades])
{
    *light = MakeLightMatrix(lightDirection, cameraWorld);
    Matrix44 toLight;
    MatrixInvertOrthonormal(&toLight, *light);
    // Projections beyond the current count are left untouched.
    for (int i = 0; i < s_count; ++i)
    {
        Cascade& cascade = s_cascades[i];
        Matrix44 projection;
        MatrixPerspective(&projection, camera.m_fieldOfView, camera.m_aspect, cascade.m_near, cascade.m_far);
        Intersect::FrustumFromMatrix(view * projection, cascade.m_planes);
        // Only the sign counts, so the direction may have any length. A plane parallel to the
        // light gets 1.
        for (int plane = 0; plane < 6; ++plane)
            cascade.m_facesAway[plane] = cascade.m_planes[plane].m_normal.Dot(lightDirection) >= 0;
        cascade.m_corners = GetCorners(camera, cascade);
        // Vectors are rows, so the left matrix acts first: from camera to world, then from world
        // to light.
        cascade.m_box = FitBox(cascade.m_corners, cameraWorld * toLight);
        projections[i] = MakeProjection(cascade.m_box);
    }
}

void GfxShadow::BeginShadowMap()
{
    Gfx::BeginTarget(RT_SHADOW_MAP);
    // One clear serves all cascades. It is limited to the viewport, so it belongs before
    // SetCascade narrows that to a strip.
    Gfx::SetClearValues(0x00FF0000, 1);
    Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
}

void GfxShadow::SetCascade(const Matrix44& projection, float depthScale, int cascade, float bias)
{
    constexpr float BiasFactors[] = { 1, 2.5f, 5, 1 };
    s_current = cascade;
    Matrix44 biased = projection;
    biased.m[2][2] *= depthScale;
    // The projection has no perspective, so this shifts every depth by the same amount: a bias of
    // 0.001 in cascade 1 adds 0.0025. A cascade past the table uses its last factor.
    biased.m[3][2] += BiasFactors[std::min<std::size_t>(cascade, std::size(BiasFactors) - 1)] * bias;
    Gfx::SetProjectionMatrix(biased);

    const GfxTexture& map = *RenderTargets::GetRecord(RT_SHADOW_MAP);
    // The strips lie side by side: in a map 4096 wide with 4 cascades, cascade 2 starts at 2048
    // and is 1024 wide.
    Gfx::SetViewport({ cascade * map.m_width / s_count, 0, map.m_width / s_count, map.m_height, 0, 1 });
}

const FrustumPlane* GfxShadow::GetCascadePlanes(int cascade)
{
    return s_cascades[cascade].m_planes;
}

const std::uint8_t* GfxShadow::GetCascadePlaneMask(int cascade)
{
    return s_cascades[cascade].m_facesAway;
}

int GfxShadow::GetCurrentCascade()
{
    return s_current;
}

void GfxShadow::DrawDebugView()
{
    GfxStateScope states({ { r_alphaBlendEnable, 0 }, { r_depthTestEnable, 0 }, { r_depthWriteEnable, 0 } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
    GfxPostProcess::SetTexture(&s_mapView, RenderTargets::GetRecord(RT_SHADOW_MAP));
    GfxUtils::DrawScreenQuadSimple(s_ring, 590, 100, 410, 100);
    Gfx::ForgetShaderSelection();
}

void GfxShadow::DrawCascadeFrustumDebug(int cascade, GfxUtils& set, const Matrix44& cameraWorld)
{
    const Corners& corners = s_cascades[cascade].m_corners;
    // Fills the alpha byte, so 0x20FF0000 becomes an opaque 0xFFFF0000.
    const std::uint32_t colour = DebugColours[cascade] | 0xFF000000;
    for (int i = 0; i < 4; ++i)
    {
        const int next = (i + 1) % 4;
        set.DrawLine(corners[i], corners[next], colour, &cameraWorld);
        set.DrawLine(corners[i + 4], corners[next + 4], colour, &cameraWorld);
        set.DrawLine(corners[i], corners[i + 4], 0xFF000000, &cameraWorld);
    }
}

// The box is kept in the light's space, so this needs the light matrix from the same SetupCascades
// call.
void GfxShadow::DrawCascadeBoxDebug(int cascade, GfxUtils& set, const Matrix44& light)
{
    const Box& box = s_cascades[cascade].m_box;
    set.DrawBox(box.m_centre, box.m_half, DebugColours[cascade], true, &light);
    set.DrawBox(box.m_centre, box.m_half, 0xFF000000, false, &light);
}
