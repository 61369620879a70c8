/*
 * Gathers debug lines, triangles and ready-made shapes during a frame and draws them together. The
 * Draw functions write coloured vertices into a ring for their kind of primitive, while AddShape
 * only notes a request; Render draws the requests first and then the rings, setting the states
 * that each kind needs. GfxUtilsTripleBuffer holds three such sets and picks by frame counter, so
 * that one is filled while the set of the previous frame is drawn. A GfxDebugDraw object holds the
 * buffer's mutex for as long as it lives.
 */
#include "gfx/GfxUtils.h"

#include "Base/SysMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxShader.h"

#include <cmath>

GfxUtilsTripleBuffer g_debugDraw;
GfxUtilsTripleBuffer g_cameraDebugDraw;

namespace
{
constexpr std::uint32_t Capacity = 4096; // vertices of each kind

// Only an alpha of 255 counts as opaque; 0xFE already sends the figure to the blended kind.
bool IsBlended(std::uint32_t colour)
{
    return colour >> 24 != 255;
}

GfxPrimsKind GetLineKind(std::uint32_t colour)
{
    return IsBlended(colour) ? GFX_PRIMS_LINES_BLENDED : GFX_PRIMS_LINES;
}

// Wireframe comes before alpha: Render draws that kind without blending, so a translucent colour
// does not show through there.
GfxPrimsKind GetTriangleKind(std::uint32_t colour, bool wireframe)
{
    if (wireframe)
        return GFX_PRIMS_TRIANGLES_WIREFRAME;
    return IsBlended(colour) ? GFX_PRIMS_TRIANGLES_BLENDED : GFX_PRIMS_TRIANGLES;
}

bool IsLineKind(GfxPrimsKind kind)
{
    return kind == GFX_PRIMS_LINES || kind == GFX_PRIMS_LINES_BLENDED || kind == GFX_PRIMS_LINES_2D;
}

bool Is2DKind(GfxPrimsKind kind)
{
    return kind == GFX_PRIMS_LINES_2D || kind == GFX_PRIMS_TRIANGLES_2D;
}

// Writes the vertices of a batch, which it opens and closes.
class Batch
{
public:
    // The count must be the number of vertices then added, since the destructor hands over exactly
    // that many. The transform is kept as a pointer and must outlive the batch. A set remembers
    // one open kind and count, so a second batch on it must wait until the first is gone.
    Batch(GfxUtils& set, GfxPrimsKind kind, std::uint32_t count, std::uint32_t colour,
          const Matrix44* transform = nullptr)
        : m_set(set), m_pTransform(transform), m_colour(colour), m_pAt(set.BeginPrims(kind, count))
    {
    }
    ~Batch() { m_set.EndPrims(); }

    explicit operator bool() const { return m_pAt != nullptr; }

    void Add(const Vec3& position) { Add(position, m_colour); }
    void Add(const Vec3& position, std::uint32_t colour)
    {
        // Without room in the ring the pointer is null and the whole figure is left out; callers
        // need no test of their own.
        if (m_pAt)
            *m_pAt++ = { m_pTransform ? m_pTransform->TransformPoint(position) : position, colour };
    }
    void AddLine(const Vec3& a, const Vec3& b)
    {
        Add(a);
        Add(b);
    }
    void AddTriangle(const Vec3& a, const Vec3& b, const Vec3& c)
    {
        Add(a);
        Add(b);
        Add(c);
    }
    void AddQuad(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d) // around
    {
        AddTriangle(a, b, c);
        AddTriangle(a, c, d);
    }

private:
    GfxUtils& m_set;
    const Matrix44* m_pTransform;
    std::uint32_t m_colour;
    GfxPrimsVertex* m_pAt;
};

// From pixels of the back buffer to clip space.
Vec3 FromPixels(float x, float y)
{
    // With a back buffer of 1280 by 720, pixel (640, 0) becomes (0, 1): the middle of the top
    // edge. A depth of 0 is the near plane.
    return { x / Gfx::GetBackBufferWidth() * 2 - 1, 1 - y / Gfx::GetBackBufferHeight() * 2, 0 };
}

// The point at a step of that many around a circle, from the x axis to the y axis.
Vec3 OnCircle(const Vec3& centre, float radius, int step, int stepCount)
{
    const float angle = 2 * Pi * step / stepCount;
    return centre + Vec3{ std::cos(angle), std::sin(angle), 0 } * radius;
}
}

