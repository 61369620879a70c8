#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"
#include "RenderMgr/RenderFrameData.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxMB.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderTargets.h"

#include <cstdint>
#include <span>

struct GfxTexture;

// What the files of the render manager share among themselves. Each pass object has Init and Term, which the
// start-up and shutdown of the renderer call, and draws on the thread that draws.

// How a pass draws meshes.
struct MeshPass
{
    // The render states that materials may set, by id: the others stay as the pass has set them.
    std::uint64_t m_stateMask = ~0ull;
    const FrustumPlane* m_pFrustum = nullptr; // null: nothing is culled
    std::uint32_t m_excludeFlags = 0;         // leaves out meshes, and groups of primitives, that have one
    bool m_drawsCallbacks = false;            // effects with a draw function of their own
    std::int32_t m_viewMode = RENDER_VIEW_MAIN;
    bool m_lab = false;
    bool m_sheen = false; // draws the highlights of those that have one now
    // In place of the test against the frustum; true to draw. The shadow pass has one.
    bool (*m_pfnIsVisible)(const FrustumPlane* frustum, const Box& box) = nullptr;
};
constexpr std::uint64_t StateMaskWithout(std::initializer_list<GfxRenderState> states)
{
    std::uint64_t mask = ~0ull;
    for (const GfxRenderState state : states)
        mask &= ~(1ull << state);
    return mask;
}

// The passes (RenderPasses.cpp).
namespace RenderPasses
{
void Init();
void Term();
void SetVideoHook(RenderMgr::VideoHook hook);
void SetFrontEndHook(RenderMgr::FrontEndHook hook);

void PrepareFrame(RenderFrameData& frame); // before the device's frame begins
void RenderFramePasses(RenderFrameData& frame);

// For passes that draw the scene from elsewhere, or something else of it.
void SetCamera(const RenderFrameData& frame);
void RenderDepth(RenderFrameData& frame); // into the current target
void RenderSkyBoxMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderUnsortedMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderDecalMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderSortedMeshes(RenderFrameData& frame, const MeshPass& pass);

// Debug geometry of the drawing side itself, drawn at the end of its frame.
GfxUtils& GetDebugSet();
void PrintStatistics(); // main thread, between two frames
}

// Gathering and drawing meshes (RenderMeshes.cpp).
namespace RenderMeshes
{
struct Statistics
{
    std::int32_t m_tested;
    std::int32_t m_culled;
};

void Init();
void Term();

// Main thread.
void CollectModelRenderData(RenderFrameData& frame);
void PrintLODs(RenderFrameData& frame); // with the boxes of all meshes

void RenderMeshList(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
Statistics& GetStatistics(); // of the frame being drawn

// `blend` tells how far the level has gone over into the next one. Without a forced level: -1.
std::int32_t SelectShaderLOD(std::int32_t minimumLevel, float* blend, float scale, float distance,
                             std::int32_t forced);
}

// Lights (RenderLights.cpp).
namespace RenderLights
{
void CreateStaticPointLights();
void DestroyStaticPointLights();
RenderPointLight* GetGlobalLight(int index);         // 0: "g_light1", 1: "g_light2"
void CollectLightRenderData(RenderFrameData& frame); // main thread
}

// Resources and models (RenderResources.cpp).
namespace RenderResources
{
// Of all that is loaded; for display only.
struct LoadStatistics
{
    std::int32_t m_meshCount;
    std::int32_t m_primitiveCount;
    std::int32_t m_meshSums[4];
    std::int32_t m_textureCount;
    std::int32_t m_textureBytes;
};
const LoadStatistics& GetLoadStatistics();

// One frame less for each model that waits for its release; the last one frees it.
void CountDownReleasedModels();
void FindShadowNoiseTexture();
}

// The techniques of the view modes, and what all materials are told of a frame (RenderTechniques.cpp).
namespace RenderTechniques
{
void Init();
std::int32_t Get(std::int32_t viewMode, bool lab); // "Unsupported" beyond the last mode
std::int32_t FindViewMode(const char* name);       // -1 when there is none of that name
void SetSceneConstants(const RenderSettings& settings);
}

enum RenderGpuTimer : std::int32_t
{
    GPU_TIMER_WATER,
    GPU_TIMER_SHADOWS,
    GPU_TIMER_NORMALS,
    GPU_TIMER_LIGHT_DEPTH,
    GPU_TIMER_LIGHTS,
    GPU_TIMER_FORWARD,
    GPU_TIMER_NON_WARP,
    GPU_TIMER_WARP,
    GPU_TIMER_POST_PROCESS,
    GPU_TIMER_FRAME,
    GPU_TIMER_COUNT,
};

// How long the graphics processor took for a pass, known five frames later.
class RenderMgrGpuTimers
{
public:
    static void Init();
    static void Term();
    static void Begin(RenderGpuTimer timer);
    static void End(RenderGpuTimer timer);
    static void Collect();                                  // once a frame, after it
    static std::uint64_t GetDuration(RenderGpuTimer timer); // in ticks of Gfx::GetTimestampFrequency
};

class RenderMgrUtils
{
public:
    static void Init();
    static void Term();

