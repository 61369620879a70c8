// The shapes of GfxUtils and everything that it draws at once.
#include "gfx/Gfx.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

#include <cmath>
#include <cstring>
#include <vector>

namespace
{
// Shared by all GfxUtils objects and owned here; null before InitShapes and after TermShapes.
GfxVB* s_shapes[GFX_SHAPE_COUNT];
// Both ids are valid only after InitShapes, so SetWorld and SetColour must not run before it.
std::int32_t s_worldViewProj;
std::int32_t s_colour;

struct QuadVertex
{
    Vec3 m_position;
    std::uint32_t m_colour;
    float m_u;
    float m_v;
};

// Gathers a plain triangle list: three positions for each triangle, with no indices and no shared
// corners. The shapes wind counter-clockwise seen from outside, which a new shape has to keep for
// back-face culling to work.
class ShapeBuilder
{
public:
    void AddTriangle(const Vec3& a, const Vec3& b, const Vec3& c)
    {
        m_points.insert(m_points.end(), { a, b, c });
    }
    // The corners must go around the quad, since it is split along the line from a to c.
    void AddQuad(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d)
    {
        AddTriangle(a, b, c);
        AddTriangle(a, c, d);
    }

    // Around the z axis, counter-clockwise seen from its far end.
    static Vec3 OnCircle(float radius, int step, int stepCount, float z)
    {
        // The step may equal stepCount: the angle is then a full turn and closes the ring on step
        // 0, up to rounding.
        const float angle = 2 * Pi * step / stepCount;
        return { radius * std::cos(angle), radius * std::sin(angle), z };
    }

    void AddDisc(float radius, int segments, float z, bool facesUp)
    {
        for (int i = 0; i < segments; ++i)
        {
            const Vec3 from = OnCircle(radius, i, segments, z);
            const Vec3 to = OnCircle(radius, i + 1, segments, z);
            // Swapping the two rim points turns the winding round, so that the disc faces down the
            // z axis.
            AddTriangle({ 0, 0, z }, facesUp ? from : to, facesUp ? to : from);
        }
    }
    void AddWall(float radius, int segments, float bottom, float top)
    {
        for (int i = 0; i < segments; ++i)
            AddQuad(OnCircle(radius, i, segments, bottom), OnCircle(radius, i + 1, segments, bottom),
                    OnCircle(radius, i + 1, segments, top), OnCircle(radius, i, segments, top));
    }
    // Bands run from the pole at negative z to the one at positive z. At the poles two corners of
    // a quad meet, so one of its two triangles has practically no area; it is still counted, which
    // gives bands * segments * 6 vertices, 336 for 4 by 14.
    void AddSphere(int bands, int segments)
    {
        // Flat faces cut inside the sphere through their corners. The corners are pushed out until
        // no face comes nearer than 0.5 to the centre: 4 bands and 14 segments give a radius of
        // about 0.555.
        const float radius = 0.5f / (std::cos(Pi / 2 / bands) * std::cos(Pi / segments));
        const auto getPoint = [=](int band, int segment)
        {
            const float latitude = Pi * band / bands;
            return OnCircle(radius * std::sin(latitude), segment, segments, -radius * std::cos(latitude));
        };
        for (int band = 0; band < bands; ++band)
            for (int segment = 0; segment < segments; ++segment)
                AddQuad(getPoint(band, segment), getPoint(band, segment + 1), getPoint(band + 1, segment + 1),
                        getPoint(band + 1, segment));
    }

