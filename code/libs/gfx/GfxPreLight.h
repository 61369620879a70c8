#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"

struct DirLightValues;
struct GfxTexture;
struct PointLightValues;
struct SpotLightValues;
struct StripLightValues;

// Adds up the light that falls on every pixel of the scene, from the normals and depths drawn before
// (shaders/LightBuffers.hlsli). The order in a frame is that of the functions. Nothing happens between Term
// and Init.
class GfxPreLight
{
public:
    static void Init();
    static void Term();
    static bool IsEnabled();

    static void ClearNormals();
    static void BeginNormals();
    static void EndNormals();
    static void BeginNormalDecals();
    static void EndNormalDecals();

    // Clears the light that the current target holds, but not its depth: that of the scene.
    static void BeginLights(const Matrix44& projection, GfxTexture* normals, GfxTexture* depth,
                            const Matrix44& view);
    static void DrawDirectional(const DirLightValues& light);
    // Lights fade out towards the fade distance. Those outside the frustum, and those that cross the far
    // plane, are left out.
    static void DrawPoint(const PointLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                          float fadeDistance);
    static void DrawSpot(const SpotLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                         float fadeDistance);
    static void DrawStrip(const StripLightValues& light, const FrustumPlane frustum[6], const Vec3& camera,
                          float fadeDistance);
    static void EndLights();

    // Debug views, with the camera of the last BeginLights: the lights' volumes, and the buffers.
    static void BeginVolumeDebug();
    static void EndVolumeDebug();
    static void DrawPointVolumeDebug(const PointLightValues& light, const FrustumPlane frustum[6],
                                     const Vec3& camera, float fadeDistance);
    static void DrawSpotVolumeDebug(const SpotLightValues& light, const FrustumPlane frustum[6],
                                    const Vec3& camera, float fadeDistance);
    static void DrawStripVolumeDebug(const StripLightValues& light, const FrustumPlane frustum[6],
                                     const Vec3& camera, float fadeDistance);
    static void DrawDebugViews(GfxTexture* depth, GfxTexture* light, GfxTexture* normals);
};
