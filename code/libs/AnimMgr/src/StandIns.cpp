// Bodies for what others call already, until the animation system is here: nothing is animated.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimHandlers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "AnimMgr/WrinkleAnim.h"

void AnimCtrl::Init(AnimResource* anim, int startFrame, Skeleton* skeleton)
{
    *this = {};
    m_pAnim = anim;
    m_startFrame = startFrame;
    m_pSkeleton = skeleton;
}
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
    return -1;
}

void AnimObj::SetWorldMatrix(const Matrix44& matrix)
{
    m_worldMatrix = matrix;
}
AnimOutput* AnimObj::GetAnimOutput()
{
    return m_pAnimOutput;
}
int AnimObj::GetBoneIndex(const char*) const
{
    return -1;
}
bool AnimObj::GetBoneMatrix(Matrix44*, int) const
{
    return false;
}
bool AnimObj::RequestState(int, const char*, float, float)
{
    return false;
}
void AnimObj::GetFacsShaderParams(Vec4* a, Vec4* b) const
{
    *a = *b = {};
}

void AnimMgr::Init() {}
void AnimMgr::Update(std::int64_t, std::int64_t, std::int64_t) {}
void AnimMgr::UpdateTransforms(std::int64_t) {}
void AnimMgr::BuildSkinMatrices() {}
void AnimMgr::ResetAllCloth() {}
void AnimMgr::FreeReleased() {}
void AnimMgr::DebugDraw(const Matrix44&, const Matrix44&) {}

void StreamAnimMgr::Init() {}
void StreamAnimMgr::Shutdown() {}
void StreamAnimMgr::Open(const char*) {}
void StreamAnimMgr::Update() {}
void StreamAnimMgr::FlushAll() {}

void WrinkleAnim::SampleAtTime(WrinkleSample*, std::uint64_t) {}

namespace AnimHandlers
{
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
