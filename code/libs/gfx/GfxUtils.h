#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxContext.h"

#include <cstdint>

struct SysMutex;

// What the vertices of a batch make. Colours whose alpha is below 255 go to the blended kinds.
enum GfxPrimsKind : std::int32_t
{
    GFX_PRIMS_LINES,
    GFX_PRIMS_LINES_BLENDED,
    GFX_PRIMS_TRIANGLES,
    GFX_PRIMS_TRIANGLES_WIREFRAME,
    GFX_PRIMS_TRIANGLES_BLENDED,
    GFX_PRIMS_LINES_2D, // in clip space, and the next; always blended
    GFX_PRIMS_TRIANGLES_2D,
    GFX_PRIMS_KIND_COUNT,
};

struct GfxPrimsVertex
{
    Vec3 m_position;
    std::uint32_t m_colour; // ARGB
};

// Shapes of positions only (vertex format 3), for immediate drawing. Round ones are a little larger than
// told, so that their flat faces lie outside of what they stand for: the volumes of lights are drawn with
// them.
enum GfxShape : std::int32_t
{
    GFX_SHAPE_BOX,           // edges of 1
    GFX_SHAPE_COARSE_SPHERE, // diameter 1
    GFX_SHAPE_FINE_SPHERE,   // the same
    GFX_SHAPE_DISC,          // radius 1, in the plane z = 0
    GFX_SHAPE_CYLINDER_WALL, // radius 1, z from 0 to 1
    GFX_SHAPE_CONE,          // from its point in the origin along y to 1, where its diameter is 1
    GFX_SHAPE_CAPSULE,       // diameter 1, z from -0.5 to 0.5, with flat ends
    GFX_SHAPE_COUNT,
};

struct GfxShapeCamera
{
    Matrix44 m_view;
    Matrix44 m_projection;
};

// A set of debug geometry: filled during one frame, drawn and emptied in the next. Of each kind a set holds
// 4096 vertices; what finds no room is left out. Transforms may be null.
//
// Game code draws through the triple buffer below:
//
//     GfxDebugDraw debug;
//     debug->DrawLine(from, to, 0xFFFF0000);
//
// The static functions draw at once; they belong to the thread that draws.
class GfxUtils
{
public:
    void Init();
    void Term();

    // Room for that many vertices, or null when they do not fit; EndPrims closes the batch.
    GfxPrimsVertex* BeginPrims(GfxPrimsKind kind, std::uint32_t vertexCount);
    void EndPrims();

    void DrawLine(const Vec3& start, const Vec3& end, std::uint32_t colour,
                  const Matrix44* transform = nullptr);
    void DrawLine(const Vec3& start, const Vec3& end, std::uint32_t startColour, std::uint32_t endColour,
                  const Matrix44* transform = nullptr);
    void DrawTriangle(const Vec3& a, const Vec3& b, const Vec3& c, std::uint32_t colour,
                      bool wireframe = false);
    void DrawBox(const Vec3& centre, const Vec3& halfExtents, std::uint32_t colour, bool solid = false,
                 const Matrix44* transform = nullptr);
    void DrawSphere(const Vec3& centre, float radius, std::uint32_t colour, bool wireframe = false,
                    bool insideOut = false);
    void DrawAxes(float length, const Matrix44* transform = nullptr);
    void DrawDiscTris(const Vec3& centre, float radius, std::uint32_t colour, bool wireframe,
                      const Matrix44* transform = nullptr);
    void DrawCylinderWallTris(float radius, float height, std::uint32_t colour, bool wireframe,
                              const Matrix44* transform = nullptr);
    void DrawCylinderTris(float radius, float height, std::uint32_t colour, bool wireframe,
                          const Matrix44* transform = nullptr);

    // In pixels of the back buffer.
    void DrawLine2D(float x0, float y0, float x1, float y1, std::uint32_t colour);
    void DrawCircle2D(float x, float y, float radius, std::uint32_t colour);
    void DrawRect2D(float x, float y, float width, float height, std::uint32_t colour);
    void DrawDisc2D(float x, float y, float radius, std::uint32_t colour);

    // One of the shapes, drawn with the rest of the set.
    void AddShape(GfxShape shape, const Matrix44& world, std::uint32_t colour, bool wireframe);

    // Of the camera that the set is drawn with.
    void SetViewMatrix(const Matrix44& view) { m_view = view; }
    void SetProjectionMatrix(const Matrix44& projection) { m_projection = projection; }