    // The caller owns the buffer. Its size is exactly that of the points, from which
    // GetShapeVertexCount later works out the number of vertices. The points must be in m_pData
    // before Upload.
    GfxVB* MakeBuffer() const
    {
        const std::uint32_t size = static_cast<std::uint32_t>(m_points.size() * sizeof(Vec3));
        GfxVB* const buffer = GfxVB::Create(size, false, "GfxUtils");
        memcpy(buffer->m_pData, m_points.data(), size);
        buffer->Upload(size);
        return buffer;
    }

private:
    std::vector<Vec3> m_points;
};

// Fixes the unit size of each shape, which the Draw functions scale: disc and cylinder wall have
// radius 1, the box has edges of 1 and the others a radius of about 0.5. Changing a size here
// changes everything drawn with that shape.
ShapeBuilder BuildShape(GfxShape shape)
{
    ShapeBuilder builder;
    constexpr int Segments = 20;
    switch (shape)
    {
    case GFX_SHAPE_BOX:
        // A square's corners lie on a circle around it, half a step from the axes.
        for (int i = 0; i < 4; ++i)
        {
            const auto getCorner = [](int step, float z)
            {
                constexpr float Corners[4][2] = {
                    { 0.5f, -0.5f }, { 0.5f, 0.5f }, { -0.5f, 0.5f }, { -0.5f, -0.5f }
                };
                // The remainder lets the last side ask for corner 4 and get corner 0.
                return Vec3{ Corners[step % 4][0], Corners[step % 4][1], z };
            };
            builder.AddQuad(getCorner(i, -0.5f), getCorner(i + 1, -0.5f), getCorner(i + 1, 0.5f),
                            getCorner(i, 0.5f));
            // Top and bottom are needed only once, so they go in with the first side.
            if (i == 0)
            {
                builder.AddQuad(getCorner(0, 0.5f), getCorner(1, 0.5f), getCorner(2, 0.5f),
                                getCorner(3, 0.5f));
                // Taken in reverse order, so that the bottom faces down.
                builder.AddQuad(getCorner(3, -0.5f), getCorner(2, -0.5f), getCorner(1, -0.5f),
                                getCorner(0, -0.5f));
            }
        }
        break;
    case GFX_SHAPE_COARSE_SPHERE:
        builder.AddSphere(4, 14);
        break;
    case GFX_SHAPE_FINE_SPHERE:
        builder.AddSphere(10, 10);
        break;
    case GFX_SHAPE_DISC:
        builder.AddDisc(1, Segments, 0, true);
        break;
    // Stands on z = 0 and is 1 high, so scaling z by a height leaves the foot where it is.
    case GFX_SHAPE_CYLINDER_WALL:
        builder.AddWall(1, Segments, 0, 1);
        break;
    case GFX_SHAPE_CONE:
    {
        // Moves the corners out so that the middle of each rim edge lies at 0.5; with 20 segments
        // the radius is about 0.506.
        const float radius = 0.5f / std::cos(Pi / Segments);
        for (int i = 0; i < Segments; ++i)
        {
            const Vec3 from = ShapeBuilder::OnCircle(radius, i, Segments, 0);
            const Vec3 to = ShapeBuilder::OnCircle(radius, i + 1, Segments, 0);
            // The circle's y becomes z: the tip lies at the origin and the cone opens along y up
            // to its base at y = 1.
            const Vec3 base[2] = { { from.x, 1, from.y }, { to.x, 1, to.y } };
            builder.AddTriangle({ 0, 0, 0 }, base[0], base[1]);
            builder.AddTriangle({ 0, 1, 0 }, base[1], base[0]);
        }
        break;
    }
    // A straight prism of ten sides with flat ends at z = -0.5 and z = 0.5, without domes;
    // DrawCapsule does not use it but builds its figure from a wall and two spheres.
    case GFX_SHAPE_CAPSULE:
    {
        const float radius = 0.5f / std::cos(Pi / 10);
        builder.AddWall(radius, 10, -0.5f, 0.5f);
        builder.AddDisc(radius, 10, -0.5f, false);
        builder.AddDisc(radius, 10, 0.5f, true);
        break;
    }
    case GFX_SHAPE_COUNT:
        break;
    }
    return builder;
}

// Two triangles from corners in the order of a strip.
void DrawQuad(GfxDB& ring, const Vec3 corners[4], std::uint32_t colour)
{
    // The texture coordinates belong to the places in the array: the first two corners are the
    // right edge, the last two the left, each from top to bottom.
    const QuadVertex vertices[4] = {
        { corners[0], colour, 1, 0 },
        { corners[1], colour, 1, 1 },
        { corners[2], colour, 0, 0 },
        { corners[3], colour, 0, 1 },
    };
    ring.WriteQuad(vertices);
    // Without culling the corners may wind either way. Afterwards the mode is set to GFX_CULL_CCW,
    // the default, not to what the caller had.
    Gfx::SetState(GFX_CULL_NONE, r_cullMode);
    if (const std::uint32_t vertexCount = ring.Bind())
        Gfx::DrawPrimitive(vertexCount, GFX_PRIM_TRIANGLESTRIP, 0);
    Gfx::SetState(GFX_CULL_CCW, r_cullMode);
}
}

