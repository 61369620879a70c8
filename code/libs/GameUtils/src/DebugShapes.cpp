/*
 * Draws lines, solids, bars and text for debugging. Shapes go through a GfxDebugDraw object, apart
 * from the cube, and text through GfxFont, whose colour, size and cursor must be set before it
 * prints. Text at a world position is first projected with the current render camera and is
 * dropped when that fails.
 */
#include "GameUtils/DebugShapes.h"

#include "RenderMgr/RenderMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>

void DrawDebugLine(const Vec3& from, const Vec3& to, std::uint32_t colour)
{
    DrawDebugLine(from, to, colour, colour);
}

void DrawDebugLine(const Vec3& from, const Vec3& to, std::uint32_t fromColour, std::uint32_t toColour,
                   const Matrix44* transform)
{
    GfxDebugDraw()->DrawLine(from, to, fromColour, toColour, transform);
}

void DrawDebugSphere(const Vec3& centre, float radius, std::uint32_t colour, bool solid,
                     const Matrix44* transform)
{
    // The transform moves only the centre; a scale in it leaves the radius as given.
    GfxDebugDraw()->DrawSphere(transform ? transform->TransformPoint(centre) : centre, radius, colour,
                               !solid);
}

void DrawDebugCylinder(float radius, float height, std::uint32_t colour, bool wireframe,
                       const Matrix44* transform)
{
    GfxDebugDraw()->DrawCylinderTris(radius, height, colour, wireframe, transform);
}

void DrawDebugRect2D(float x, float y, float width, float height, std::uint32_t colour)
{
    GfxDebugDraw()->DrawRect2D(x, y, width, height, colour);
}

bool PlaceDebugText(const Vec3& position, std::uint32_t colour, int pixelsLower)
{
    const RenderCamera& camera = RenderMgr::GetCamera();
    Vec3 place;
    // On failure the font's cursor and colour are untouched, so a caller must not print then.
    if (!WorldToScreen(camera.m_projection, camera.m_view, &place, position, false))
        return false;
    PlaceDebugText(static_cast<int>(place.x), static_cast<int>(place.y) + pixelsLower, colour);
    return true;
}

void PlaceDebugText(int x, int y, std::uint32_t colour, int charSize)
{
    // Splits ARGB into red, green, blue and alpha: 0x80FF0000 becomes 255, 0, 0, 128.
    GfxFont::SetColour(colour >> 16 & 0xFF, colour >> 8 & 0xFF, colour & 0xFF, colour >> 24);
    GfxFont::SetCharSize(charSize, charSize);
    GfxFont::SetCursor(x, y);
}

void DebugDrawText3D(const Vec3& position, const char* text)
{
    if (PlaceDebugText(position))
        GfxFont::Printf("%s", text);
}

void DebugPrint3D(const Vec3& position, const char* format, ...)
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    // Longer text is cut to 255 characters. It is then printed through "%s", so a percent sign in
    // it is not read as a format again.
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    DebugDrawText3D(position, text);
}

void DrawDebugHealthBar(float value, float maximum, int y)
{
    // A maximum of 0 or less counts as empty. For 30 of 40 the share is 0.75, which gives a green
    // bar 37 wide inside a border of 2.
    const float share = maximum > 0 ? std::clamp(value / maximum, 0.0f, 1.0f) : 0;
    const std::uint32_t colour = share > 0.66f ? 0x8000FF00 : share > 0.33f ? 0x80FFFF00 : 0x80FF0000;
    DrawDebugRect2D(128, y - 2.0f, 54, 19, 0xFF000000);
    DrawDebugRect2D(130, static_cast<float>(y), std::floor(50 * share), 15, colour);
}

void DebugDrawCircle(const Vec3& centre, float radius, std::uint32_t colour)
{
    DebugDrawRing(centre, { radius, 0, 0 }, { 0, 0, radius }, 24, colour);
}

// The spokes are radius vectors: equal and at right angles they make a circle, otherwise an
// ellipse. With 24 segments, step 6 is at 90 degrees, the end of spokeB, and the last step closes
// the ring. Without segments nothing is drawn.
void DebugDrawRing(const Vec3& centre, const Vec3& spokeA, const Vec3& spokeB, int segments,
                   std::uint32_t colour)
{
    GfxDebugDraw debug;
    Vec3 previous = centre + spokeA;
    for (int i = 1; i <= segments; ++i)
    {
        const float angle = 360 * DegreesToRadians * i / segments;
        const Vec3 point = centre + spokeA * std::cos(angle) + spokeB * std::sin(angle);
        debug->DrawLine(previous, point, colour);
        previous = point;
    }
}

void DebugDrawBall(const Vec3& centre, float radius, std::uint32_t colour)
{
    Matrix44 world = MatrixIdentity;
    // The scale is the diameter, so a radius of 0.5 leaves the shape at its own size.
    world.m[0][0] = world.m[1][1] = world.m[2][2] = 2 * radius;
    world.SetTranslation(centre);
    GfxDebugDraw()->AddShape(GFX_SHAPE_COARSE_SPHERE, world, colour, false);
}

void DebugDrawCube(const Vec3& centre, float halfSize, std::uint32_t colour)
{
    GfxUtils::DrawBoxLocked(centre, { halfSize, halfSize, halfSize }, colour);
}
