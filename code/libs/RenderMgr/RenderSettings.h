#pragma once

#include "Base/Math.h"
#include "gfx/GfxBloom.h"
#include "gfx/GfxDOF.h"
#include "gfx/GfxHDR.h"
#include "gfx/GfxLUT.h"
#include "gfx/GfxLensVignetteEffect.h"
#include "gfx/GfxRenderState.h"

#include <cstdint>

struct GfxMesh;
struct GfxTexture;
struct RenderMgrModel;

// At which resolution particles are drawn, and in which order.
enum EffectLayerMode : std::int32_t
{
    EFFECT_LAYERS_HIGH_ONLY,
    EFFECT_LAYERS_LOW_ONLY,
    EFFECT_LAYERS_COMBINED,     // high, then low
    EFFECT_LAYERS_REV_COMBINED, // low, then high
};

// How the scene is drawn. RenderMgr keeps one master, which the render parameters, the quality settings and
// the game change on the main thread; every frame is drawn with a copy of its own.
struct RenderSettings
{
    std::uint32_t m_clearColour = 0xFF000000;      // ARGB
    Vec4 m_keyLightDir = { 0.707f, 0.707f, 0, 0 }; // towards the light
    Vec4 m_keyLightColour = { 0.5f, 0.5f, 0.5f, 1 };
    Vec4 m_ambientColour = {}; // read, but nothing is drawn with it
    Vec4 m_rimKonst = {};
    Vec4 m_rimLightColour = { 0.5f, 0.5f, 0.5f, 1 };
    Vec4 m_iblColour = { 1, 1, 1, 1 };
    float m_envScale = 0;

    bool m_shadows = true;
    std::int32_t m_shadowCascades = 3;
    float m_shadowStart = 0.01f; // behind the near plane
    float m_shadowCascadeLengths[4] = { 2, 6, 30, 20 };
    float m_shadowFilterSize = 0;
    float m_shadowBias = 0.00005f;
    float m_shadowScale = 1;
    std::int32_t m_shadowCullMode = GFX_CULL_CW; // above GFX_CULL_CCW: as the materials say
    GfxTexture* m_pShadowNoise = nullptr;        // without it there are no shadows

    std::int32_t m_clothFlap = 0;
    // The first: how far lights are drawn, and beyond which meshes take the simple lighting.
    Vec4 m_lodScales = { 1000, 1000, 1, 1 };
    float m_mipMapBias = -1; // read, but nothing is drawn with it

    bool m_renderWorld = true;
    bool m_lab = true; // lights are gathered in a pass of their own before the main one
    Vec4 m_fogKonst = {};
    Vec4 m_fogColour = {};

    GfxHDRSettings m_hdr;
    GfxLUTSettings m_lut;
    GfxBloomSettings m_bloom;
    GfxDOFSettings m_dof;
    bool m_lensFlares = true;
    GfxLensVignetteSettings m_lensVignettes[2]; // of the render parameters, and of the game
    bool m_lensVignetteOn[2] = {};

    float m_waterFar = 100;
    RenderMgrModel* m_pWaterModel = nullptr; // null when the scene has no water
    GfxMesh* m_pWaterMesh = nullptr;
    float m_cameraNear = 0.1f;
    float m_cameraFar = 100;

    bool m_cullParticles = true;
    bool m_warpPass = true; // effects that distort the scene, and all other particles of the world
    EffectLayerMode m_effectLayers = EFFECT_LAYERS_REV_COMBINED;

    std::int32_t m_forcedLOD = -1;       // of the geometry; -1: none
    std::int32_t m_forcedShaderLOD = -1; // of models that allow it
    bool m_drawMeshGroupA = true;        // GFX_MESH_OPAQUE
    bool m_drawMeshGroupB = true;        // GFX_MESH_ALPHA_TESTED

    std::int32_t m_debugViewMode = 0; // RenderViewMode
    bool m_showEffectBounds = false;
    bool m_showWaterMaps = false;
    bool m_showLightVolumes = false;
    bool m_showPrepassBuffers = false;
    bool m_showShadowMap = false;
    std::int32_t m_showCascade = -1; // of the shadow map; -1: none
    bool m_freezeCascades = false;   // leaves them where the camera was
    bool m_showLODs = false;
    bool m_showCulling = false; // culls for a part of the screen, and shows which
    bool m_showStatistics = false;
    bool m_showAxes = false;
    bool m_showGrid = false;
    bool m_showCube = false;
    bool m_showOverlay = false;
    GfxTexture* m_pOverlay = nullptr; // over the whole screen

    // Enters the values in the MessageHandlerTable, by their addresses.
    void BindTweaks();
};

// What meshes are drawn as. Each mode stands for a technique of the materials, and one in its place when the
// lights have a pass of their own.
enum RenderViewMode : std::int32_t
{
    RENDER_VIEW_MAIN = 0,
    RENDER_VIEW_PERSP_DEPTH = 16,
    RENDER_VIEW_SHADOW_DEPTH = 17, // alpha-tested meshes
    RENDER_VIEW_SHADOW_DEPTH_OPAQUE = 18,
    RENDER_VIEW_NORMALS = 19,
    RENDER_VIEW_NORMALS_OPAQUE = 20,
    RENDER_VIEW_NORMALS_BLENDED = 21, // decals
    RENDER_VIEW_COUNT = 22,
};
