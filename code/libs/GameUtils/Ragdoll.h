#pragma once

#include "GameDB/GameDB.h"

struct AnimObj;
struct BVHObj;

// Simple bodies that follow the bones of a character, so that rays and spells hit its limbs. Part of its
// owner's record, which must not move. Main thread.
struct Ragdoll
{
    static constexpr int MaxBodies = 9;

    struct Body
    {
        BVHObj* m_pObject;
        float m_dimensions[2]; // radius, and of a limb half its length
        std::int32_t m_bone;   // -1: it stays where it was made
        float m_offset;        // along the bone's forward axis
    };

    // The owner's, which sets them before Init. Without an animation there are no bodies.
    const Matrix44* m_pWorldMatrix = nullptr;
    AnimObj* m_pAnimObj = nullptr;
    const NameKey* m_pName = nullptr; // may be null
    const GDBHandle* m_pOwner = nullptr;

    std::int32_t m_bodyCount = 0;
    Body m_bodies[MaxBodies] = {};

    void Init(); // arms, legs and torso
    void Shutdown();
    // False when there is no room, or no animation.
    bool AddLimb(const char* bone, float radius, float length, float offset);
    bool AddTorso(float radius);

    bool HasAllBones() const; // else some of the bodies stay where they were made
    void SetCollisionMask(std::uint32_t mask);

    void Update(); // once in a frame, after the animation
    bool GetBoneWorldMatrix(int bone, Matrix44* out) const;
};