void GfxUtils::Init()
{
    for (int kind = 0; kind < GFX_PRIMS_KIND_COUNT; ++kind)
    {
        // The primitive type goes into the ring here; Render casts the ring's flags back to it
        // when drawing.
        const bool lines = IsLineKind(static_cast<GfxPrimsKind>(kind));
        m_rings[kind].Init("GfxUtilsFrameBuffer", 4, lines ? GFX_PRIM_LINELIST : GFX_PRIM_TRIANGLELIST,
                           Capacity, 1);
    }
    m_lstShapes.Init("GfxUtils:ShapeDataList", HEAP_MAIN, 128);
    m_openCount = 0;
    m_view = m_projection = MatrixIdentity;
    InitShapes();
}

// Leaves the shape buffers alone, because all sets share them; TermShapes frees those.
void GfxUtils::Term()
{
    for (GfxDB& ring : m_rings)
        ring.Term();
    m_lstShapes.Reset();
}

GfxPrimsVertex* GfxUtils::BeginPrims(GfxPrimsKind kind, std::uint32_t vertexCount)
{
    auto* const vertices = static_cast<GfxPrimsVertex*>(m_rings[kind].Lock(vertexCount));
    m_openKind = kind;
    // A failed lock leaves the count at 0, which tells EndPrims that there is nothing to unlock.
    m_openCount = vertices ? vertexCount : 0;
    return vertices;
}

void GfxUtils::EndPrims()
{
    if (m_openCount)
        m_rings[m_openKind].Unlock(m_openCount);
    m_openCount = 0;
}

void GfxUtils::DrawLine(const Vec3& start, const Vec3& end, std::uint32_t colour, const Matrix44* transform)
{
    DrawLine(start, end, colour, colour, transform);
}

void GfxUtils::DrawLine(const Vec3& start, const Vec3& end, std::uint32_t startColour,
                        std::uint32_t endColour, const Matrix44* transform)
{
    // The bitwise and joins the two alphas and leaves the start's colour as it is. The result is
    // 255 only if both ends are opaque: 0xFF with 0x80 gives 0x80, and the line is blended.
    Batch batch(*this, GetLineKind(startColour & (endColour | 0xFFFFFF)), 2, startColour, transform);
    batch.Add(start);
    batch.Add(end, endColour);
}

void GfxUtils::DrawTriangle(const Vec3& a, const Vec3& b, const Vec3& c, std::uint32_t colour, bool wireframe)
{
    // The unnamed batch ends with the statement, and its destructor closes it there.
    Batch(*this, GetTriangleKind(colour, wireframe), 3, colour).AddTriangle(a, b, c);
}

void GfxUtils::DrawBox(const Vec3& centre, const Vec3& halfExtents, std::uint32_t colour, bool solid,
                       const Matrix44* transform)
{
    // By the bits of its number a corner lies at the far end of x, y and z.
    Vec3 corners[8];
    // Corner 5 is binary 101: far in x and z, near in y.
    for (int i = 0; i < 8; ++i)
        corners[i] =
            centre + Vec3{ i & 1 ? halfExtents.x : -halfExtents.x, i & 2 ? halfExtents.y : -halfExtents.y,
                           i & 4 ? halfExtents.z : -halfExtents.z };
    if (!solid)
    {
        Batch batch(*this, GetLineKind(colour), 24, colour, transform);
        // An edge joins two corners that differ in one bit. It is drawn only from the end where
        // that bit is clear, so each of the 12 edges comes once and fills the 24 vertices.
        for (int i = 0; i < 8; ++i)
            for (const int axis : { 1, 2, 4 })
                if (!(i & axis))
                    batch.AddLine(corners[i], corners[i | axis]);
        return;
    }
    Batch batch(*this, GetTriangleKind(colour, false), 36, colour, transform);
    // Each row goes around one face, counter-clockwise seen from outside; 6 faces of two triangles
    // make 36 vertices.
    constexpr int Faces[6][4] = { { 0, 2, 3, 1 }, { 4, 5, 7, 6 }, { 0, 1, 5, 4 },
                                  { 2, 6, 7, 3 }, { 0, 4, 6, 2 }, { 1, 3, 7, 5 } };
    for (const auto& face : Faces)
        batch.AddQuad(corners[face[0]], corners[face[1]], corners[face[2]], corners[face[3]]);
}

