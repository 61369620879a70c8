#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct AnimCommonInfo;
struct AnimCtrl;
struct AnimOutput;

enum AnimObjType : std::int32_t
{
    ANIMOBJ_TYPE_NONE = 0, // keeps the rest pose
    ANIMOBJ_TYPE_MOVETREE = 1,
    ANIMOBJ_TYPE_LAYERS = 2,
    ANIMOBJ_TYPE_ANIM = 3, // one animation, played by time
};

// The animated side of a character or thing. Main thread only, but for the render matrices.
//
// To release one, clear m_enabled, set m_releaseCount to 5 and forget it: the renderer may still read its
// last frames.
struct AnimObj
{
    AnimCommonInfo* m_pCommonInfo; // of move trees and layers, else null
    Matrix44 m_worldMatrix;
    Matrix44 m_renderMatrix[2]; // by frame parity
    Matrix44 m_poseMatrix;
    AnimObjType m_type;
    AnimCtrl* m_pAnimCtrl;
    AnimOutput* m_pAnimOutput;
    GDBHandle m_handle;
    std::int32_t m_releaseCount; // -1 while it is owned
    std::int32_t m_enabled;

    void SetWorldMatrix(const Matrix44& matrix);
    // Null for an object without a pose.
    AnimOutput* GetAnimOutput();

    // -1 for an unknown name.
    int GetBoneIndex(const char* name) const;
    bool GetBoneMatrix(Matrix44* out, int bone) const;

    // False when refused. Layer -1 is the first. The blend is in milliseconds.
    bool RequestState(int layer, const char* state, float blend, float startPhase);

    void GetFacsShaderParams(Vec4* a, Vec4* b) const;
};
