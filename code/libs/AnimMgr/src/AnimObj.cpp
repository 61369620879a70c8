/*
 * Gives one object its pose from a move tree, a set of layers or a single animation, with a face
 * and cloth on top. One of the first three Bind calls makes the pose output that BindCloth and
 * BindFacs need, so those two come later. Update makes the body pose, blends the overrides into
 * it, runs the face and builds the world matrices, on which UpdateCloth then works. Overrides and
 * face tracks are only noted when asked for and wait for an Update.
 */
#include "AnimMgr/AnimObj.h"

#include "AnimMgr/AnimClothInstance.h"
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/FACSCtrl.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <bit>
#include <cmath>

namespace
{
void CheckUnbound(const AnimObj& object)
{
    // Both are tested, since BindAnimCtrl can leave an output behind while the type is still NONE.
    // A Bind that found nothing leaves neither, and may be tried again.
    if (object.m_type != ANIMOBJ_TYPE_NONE || object.m_pAnimOutput)
        FATAL("AnimObj already bound");
}

// Null when the info or the skeleton is missing.
AnimCommonInfo* CreateCommonInfo(AnimMgrInfo* info, Skeleton* skeleton)
{
    // The skeleton may be null as long as the info brings one of its own.
    if (!info || !info->IsLoaded() || !(skeleton || info->m_pSkeleton))
        return nullptr;
    AnimCommonInfo* const commonInfo = AnimAlloc<AnimCommonInfo>("AnimObj::CommonInfo");
    commonInfo->Init(info, skeleton);
    return commonInfo;
}

// The last column is forced to 0, 0, 0, 1, whatever the source holds there. Each row is read
// before it is written, so both arguments may be the same matrix.
void CopyAffine(const Matrix44& matrix, Matrix44* out)
{
    for (int row = 0; row < 4; ++row)
    {
        out->SetRow(row, matrix.GetRow(row));
        out->m[row][3] = row == 3;
    }
}
}

void AnimObj::BindMoveTree(const char* name, Skeleton* skeleton)
{
    CheckUnbound(*this);
    MoveTree* const tree = GameDB::FindData<MoveTree>(RESTYPE_ANIMMGR_MOVETREE, name);
    m_pCommonInfo = tree ? CreateCommonInfo(tree->m_pInfo, skeleton) : nullptr;
    if (!m_pCommonInfo)
        return;
    m_pMoveTreeCtrl = AnimAlloc<MoveTreeCtrl>("AnimObj::m_pMoveTreeCtrl");
    m_pMoveTreeCtrl->Init(m_pCommonInfo, tree, AnimMgr::PoseHeap, true);
    m_type = ANIMOBJ_TYPE_MOVETREE;
}

void AnimObj::BindAnimLayers(const char* name, Skeleton* skeleton)
{
    CheckUnbound(*this);
    AnimLayersData* const layerSet = GameDB::FindData<AnimLayersData>(RESTYPE_ANIMMGR_LAYERS, name);
    m_pCommonInfo = layerSet ? CreateCommonInfo(layerSet->m_pInfo, skeleton) : nullptr;
    if (!m_pCommonInfo)
        return;
    m_pAnimLayersCtrl = AnimAlloc<AnimLayersCtrl>("AnimObj::m_pAnimLayersCtrl");
    m_pAnimLayersCtrl->Init(layerSet, m_pCommonInfo);
    m_type = ANIMOBJ_TYPE_LAYERS;
}

void AnimObj::BindAnimCtrl(const char* name, Skeleton* skeleton, bool loop)
{
    CheckUnbound(*this);
    AnimResource* const anim = GameDB::FindData<AnimResource>(RESTYPE_ANIM, name);
    // Without a skeleton from the caller, the one that bears the animation's name is taken.
    if (!skeleton)
        skeleton = GameDB::FindData<Skeleton>(RESTYPE_SKEL, name);
    if (!skeleton)
        return;
    m_pAnimOutput = AnimAlloc<AnimOutput>("AnimObj::m_pAnimOuput");
    m_pAnimOutput->Init(true, AnimMgr::PoseHeap, skeleton->m_boneCount, skeleton,
                        anim ? anim->m_rootBone : -1);
    // A skeleton alone is enough for an output: such an object rests in its reset pose and moves
    // by pose overrides only.
    if (!anim)
        return;
    m_pAnimCtrl = AnimAlloc<AnimCtrl>("AnimObj::m_pAnimCtrl");
    m_pAnimCtrl->Init(anim, 0, skeleton);
    m_animLoop = loop;
    // The clock is not known here, so the first update takes its own time as the start.
    m_animRestart = true;
    m_type = ANIMOBJ_TYPE_ANIM;
}