    static void SetPerspective(float fieldOfView, float aspect, float nearPlane, float farPlane);
    // "g_texelSizeUV", for shaders that read images pixel by pixel.
    static void SetTexelSize(RenderTargetSlot target);

    static void SetOverlay(GfxTexture* texture);
    static void DrawOverlay(float width, float height); // nothing without a texture
    static void DrawDebugGrid(GfxUtils& set, const Vec3& centre);
    static void DrawDebugCube(GfxUtils& set);
};

// Depth for particles at half the size, and the scene's image without multisampling.
class RenderMgrDS
{
public:
    static void Init();
    static void Term();
    static void Render(GfxTexture** sceneColour, GfxTexture** fullDepth, GfxTexture** halfDepth);
    static const GfxShader* GetColourShader(); // copies "g_MSAATex"
};

// The screen effects one after the other.
class RenderMgrPostProcess
{
public:
    // In the order in which they are drawn.
    enum Effect
    {
        DEPTH_OF_FIELD,
        MOTION_BLUR,
        COLOUR_GRADING,
        BLOOM,
        LENS_FLARES,
        FILM_GRAIN,
        LENS_VIGNETTES,
        FRONT_END_EFFECTS,
        EFFECT_COUNT,
    };

    static void Init();
    static void Term();
    // Where each effect draws. Those that read the image take turns with two targets, and the last of them
    // draws into the back buffer; the others draw over the image where it is.
    static void AssignTargets(const bool enabled[EFFECT_COUNT], std::int32_t targets[EFFECT_COUNT]);
    // True when an effect of the frame draws the image into the back buffer.
    static bool DrawsToBackBuffer(const RenderFrameData& frame);
    // Returns the image, null once it is in the back buffer.
    static GfxTexture* Render(const RenderFrameData& frame, GfxTexture* input, bool warp);
};

// The lights' own pass, in three targets that the main pass then reads.
class RenderMgrPrepass
{
public:
    static void Init();
    static void Term();
    static void RenderNormals(RenderFrameData& frame);
    static void RenderLights(RenderFrameData& frame);
    static void BindTargets();
    static void DrawDebug(RenderFrameData& frame);
};

// The key light's shadows.
class RenderMgrShadow
{
public:
    static void Init();
    static void Term();
    static void Prepare(const RenderFrameData& frame);
    static void Render(RenderFrameData& frame);
    static void DrawDebug(const RenderFrameData& frame);
};

// The scene's water surface with its mirror image and what lies below.
class RenderMgrWater
{
public:
    static void Init();
    static void Term();
    static void UpdatePlane(const RenderFrameData& frame);
    static void RenderMaps(RenderFrameData& frame);
    static void DrawSurface(const RenderFrameData& frame);
    static void DrawDebug(const RenderFrameData& frame);
};
