#include "GameUtils/DebugShapes.h"

#include "RenderMgr/RenderMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <cmath>

bool PlaceDebugText(const Vec3& position, std::uint32_t colour, int pixelsLower)
{
    const RenderCamera& camera = RenderMgr::GetCamera();
    Vec3 place;
    if (!WorldToScreen(camera.m_projection, camera.m_view, &place, position, false))
        return false;
    PlaceDebugText(static_cast<int>(place.x), static_cast<int>(place.y) + pixelsLower, colour);
    return true;
}

void PlaceDebugText(int x, int y, std::uint32_t colour, int charSize)
{
    GfxFont::SetColour(colour >> 16 & 0xFF, colour >> 8 & 0xFF, colour & 0xFF, colour >> 24);
    GfxFont::SetCharSize(charSize, charSize);
    GfxFont::SetCursor(x, y);
}

void DebugDrawText3D(const Vec3& position, const char* text)
{
    if (PlaceDebugText(position))
        GfxFont::Printf("%s", text);
}

void DebugDrawCircle(const Vec3& centre, float radius, std::uint32_t colour)
{
    DebugDrawRing(centre, { radius, 0, 0 }, { 0, 0, radius }, 24, colour);
}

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

void DebugDrawCube(const Vec3& centre, float halfSize, std::uint32_t colour)
{
    GfxUtils::DrawBoxLocked(centre, { halfSize, halfSize, halfSize }, colour);
}

void DebugDrawLine(const Vec3& from, const Vec3& to, std::uint32_t colour)
{
    GfxDebugDraw()->DrawLine(from, to, colour);
}
