/*
 * Tints and darkens the image towards its borders with a mesh that covers the screen outside an
 * inner ellipse. BuildMesh writes a ring between two ellipses, then four fans from the outer
 * ellipse to the screen's edges, all into one vertex buffer. Init creates that buffer, so it must
 * run before SetParams or Render; SetParams rebuilds the mesh when the settings change, and Render
 * only draws it.
 */
#include "gfx/GfxLensVignetteEffect.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/LensVignette.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr std::uint32_t VertexFormat = 5;

// The order and size of the fields must match the vertex declaration that Render selects with
// VertexFormat.
struct Vertex
{
    Vec3 m_position;
    std::uint32_t m_colour;
    float m_u; // of the gradient: 0 on the inner ellipse, 1 on the outer one and beyond
    float m_v;
};

// Always a multiple of 4, so that each corner gets a whole number of steps: tessellation 1 gives 8
// points.
constexpr int GetPointCount(int tessellation) // of each ellipse
{
    return 4 * tessellation + 4;
}

// With n points the ring has 2n + 2 vertices, and the four fans have n / 4 + 4 each: 3n + 18
// together.
constexpr int MaxVertices = 3 * GetPointCount(GfxLensVignetteSettings::MaxTessellation) + 18;

// Clockwise from the top left: corners at even indexes, middles of edges at odd ones. The same
// index picks the colour.
constexpr Vec3 BorderPoints[8] = { { -1, 1, 0.5f }, { 0, 1, 0.5f },  { 1, 1, 0.5f },   { 1, 0, 0.5f },
                                   { 1, -1, 0.5f }, { 0, -1, 0.5f }, { -1, -1, 0.5f }, { -1, 0, 0.5f } };
}

void GfxLensVignetteEffect::Init()
{
    m_pShader = GfxShader::Create(Shaders::LensVignettePS, GFX_SHADER_PIXEL);
    m_pVertices = GfxVB::Create(MaxVertices * sizeof(Vertex), false, "GfxLensVignetteEffect");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &m_sampler, "g_VignetteTex");
    BuildMesh();
}

void GfxLensVignetteEffect::Term()
{
    GfxShader::Destroy(m_pShader);
    m_pVertices->Free();
    *this = {};
}

void GfxLensVignetteEffect::SetParams(const GfxLensVignetteSettings& settings)
{
    // Radii, colours and tessellation are baked into the vertices, so any difference means a new
    // mesh.
    if (settings == m_settings)
        return;
    m_settings = settings;
    BuildMesh();
}

void GfxLensVignetteEffect::BuildMesh()
{
    const int pointCount =
        GetPointCount(std::clamp(m_settings.m_tessellation, 0, GfxLensVignetteSettings::MaxTessellation));
    Vertex* const vertices = static_cast<Vertex*>(m_pVertices->m_pData.Get());
    Vertex* next = vertices;
    // The outer points lie half a step further round, so that the ring's triangles are even.
    const auto addEllipsePoint = [&](const float radii[2], float step, float u)
    {
        const float angle = 2 * Pi * step / pointCount;
        *next++ = {
            { radii[0] * std::cos(angle), radii[1] * std::sin(angle), 0.5f }, m_settings.m_colours[8], u, 0
        };
    };
    // The last step repeats the first pair of points a full turn later, which closes the strip.
    for (int i = 0; i <= pointCount; ++i)
    {
        addEllipsePoint(m_settings.m_innerRadii, i, 0);
        addEllipsePoint(m_settings.m_outerRadii, i + 0.5f, 1);
    }
    m_ringVertexCount = static_cast<std::uint32_t>(next - vertices);

    // Each corner fills the screen between the middles of its two edges and its quarter of the ellipse.
    for (int corner = 0; corner < 4; ++corner)
    {
        const auto addBorderPoint = [&](int point) {
            *next++ = { BorderPoints[point], m_settings.m_colours[point], 1, 0 };
        };
        // The corner is the fan's centre and must come first. The top left one then goes from the
        // left middle along the ellipse to the top middle.
        addBorderPoint(2 * corner);
        addBorderPoint((2 * corner + 7) % 8);
        const int quarter = pointCount / 4;
        // Uses the same half steps as the ring's outer edge, so no gap opens between them. With 8
        // points the first corner takes steps 4.5, 3.5 and 2.5.
        for (int i = 0; i <= quarter; ++i)
            addEllipsePoint(m_settings.m_outerRadii, (2 - corner) * quarter - i + 0.5f, 1);
        addBorderPoint(2 * corner + 1);
    }
    // All fans are equally long, which lets Render find each by multiplication: 8 points give 18
    // ring vertices and 6 per fan.
    m_fanVertexCount = (static_cast<std::uint32_t>(next - vertices) - m_ringVertexCount) / 4;
    m_pVertices->Upload(static_cast<std::uint32_t>((next - vertices) * sizeof(Vertex)));
}

void GfxLensVignetteEffect::Render(std::int32_t output)
{
    // Leaves before BeginTarget, so that each begin keeps its matching end.
    if (!m_settings.m_pTexture)
        return;
    Gfx::BeginTarget(output);
    {
        // What the shader gives multiplies the image, and its alpha takes away from the image.
        GfxStateScope states({ { r_cullMode, GFX_CULL_NONE },
                               { r_depthWriteEnable, 0 },
                               { r_depthTestEnable, 0 },
                               { r_alphaTestEnable, 0 },
                               { r_alphaBlendEnable, 1 },
                               { r_blendSrcColor, GFX_BLEND_DESTCOLOR },
                               { r_blendDstColor, GFX_BLEND_INVSRCALPHA },
                               { r_blendOpColor, GFX_BLENDOP_ADD } });
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(m_pShader);
        GfxPostProcess::SetTexture(&m_sampler, m_settings.m_pTexture);
        Gfx::SetVertexDecl(VertexFormat);
        Gfx::SetVertexStream(0, m_pVertices, 0);
        Gfx::DrawPrimitive(m_ringVertexCount, GFX_PRIM_TRIANGLESTRIP, 0);
        // Fans cannot be joined in one draw, as each has its own centre.
        for (int corner = 0; corner < 4; ++corner)
            Gfx::DrawPrimitive(m_fanVertexCount, GFX_PRIM_TRIANGLEFAN,
                               m_ringVertexCount + corner * m_fanVertexCount);
        Gfx::ForgetShaderSelection();
    }
    Gfx::EndTarget(output);
}
