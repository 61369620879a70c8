#pragma once

#include "AnimMgr/WrinkleAnim.h"
#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Physics/Intersect.h"
#include "gfx/GfxSheen.h"

#include <cstdint>

struct AnimObj;
struct GfxMeshSet;

// What is seen of an entity: a mesh set in a place, moved by an animation object if it has one. Made by
// RenderMgr::CreateModel. Main thread; what the drawing side reads is there twice, by frame parity.
struct RenderMgrModel
{
    static constexpr std::int32_t ReleaseFrames = 5;

    GDBHandle m_handle;
    GfxMeshSet* m_pMeshSet; // null until SetMesh
    AnimObj* m_pAnimObj;    // the owner's; null for a rigid model
    WrinkleSample* m_pWrinkle;
    GfxSheenHandle m_sheen;          // -1: none
    bool m_alwaysVisible;            // whatever the portals say
    Matrix44 m_world;                // change it by SetTransform
    std::int32_t m_releaseCountdown; // -1 while it is owned
    float* m_pCameraDistSq;          // of each mesh
    bool m_cullByFrustum;
    bool m_allowForcedShaderLOD;
    bool m_boxesOutdated[2];      // by frame parity; boxes of rigid meshes are calculated only then
    std::int32_t m_culled;        // set by the drawing side when it was out of sight
    std::uint8_t* m_pMeshVisible; // one of the owner's for each mesh; null: all are drawn
    bool m_visible;               // both must be set
    bool m_updateEnabled;
    Box* m_pMeshBoxes[2]; // in the world, by frame parity, as the next
    Box m_box[2];

    // Once, with the name of a "MSH:" resource; fatal when it is missing. Nothing for a null name.
    void SetMesh(const char* name);
    void AttachMeshSet(const GDBHandle& meshSet);
    // Faces that wrinkle: nothing without such a resource. The model must have its animation object.
    void SetWrinkleAnim(const char* name);
    void AttachWrinkleAnim(WrinkleAnim* anim);
    // Also moves it in the portals' cells.
    void SetTransform(const Matrix44& world);

    // Hides it for good. It lives on for the frames that show it, so its owner must forget it.
    void Release();

    // Boxes and matrices of this frame at once, for owners that need them now.
    void Update(std::uint64_t microseconds);

    // For what rides on a bone. In the world, as this frame's pose has it; false without such a bone.
    bool GetBoneMatrix(int bone, Matrix44* out) const;
    // 1 while the mesh that a bone carries is drawn or, for a bone without its own, a skinned one; else 0.
    float GetBoneDrawWeight(int bone) const;

    // The name of each mesh, null for one without.
    void GetMeshData(const char** names) const;

    // The render manager's own steps.
    void Init();
    void Term();
    void AdvanceProxyAnims(std::uint64_t microseconds);
    void ComputeBounds(int parity);
    void BuildSkinMatrices();
    void ComputeCameraDistances(const Vec3& camera);
};