// The poles lie on the y axis, unlike those of the prebuilt spheres. The corners lie on the
// radius, so the flat faces run slightly inside it. One sphere takes 10 * 5 * 6 = 300 vertices of
// its ring.
void GfxUtils::DrawSphere(const Vec3& centre, float radius, std::uint32_t colour, bool wireframe,
                          bool insideOut)
{
    constexpr int Segments = 10;
    constexpr int Bands = 5;
    Batch batch(*this, GetTriangleKind(colour, wireframe), Segments * Bands * 6, colour);
    const auto getPoint = [&](int segment, int band)
    {
        // Running the longitude backwards mirrors the order of the corners, which turns the faces
        // inwards for a viewer inside.
        const float longitude = 2 * Pi * (insideOut ? -segment : segment) / Segments;
        const float latitude = Pi * band / Bands;
        return centre + Vec3{ std::sin(latitude) * std::cos(longitude), std::cos(latitude),
                              std::sin(latitude) * std::sin(longitude) } *
                            radius;
    };
    for (int segment = 0; segment < Segments; ++segment)
        for (int band = 0; band < Bands; ++band)
            batch.AddQuad(getPoint(segment, band), getPoint(segment + 1, band),
                          getPoint(segment + 1, band + 1), getPoint(segment, band + 1));
}

void GfxUtils::DrawAxes(float length, const Matrix44* transform)
{
    // The colour 0 is never used, as each vertex below brings its own.
    Batch batch(*this, GFX_PRIMS_LINES, 6, 0, transform);
    // The third axis is drawn towards negative z.
    constexpr struct
    {
        Vec3 m_direction;
        std::uint32_t m_colour;
    } Axes[] = { { { 1, 0, 0 }, 0xFFFF0000 }, { { 0, 1, 0 }, 0xFF00FF00 }, { { 0, 0, -1 }, 0xFF0000FF } };
    for (const auto& axis : Axes)
    {
        batch.Add({ 0, 0, 0 }, axis.m_colour);
        batch.Add(axis.m_direction * length, axis.m_colour);
    }
}

void GfxUtils::DrawDiscTris(const Vec3& centre, float radius, std::uint32_t colour, bool wireframe,
                            const Matrix44* transform)
{
    constexpr int Segments = 10;
    Batch batch(*this, GetTriangleKind(colour, wireframe), Segments * 3, colour, transform);
    for (int i = 0; i < Segments; ++i)
        batch.AddTriangle(centre, OnCircle(centre, radius, i, Segments),
                          OnCircle(centre, radius, i + 1, Segments));
}

// The wall rises from z = 0 to height around the z axis; any other place or direction has to come
// from the transform.
void GfxUtils::DrawCylinderWallTris(float radius, float height, std::uint32_t colour, bool wireframe,
                                    const Matrix44* transform)
{
    constexpr int Segments = 10;
    Batch batch(*this, GetTriangleKind(colour, wireframe), Segments * 6, colour, transform);
    const Vec3 top = { 0, 0, height };
    for (int i = 0; i < Segments; ++i)
        batch.AddQuad(OnCircle({}, radius, i, Segments), OnCircle({}, radius, i + 1, Segments),
                      OnCircle(top, radius, i + 1, Segments), OnCircle(top, radius, i, Segments));
}

