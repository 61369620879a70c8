#pragma once

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/MoveTree.h"
#include "AnimMgr/MoveTreePathSearch.h"

#include <cstdint>
#include <span>

struct AnimCommonInfo;

// Where a state is in its play. A phase counts passes through the state.
struct StatePlayback
{
    static constexpr float FramesPerSecond = 30; // lengths of states are counted in such frames
    static constexpr float MillisecondsPerFrame = 33.333332f;
    static constexpr float EndPhase = 0.9999f; // where a state that does not loop rests

    const MoveTree::State* m_pState;
    std::int64_t m_lastTime;
    float m_phase;
    float m_previousPhase;

    void Advance(std::int64_t time, float length);
};

// Plays a move tree for one animation object or layer: makes its pose and root motion, fires its markers and
// fades from state to state. Times are milliseconds of the owner's clock. Main thread only. Game code gets
// one from AnimObj::GetMoveTreeCtrl.
class MoveTreeCtrl
{
public:
    static constexpr int MaxBones = 256;

    // The poses between the nodes, shared by all controllers.
    static void InitAnimOutputStack();
    static void FreeAnimOutputStack();

    // In state 0.
    void Init(AnimCommonInfo* info, MoveTree* tree, MemHeapId poseHeap, bool doubleBuffered);
    void Term();
    // As Term and Init, but the pose stays where the renderer may be reading it.
    void ChangeTree(MoveTree* tree);

    // Without `resetPose`, bones that the tree does not write stay as they were.
    void Update(std::int64_t time, bool resetPose);
    // The next update reports no root motion: the time until then was not played.
    void SkipRootMotion() { m_skipRootMotion = true; }

    // By the quickest chain of transitions, or, where there is none, by a fade of that length. False for -1,
    // the current state and the one that is being faded to.
    bool RequestState(int state, std::uint32_t blendMs, float startPhase);
    // At once. Nothing for -1 and the current state.
    void ForceState(int state);
    // Fades to the state's beginning, also from that state itself. False for an unknown name.
    bool BlendToStateByName(const char* state, std::uint32_t blendMs);
    // The current state from its beginning, on a clock that starts at 0 again.
    void Restart();

    void SetBoneWeights(std::span<const float> weights);
    void SetUniformBoneWeight(float weight);
    void SetPlaybackRate(float rate) { m_playbackRate = rate; }
    float GetPlaybackRate() const { return m_playbackRate; }

    MoveTree* GetTree() const { return m_pTree; }
    int FindState(const char* name) const; // -1 when unknown
    int GetCurrentState() const { return m_currentState; }
    int GetNextState() const { return m_nextState; } // -1 unless a fade runs
    const char* GetStateName(int state) const;       // "Unknown" for none
    float GetPhase() const { return m_current.m_phase; }
    AnimOutput& GetOutput() { return m_output; }
    // Of the last update, in the axes of the skeleton.
    const RootMotion& GetRootMotion() const { return m_rootMotion; }

    // In frames, with the parameters as they are now. Infinite while the playback rate is 0.
    float GetNodeLength(const NodeRef& node, const MoveTree::State& state) const;

private:
    void FreeTreeArrays();
    void CheckSkeleton();

    // From state to state.
    void Enter(StatePlayback* playback, int state, float phase);
    void BeginBlend(int state, int transition, std::uint32_t lengthMs, float startPhase);
    void CancelBlend();
    void FinishBlend();
    void SelectTransition();
    void StartTransition(int transition);
    bool PassesRule(const MoveTreeTransition& transition) const;
    bool IsInSyncWindow(const MoveTreeTransition& transition) const;

    // The pose.
    void Advance(StatePlayback* playback);
    RootMotion EvaluateCrossFade();
    RootMotion EvaluateState(const StatePlayback& playback, AnimOutput* output);
    void FireMarkers(const StatePlayback& playback);
    RootMotion EvaluateNode(const NodeRef& node, const StatePlayback& playback, AnimOutput* output);
    RootMotion EvaluateAnim(const StateAnim& anim, const StatePlayback& playback, AnimOutput* output);
    RootMotion EvaluateBlend(const StateBlend& blend, const StatePlayback& playback, AnimOutput* output);
    RootMotion EvaluateSelect(const StateSelect& select, const StatePlayback& playback, AnimOutput* output);
    RootMotion ExtractRootMotion(AnimCtrl* ctrl, float previousPhase, float phase) const;
    const NodeRef& GetSelectedInput(const StateSelect& select) const;
    float GetSourceValue(const NodeRef& source, const MoveTree::State& state) const;

    std::int64_t m_time;
    AnimCommonInfo* m_pCommonInfo;
    MoveTree* m_pTree;
    MoveTreePathSearch m_pathSearch;
    AnimCtrl* m_pAnimCtrls; // by StateAnim::m_animCtrl
    float* m_pSelectValues; // by StateSelect::m_selectVal
    AnimOutput m_output;

    std::int32_t m_currentState;
    StatePlayback m_current;
    std::int32_t m_nextState;
    StatePlayback m_next;
    std::int32_t m_transition; // -1 also for a fade that was requested without one
    std::int64_t m_blendStart;
    std::uint32_t m_blendLength;

    RootMotion m_rootMotion;
    bool m_skipRootMotion;
    float m_playbackRate;
    const char* m_pEventText; // the name of the animation evaluated last
};
