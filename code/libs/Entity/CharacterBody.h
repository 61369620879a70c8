#pragma once

#include "Entity/EntityModels.h"
#include "GameDB/GameDB.h"
#include "GameUtils/LegIK.h"
#include "Physics/CollisionTypes.h"

struct BVHObj;

enum LegIKKind : std::int32_t
{
    LEGIK_NONE = 0,
    LEGIK_GROUND = 1, // the root stays on the ground below it
    LEGIK_BIPED = 2,
};

// What the hero and the NPCs have in common: models with an animation, a kinematic body, root motion and feet
// on the ground. It knows nothing of AI, hits or managers. Its owner registers m_handle, sets m_worldMatrix,
// and calls the three Init steps in their order. Every step takes a missing model or animation. Main thread.
struct CharacterBody : EntityModels
{
    GDBHandle m_handle;                      // its id is also that of the sound object and the mailbox
    Matrix44 m_worldMatrix = MatrixIdentity; // at the feet, without the scale
    float m_scale = 1;

    BVHObj* m_pBody = nullptr;
    Vec3 m_bodySize = {}; // of a box its half extents; of a cylinder its radius, its half height and 0
    float m_bodyLift = 0; // of its underside above the feet
    Vec3 m_placedCentre = {};
    bool m_snapToBody = false;

    LegIKKind m_legIKKind = LEGIK_NONE;
    bool m_legIKOn = false;
    NpcLegIK m_groundIK;
    LegIK m_legIK;

    // False without a mesh or its skeleton. With `anyCostume` the node's costume need not have the mesh.
    bool InitModel(const NamedData& node, bool anyCostume = false);
    // From a mass of BVHObj::InfiniteMass on, nothing pushes it.
    void InitBody(const char* name, PrimShape shape, const Vec3& size, float lift, float mass,
                  std::int32_t group, std::uint32_t mask);
    void InitLegIK(LegIKKind kind);
    void Term();

    Vec3 GetPosition() const { return m_worldMatrix.GetTranslation(); }
    Vec3 GetForward() const { return m_worldMatrix.GetRow(2); }
    int GetCell() const; // of the model; the outside without one
    // Between AnimMgr::Update and the end of the game's frame; its own matrix while there is no such bone, or
    // no pose. -1 is no bone.
    Matrix44 GetBoneMatrix(int bone) const;
    // What takes the models and their bones into the world: they face the other way.
    Matrix44 GetDisplayMatrix() const;

    // The step of the animation's last update, in the character's own axes.
    void GetRootMotion(Vec3* step, Quat* turn) const;
    void ApplyMotion(const Vec3& step, const Quat& turn);

    // Before the physics step.
    void UpdateAnimWorldMatrix();
    void UpdateCollisionBody();
    void ResizeCollisionBody(const Vec3& size);
    // Whether the world pushes the body, and the character follows it.
    void SetBodyCollision(bool on);

    // After the physics step, in this order.
    void SnapToCollisionBody(); // by as much as the step has pushed it
    void UpdateLegIK();
    void Present();
};
