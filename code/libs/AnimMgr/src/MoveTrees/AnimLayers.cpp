/*
 * Plays a set of animation layers on one skeleton and lays them over each other into a single
 * pose. AnimLayersData::Load makes the stored set usable; AnimLayersCtrl::Init then gives each
 * layer a move tree player, an animation player or neither. Update goes through the layers in
 * order, moves the clock of those that play by m_frameStep, sets the layer's bone mask on the
 * shared output and blends or adds its pose, so a later layer covers an earlier one. Weights come
 * from the parameters in the shared AnimCommonInfo.
 */
#include "AnimMgr/AnimLayers.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/Resources/PackReferences.h"
#include "AnimMgr/src/Resources/StoredImage.h"

#include <algorithm>
#include <cstring>

using PackReferences::IsResourceOrNull;

// The source is stored without a type, so m_layerType decides which resource it has to be. Other
// types pass unchecked, as Init makes no player for them.
static bool IsSourceOfItsType(const AnimLayerDef& layer)
{
    const void* const source = layer.m_pSource;
    if (layer.m_layerType == ANIMLAYER_MOVETREE)
        return IsResourceOrNull(static_cast<const MoveTree*>(source), RESTYPE_ANIMMGR_MOVETREE);
    return layer.m_layerType != ANIMLAYER_ANIM ||
           IsResourceOrNull(static_cast<const AnimResource*>(source), RESTYPE_ANIM);
}

bool AnimLayersData::Load(std::size_t size, MemHeapId heap)
{
    const StoredImage image(this, size);
    // The names come first because their count is the number of layers to resolve.
    if (!image.LoadNames(sizeof *this, heap,
                         { { &m_layerNames, "AnimLayersData::m_layerNames" },
                           { &m_blendMaskNames, "AnimLayersData::m_blendMaskNames" } }))
        return false;
    // Weights are resolved against their own layer and the layers against the set, so the layers
    // have to be resolved before this runs.
    const auto resolveWeights = [&](AnimLayerDef& layer)
    { return image.Resolve(layer.m_pBoneWeights, &layer, layer.m_numBoneWeights); };
    if (IsResourceOrNull(m_pInfo.Get(), RESTYPE_ANIMMGR_INFO) &&
        image.Resolve(m_pLayers, this, m_layerNames.GetCount()) &&
        std::ranges::all_of(GetLayers(), resolveWeights) &&
        std::ranges::all_of(GetLayers(), IsSourceOfItsType))
        return true;
    Unload();
    return false;
}

void AnimLayersData::Unload()
{
    m_layerNames.Free();
    m_blendMaskNames.Free();
}

static int FindRootBone(const AnimCommonInfo& info)
{
    const char* const path = info.m_pInfo->m_rootBoneName;
    // Only the last part of the path names the bone: "|root|hips" looks for "hips". A negative
    // result becomes bone 0.
    const char* const bar = strrchr(path, '|');
    return std::max(info.m_pSkeleton->FindBone(bar ? bar + 1 : path), 0);
}

void AnimLayersCtrl::Init(AnimLayersData* layerSet, AnimCommonInfo* info)
{
    *this = {};
    m_pCommonInfo = info;
    m_pLayerSet = layerSet;
    m_pLayers = AnimAlloc<AnimLayer>("AnimLayersCtrl:AnimLayer", layerSet->GetLayers().size());
    int trajectoryBone = -1;
    for (AnimLayer* layer = m_pLayers; AnimLayerDef & def : layerSet->GetLayers())
    {
        layer->m_pDef = &def;
        MoveTree* const tree = static_cast<MoveTree*>(def.m_pSource.Get());
        if (def.m_layerType == ANIMLAYER_MOVETREE && tree && !tree->m_handle.IsNone())
        {
            layer->m_pMoveTreeCtrl = AnimAlloc<MoveTreeCtrl>("AnimLayersCtrl:MoveTreeCtrl");
            layer->m_pMoveTreeCtrl->Init(info, tree, AnimMgr::PoseHeap, false);
            // The last move tree in the set decides the trajectory bone of the output.
            trajectoryBone = layer->m_pMoveTreeCtrl->GetOutput().m_trajectoryBone;
        }
        else if (def.m_layerType == ANIMLAYER_ANIM && def.m_pSource)
        {
            layer->m_pAnimCtrl = AnimAlloc<AnimCtrl>("AnimLayersCtrl:AnimCtrl");
            layer->m_pAnimCtrl->Init(static_cast<AnimResource*>(def.m_pSource.Get()), 0, info->m_pSkeleton);
        }
        ++layer;
    }
    m_layerCount = layerSet->GetLayers().size();
    m_output.Init(true, AnimMgr::PoseHeap, info->m_pSkeleton->m_boneCount, info->m_pSkeleton, trajectoryBone);
    m_rootBone = FindRootBone(*info);
}

