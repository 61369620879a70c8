#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"
#include "gfx/GfxContext.h"

#include <cstdint>

struct GfxMeshSet;
struct GfxMtl;

enum PfxDrawFlags : std::uint16_t
{
    PFX_DRAW_WARP = 1,
    PFX_DRAW_FRAME_BLEND = 2, // with the technique "MainBlend"
    PFX_DRAW_LOW_RESOLUTION = 4,
    PFX_DRAW_DECAL = 8,
    PFX_DRAW_OWN_PROJECTION = 16,
};

// One draw: all that an emitter has built in a frame. It points at nothing but loaded data, so its effect may
// go while it is drawn.
struct PfxVBEmitter
{
    GfxMeshSet* m_pMeshSet; // of meshes; null for all others, which have the next three
    const GfxMtl* m_pMaterial;
    GfxPrimitiveType m_primitive;
    std::uint32_t m_vertexFormat;
    std::uint32_t m_first; // indices, or the instances of the mesh
    std::uint32_t m_count;
    Matrix44 m_world;
    Matrix44 m_projection; // when it has its own
    std::uint16_t m_flags; // PfxDrawFlags
};

// The draws of one effect.
struct PfxVBEffect
{
    std::uint32_t m_first;
    std::uint32_t m_count;
    float m_sortDistance; // squared
    Box m_bounds;         // for the debug view, as the rest
    bool m_hasBounds;
    Box m_pathBounds;
    bool m_hasPathBounds;
};

// The geometry of one frame. There are three: one is built, by the effects' thread and then the main thread,
// while the one before is drawn and the graphics processor may still read the third.
struct PfxVB
{
    static constexpr std::uint32_t MaxRecords = 2048; // of each kind
    static constexpr std::uint32_t MaxInstances = 2048;
    static constexpr std::uint32_t MaxIndices = 0xC000;
    static constexpr int FormatCount = 2; // PFX_ION_BASIC and PFX_ION

    struct Vertices
    {
        GfxVB* m_pBuffer;
        std::uint32_t m_capacity;
        std::uint32_t m_stride;
        std::uint32_t m_used;
    };

    PfxVBEmitter m_emitters[MaxRecords];
    PfxVBEffect m_effects[MaxRecords];
    Matrix44 m_instances[MaxInstances];
    std::uint32_t m_effectCount;
    std::uint32_t m_emitterCount;
    std::uint32_t m_instanceCount;
    Matrix44 m_view;
    Matrix44 m_projection;
    float m_fadeAmount;

    // Built in the buffers' copies, which the first draw sends: so only the drawing side calls the device,
    // and a reset between the two loses nothing.
    Vertices m_vertices[FormatCount];
    GfxIB* m_pIndices;
    std::uint32_t m_indexCount;
    bool m_sent;

    std::uint32_t m_frame; // that it was begun for
};
