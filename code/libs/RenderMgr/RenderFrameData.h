#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "Physics/Intersect.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/GfxMB.h"
#include "gfx/GfxScreenState.h"
#include "gfx/RenderLight.h"

#include <cstdint>

struct GfxMesh;
struct GfxMeshSet;

// A visible model.
struct ModelRenderData
{
    const GfxMeshSet* m_pMeshSet;
    bool m_cullByFrustum;
    bool m_allowForcedShaderLOD;
    bool m_animated;
    Vec4 m_wrinkleWeights[3]; // one of the model's own animation, then eight of its face
    std::int32_t* m_pCulled;  // the model's: set when the drawing side culls it
    GfxSheenHandle m_sheen;
};

// A mesh placed by a model.
struct MeshInstanceRenderData
{
    Matrix44 m_world;
    const Box* m_pBox;           // in the world, of the frame's parity
    Matrix44* const* m_pPalette; // of the frame's parity; null for a rigid mesh
    std::uint32_t m_boneCount;
    std::int32_t m_cullState; // by the camera. -1: not tested yet, 0: visible, 1: culled
    ModelRenderData* m_pModel;
    MeshInstanceRenderData* m_pNext; // of the same mesh

    // Filled by the first pass that draws it.
    bool m_hasLODs;
    bool m_far;
    std::int32_t m_shaderLOD;
    std::int32_t m_lod;
    float m_shaderLODBlend;
};

// A mesh with all its places in the frame.
struct MeshRenderData
{
    GfxMesh* m_pMesh;
    MeshInstanceRenderData* m_pFirstInstance;
    std::uint32_t m_instanceCount;
};

struct BlobShadowRenderData
{
    struct Shadow
    {
        Vec3 m_position;
        Vec3 m_groundNormal;
        float m_height;
    };
    std::uint32_t m_shadowCount;
    Shadow m_shadows[2];
    const GDBHandle* m_pOwner;
};

// The scene's water surface.
struct WaterRenderData
{
    GfxMesh* m_pMesh;  // null: none
    Matrix44 m_parent; // of the mesh's own matrix
    Box m_box;
};

// Everything that one frame is drawn from. There are two: the main thread fills one while the other is drawn,
// and the drawing side leaves its lists empty.
struct RenderFrameData
{
    RenderSettings m_settings;
    float m_fieldOfView; // across the width, in radians
    float m_aspect;
    float m_near;
    float m_far;
    Matrix44 m_view;
    Matrix44 m_projection;
    Matrix44 m_camera;
    FrustumPlane m_frustum[6];
    std::uint64_t m_gameTime; // microseconds, and the next
    std::uint64_t m_unscaledTime;
    bool m_clearOnly; // shows nothing
    GfxScreenState m_screen;
    WaterRenderData m_water;

    // Meshes (m_pData is their MeshRenderData), and effects with a draw function of their own.
    GfxMBDeferredList m_lstUnsorted;
    GfxMBDeferredList m_lstSkyBox;
    GfxMBDeferredList m_lstSorted;
    GfxMBDeferredList m_lstDecals;
    GfxMBDeferredList m_lstSheen;

    PooledList<BlobShadowRenderData> m_lstBlobShadows;
    PooledList<DirLightValues> m_lstDirLights;
    PooledList<PointLightValues> m_lstPointLights;
    PooledList<SpotLightValues> m_lstSpotLights;
    PooledList<StripLightValues> m_lstStripLights;
    PooledList<ModelRenderData> m_lstModels;
    PooledList<MeshRenderData> m_lstMeshes;
    PooledList<MeshInstanceRenderData> m_lstMeshInstances;
};