void GfxUtils::DrawCylinderTris(float radius, float height, std::uint32_t colour, bool wireframe,
                                const Matrix44* transform)
{
    DrawCylinderWallTris(radius, height, colour, wireframe, transform);
    DrawDiscTris({ 0, 0, height }, radius, colour, wireframe, transform);
    Matrix44 down; // the same disc, seen from below
    MatrixRotationY(&down, Pi);
    // The half turn applies first, in the cylinder's own space, and the caller's transform after
    // it. Without a transform the turn stands alone.
    if (transform)
        down = down * *transform;
    DrawDiscTris({}, radius, colour, wireframe, &down);
}

void GfxUtils::DrawLine2D(float x0, float y0, float x1, float y1, std::uint32_t colour)
{
    Batch(*this, GFX_PRIMS_LINES_2D, 2, colour).AddLine(FromPixels(x0, y0), FromPixels(x1, y1));
}

// The points are worked out in pixels and converted one by one, so the circle stays round when the
// back buffer is not square.
void GfxUtils::DrawCircle2D(float x, float y, float radius, std::uint32_t colour)
{
    constexpr int Segments = 12;
    Batch batch(*this, GFX_PRIMS_LINES_2D, Segments * 2, colour);
    for (int i = 0; i < Segments; ++i)
    {
        const Vec3 from = OnCircle({ x, y, 0 }, radius, i, Segments);
        const Vec3 to = OnCircle({ x, y, 0 }, radius, i + 1, Segments);
        batch.AddLine(FromPixels(from.x, from.y), FromPixels(to.x, to.y));
    }
}

// The position is the top left corner, with y growing downwards.
void GfxUtils::DrawRect2D(float x, float y, float width, float height, std::uint32_t colour)
{
    Batch(*this, GFX_PRIMS_TRIANGLES_2D, 6, colour)
        .AddQuad(FromPixels(x, y), FromPixels(x + width, y), FromPixels(x + width, y + height),
                 FromPixels(x, y + height));
}

void GfxUtils::DrawDisc2D(float x, float y, float radius, std::uint32_t colour)
{
    constexpr int Segments = 12;
    Batch batch(*this, GFX_PRIMS_TRIANGLES_2D, Segments * 3, colour);
    for (int i = 0; i < Segments; ++i)
    {
        const Vec3 from = OnCircle({ x, y, 0 }, radius, i, Segments);
        const Vec3 to = OnCircle({ x, y, 0 }, radius, i + 1, Segments);
        batch.AddTriangle(FromPixels(x, y), FromPixels(from.x, from.y), FromPixels(to.x, to.y));
    }
}

// Takes no room in the vertex rings; the request waits for the next Render, which draws it from
// the shared buffer and then drops it.
void GfxUtils::AddShape(GfxShape shape, const Matrix44& world, std::uint32_t colour, bool wireframe)
{
    m_lstShapes.PushBack({ shape, world, colour, wireframe });
}

// Relies on Render having set the pixel shader. Emptying the list at the end makes each request
// last for one drawing only.
void GfxUtils::RenderShapes(const Matrix44& viewProjection)
{
    if (m_lstShapes.IsEmpty())
        return;
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pPlainColourVS);
    Gfx::SetVertexDecl(3);
    for (const ShapeRequest& request : m_lstShapes)
    {
        Gfx::SetVertexStream(0, GetShape(request.m_shape), 0);
        SetWorld(viewProjection, request.m_world);
        SetColour(request.m_colour);
        // Set for every request, since an opaque shape may follow a translucent one.
        Gfx::SetState(IsBlended(request.m_colour), r_alphaBlendEnable);
        Gfx::SetState(IsBlended(request.m_colour), r_alphaTestEnable);
        Gfx::SetState(request.m_wireframe ? GFX_FILL_WIREFRAME : GFX_FILL_SOLID, r_polygonMode);
        Gfx::DrawPrimitive(GetShapeVertexCount(request.m_shape), GFX_PRIM_TRIANGLELIST, 0);
    }
    m_lstShapes.RemoveAll();
}

