#pragma once

#include <cstdint>

class MoveTreeCtrl;
struct MoveTree;
struct MoveTreeTransition;

// Finds the chain of transitions that leads to a state in the least time, whatever their rules say, and keeps
// it for the controller to walk. A search allocates nothing.
class MoveTreePathSearch
{
public:
    void Init(const MoveTreeCtrl* ctrl, const MoveTree* tree);
    void Term();

    // Takes the place of the path being walked, also when there is none to find.
    bool FindPath(int source, int target);

    int GetNextTransition() const { return m_step < 0 ? -1 : m_pFoundPaths[m_step]; } // -1: no more
    void Advance() { ++m_step; }

private:
    bool ComputeDistances(int source, int target);
    float TransitionCost(const MoveTreeTransition& transition) const; // in milliseconds

    const MoveTreeCtrl* m_pCtrl;
    const MoveTree* m_pTree;
    // By state.
    std::int32_t* m_pWorkingPath; // -1 once visited
    float* m_pDistances;
    std::int32_t* m_pPrevious;
    std::int32_t* m_pTransitions; // the one that leads here

    std::int32_t* m_pFoundPaths; // transitions, ended by -1
    std::int32_t m_step;         // -1 without a path
};
