// How a move tree gets from state to state. MoveTreeEvaluation.cpp has how a state makes its pose.
#include "AnimMgr/MoveTreeCtrl.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"

#include <algorithm>
#include <cmath>

// Phase counts passes: MillisecondsPerFrame * length milliseconds add 1, and a looped state goes
// on past 1. A length of zero ends an unlooped state at once and holds a looped one, and one that
// is not finite moves nothing; the time is noted in each case, so the skipped stretch is not made
// up later.
void StatePlayback::Advance(std::int64_t time, float length)
{
    m_previousPhase = m_phase;
    if (length == 0)
        m_phase = m_pState->m_looped ? m_phase : EndPhase;
    else if (std::isfinite(length))
        m_phase += static_cast<float>(time - m_lastTime) / (MillisecondsPerFrame * length);
    m_lastTime = time;
    if (!m_pState->m_looped)
        m_phase = std::min(m_phase, EndPhase);
}

static int FindTrajectoryBone(const MoveTree& tree)
{
    for (const MoveTree::State& state : tree.GetStates())
        for (const StateAnim& anim : state.GetAnims())
            if (anim.m_pAnim)
                return anim.m_pAnim->m_rootBone;
    return -1;
}

void MoveTreeCtrl::Init(AnimCommonInfo* info, MoveTree* tree, MemHeapId poseHeap, bool doubleBuffered)
{
    *this = {};
    m_pCommonInfo = info;
    m_output.Init(doubleBuffered, poseHeap, info->m_pSkeleton->m_boneCount, info->m_pSkeleton, -1);
    ChangeTree(tree);
}

// Needs a tree with at least one state, since it starts in state 0. Also serves Init, where there
// are no arrays to free yet. The select values are allocated before Restart, because entering a
// state writes them.
void MoveTreeCtrl::ChangeTree(MoveTree* tree)
{
    FreeTreeArrays();
    m_pTree = tree;
    m_pathSearch.Init(this, tree);
    m_pAnimCtrls = AnimAlloc<AnimCtrl>("MoveTreeCtrl:AnimCtrl", tree->CountAnims());
    m_pSelectValues = AnimAlloc<float>("MoveTreeCtrl:SelectVal", tree->CountSelects());
    for (const MoveTree::State& state : tree->GetStates())
        for (const StateAnim& anim : state.GetAnims())
            m_pAnimCtrls[anim.m_animCtrl].Init(anim.m_pAnim, anim.m_startFrame, m_pCommonInfo->m_pSkeleton);
    m_output.m_trajectoryBone = FindTrajectoryBone(*tree);
    m_playbackRate = 1;
    m_currentState = 0;
    m_rootMotion = {};
    Restart();
}

void MoveTreeCtrl::FreeTreeArrays()
{
    m_pathSearch.Term();
    AnimFree(m_pAnimCtrls);
    AnimFree(m_pSelectValues);
}

void MoveTreeCtrl::Term()
{
    FreeTreeArrays();
    m_output.Term();
}

void MoveTreeCtrl::Update(std::int64_t time, bool resetPose)
{
    m_time = time;
    CheckSkeleton();
    // A finished blend is closed before a transition is looked for, so the next one can start in
    // the same update; while a blend runs, none is looked for.
    if (m_nextState != -1)
        FinishBlend();
    if (m_nextState == -1)
        SelectTransition();

    if (resetPose)
        m_output.ResetPose();
    else
        m_output.m_validBones = 0;
    Advance(&m_current);
    m_rootMotion = m_nextState == -1 ? EvaluateState(m_current, &m_output) : EvaluateCrossFade();
    m_skipRootMotion = false;
}

void MoveTreeCtrl::Advance(StatePlayback* playback)
{
    playback->Advance(m_time, GetNodeLength(playback->m_pState->m_output, *playback->m_pState));
}

int MoveTreeCtrl::FindState(const char* name) const
{
    const int state = name ? m_pTree->m_stateNames.Find(name) : -1;
    return state < m_pTree->m_numStates ? state : -1;
}

const char* MoveTreeCtrl::GetStateName(int state) const
{
    const char* const name = state < 0 || state >= m_pTree->m_numStates
                                 ? nullptr
                                 : m_pTree->m_stateNames.GetText(m_pTree->m_pStates[state].m_nameIndex);
    return name ? name : "Unknown";
}

// When a path is found, SelectTransition starts its steps, so blendMs and startPhase go unused.
// Without one the blend starts here and belongs to no transition, hence the -1, which also means
// no enter or exit event.
bool MoveTreeCtrl::RequestState(int state, std::uint32_t blendMs, float startPhase)
{
    if (state < 0 || state >= m_pTree->m_numStates || state == m_currentState || state == m_nextState)
        return false;
    if (!m_pathSearch.FindPath(m_currentState, state))
        BeginBlend(state, -1, blendMs, startPhase);
    return true;
}

