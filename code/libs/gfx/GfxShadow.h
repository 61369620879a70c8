#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"

#include <cstdint>

class GfxUtils;
struct GfxTexture;

struct GfxShadowCamera
{
    float m_near;
    float m_far;
    float m_fieldOfView; // across the width, in radians
    float m_aspect;
};

// The shadow map of the key light: up to four slices of what the camera sees, side by side in one render
// target, each with a projection of its own. On the thread that draws.
class GfxShadow
{
public:
    static constexpr int MaxCascades = 4;

    static void Init();
    static void Term();

    static void SetSplits(const float* distances, int count); // count + 1 distances from the camera
    // Fits all slices. The light shines in that direction; `light` becomes its matrix, as the camera's world
    // matrix is the camera's, and the projections belong to the inverse of it.
    static void SetupCascades(const GfxShadowCamera& camera, const Vec3& lightDirection, const Matrix44& view,
                              const Matrix44& cameraWorld, Matrix44* light,
                              Matrix44 projections[MaxCascades]);
    // Makes the map the current target, and empties it; Gfx::EndTarget(RT_SHADOW_MAP) ends it.
    static void BeginShadowMap();
    // What is drawn next goes into that slice.
    static void SetCascade(const Matrix44& projection, float depthScale, int cascade, float bias);

    // The slice's part of the camera's frustum, and the planes that face the light.
    static const FrustumPlane* GetCascadePlanes(int cascade);
    static const std::uint8_t* GetCascadePlaneMask(int cascade);
    static int GetCurrentCascade(); // of SetCascade

    static void DrawDebugView();
    // With the matrices of SetupCascades.
    static void DrawCascadeFrustumDebug(int cascade, GfxUtils& set, const Matrix44& cameraWorld);
    static void DrawCascadeBoxDebug(int cascade, GfxUtils& set, const Matrix44& light);
};

// The soft dark spot under a thing, which fades with its height above the ground.
class GfxShadowSimple
{
public:
    static void Init();
    static void Term();
    static void SetTexture(GfxTexture* texture);
    static void Draw(const Matrix44& view, const Matrix44& projection, const Vec3& position,
                     const Vec3& groundNormal, float height);
};