void AnimObj::BindCloth(const char* name, Skeleton* skeleton)
{
    AnimOutput* const output = GetAnimOutput();
    const AnimCloth* const cloth = GameDB::FindData<AnimCloth>(RESTYPE_CLOTH, name);
    if (!output || !cloth)
        return;
    if (!skeleton)
        skeleton = output->m_pSkeleton;
    // The cloth has to fit the smaller of the two: with 80 bones in the output and 60 in the
    // skeleton, bone 60 is already too high.
    if (!cloth->Fits(std::min(output->GetBoneCount(), skeleton->m_boneCount)))
        return LogHook("The cloth %s does not fit its skeleton\n", name);
    // The old cloth goes only now, so a name that is unknown or does not fit leaves it in place.
    AnimDestroy(m_pCloth);
    AnimClothInstance* const instance = AnimAlloc<AnimClothInstance>("AnimClothInstance");
    instance->Init(output, cloth, skeleton);
    m_pCloth = instance; // whole, since the debug overlay may be looking
}

void AnimObj::BindFacs(const char* name)
{
    AnimOutput* const output = GetAnimOutput();
    if (!output || !name || !*name)
        return;
    // Unlike in BindCloth, the old controller goes before the lookup: an unknown name leaves the
    // object without a face, an empty one changes nothing.
    AnimDestroy(m_pFacsCtrl);
    AnimResource* const poses = GameDB::FindData<AnimResource>(RESTYPE_ANIM, name);
    if (!poses)
        return;
    m_pFacsCtrl = AnimAlloc<FACSCtrl>("Anim:FACSCtrl");
    m_pFacsCtrl->Reset();
    m_pFacsCtrl->SetOutput(output);
    m_pFacsCtrl->SetPoses(poses);
}

void AnimObj::Release()
{
    // Being disabled, the object makes no more poses, but it stays in memory while AnimMgr::Update
    // counts the updates down.
    m_enabled = 0;
    m_releaseCount = ReleaseUpdates;
}

// Reads no resource: they may be gone by now.
void AnimObj::Term()
{
    AnimDestroy(m_pMoveTreeCtrl);
    AnimDestroy(m_pAnimLayersCtrl);
    AnimFree(m_pAnimCtrl);
    AnimDestroy(m_pAnimOutput);
    AnimDestroy(m_pCommonInfo);
    AnimDestroy(m_pCloth);
    AnimDestroy(m_pFacsCtrl);
}

void AnimObj::Update(std::int64_t total, std::int64_t scaledStep, std::int64_t scaledTotal)
{
    // Cleared before the early return, so a disabled object never passes off its last pose as a
    // new one. While m_initClocks is set, GetBonePoseMatrix answers with the identity.
    m_initClocks = m_isPosed = false;
    AnimOutput* const output = GetAnimOutput();
    if (!m_enabled || !output)
    {
        m_pPoseOverrides = nullptr;
        if (m_pMoveTreeCtrl) // its clock runs on
            m_pMoveTreeCtrl->SkipRootMotion();
        if (m_pCommonInfo) // what is asked of it would pile up
            m_pCommonInfo->ClearParams();
        return;
    }

    if (m_pMoveTreeCtrl)
    {
        m_pMoveTreeCtrl->SetUniformBoneWeight(1);
        m_pMoveTreeCtrl->Update(total, true);
    }
    else if (m_pAnimLayersCtrl)
    {
        // Each kind runs on another clock: a move tree takes the unscaled total, the layers the
        // scaled step and a single animation the scaled total.
        m_pAnimLayersCtrl->SetClock(scaledStep);
        m_pAnimLayersCtrl->Update();
    }
    else
    {
        output->SetUniformWeight(1); // a face leaves its mask behind
        output->ResetPose();
        if (m_pAnimCtrl)
            UpdateSingleAnim(scaledTotal);
    }
    if (m_pFacsCtrl)
        UpdateFacsRequests(total, scaledStep);
    // The overrides come before the face controller's update, because they may hand it a track to
    // play, and before the world matrices, which have to include them.
    ApplyPoseOverrides(output);
    if (m_pFacsCtrl)
        m_pFacsCtrl->Update();
    output->BuildWorldMatrices(static_cast<std::uint32_t>(total), m_poseMatrix, 0);
    m_isPosed = true;

    if (m_pCommonInfo)
    {
        // After the pose, which reads the parameters, and before the callbacks, so that a
        // parameter set by a callback is still there for the next update.
        m_pCommonInfo->ClearParams();
        m_pCommonInfo->FireMarkedEvents();
    }
    // A face track from an override lasts for this update alone; whoever wants it to go on must
    // ask again each time.
    if (std::exchange(m_facsFromOverride, false) && m_pFacsCtrl)
        m_pFacsCtrl->StopTrack(0);
}