void GfxUtils::InitShapes()
{
    s_worldViewProj = Gfx::RegisterShaderConst("g_WorldViewProj", GFX_PARAM_FLOAT, 16);
    s_colour = Gfx::RegisterShaderConst("g_Clr", GFX_PARAM_FLOAT, 4);
    // Each GfxUtils::Init comes through here; the test for null makes the first call build the
    // shapes and the later ones reuse them.
    for (int i = 0; i < GFX_SHAPE_COUNT; ++i)
        if (!s_shapes[i])
            s_shapes[i] = BuildShape(static_cast<GfxShape>(i)).MakeBuffer();
}

void GfxUtils::TermShapes()
{
    for (GfxVB*& shape : s_shapes)
    {
        if (shape)
            shape->Free();
        shape = nullptr;
    }
}

GfxVB* GfxUtils::GetShape(GfxShape shape)
{
    return s_shapes[shape];
}

std::uint32_t GfxUtils::GetShapeVertexCount(GfxShape shape)
{
    return s_shapes[shape]->m_size / sizeof(Vec3);
}

// Points are row vectors, so the world matrix stands on the left and applies first. The shader
// constant gets the product transposed.
void GfxUtils::SetWorld(const Matrix44& viewProjection, const Matrix44& world)
{
    Gfx::SetTransposed(s_worldViewProj, world * viewProjection);
    Gfx::SetWorldMatrix(world);
}

// The colour is 0xAARRGGBB, while the constant wants red, green, blue, alpha; hence the shifts by
// 16, 8, 0 and 24.
void GfxUtils::SetColour(std::uint32_t colour)
{
    const float values[4] = {
        Gfx::ByteToUnit(static_cast<std::uint8_t>(colour >> 16)),
        Gfx::ByteToUnit(static_cast<std::uint8_t>(colour >> 8)),
        Gfx::ByteToUnit(static_cast<std::uint8_t>(colour)),
        Gfx::ByteToUnit(static_cast<std::uint8_t>(colour >> 24)),
    };
    Gfx::SetConst(s_colour, values);
}

void GfxUtils::DrawScreenQuad(GfxDB& ring, float x, float y, float width, float height, float depth,
                              std::uint32_t colour, bool depthTestOff)
{
    // Direct3D 9 puts the middle of a texel on the corner of a pixel: half a pixel makes up for it.
    const GfxViewport& viewport = Gfx::GetContext().m_viewport;
    const float pixelWidth = 2.0f / viewport.m_width;
    const float pixelHeight = 2.0f / viewport.m_height;
    // In a viewport 1280 wide, x = 0 gives -0.5 * 2 / 1280 - 1, about -1.0008: half a pixel left
    // of the edge. For y the sign turns, because pixels count downwards and clip space upwards.
    const float left = (x - 0.5f) * pixelWidth - 1;
    const float top = 1 - (y - 0.5f) * pixelHeight;
    const float right = left + width * pixelWidth;
    const float bottom = top - height * pixelHeight;
    const Vec3 corners[4] = {
        { right, top, depth }, { right, bottom, depth }, { left, top, depth }, { left, bottom, depth }
    };
    if (depthTestOff)
        Gfx::SetState(0, r_depthTestEnable);
    DrawQuad(ring, corners, colour);
    // Switches the test on whatever it was before the call.
    if (depthTestOff)
        Gfx::SetState(1, r_depthTestEnable);
}

