#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct PfxEffect;
struct RenderMgrModel;

// Owners set the requests; the answers are written once a frame, by VfxMgr::Update.
enum VfxEffectFlags : std::uint32_t
{
    VFX_TRACK_PARTICLE = 0x01, // asks for the first emitter's oldest particle, in m_particleTransform
    VFX_PARTICLE_VALID = 0x02, // answer
    VFX_WATCH_END = 0x04,
    VFX_FINISHED = 0x08,    // answer
    VFX_FADED_OUT = 0x10,   // by distance; answered unasked
    VFX_FRONT_END = 0x20,   // drawn by draw group, among the front end's
    VFX_BEZIER_PATH = 0x40, // m_pPath is a PfxBezierPath
    VFX_SPLINE_PATH = 0x80, // m_pPath is a PfxSplinePath
};

// The game's hold on a particle effect. Owners write attachment, path, groups and requests themselves and
// change everything else through VfxMgr, whose commands reach the effect at the next update. Main thread.
struct VfxEffectHandle
{
    PfxEffect* m_pEffect; // only to be tested for null: it belongs to the effect manager

    // With both pointers set, the effect rides a bone of the model and plays while that bone is shown. The
    // owner clears them before what they point at goes.
    Matrix44 m_attachOffset;
    const std::int32_t* m_pAttachBone; // -1 in it: none
    RenderMgrModel* m_pAttachModel;

    const void* m_pPath; // the owner's
    GDBHandle m_handle;
    GDBHandle m_definition;
    std::int32_t m_sortGroup; // among the blended meshes; -1: none
    Matrix44 m_worldMatrix;
    Matrix44 m_particleTransform;
    std::uint32_t m_flags; // VfxEffectFlags
    MemHeapId m_heap;
    std::int32_t m_drawGroup;
};