void AnimObj::UpdateSingleAnim(std::int64_t scaledTotal)
{
    if (std::exchange(m_animRestart, false))
    {
        m_animStartTime = scaledTotal;
        m_animFinished = false;
    }
    const float msPerFrame = 1000 / m_pAnimCtrl->m_pAnim->m_framesPerSecond;
    const float frames = m_pAnimCtrl->m_endFrame;
    float elapsed = scaledTotal - m_animStartTime;
    // With 31 frames at 30 a second the last frame is due at 30 * 33.3 = 1000 ms. An elapsed time
    // of 2000 is held there and the animation counts as finished.
    if (const float lastFrame = (frames - 1) * msPerFrame; !m_animLoop && elapsed > lastFrame)
    {
        elapsed = lastFrame;
        m_animFinished = true;
    }
    // The phase is a share of all frames, so one that does not loop ends at 30 / 31 in that
    // example and stays short of 1, where Loop would begin again.
    m_pAnimCtrl->SetPhase(elapsed / (frames * msPerFrame), AnimCtrl::Loop, false);
    m_pAnimOutput->BlendAnim(*m_pAnimCtrl, 1);
}

void AnimObj::UpdateFacsRequests(std::int64_t total, std::int64_t scaledStep)
{
    // While the scaled clock stands still the stop keeps waiting; a start does not.
    if (m_stopFacs && scaledStep != 0)
    {
        m_pFacsCtrl->StopTrack(m_stopFacsSlot);
        m_stopFacs = false;
    }
    // First, since a track counts from the controller's clock, which has stood still if the object has.
    m_pFacsCtrl->SetClock(total);
    if (FacsAnimResource* const anim = std::exchange(m_pPendingFacsAnim, nullptr))
    {
        m_pFacsCtrl->StartTrack(m_pendingFacsSlot, anim, m_pendingFacsLoop);
        m_pFacsCtrl->SetClock(total);
    }
}

void AnimObj::ApplyPoseOverrides(AnimOutput* output)
{
    // The list is taken off the object first, so each request counts once. The records are neither
    // copied nor freed here and must last until this update.
    for (const AnimPoseOverride* request = std::exchange(m_pPoseOverrides, nullptr); request;
         request = request->m_pNext)
    {
        if (AnimResource* const anim = request->m_pAnim)
        {
            // The first animation with a root bone settles the trajectory bone for this output.
            // Once that is bone 0, later ones may have 0 or -1, but 3 is fatal.
            if (output->m_trajectoryBone == -1)
                output->m_trajectoryBone = anim->m_rootBone;
            else if (anim->m_rootBone != -1 && anim->m_rootBone != output->m_trajectoryBone)
                FATAL("You cannot use a different trajectory bone");
            AnimCtrl ctrl;
            ctrl.Init(anim, 0, output->m_pSkeleton);
            ctrl.SetPhase(request->m_phase, request->m_loopMode, AnimMgr::IsStepKey());
            output->BlendAnimWhole(ctrl, request->m_weight, request->m_rootFlag, request->m_rootRotation);
        }
        else if (m_pFacsCtrl && request->m_pFacsAnim)
        {
            m_pFacsCtrl->PlayTrackAtPhase(request->m_pFacsAnim, request->m_phase);
            m_facsFromOverride = true;
        }
    }
}

