#pragma once

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "Base/Names.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>
#include <span>

class MoveTreeCtrl;
struct AnimCommonInfo;
struct AnimMgrInfo;

enum AnimLayerType : std::int32_t
{
    ANIMLAYER_MOVETREE = 1,
    ANIMLAYER_ANIM = 2,
};

enum AnimLayerPlayMode : std::int32_t
{
    ANIMLAYER_OFF = 0,
    ANIMLAYER_ALWAYS = 1,
    ANIMLAYER_PAUSES = 2,   // while it has no weight
    ANIMLAYER_RESTARTS = 3, // when it has had none
};

struct AnimLayerDef
{
    AnimLayerType m_layerType;
    Ptr32<void> m_pSource;       // a MoveTree or an AnimResource
    Ptr32<float> m_pBoneWeights; // in the file the distance from this record
    std::int32_t m_numBoneWeights;
    std::int32_t m_blendMask; // the name of those weights
    std::uint32_t m_additive;
    std::uint32_t m_modelSpace; // of a move tree: see AnimOutput::BlendPoseModelSpace
    AnimLayerPlayMode m_playMode;
    std::int32_t m_weightParam; // -1: always 1, as for the first layer

    std::span<float> GetBoneWeights() const
    {
        return { m_pBoneWeights.Get(), std::size_t(m_numBoneWeights) };
    }
};
static_assert(sizeof(AnimLayerDef) == 36);

// The "ANMMGR_LAYERS:" resource, used in place inside its pack: move trees and animations that are laid over
// each other, each on some of the bones. The saved forms of its two tables follow it.
struct AnimLayersData
{
    NameTable m_layerNames;
    Ptr32<AnimLayerDef> m_pLayers; // in the file the distance from the start of the resource
    NameTable m_blendMaskNames;
    Ptr32<AnimMgrInfo> m_pInfo;
    GDBHandle m_handle;

    std::span<AnimLayerDef> GetLayers() const
    {
        return { m_pLayers.Get(), std::size_t(m_layerNames.GetCount()) };
    }

    // `size` is that of its chunk. False, with nothing to unload, when it is damaged.
    bool Load(std::size_t size, MemHeapId heap);
    void Unload();
};
static_assert(offsetof(AnimLayersData, m_pInfo) == 100);
static_assert(sizeof(AnimLayersData) == 112);

struct AnimLayer
{
    AnimLayerDef* m_pDef;
    // One of these, or none when the layer has nothing to play.
    MoveTreeCtrl* m_pMoveTreeCtrl;
    AnimCtrl* m_pAnimCtrl;
    std::int64_t m_time; // its own clock, in milliseconds
};

// Plays a layer set for one animation object. Main thread only.
class AnimLayersCtrl
{
public:
    void Init(AnimLayersData* layerSet, AnimCommonInfo* info);
    void Term();

    void SetClock(std::int64_t frameStep) { m_frameStep = frameStep; } // milliseconds
    void Update();
    void SetPlaybackRate(float rate); // of the move trees

    AnimLayersData* GetLayerSet() const { return m_pLayerSet; }
    std::span<AnimLayer> GetLayers() const { return { m_pLayers, m_layerCount }; }
    AnimOutput& GetOutput() { return m_output; }
    const RootMotion& GetRootMotion() const { return m_rootMotion; }

private:
    bool Advance(AnimLayer* layer, float weight) const;
    void LayAnim(const AnimLayer& layer, float weight);
    void LayMoveTree(const AnimLayer& layer, float weight);

    std::int64_t m_frameStep;
    AnimCommonInfo* m_pCommonInfo;
    AnimLayersData* m_pLayerSet;
    AnimLayer* m_pLayers;
    std::size_t m_layerCount;
    AnimOutput m_output;
    std::int32_t m_rootBone; // its weight in a layer's mask is the layer's share of the root motion
    RootMotion m_rootMotion;
};
