#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

class AnimClothInstance;
class AnimLayersCtrl;
class FACSCtrl;
class MoveTreeCtrl;
struct AnimCommonInfo;
struct AnimCtrl;
struct AnimOutput;
struct AnimResource;
struct FacsAnimResource;
struct Skeleton;

enum AnimObjType : std::int32_t
{
    ANIMOBJ_TYPE_NONE = 0,     // keeps the rest pose, or is not bound
    ANIMOBJ_TYPE_MOVETREE = 1, // on the game's clock without its time scale
    ANIMOBJ_TYPE_LAYERS = 2,   // under the time scale, as the next
    ANIMOBJ_TYPE_ANIM = 3,     // one animation, played by time
};

// An animation that is laid over an object's own pose for one update: how the front end's tracks move the
// game's characters. The caller owns it, and keeps it until that update.
struct AnimPoseOverride
{
    AnimPoseOverride* m_pNext;
    AnimResource* m_pAnim;
    FacsAnimResource* m_pFacsAnim; // counts without the former
    float m_weight;
    float m_phase;
    float m_secondPhase;     // the front end's
    std::int32_t m_loopMode; // for AnimCtrl::SetPhase
    std::uint32_t m_flags;   // the front end's
    std::int32_t m_rootFlag; // what the root moves is turned by the next
    Quat m_rootRotation;
    // The front end's.
    void* m_pModelObject;
    void (*m_pfnRootMotion)(AnimPoseOverride* request, const Vec3& translation, const Quat& rotation);
};

// The animated side of a character or thing: AnimMgr::CreateAnimObj makes one, one of the first three binds
// gives it a pose. Main thread only, but for the render matrices.
//
// Its owner sets placement, parameters and states before AnimMgr::Update, and reads bones and root motion
// after it. Poses are in model space; characters face along -z there.
//
// Names of resources stand without their prefix. Layer -1 is the first; a plain move tree ignores the layer.
struct AnimObj
{
    static constexpr int ReleaseUpdates = 5;

    AnimCommonInfo* m_pCommonInfo = nullptr; // of move trees and layers, else null
    Matrix44 m_worldMatrix = MatrixIdentity;
    Matrix44 m_renderMatrix[2] = { MatrixIdentity, MatrixIdentity }; // by frame parity
    Matrix44 m_poseMatrix = MatrixIdentity;                          // what the pose is built onto

    AnimObjType m_type = ANIMOBJ_TYPE_NONE;
    MoveTreeCtrl* m_pMoveTreeCtrl = nullptr;
    AnimLayersCtrl* m_pAnimLayersCtrl = nullptr;
    AnimCtrl* m_pAnimCtrl = nullptr;
    std::int64_t m_animStartTime = 0;
    bool m_animLoop = false;
    bool m_animFinished = false;         // it does not loop, and holds its last frame
    bool m_animRestart = false;          // with the next update
    AnimOutput* m_pAnimOutput = nullptr; // where no controller has one: see GetAnimOutput
    AnimClothInstance* m_pCloth = nullptr;

    FACSCtrl* m_pFacsCtrl = nullptr;
    FacsAnimResource* m_pPendingFacsAnim = nullptr; // starts with the next update
    bool m_pendingFacsLoop = false;
    std::int32_t m_pendingFacsSlot = 0;
    bool m_stopFacs = false;
    std::int32_t m_stopFacsSlot = 0;
    bool m_facsFromOverride = false;

    GDBHandle m_handle;
    std::int32_t m_releaseCount = -1; // -1 while it is owned
    bool m_initClocks = true;         // until the next update; there is no pose to read before it
    bool m_isPosed = false; // from an update that built its bones until they become skinning matrices
    AnimPoseOverride* m_pPoseOverrides = nullptr; // null again after each update
    std::int32_t m_enabled = 1;                   // 0 freezes it

    // A missing resource leaves the object unbound: it then has no pose, and all below do nothing. Without a
    // skeleton, that of the tree or layers is taken. Binding twice ends the program.
    void BindMoveTree(const char* tree, Skeleton* skeleton);
    void BindAnimLayers(const char* layerSet, Skeleton* skeleton);
    // Without the animation, the rest pose; without a skeleton, the one of the animation's name.
    void BindAnimCtrl(const char* anim, Skeleton* skeleton, bool loop);
    // After one of those. Nothing for null or an unknown name.
    void BindCloth(const char* cloth, Skeleton* skeleton);
    void BindFacs(const char* posesAnim);

    // Forget it afterwards: it is freed when the renderer has drawn its last frames.
    void Release();

    void SetWorldMatrix(const Matrix44& matrix);
    // After a jump to another place, so that a cloth does not trail behind; or only back to its bones.
    void SettleCloth();
    void ResetCloth();

    // Null for an object without a pose.
    AnimOutput* GetAnimOutput() const;
    Skeleton* GetSkeleton() const;
    // The step of the last update, in model space; none while it is frozen or without a move tree.
    void GetRootMotion(Vec3* translation, Quat* rotation) const;

    // Its bones may be corrected now. Not so for one that was made or thawed after the frame's update.
    bool HasFreshPose() const { return m_enabled && m_isPosed; }
    // -1 for an unknown name.
    int GetBoneIndex(const char* name) const;
    // In model space, between AnimMgr::Update and the end of the game's frame. A bone that does not exist
    // ends the program.
    bool GetBonePoseMatrix(Matrix44* out, int bone) const;
    bool GetBoneMatrix(Matrix44* out, int bone) const; // with the fourth column (0, 0, 0, 1)

    // Parameters hold for the next update alone. -1 for an unknown name, and nothing done for -1.
    int GetParamIndex(const char* name) const;
    void SetParamValue(int index, float value);
    int SetParamFlag(const char* name); // returns its index

    // From now on each such event of its animations sets the flag to that value. Nothing without a move tree.
    // It needs no end: once released, the object fires no more events.
    void ListenTo(const char* event, bool* flag, bool value = true);

    int GetLayerIndex(const char* name) const;      // -1 for an unknown name
    MoveTreeCtrl* GetMoveTreeCtrl(int layer) const; // null where no move tree plays
    int GetStateIndex(int layer, const char* state) const;
    const char* GetCurrentStateName(int layer) const; // "Unknown" where no move tree plays
    bool HasPendingState() const;                     // the first layer is fading into another state
    // See MoveTreeCtrl. The blend is in milliseconds, for a state that no transition leads to.
    bool RequestState(int layer, const char* state, float blend, float startPhase);
    void ForceState(int layer, const char* state);
    void SetPlaybackRate(float rate); // of all move trees

    // On track 0 or 1, from the next update on. Nothing without a face or such an animation.
    void PlayFacsAnim(const char* anim, bool loop, int track);
    // At the next update in which time passes. An animation that has not started yet never does.
    void StopFacsAnim(int track);
    void GetFacsShaderParams(Vec4* a, Vec4* b) const;

private:
    friend class AnimMgr;

    void Update(std::int64_t total, std::int64_t scaledStep, std::int64_t scaledTotal);
    void UpdateSingleAnim(std::int64_t scaledTotal);
    void UpdateFacsRequests(std::int64_t total, std::int64_t scaledStep);
    void ApplyPoseOverrides(AnimOutput* output);
    void UpdateCloth(std::int64_t total);
    void Term();
};
