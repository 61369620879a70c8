#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct PfxEffect;
struct RenderMgrModel;

enum VfxEffectFlags : std::uint32_t
{
    VFX_TRACK_PARTICLE = 0x01, // asks for the first emitter's oldest particle, in m_particleTransform
    VFX_PARTICLE_VALID = 0x02,
    VFX_WATCH_END = 0x04,
    VFX_FINISHED = 0x08,
    VFX_FADED_OUT = 0x10, // by distance
    VFX_FRONT_END = 0x20, // drawn by draw group, among the front end's
    VFX_BEZIER_PATH = 0x40,
    VFX_SPLINE_PATH = 0x80,
};

// The game's hold on a particle effect. Owners set the request flags themselves and change everything else
// through VfxMgr, whose commands reach the effect at the next update.
struct VfxEffectHandle
{
    PfxEffect* m_pEffect; // for testing only: it belongs to the effect manager
    Matrix44 m_attachOffset;
    std::int32_t* m_pAttachBone; // -1 in it: none
    RenderMgrModel* m_pAttachModel;
    void* m_pPath;
    GDBHandle m_handle;
    GDBHandle m_definition;
    std::int32_t m_sortGroup; // -1: none
    Matrix44 m_worldMatrix;
    Matrix44 m_particleTransform;
    std::uint32_t m_flags;
    MemHeapId m_heap;
    std::int32_t m_drawGroup;
};
