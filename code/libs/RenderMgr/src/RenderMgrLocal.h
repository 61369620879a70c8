#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"
#include "RenderMgr/RenderFrameData.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderTargets.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxMB.h"
#include "gfx/GfxUtils.h"

#include <cstdint>
#include <span>

struct GfxTexture;

// What the files of the render manager share among themselves. Each pass object has Init and Term, which the
// start-up and shutdown of the renderer call, and draws on the thread that draws.

// The frame (RenderMgr.cpp).
namespace RenderFrame
{
// Of the renderer's own debug geometry: the set that the drawing side writes and draws in this frame.
GfxUtils& GetDebugSet();
}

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

void PrepareFrame(RenderFrameData& frame);
void RenderFramePasses(RenderFrameData& frame);
void ReleaseFrameData(RenderFrameData& frame);

// Each list in the way that the pass's view mode asks for.
void RenderSkyBoxMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderUnsortedMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderDecalMeshes(RenderFrameData& frame, const MeshPass& pass);
void RenderSortedMeshes(RenderFrameData& frame, const MeshPass& pass);
}

// Gathering and drawing meshes (RenderMeshes.cpp).
namespace RenderMeshes
{
void Init();
void Term();

void CollectModelRenderData(RenderFrameData& frame); // main thread

void RenderMeshList(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
void RenderMeshListMain(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
void RenderMeshListShadowDepth(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
void RenderMeshListLightPrepass(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
void RenderSheenMeshList(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass);
void RenderLODView(RenderFrameData& frame, GfxMBDeferredList& list);

std::int32_t SelectShaderLOD(std::int32_t minimumLevel, float* blend, float scale, float distance,
                             const RenderFrameData& frame, bool allowForced);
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

// The techniques of the view modes, and what all materials are told of a frame (RenderSettings.cpp).
namespace RenderTechniques
{
void Init();
std::int32_t Get(std::int32_t viewMode, bool lab); // "Unsupported" beyond the last mode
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
    // "g_texelSizeUV" of the scene's image.
    static void SetTexelSize();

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