void AnimObj::UpdateCloth(std::int64_t total)
{
    Matrix44 toModel;
    // All of this is tested before the pose is touched: without an inverse there would be no way
    // back from world space.
    if (!m_pCloth || !HasFreshPose() || !PoseMath::InvertAffine(&toModel, m_worldMatrix))
        return;
    // Cloth moves in world space, so that the object's own movement drags on it. The pose is taken
    // there for the step and then brought back to model space.
    m_pCloth->GetPose().TransformWorldMatrices(m_worldMatrix);
    m_pCloth->Step(total);
    m_pCloth->GetPose().TransformWorldMatrices(toModel);
}

void AnimObj::SetWorldMatrix(const Matrix44& matrix)
{
    CopyAffine(matrix, &m_worldMatrix);
}

void AnimObj::SettleCloth()
{
    if (m_pCloth)
        m_pCloth->RequestSettle();
}

void AnimObj::ResetCloth()
{
    if (m_pCloth)
        m_pCloth->RequestReset();
}

AnimOutput* AnimObj::GetAnimOutput() const
{
    // CheckUnbound lets an object have only one of the three, so the order of the tests does not
    // matter. Null before a successful Bind.
    if (m_pMoveTreeCtrl)
        return &m_pMoveTreeCtrl->GetOutput();
    return m_pAnimLayersCtrl ? &m_pAnimLayersCtrl->GetOutput() : m_pAnimOutput;
}

Skeleton* AnimObj::GetSkeleton() const
{
    const AnimOutput* const output = GetAnimOutput();
    return output ? output->m_pSkeleton : nullptr;
}

void AnimObj::GetRootMotion(Vec3* translation, Quat* rotation) const
{
    RootMotion motion;
    if (m_enabled && m_pMoveTreeCtrl)
        motion = m_pMoveTreeCtrl->GetRootMotion();
    else if (m_enabled && m_pAnimLayersCtrl)
        motion = m_pAnimLayersCtrl->GetRootMotion();
    *translation = motion.m_translation;
    *rotation = motion.m_rotation;
}

int AnimObj::GetBoneIndex(const char* name) const
{
    const Skeleton* const skeleton = GetSkeleton();
    return skeleton && name ? skeleton->FindBone(name) : -1;
}

bool AnimObj::GetBonePoseMatrix(Matrix44* out, int bone) const
{
    const AnimOutput* const output = GetAnimOutput();
    // The -1 that GetBoneIndex gives for an unknown name is fatal here once the object has been
    // updated, so callers check it first. The result is true whenever the call returns.
    if (!m_initClocks && !(output && output->HasBone(bone)))
        FATAL("Trying to get the matrix of a bone index that does NOT exist - bone index=%d\n", bone);
    *out = m_initClocks ? MatrixIdentity : output->GetWorldMatrices()[bone];
    return true;
}

bool AnimObj::GetBoneMatrix(Matrix44* out, int bone) const
{
    GetBonePoseMatrix(out, bone);
    CopyAffine(*out, out);
    return true;
}

int AnimObj::GetParamIndex(const char* name) const
{
    return m_pCommonInfo && name ? m_pCommonInfo->m_pInfo->m_paramNames.Find(name) : -1;
}

void AnimObj::SetParamValue(int index, float value)
{
    // Takes the -1 of GetParamIndex without complaint, so a name that this object lacks needs no
    // check by the caller.
    if (index < 0 || !m_pCommonInfo || index >= m_pCommonInfo->m_paramCount)
        return;
    // The parameter keeps its last value; a NaN would spread through whatever is computed from it.
    if (std::isnan(value))
        AssertHook(__FILE__, __LINE__);
    else
        m_pCommonInfo->m_pParamValues[index] = value;
}

int AnimObj::SetParamFlag(const char* name)
{
    const int index = GetParamIndex(name);
    // These are the bits of the integer 1, as a float about 1.4e-45 and not 1.0, so a flag has to
    // be read back as an integer.
    SetParamValue(index, std::bit_cast<float>(1)); // a flag is the integer
    return index;
}

