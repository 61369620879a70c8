/*
 * Makes a stored move tree usable in place and checks the indices that tie its parts together.
 * Load reads the state names, Relocate turns the stored references into pointers, and IsSound and
 * RefersToResources then follow them, so this order is fixed. IsSound also serves trees built at
 * run time, which need no relocating. IndexTransitions writes lookup data that IsSound later
 * checks: each state's run of transitions and a table from state pair to transition.
 */
#include "AnimMgr/MoveTree.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/src/Resources/PackReferences.h"
#include "AnimMgr/src/Resources/StoredImage.h"

#include <algorithm>

namespace
{
bool IsIndex(int index, int count)
{
    return index >= 0 && index < count;
}

// No chain of nodes is longer than `depth`, unless it runs in a circle.
bool IsNodeSound(const NodeRef& node, const MoveTree::State& state, int depth)
{
    // Depth starts at the number of nodes that can have inputs, and each such node uses up one. A
    // blend over two animations starts with 1 and ends on leaves, which need none; a lone blend
    // that feeds itself comes back with 0 and is refused. The depth test stands first because it
    // stops the recursion.
    const auto areSound = [&](const NodeRef* inputs, int count, const NodeRef& source)
    {
        const auto isSound = [&](const NodeRef& input) { return IsNodeSound(input, state, depth - 1); };
        return depth > 0 && IsIndex(count, MaxNodeInputs + 1) && isSound(source) &&
               std::all_of(inputs, inputs + count, isSound);
    };
    const int index = node.m_index;
    switch (node.m_type)
    {
    case MOVETREE_NODE_ANIMATION:
        return IsIndex(index, state.m_numAnims);
    case MOVETREE_NODE_BLEND:
        return IsIndex(index, state.m_numBlends) &&
               areSound(state.m_pBlend[index].m_inputs, state.m_pBlend[index].m_numInputs,
                        state.m_pBlend[index].m_weight);
    case MOVETREE_NODE_SELECT:
        return IsIndex(index, state.m_numSelects) &&
               areSound(state.m_pSelect[index].m_inputs, state.m_pSelect[index].m_numInputs,
                        state.m_pSelect[index].m_source);
    case MOVETREE_NODE_CURVE:
        return IsIndex(index, state.m_numCurves) && areSound(nullptr, 0, state.m_pCurve[index].m_source);
    default:
        return true;
    }
}

bool IsStateSound(const MoveTree::State& state, int animCount, int selectCount, int transitionCount)
{
    const int depth = state.m_numBlends + state.m_numSelects + state.m_numCurves;
    for (const StateAnim& anim : state.GetAnims())
        if (!IsIndex(anim.m_animCtrl, animCount))
            return false;
    // The selects are checked even when the output does not reach them, because
    // MoveTreeCtrl::Enter reads the source of every one.
    for (const StateSelect& select : state.GetSelects())
        if (!IsIndex(select.m_selectVal, selectCount) || !IsNodeSound(select.m_source, state, depth))
            return false;
    // Tests the run without adding start and count, which could overflow. With 10 transitions and
    // a first of 7, a count of 3 passes as 2 < 3, and 4 fails.
    if (state.m_numTransitions != 0 &&
        !(IsIndex(state.m_firstTransition, transitionCount) &&
          IsIndex(state.m_numTransitions - 1, transitionCount - state.m_firstTransition)))
        return false;
    return IsNodeSound(state.m_output, state, depth);
}

bool RefersToResources(const MoveTree& tree)
{
    for (const MoveTree::State& state : tree.GetStates())
        for (const StateAnim& anim : state.GetAnims())
            if (!PackReferences::IsResourceOrNull(anim.m_pAnim.Get(), RESTYPE_ANIM))
                return false;
    return PackReferences::IsResourceOrNull(tree.m_pInfo.Get(), RESTYPE_ANIMMGR_INFO);
}
}

int MoveTree::CountAnims() const
{
    int count = 0;
    for (const State& state : GetStates())
        count += state.m_numAnims;
    return count;
}

int MoveTree::CountSelects() const
{
    int count = 0;
    for (const State& state : GetStates())
        count += state.m_numSelects;
    return count;
}

bool MoveTree::Load(std::size_t size, MemHeapId heap)
{
    if (!StoredImage(this, size)
             .LoadNames(sizeof *this, heap, { { &m_stateNames, "MoveTreeData::m_stateNames" } }))
        return false;
    if (Relocate(size) && IsSound() && RefersToResources(*this))
        return true;
    Unload();
    return false;
}

void MoveTree::Unload()
{
    m_stateNames.Free();
}

bool MoveTree::Relocate(std::size_t size)
{
    const StoredImage image(this, size);
    // The square is taken in 64 bits: 70000 states would need 4,900,000,000 entries, more than an
    // int holds.
    if (!image.Resolve(m_pStates, this, m_numStates) ||
        !image.Resolve(m_pTransitions, this, m_numTransitions) ||
        !image.Resolve(m_pGraph, this, std::int64_t(m_numStates) * m_numStates))
        return false;
    // The states can be entered only once m_pStates is resolved; their arrays are resolved against
    // the state itself, and the keys against their curve.
    for (State& state : GetStates())
    {
        if (!image.Resolve(state.m_pAnimData, &state, state.m_numAnims) ||
            !image.Resolve(state.m_pBlend, &state, state.m_numBlends) ||
            !image.Resolve(state.m_pSelect, &state, state.m_numSelects) ||
            !image.Resolve(state.m_pCurve, &state, state.m_numCurves) ||
            !image.Resolve(state.m_pMarker, &state, state.m_numMarkers))
            return false;
        for (StateCurve& curve : state.GetCurves())
            if (!image.Resolve(curve.m_pKeys, &curve, curve.m_numKeys))
                return false;
    }
    return true;
}

bool MoveTree::IsSound() const
{
    const int animCount = CountAnims();
    const int selectCount = CountSelects();
    for (const State& state : GetStates())
        if (!IsStateSound(state, animCount, selectCount, m_numTransitions))
            return false;
    for (const MoveTreeTransition& transition : std::span(m_pTransitions.Get(), m_numTransitions))
        if (transition.m_from >= m_numStates || !IsIndex(transition.m_to, m_numStates))
            return false;
    for (const int transition : std::span(m_pGraph.Get(), m_numStates * m_numStates))
        if (transition != -1 && !IsIndex(transition, m_numTransitions))
            return false;
    return m_numStates > 0;
}

// Wants the transitions grouped by m_from, as only the first index and the count are kept. Sources
// 0, 0, 2 give state 0 first 0 and count 2, state 1 first -1 and count 0, state 2 first 2 and
// count 1.
void MoveTree::IndexTransitions(std::span<const MoveTreeTransition> transitions, std::span<State> states,
                                std::int32_t* graph)
{
    std::fill_n(graph, states.size() * states.size(), -1);
    for (State& state : states)
    {
        state.m_firstTransition = -1;
        state.m_numTransitions = 0;
    }
    for (int index = 0; const MoveTreeTransition& transition : transitions)
    {
        if (State& source = states[transition.m_from]; source.m_numTransitions++ == 0)
            source.m_firstTransition = index;
        // With 3 states, a transition from 1 to 2 goes to 1 * 3 + 2 = 5; of two between the same
        // states, the later stays.
        graph[transition.m_from * states.size() + transition.m_to] = index++;
    }
}
