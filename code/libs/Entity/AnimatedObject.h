#pragma once

#include "Entity/EntityMgr.h"
#include "Entity/EntityModels.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

struct CeMovie;

// Scenery that moves: a mesh or a costume, perhaps with an animation, a movie and a sound object. The front
// end's tracks and scripted characters place, show and hide it.
struct AnimatedObject : EntityModels
{
    static constexpr int Kind = KIND_ANIMATED_OBJECT;

    EntityCallbacks m_callbacks = {};
    NameKey m_name;
    GDBHandle m_handle; // its id is also that of its sound object
    Vec3 m_position = {};
    Vec3 m_scale = { 1, 1, 1 };
    Matrix44 m_matrix = MatrixIdentity; // with the scale
    std::int32_t m_cell = -1;           // at its creation
    bool m_visible = true;
    CeMovie* m_pMovie = nullptr;
    bool m_isEmitter = false;
    bool m_removeWhenFinished = false; // its animation

    static bool Create(const NamedData* node, GDBHandle* out);

    void SetTransform(const Matrix44& matrix);
    void SetVisible(bool visible);
    void Place(const Matrix44& matrix, bool moves, bool shown); // from a track

    // The caller keeps the bone's index for later calls; it begins as -1. False without an animation, or
    // without such a bone.
    bool FindBone(const char* name, int* cachedBone) const;
    bool GetBoneWorldMatrix(const char* name, Matrix44* out, int* cachedBone) const;
};
