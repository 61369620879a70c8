// Bodies for what others call already, until the animation system is here: everything keeps its rest pose.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimHandlers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "AnimMgr/WrinkleAnim.h"

#include <algorithm>
#include <iterator>

void AnimCtrl::Init(AnimResource* anim, int startFrame, Skeleton* skeleton)
{
    *this = {};
    // The reset before this clears what an earlier use left. The pointers are only kept, and
    // nothing here frees them.
    m_pAnim = anim;
    m_startFrame = startFrame;
    m_pSkeleton = skeleton;
}
// Nothing moves, whatever phase is asked for, and the result is the same each time.
bool AnimCtrl::SetPhase(float, int, bool)
{
    return false;
}
void AnimCtrl::SetFrame(int) {}

void AnimOutput::Init(bool, MemHeapId heap, int, Skeleton* skeleton, int trajectoryBone)
{
    *this = {};
    m_heap = heap;
    m_pSkeleton = skeleton;
    m_trajectoryBone = trajectoryBone;
}
// Init keeps the heap but allocates nothing from it, so there is nothing to give back.
void AnimOutput::Term() {}
void AnimOutput::ResetPose() {}
void AnimOutput::BlendAnim(const AnimCtrl&, float) {}
void AnimOutput::BuildWorldMatrices(std::uint32_t, const Matrix44&, int) {}
void AnimOutput::BuildSkinMatrices() {}
void AnimOutput::TransformSubtree(int, const Vec3&, const Matrix44&) {}
void AnimOutput::SolveTwoBoneIK(int, int, int, const Vec3&, const Vec3&) {}

void AnimCommonInfo::AddEventCallback(const char*, EventCallback, void*) {}
int AnimCommonInfo::RemoveEventCallback(const char*, EventCallback)
{
    // AddEventCallback keeps nothing, so there is never a callback to remove.
    return -1;
}

void AnimObj::SetWorldMatrix(const Matrix44& matrix)
{
    m_worldMatrix = matrix;
}
// Objects from CreateAnimObj all share the output of s_restPose, so a write through this pointer
// would show in every one of them.
AnimOutput* AnimObj::GetAnimOutput()
{
    return m_pAnimOutput;
}
int AnimObj::GetBoneIndex(const char*) const
{
    return -1;
}
// The matrix is left unwritten, so callers must look at the result before they use it.
bool AnimObj::GetBoneMatrix(Matrix44*, int) const
{
    return false;
}
bool AnimObj::RequestState(int, const char*, float, float)
{
    return false;
}
// Both addresses are written without a check, so neither may be null.
void AnimObj::GetFacsShaderParams(Vec4* a, Vec4* b) const
{
    *a = *b = {};
}

namespace
{
// Fits every skeleton: its matrices move nothing.
struct RestPose
{
    RestPose()
    {
        m_skeleton.m_boneCount = std::size(m_palette);
        // All 64 entries point to the one identity matrix, so changing it through any of them
        // would move every bone.
        std::fill(std::begin(m_palette), std::end(m_palette), &m_matrix);
        m_output.m_pSkeleton = &m_skeleton;
        m_output.m_boundsMax.y = 1.8f;
        m_output.m_pPalettes[0] = m_output.m_pPalettes[1] = m_palette;
    }

    // The palette and the output point at other members of the same object. A copy would still
    // lead into the original, so there should be just the one.
    Skeleton m_skeleton = {};
    Matrix44 m_matrix = MatrixIdentity;
    Matrix44* m_palette[64];
    AnimOutput m_output = {};
};
RestPose s_restPose;

// Those whose countdown runs.
template<class ShouldFree>
void FreeObjects(ShouldFree shouldFree)
{
    // Both callers share this walk, and their predicate decides which of the released objects go
    // now.
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ))
    {
        AnimObj* const object = static_cast<AnimObj*>(entry.m_pData);
        // The count is tested before the predicate runs, because the one from Update counts down.
        // Objects at -1, not yet released, are thus left alone.
        if (object->m_releaseCount <= 0 || !shouldFree(*object))
            continue;
        // The entry leaves the database first, so that no lookup can find freed memory. The handle
        // is part of the object and has to be read before the free.
        GameDB::Remove(&object->m_handle);
        MemMgr::Free(object, HEAP_LOCATION);
    }
}
}

void AnimMgr::Init() {}
AnimObj* AnimMgr::CreateAnimObj(const char* name)
{
    AnimObj* const object =
        static_cast<AnimObj*>(MemMgr::Alloc(16, sizeof(AnimObj), "AnimMgr::AnimObj", HEAP_LOCATION));
    *object = {};
    object->m_worldMatrix = object->m_poseMatrix = MatrixIdentity;
    object->m_pAnimOutput = &s_restPose.m_output;
    // A negative count means that nobody has released the object, and FreeObjects passes over it.
    object->m_releaseCount = -1;
    object->m_enabled = 1;
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(RESTYPE_ANIMMGR_OBJ, fullName, sizeof fullName, name);
    // From here on the database can find the object by name, so its fields are filled in before.
    GameDB::Add(&object->m_handle, RESTYPE_ANIMMGR_OBJ, fullName, object);
    return object;
}
void AnimMgr::Update(std::int64_t, std::int64_t, std::int64_t)
{
    // An object with a count of 2 survives the first update at 1 and is freed in the second at 0.
    FreeObjects([](AnimObj& object) { return --object.m_releaseCount == 0; });
}
void AnimMgr::UpdateTransforms(std::int64_t) {}
void AnimMgr::BuildSkinMatrices() {}
void AnimMgr::ResetAllCloth() {}
void AnimMgr::FreeReleased()
{
    // Frees every released object at once, however much of its countdown is left.
    FreeObjects([](AnimObj&) { return true; });
}
void AnimMgr::DebugDraw(const Matrix44&, const Matrix44&) {}

void StreamAnimMgr::Init() {}
void StreamAnimMgr::Shutdown() {}
void StreamAnimMgr::Open(const char*) {}
void StreamAnimMgr::Update() {}
void StreamAnimMgr::FlushAll() {}

// The sample keeps whatever values the caller put there.
void WrinkleAnim::SampleAtTime(WrinkleSample*, std::uint64_t) {}

namespace AnimHandlers
{
// With empty handlers, resources stay just as the pack load left them.
void OnAnimLoad(GDBResType, const char*, void*, int) {}
void OnAnimUnload(GDBResType, const char*, void*, int) {}
void OnSkeletonLoad(GDBResType, const char*, void*, int) {}
void OnSkeletonUnload(GDBResType, const char*, void*, int) {}
void OnMoveTreeLoad(GDBResType, const char*, void*, int) {}
void OnMoveTreeUnload(GDBResType, const char*, void*, int) {}
void OnAnimLayersLoad(GDBResType, const char*, void*, int) {}
void OnAnimLayersUnload(GDBResType, const char*, void*, int) {}
void OnAnimInfoLoad(GDBResType, const char*, void*, int) {}
void OnAnimInfoUnload(GDBResType, const char*, void*, int) {}
void OnClothLoad(GDBResType, const char*, void*, int) {}
void OnClothUnload(GDBResType, const char*, void*, int) {}
void OnWrinkleAnimLoad(GDBResType, const char*, void*, int) {}
void OnWrinkleAnimUnload(GDBResType, const char*, void*, int) {}
void OnFacsAnimLoad(GDBResType, const char*, void*, int) {}
void OnFacsAnimUnload(GDBResType, const char*, void*, int) {}
}