void GfxUtils::Render()
{
    const Matrix44 viewProjection = m_view * m_projection;
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
    RenderShapes(viewProjection);

    // The ring vertices carry their own colours, whereas the shapes take theirs from a constant,
    // so the vertex shader changes between the two parts.
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pVertexColourVS);
    Gfx::SetState(1, r_depthTestEnable);
    // The last shape may have left the alpha test on.
    Gfx::SetState(0, r_alphaTestEnable);
    for (int i = 0; i < GFX_PRIMS_KIND_COUNT; ++i)
    {
        const auto kind = static_cast<GfxPrimsKind>(i);
        const std::uint32_t vertexCount = m_rings[kind].Bind();
        if (vertexCount == 0)
            continue;
        const bool opaque = kind == GFX_PRIMS_LINES || kind == GFX_PRIMS_TRIANGLES;
        const bool wireframe = kind == GFX_PRIMS_TRIANGLES_WIREFRAME;
        if (opaque)
            Gfx::SetState(1, r_depthWriteEnable);
        // Wireframe triangles are neither opaque nor blended: they get no blending, and the depth
        // write state stays as it was.
        Gfx::SetState(!opaque && !wireframe, r_alphaBlendEnable);
        Gfx::SetState(GFX_BLEND_SRCALPHA, r_blendSrcColor);
        Gfx::SetState(GFX_BLEND_INVSRCALPHA, r_blendDstColor);
        Gfx::SetState(wireframe ? GFX_FILL_WIREFRAME : GFX_FILL_SOLID, r_polygonMode);
        // Vertices of the 2D kinds are already in clip space, so they must pass through unchanged.
        SetWorld(Is2DKind(kind) ? MatrixIdentity : viewProjection, MatrixIdentity);
        Gfx::DrawPrimitive(vertexCount, static_cast<GfxPrimitiveType>(m_rings[kind].GetFlags()), 0);
    }
    Gfx::SetState(GFX_FILL_SOLID, r_polygonMode);
    Gfx::ForgetShaderSelection();
}

// Draws into the set that GfxDebugDraw gives, not into this object. The temporary lives to the end
// of the statement, so the whole box is written under one lock.
void GfxUtils::DrawBoxLocked(const Vec3& centre, const Vec3& halfExtents, std::uint32_t colour,
                             const Matrix44* transform)
{
    GfxDebugDraw()->DrawBox(centre, halfExtents, colour, false, transform);
}

void GfxUtils::DrawAxesLocked(float length, const Matrix44* transform)
{
    GfxDebugDraw()->DrawAxes(length, transform);
}

void GfxUtilsTripleBuffer::Init()
{
    for (GfxUtils& set : m_sets)
        set.Init();
    m_pMutex = SysMgr::CreateMutex();
}

void GfxUtilsTripleBuffer::Term()
{
    for (GfxUtils& set : m_sets)
        set.Term();
    SysMgr::CloseMutex(m_pMutex);
    m_pMutex = nullptr;
}

// In frame 7 this is set 1, and GetDrawSet gives set 0, written in frame 6. In frame 8 set 1 is
// drawn and writing moves on to set 2.
GfxUtils& GfxUtilsTripleBuffer::GetWriteSet()
{
    return m_sets[frameCounter % 3];
}

GfxUtils& GfxUtilsTripleBuffer::GetDrawSet()
{
    return m_sets[(frameCounter - 1) % 3];
}

// The matrix goes to the set being written, so it is used together with the figures of the same
// frame when that set is drawn.
void GfxUtilsTripleBuffer::SetViewMatrix(const Matrix44& view)
{
    SysLock lock(m_pMutex);
    GetWriteSet().SetViewMatrix(view);
}

void GfxUtilsTripleBuffer::SetProjectionMatrix(const Matrix44& projection)
{
    SysLock lock(m_pMutex);
    GetWriteSet().SetProjectionMatrix(projection);
}

// Other users of the buffer wait until this object is destroyed, so it should live no longer than
// the drawing calls it covers.
GfxDebugDraw::GfxDebugDraw(GfxUtilsTripleBuffer& buffer) : m_buffer(buffer)
{
    m_buffer.GetMutex()->Lock();
}

GfxDebugDraw::~GfxDebugDraw()
{
    m_buffer.GetMutex()->Unlock();
}