void GfxUtils::DrawWorldQuad(GfxDB& ring, const Vec3 corners[4], std::uint32_t colour, const Matrix44& view,
                             const Matrix44& projection)
{
    Gfx::SetViewMatrix(view);
    Gfx::SetProjectionMatrix(projection);
    // The corners are already in world space. The three matrices stay set after the call.
    Gfx::SetWorldMatrix(MatrixIdentity);
    DrawQuad(ring, corners, colour);
}

// Sets matrices, colour, fill mode and geometry but no shaders; the caller must have chosen those.
// The fill mode is put back to its earlier value.
void GfxUtils::DrawShape(const GfxShapeCamera& camera, GfxShape shape, const Matrix44& world,
                         std::uint32_t colour, bool wireframe)
{
    Gfx::SetViewMatrix(camera.m_view);
    Gfx::SetProjectionMatrix(camera.m_projection);
    SetWorld(camera.m_view * camera.m_projection, world);
    SetColour(colour);
    const std::uint32_t polygonMode = Gfx::GetState(r_polygonMode);
    Gfx::SetState(wireframe ? GFX_FILL_WIREFRAME : GFX_FILL_SOLID, r_polygonMode);
    Gfx::SetVertexDecl(3);
    Gfx::SetVertexStream(0, GetShape(shape), 0);
    Gfx::DrawPrimitive(GetShapeVertexCount(shape), GFX_PRIM_TRIANGLELIST, 0);
    Gfx::SetState(polygonMode, r_polygonMode);
}

// The sphere has a radius of about 0.5, so scale is in effect its diameter, before the transform
// adds its own.
void GfxUtils::DrawShapeScaled(const GfxShapeCamera& camera, const Matrix44& transform, float scale,
                               std::uint32_t colour)
{
    DrawShape(camera, GFX_SHAPE_COARSE_SPHERE, MakeScale(scale, scale, scale) * transform, colour, false);
}

void GfxUtils::DrawDisc(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& centre,
                        float scale, std::uint32_t colour)
{
    Matrix44 place = MakeScale(scale, scale, scale);
    // Set after scaling, so the centre itself is not scaled; the transform then applies to both.
    place.SetTranslation(centre);
    DrawShape(camera, GFX_SHAPE_DISC, place * transform, colour, true);
}

// The unit wall starts at z = 0, so centre is the middle of the lower ring, and the wall rises
// from there by height.
void GfxUtils::DrawCylinderWall(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& centre,
                                float height, float radius, std::uint32_t colour, bool wireframe)
{
    Matrix44 place = MakeScale(radius, radius, height);
    place.SetTranslation(centre);
    DrawShape(camera, GFX_SHAPE_CYLINDER_WALL, place * transform, colour, wireframe);
}

void GfxUtils::DrawCylinder(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& base,
                            float height, float radius, std::uint32_t colour, bool wireframe)
{
    DrawCylinderWall(camera, transform, base, height, radius, colour, wireframe);
    Matrix44 top = MakeScale(radius, radius, 1);
    top.SetTranslation(base + Vec3{ 0, 0, height });
    DrawShape(camera, GFX_SHAPE_DISC, top * transform, colour, wireframe);
    Matrix44 bottom; // the same disc, seen from below
    MatrixRotationY(&bottom, Pi);
    // Scale, then half a turn about y, which points the disc's face down. The translation comes
    // last, as the turn would otherwise move the base as well.
    bottom = MakeScale(radius, radius, 1) * bottom;
    bottom.SetTranslation(base);
    DrawShape(camera, GFX_SHAPE_DISC, bottom * transform, colour, wireframe);
}

// The wall runs from z = 0 to 1 and the spheres of radius 0.5 sit on its ends, so the figure
// reaches from about -0.5 to 1.5 before the transform.
void GfxUtils::DrawCapsule(const GfxShapeCamera& camera, const Matrix44& transform, std::uint32_t colour,
                           bool wireframe)
{
    DrawCylinderWall(camera, transform, {}, 1, 0.5f, colour, wireframe);
    for (const float z : { 0.0f, 1.0f })
    {
        const Matrix44 end = MakeTranslation({ 0, 0, z });
        DrawShape(camera, GFX_SHAPE_FINE_SPHERE, end * transform, colour, wireframe);
    }
}
