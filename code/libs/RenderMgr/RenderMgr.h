#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "gfx/RenderLight.h"

#include <cstdint>

struct RenderFrameData;
struct RenderMgrModel;
struct RenderSettings;
class iGfxVfxRenderCallback;

// What the scene is seen with.
struct RenderCamera
{
    float m_fieldOfView; // across the width, in radians
    float m_aspect;
    float m_near;
    float m_far;
    Matrix44 m_projection;
    Matrix44 m_world;
    Matrix44 m_view;
};

// Draws the scene: the game fills a frame on the main thread while the render thread, when it runs, draws the
// frame before. Without that thread EndFrame draws inline. All calls belong to the main thread, unless they
// say otherwise.
class RenderMgr
{
public:
    static void Init();
    static void Shutdown();

    // Nothing when it runs, or does not run, already. Stopping waits until the last frame is drawn.
    static void StartRenderThread();
    static void StopRenderThread();
    // Before anything is freed that the last frame shows.
    static void WaitUntilDrawn();

    // The field of view goes across the width, in radians.
    static void SetProjection(float fieldOfView, float aspect, float nearPlane, float farPlane);
    static void SetCameraMatrix(const Matrix44& camera);
    static const RenderCamera& GetCamera();

    // The master settings: changes show from the next frame on.
    static RenderSettings& GetSettings();
    // Applies the configuration's "quality", "shadows", "lab" and "shaderLodBias", also to the render
    // targets.
    static void ApplyQualitySettings();

    // The two halves of a frame: effects and models move on, then everything is handed over. Times are
    // microseconds: the game clock's, then the unscaled ones. EndFrame also pumps the window's messages and
    // looks after the device, while nothing is drawn.
    static void UpdateFrame(std::uint64_t gameTime, std::uint64_t unscaledTime);
    static void EndFrame();
    // The next frames only clear the screen.
    static void SetBlankFrames(int count);
    // Off while a video fills the screen.
    static void SetRenderWorld(bool on);

    // The frame that the main thread fills, and the one that the drawing side draws.
    static RenderFrameData& GetFillFrame();
    static RenderFrameData& GetDrawFrame();

    // Called by the drawing side at the end of every frame; null for none.
    using VideoHook = void (*)();
    using FrontEndHook = void (*)(iGfxVfxRenderCallback* effects);
    static void SetVideoHook(VideoHook hook);
    static void SetFrontEndHook(FrontEndHook hook);

    // The lists of both frames, given back and built again while a location changes. No render thread may
    // run.
    static void ResetRenderDataPools();
    static void InitRenderDataPools();

    // Registered as "MDL:" and the name; see there how to release it.
    static RenderMgrModel* CreateModel(const char* name);
    // Frees the models whose owners are gone, without waiting for their last frames.
    static void FreeReleasedModels();

    // Registered under their names; the caller fills them.
    static RenderPointLight* CreatePointLight(MemHeapId heap, const char* name);
    static RenderSpotLight* CreateSpotLight(MemHeapId heap, const char* name);
    static RenderStripLight* CreateStripLight(MemHeapId heap, const char* name);
    static void DestroyPointLight(RenderPointLight* light);
    static void DestroySpotLight(RenderSpotLight* light);
    static void DestroyStripLight(RenderStripLight* light);
    static void SetSpotLightDefaults(RenderSpotLight* light);

    // The two lights that every location has, "g_light1" and "g_light2", in and out of the database: they
    // must not outlive the names of a pack.
    static void AddGlobalLights();
    static void RemoveGlobalLights();

    static void OnMeshLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnMeshUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnMeshCompact(GDBResType type, const char* name, void* data, int one, const DataMove* move);
    static void OnTextureLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnTextureUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnTextureCompact(GDBResType type, const char* name, void* data, int one,
                                 const DataMove* move);
    static void OnLightAnimLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnLightAnimUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnShaderSetLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnShaderSetUnload(GDBResType type, const char* name, void* data, int heap);
};