void AnimLayersCtrl::Term()
{
    for (AnimLayer& layer : GetLayers())
    {
        AnimDestroy(layer.m_pMoveTreeCtrl);
        AnimFree(layer.m_pAnimCtrl);
    }
    AnimFree(m_pLayers);
    m_output.Term();
}

void AnimLayersCtrl::SetPlaybackRate(float rate)
{
    for (const AnimLayer& layer : GetLayers())
        if (layer.m_pMoveTreeCtrl)
            layer.m_pMoveTreeCtrl->SetPlaybackRate(rate);
}

void AnimLayersCtrl::Update()
{
    m_output.SetUniformWeight(1); // else the last layer's mask would keep the others' bones from the reset
    m_output.ResetPose();
    m_rootMotion = {};
    for (AnimLayer& layer : GetLayers())
    {
        // The first layer is the base and has full weight whatever its m_weightParam says.
        const int param = &layer == m_pLayers ? -1 : layer.m_pDef->m_weightParam;
        const float weight = param == -1 ? 1 : m_pCommonInfo->GetParam(param);
        if (!Advance(&layer, weight))
            continue;
        m_output.SetBoneWeights(layer.m_pDef->GetBoneWeights());
        if (layer.m_pMoveTreeCtrl)
            LayMoveTree(layer, weight);
        else if (layer.m_pAnimCtrl)
            LayAnim(layer, weight);
    }
}

// False for a layer that does not play now.
bool AnimLayersCtrl::Advance(AnimLayer* layer, float weight) const
{
    // The modes differ when the weight is not above zero: ANIMLAYER_PAUSES keeps its clock,
    // ANIMLAYER_RESTARTS goes back to the start, and a mode not named here runs on unseen.
    const AnimLayerPlayMode mode = layer->m_pDef->m_playMode;
    if (mode == ANIMLAYER_OFF || (mode == ANIMLAYER_PAUSES && !(weight > 0)))
        return false;
    if (mode == ANIMLAYER_RESTARTS && !(weight > 0))
    {
        layer->m_time = 0;
        if (layer->m_pMoveTreeCtrl)
            layer->m_pMoveTreeCtrl->Restart();
        return false;
    }
    layer->m_time += m_frameStep;
    return true;
}

void AnimLayersCtrl::LayAnim(const AnimLayer& layer, float weight)
{
    AnimCtrl& ctrl = *layer.m_pAnimCtrl;
    // In milliseconds: 50 frames at 25 per second give 1000 / 25 * 50 = 2000, so a layer time of
    // 3000 is phase 1.5.
    const float length = 1000 / ctrl.m_pAnim->m_framesPerSecond * ctrl.m_endFrame;
    ctrl.SetPhase(layer.m_time / length, AnimCtrl::Loop, false);
    if (layer.m_pDef->m_additive == 1)
        m_output.AddAnim(ctrl, weight);
    else
        m_output.BlendAnim(ctrl, weight);
}

void AnimLayersCtrl::LayMoveTree(const AnimLayer& layer, float weight)
{
    const AnimLayerDef& def = *layer.m_pDef;
    MoveTreeCtrl& tree = *layer.m_pMoveTreeCtrl;
    // In model space the tree fills all bones, because world matrices also depend on parents
    // outside the mask; m_output still holds the mask from Update.
    if (def.m_modelSpace)
        tree.SetUniformBoneWeight(1);
    else
        tree.SetBoneWeights(def.GetBoneWeights());
    tree.Update(layer.m_time, false);

    AnimOutput& pose = tree.GetOutput();
    if (def.m_additive == 1)
        m_output.AddPose(pose, weight);
    else if (def.m_modelSpace == 1)
    {
        pose.BuildWorldMatrices(static_cast<std::uint32_t>(layer.m_time), MatrixIdentity, 0);
        m_output.BlendPoseModelSpace(pose, weight);
    }
    else
        m_output.BlendPose(pose, weight);

    // The root bone's mask weight scales the layer's: 0.5 in the mask at a layer weight of 0.8
    // blends in 0.4 of this tree's root motion. Without a weight for that bone, the motion stays
    // as it was.
    if (m_rootBone < def.m_numBoneWeights)
        m_rootMotion =
            BlendRootMotion(m_rootMotion, tree.GetRootMotion(), def.m_pBoneWeights[m_rootBone] * weight);
}