void AnimObj::ListenTo(const char* event, bool* flag, bool value)
{
    // The value picks the function, false the first and true the second. The flag is written
    // whenever the event fires, so it must live as long as the callback is registered.
    constexpr AnimCommonInfo::EventCallback Write[] = {
        [](void* flag, const char*, const char*) { *static_cast<bool*>(flag) = false; },
        [](void* flag, const char*, const char*) { *static_cast<bool*>(flag) = true; },
    };
    if (m_pCommonInfo)
        m_pCommonInfo->AddEventCallback(event, Write[value], flag);
}

int AnimObj::GetLayerIndex(const char* name) const
{
    return m_pAnimLayersCtrl && name ? m_pAnimLayersCtrl->GetLayerSet()->m_layerNames.Find(name) : -1;
}

MoveTreeCtrl* AnimObj::GetMoveTreeCtrl(int layer) const
{
    if (!m_pAnimLayersCtrl)
        return m_pMoveTreeCtrl;
    const std::span<AnimLayer> layers = m_pAnimLayersCtrl->GetLayers();
    // -1 stands for the first layer. Any other negative number becomes a huge index and fails the
    // test below. An object without layers has returned its own tree already, whatever layer was
    // asked for.
    const std::size_t index = layer == -1 ? 0 : layer;
    return index < layers.size() ? layers[index].m_pMoveTreeCtrl : nullptr;
}

int AnimObj::GetStateIndex(int layer, const char* state) const
{
    const MoveTreeCtrl* const tree = GetMoveTreeCtrl(layer);
    return tree ? tree->FindState(state) : -1;
}

const char* AnimObj::GetCurrentStateName(int layer) const
{
    const MoveTreeCtrl* const tree = GetMoveTreeCtrl(layer);
    return tree ? tree->GetStateName(tree->GetCurrentState()) : "Unknown";
}

bool AnimObj::HasPendingState() const
{
    const MoveTreeCtrl* const tree = GetMoveTreeCtrl(0);
    return tree && tree->GetNextState() != -1;
}

bool AnimObj::RequestState(int layer, const char* state, float blend, float startPhase)
{
    MoveTreeCtrl* const tree = GetMoveTreeCtrl(layer);
    // An unknown state arrives as -1, which RequestState refuses. Negative lengths and NaN become
    // 0, since neither can be converted to the unsigned milliseconds.
    return tree && tree->RequestState(tree->FindState(state), blend > 0 ? blend : 0, startPhase);
}

void AnimObj::ForceState(int layer, const char* state)
{
    if (MoveTreeCtrl* const tree = GetMoveTreeCtrl(layer))
        tree->ForceState(tree->FindState(state));
}

void AnimObj::SetPlaybackRate(float rate)
{
    if (m_pMoveTreeCtrl)
        m_pMoveTreeCtrl->SetPlaybackRate(rate);
    else if (m_pAnimLayersCtrl)
        m_pAnimLayersCtrl->SetPlaybackRate(rate);
}

void AnimObj::PlayFacsAnim(const char* name, bool loop, int track)
{
    FacsAnimResource* const anim = GameDB::FindData<FacsAnimResource>(RESTYPE_FACSANIM, name);
    if (!m_pFacsCtrl || !anim)
        return;
    // Only one start can wait: a second call before the next update replaces the first, even for
    // another track.
    m_pPendingFacsAnim = anim;
    m_pendingFacsLoop = loop;
    m_pendingFacsSlot = track;
    // A stop that still waits would end it at once: it takes the place of what plays there anyway.
    m_stopFacs = m_stopFacs && m_stopFacsSlot != track;
}

void AnimObj::StopFacsAnim(int track)
{
    m_stopFacs = true;
    m_stopFacsSlot = track;
    // Play and then stop between two updates starts nothing, while stop and then play starts the
    // new animation.
    if (m_pendingFacsSlot == track)
        m_pPendingFacsAnim = nullptr;
}

void AnimObj::GetFacsShaderParams(Vec4* a, Vec4* b) const
{
    *a = *b = {};
    // Without a face both vectors stay 0, so the caller can pass them on either way.
    if (!m_pFacsCtrl)
        return;
    const float* const weights = m_pFacsCtrl->GetWrinkleWeights();
    *a = { weights[0], weights[1], weights[2], weights[3] };
    *b = { weights[4], weights[5], weights[6], weights[7] };
}
