#pragma once

#include "Base/Log.h"
#include "Base/Math.h"

#include <cstdint>

// What the debug views of the world draw. Colours are ARGB, and transforms may be null. Main thread only.

// One shape of GfxUtils each. For many at a time, hold a GfxDebugDraw.
void DrawDebugLine(const Vec3& from, const Vec3& to, std::uint32_t colour);
void DrawDebugLine(const Vec3& from, const Vec3& to, std::uint32_t fromColour, std::uint32_t toColour,
                   const Matrix44* transform = nullptr);
void DrawDebugSphere(const Vec3& centre, float radius, std::uint32_t colour, bool solid,
                     const Matrix44* transform = nullptr); // which moves the centre alone
void DrawDebugCylinder(float radius, float height, std::uint32_t colour, bool wireframe,
                       const Matrix44* transform);
void DrawDebugRect2D(float x, float y, float width, float height, std::uint32_t colour); // in pixels

// Makes GfxFont print at a point of the world, so many pixels lower; false when that is out of view.
bool PlaceDebugText(const Vec3& position, std::uint32_t colour = 0xFFFFFFFF, int pixelsLower = 0);
void PlaceDebugText(int x, int y, std::uint32_t colour = 0xFFFFFFFF, int charSize = 10);
void DebugDrawText3D(const Vec3& position, const char* text);

void DebugPrint3D(const Vec3& position, const char* format, ...) PRINTF_LIKE(2); // cut to 255 characters
// At the left of the screen, so many pixels down.
void DrawDebugHealthBar(float value, float maximum, int y);

void DebugDrawCircle(const Vec3& centre, float radius, std::uint32_t colour); // level
// Around the centre, through the ends of two spokes at right angles.
void DebugDrawRing(const Vec3& centre, const Vec3& spokeA, const Vec3& spokeB, int segments,
                   std::uint32_t colour);
// Solid. It takes none of the frame's few debug vertices, so there may be many.
void DebugDrawBall(const Vec3& centre, float radius, std::uint32_t colour);
void DebugDrawCube(const Vec3& centre, float halfSize, std::uint32_t colour);
