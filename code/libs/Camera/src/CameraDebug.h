#pragma once

#include "Base/Math.h"

struct CameraContext;
struct CameraList;
struct GDBHandle;
struct RayQueryResult;

// The cameras' debug displays.

void DrawCameraOverlays(CameraList& cameras, const CameraContext* active); // those whose switches are on
void PollOverlayKey();
void PrintCameraCell(const char* label, const GDBHandle& camera); // while the portal cells' switch is on

// Makes GfxFont print in the lower right corner, so many lines up from the lowest, 0.
void PlaceReadout(int line, int fromRight = 400);
void DrawDebugRay(const Vec3& start, const Vec3& ray, const RayQueryResult* hitOrNull);
void DrawDebugCross(float x, float y, float arm, std::uint32_t colour);