void MoveTreeCtrl::ForceState(int state)
{
    if (state < 0 || state >= m_pTree->m_numStates || state == m_currentState)
        return;
    m_currentState = state;
    Enter(&m_current, state, 0);
    CancelBlend();
}

// Unlike RequestState, it asks for no path and also blends into the state that is already current.
bool MoveTreeCtrl::BlendToStateByName(const char* name, std::uint32_t blendMs)
{
    const int state = FindState(name);
    if (state >= 0)
        BeginBlend(state, -1, blendMs, 0);
    return state >= 0;
}

void MoveTreeCtrl::Restart()
{
    // Has to come first, as Enter stamps the playback with m_time.
    m_time = 0;
    Enter(&m_current, m_currentState, 0);
    CancelBlend();
    SkipRootMotion();
}

void MoveTreeCtrl::Enter(StatePlayback* playback, int index, float phase)
{
    const MoveTree::State& state = m_pTree->m_pStates[index];
    *playback = { &state, m_time, phase, phase };
    for (const StateSelect& select : state.GetSelects())
        m_pSelectValues[select.m_selectVal] = GetSourceValue(select.m_source, state);
}

void MoveTreeCtrl::BeginBlend(int state, int transition, std::uint32_t lengthMs, float startPhase)
{
    m_nextState = state;
    m_transition = transition;
    m_blendStart = m_time;
    m_blendLength = lengthMs;
    Enter(&m_next, state, startPhase);
}

void MoveTreeCtrl::CancelBlend()
{
    m_nextState = m_transition = -1;
}

void MoveTreeCtrl::FinishBlend()
{
    // The end itself still blends: from 1000 with a length of 200, time 1200 goes on and 1201
    // finishes.
    if (m_time <= m_blendStart + m_blendLength)
        return;
    m_current = m_next;
    m_currentState = m_nextState;
    if (m_transition != -1)
        m_pCommonInfo->MarkEvent(m_pTree->m_pTransitions[m_transition].m_eventOnExit);
    CancelBlend();
}

void MoveTreeCtrl::SelectTransition()
{
    const MoveTreeTransition* const transitions = m_pTree->m_pTransitions;
    // A requested path goes before the state's own transitions: its step waits for the sync window
    // but asks no rule, and the rules rest meanwhile.
    if (const int step = m_pathSearch.GetNextTransition(); step != -1)
    {
        if (IsInSyncWindow(transitions[step]))
        {
            StartTransition(step);
            m_pathSearch.Advance();
        }
        return;
    }
    const MoveTree::State& state = *m_current.m_pState;
    // The first that passes wins, so their order is their priority. A state without any has a
    // count of 0, which ends the loop at once.
    for (int i = state.m_firstTransition; i < state.m_firstTransition + state.m_numTransitions; ++i)
        if (PassesRule(transitions[i]) && IsInSyncWindow(transitions[i]))
            return StartTransition(i);
}

void MoveTreeCtrl::StartTransition(int index)
{
    const MoveTreeTransition& transition = m_pTree->m_pTransitions[index];
    BeginBlend(transition.m_to, index, transition.m_durationMs, transition.m_startPhase);
    m_pCommonInfo->MarkEvent(transition.m_eventOnEnter);
}

bool MoveTreeCtrl::PassesRule(const MoveTreeTransition& transition) const
{
    switch (transition.m_rule)
    {
    // Does not start by itself; only a path can take it.
    case MOVETREE_RULE_NONE:
        return false;
    case MOVETREE_RULE_ISTRUE:
        return m_pCommonInfo->IsParamSet(transition.m_flagParam);
    case MOVETREE_RULE_ISFALSE:
        return !m_pCommonInfo->IsParamSet(transition.m_flagParam);
    default:
        return true;
    }
}

// The last update's stretch of the pass touches the window.
bool MoveTreeCtrl::IsInSyncWindow(const MoveTreeTransition& transition) const
{
    if (transition.m_syncStart < 0)
        return true;
    // Moves the window into the pass that the previous phase was in. With m_syncStart 0.4,
    // m_syncWindow 0.1 and phases 2.35 to 2.45, start is 2.4 and both tests hold; from 2.55 to
    // 2.65 the first fails, as 2.55 > 2.5.
    float start = transition.m_syncStart + std::trunc(m_current.m_previousPhase);
    // An unlooped phase stops at EndPhase, so a later start could not be reached.
    if (!m_current.m_pState->m_looped)
        start = std::min(start, StatePlayback::EndPhase);
    return m_current.m_previousPhase <= start + transition.m_syncWindow && start <= m_current.m_phase;
}
