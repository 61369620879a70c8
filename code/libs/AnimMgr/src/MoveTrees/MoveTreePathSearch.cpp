/*
 * Finds the cheapest chain of transitions between two states and leaves it as a list of transition
 * indices that ends with -1. ComputeDistances works outward from the source and records how each
 * state was reached; FindPath then follows those links back from the target to write the list in
 * playing order. Costs are times that depend on the controller's current lengths, so the same
 * question can have another answer later. Init must come first, as it sizes the arrays for the
 * tree's states.
 */
#include "AnimMgr/MoveTreePathSearch.h"

#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/src/AnimMemory.h"

#include <cfloat>
#include <cmath>

void MoveTreePathSearch::Init(const MoveTreeCtrl* ctrl, const MoveTree* tree)
{
    m_pCtrl = ctrl;
    m_pTree = tree;
    const int count = tree->m_numStates;
    m_pWorkingPath = AnimAlloc<std::int32_t>("MoveTreeData:m_pWorkingPath", count);
    m_pDistances = AnimAlloc<float>("MoveTreeData:m_pDistances", count);
    m_pPrevious = AnimAlloc<std::int32_t>("MoveTreeData:m_pPrevious", count);
    m_pTransitions = AnimAlloc<std::int32_t>("MoveTreeData:m_pTransitions", count);
    m_pFoundPaths = AnimAlloc<std::int32_t>("MoveTreeData:m_pFoundPaths", count);
    m_step = -1;
}

void MoveTreePathSearch::Term()
{
    AnimFree(m_pWorkingPath);
    AnimFree(m_pDistances);
    AnimFree(m_pPrevious);
    AnimFree(m_pTransitions);
    AnimFree(m_pFoundPaths);
}

bool MoveTreePathSearch::FindPath(int source, int target)
{
    m_step = -1;
    if (!ComputeDistances(source, target))
        return false;
    // Counts the transitions, starting at -1 because the target itself is counted too. Three
    // states give 2, so -1 goes to entry 2 and the loop below fills entries 1 and 0. If source and
    // target are the same, the list is just -1.
    for (int state = target; state != -1; state = m_pPrevious[state])
        ++m_step;
    m_pFoundPaths[m_step] = -1;
    for (int state = target; m_step > 0; state = m_pPrevious[state])
        m_pFoundPaths[--m_step] = m_pTransitions[state];
    return true;
}

// Dijkstra's algorithm, with a plain search for the nearest state: trees have few.
bool MoveTreePathSearch::ComputeDistances(int source, int target)
{
    const int count = m_pTree->m_numStates;
    for (int state = 0; state < count; ++state)
    {
        m_pWorkingPath[state] = state;
        m_pDistances[state] = state == source ? 0 : FLT_MAX;
        m_pPrevious[state] = m_pTransitions[state] = -1;
    }
    for (int nearest = source; nearest != target;)
    {
        const int from = nearest;
        // Here -1 marks a state as settled: its distance is final and it is not looked at again.
        m_pWorkingPath[from] = nearest = -1;
        float nearestDistance = FLT_MAX;
        for (int to = 0; to < count; ++to)
        {
            if (m_pWorkingPath[to] == -1)
                continue;
            if (const int transition = m_pTree->m_pGraph[from * count + to]; transition != -1)
            {
                const float distance =
                    m_pDistances[from] + TransitionCost(m_pTree->m_pTransitions[transition]);
                if (distance < m_pDistances[to])
                {
                    m_pDistances[to] = distance;
                    m_pPrevious[to] = from;
                    m_pTransitions[to] = transition;
                }
            }
            if (m_pDistances[to] < nearestDistance)
            {
                nearest = to;
                nearestDistance = m_pDistances[to];
            }
        }
        // Unreached states stand at FLT_MAX, which is never below nearestDistance, so they are not
        // picked and the search ends here.
        if (nearest == -1)
            return false;
    }
    return true;
}

float MoveTreePathSearch::TransitionCost(const MoveTreeTransition& transition) const
{
    constexpr float CostOfStep = 0.01f; // of two chains that take as long, the shorter wins
    const float fade = transition.m_durationMs + CostOfStep;
    if (transition.m_syncStart < 0 || transition.m_from < 0)
        return fade;
    const MoveTree::State& source = m_pTree->m_pStates[transition.m_from];
    // Waiting for the sync point counts as well: a fade of 250 ms with m_syncStart 0.5 and a pass
    // of 1000 ms costs 250.01 + 500. At playback rate 0 the pass is infinite and only the fade
    // counts.
    const float pass = m_pCtrl->GetNodeLength(source.m_output, source) * StatePlayback::MillisecondsPerFrame;
    return std::isfinite(pass) ? fade + transition.m_syncStart * std::trunc(pass) : fade;
}