    // Draws the set and empties it.
    void Render();

    // Game code's short forms, which take the triple buffer's mutex themselves.
    static void DrawBoxLocked(const Vec3& centre, const Vec3& halfExtents, std::uint32_t colour,
                              const Matrix44* transform = nullptr);
    static void DrawAxesLocked(float length, const Matrix44* transform = nullptr);

    // A rectangle of the current viewport, in pixels, with the whole texture on it. The ring must hold
    // vertices of format 5. Leaves r_cullMode at its default and depth testing on, when told to turn it off.
    static void DrawScreenQuad(GfxDB& ring, float x, float y, float width, float height, float depth,
                               std::uint32_t colour = 0xFFFFFFFF, bool depthTestOff = false);
    static void DrawScreenQuadSimple(GfxDB& ring, float x, float y, float width, float height)
    {
        DrawScreenQuad(ring, x, y, width, height, 0.5f);
    }
    // Corners in the order of a strip, with the texture's corners (1, 0), (1, 1), (0, 0), (0, 1). Drawn
    // without culling, with the current shaders.
    static void DrawWorldQuad(GfxDB& ring, const Vec3 corners[4], std::uint32_t colour, const Matrix44& view,
                              const Matrix44& projection);

    // The shapes live from the first set's Init until TermShapes.
    static GfxVB* GetShape(GfxShape shape);
    static std::uint32_t GetShapeVertexCount(GfxShape shape);
    static void InitShapes();
    static void TermShapes();

    // With the current shaders: for the plain coloured look select m_pPlainColourVS and m_pColourPS.
    static void DrawShape(const GfxShapeCamera& camera, GfxShape shape, const Matrix44& world,
                          std::uint32_t colour, bool wireframe);
    static void DrawShapeScaled(const GfxShapeCamera& camera, const Matrix44& transform, float scale,
                                std::uint32_t colour);
    static void DrawDisc(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& centre,
                         float scale, std::uint32_t colour);
    static void DrawCylinderWall(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& centre,
                                 float height, float radius, std::uint32_t colour, bool wireframe);
    static void DrawCylinder(const GfxShapeCamera& camera, const Matrix44& transform, const Vec3& base,
                             float height, float radius, std::uint32_t colour, bool wireframe);
    static void DrawCapsule(const GfxShapeCamera& camera, const Matrix44& transform, std::uint32_t colour,
                            bool wireframe);

    // "g_WorldViewProj" and "o_worldViewProj" for the shapes, and "g_Clr".
    static void SetWorld(const Matrix44& viewProjection, const Matrix44& world);
    static void SetColour(std::uint32_t colour);

private:
    struct ShapeRequest
    {
        GfxShape m_shape;
        Matrix44 m_world;
        std::uint32_t m_colour;
        bool m_wireframe;
    };

    void RenderShapes(const Matrix44& viewProjection);

    GfxDB m_rings[GFX_PRIMS_KIND_COUNT];
    PooledList<ShapeRequest> m_lstShapes;
    GfxPrimsKind m_openKind;
    std::uint32_t m_openCount; // 0 without an open batch
    Matrix44 m_view;
    Matrix44 m_projection;
};

// Three sets in turn: writers on any thread fill the one of this frame, under the mutex, while the one of the
// frame before is drawn.
class GfxUtilsTripleBuffer
{
public:
    void Init();
    void Term();

    SysMutex* GetMutex() { return m_pMutex; }
    GfxUtils& GetWriteSet(); // with the mutex held
    GfxUtils& GetDrawSet();

    // Into this frame's set.
    void SetViewMatrix(const Matrix44& view);
    void SetProjectionMatrix(const Matrix44& projection);

private:
    GfxUtils m_sets[3];
    SysMutex* m_pMutex = nullptr;
};
extern GfxUtilsTripleBuffer g_debugDraw;       // of all game code
extern GfxUtilsTripleBuffer g_cameraDebugDraw; // of the cameras

// Holds a triple buffer for a scope.
class GfxDebugDraw
{
public:
    explicit GfxDebugDraw(GfxUtilsTripleBuffer& buffer = g_debugDraw);
    ~GfxDebugDraw();
    GfxDebugDraw(const GfxDebugDraw&) = delete;
    GfxDebugDraw& operator=(const GfxDebugDraw&) = delete;

    GfxUtils* operator->() { return &m_buffer.GetWriteSet(); }

private:
    GfxUtilsTripleBuffer& m_buffer;
};
