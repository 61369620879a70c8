#pragma once

#include "AnimMgr/Curve.h"
#include "Base/Names.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>
#include <span>

struct AnimMgrInfo;
struct AnimResource;

// A move tree is a graph of states and transitions. In each state a small graph of nodes makes the pose.
// In the file, the pointers to arrays are distances from the start of the record that holds them.

enum MoveTreeNodeType : std::int32_t
{
    MOVETREE_NODE_NONE = -1,
    // These make a pose.
    MOVETREE_NODE_ANIMATION = 0,
    MOVETREE_NODE_BLEND = 1,
    MOVETREE_NODE_SELECT = 2,
    // These are sources: they make a number, as a rule from 0 to 1.
    MOVETREE_NODE_PARAM = 3,
    MOVETREE_NODE_CURVE = 4,
    MOVETREE_NODE_RANDOM = 5,
    MOVETREE_NODE_OUTPUT = 6, // only in the editor's documents
};

struct NodeRef
{
    MoveTreeNodeType m_type = MOVETREE_NODE_NONE;
    std::int32_t m_index = -1; // among the state's nodes of that type, or the parameters
};

inline constexpr int MaxNodeInputs = 9;

struct StateAnim
{
    std::int32_t m_animCtrl; // its number among all of the tree
    Ptr32<AnimResource> m_pAnim;
    std::int32_t m_startFrame;
    float m_overrideLength; // above 0: in place of the animation's own
};
static_assert(sizeof(StateAnim) == 16);

// The inputs lie evenly between weight 0 and 1.
struct StateBlend
{
    NodeRef m_inputs[MaxNodeInputs];
    std::int32_t m_numInputs;
    NodeRef m_weight;
};
static_assert(sizeof(StateBlend) == 84);

// Picks the nearest input once in each pass.
struct StateSelect
{
    std::int32_t m_selectVal; // its number among all of the tree
    NodeRef m_inputs[MaxNodeInputs];
    std::int32_t m_numInputs;
    NodeRef m_source;
};
static_assert(sizeof(StateSelect) == 88);

struct StateCurve
{
    Ptr32<CurveKey> m_pKeys;
    std::int32_t m_numKeys;
    NodeRef m_source;
};
static_assert(sizeof(StateCurve) == 16);

struct StateMarker
{
    std::int32_t m_event = -1;
    std::int32_t m_value = -1;
    float m_position = 0; // in a pass, 0 to 1
};
static_assert(sizeof(StateMarker) == 12);

enum MoveTreeRule : std::int32_t
{
    MOVETREE_RULE_NONE = 0, // taken only on the way to a requested state
    MOVETREE_RULE_ALWAYS = 1,
    MOVETREE_RULE_ISTRUE = 2,
    MOVETREE_RULE_ISFALSE = 3,
};

struct MoveTreeTransition
{
    std::int32_t m_from = -1;
    std::int32_t m_to = -1;
    MoveTreeRule m_rule = MOVETREE_RULE_NONE;
    std::int32_t m_flagParam = -1;
    float m_syncStart = 0; // where in its pass the source may be left; below 0: anywhere
    float m_syncWindow = 0;
    float m_startPhase = 0; // of the target
    std::uint32_t m_durationMs = 0;
    std::uint32_t m_unused[2] = { 1, 1 };
    std::uint32_t m_stayInSync = 0;     // while it fades in, the target takes the phase of the source...
    std::uint32_t m_holdFirstFrame = 0; // ...or stands still
    std::int32_t m_eventOnEnter = -1;
    std::int32_t m_eventOnExit = -1;
};
static_assert(sizeof(MoveTreeTransition) == 56);

// The "ANMMGR_MVTREE:" resource, used in place inside its pack and shared by all who play it. The saved form
// of its state names follows it.
struct MoveTree
{
    struct State
    {
        std::int32_t m_nameIndex; // the same as its own index
        std::uint32_t m_looped;
        Ptr32<StateAnim> m_pAnimData;
        std::int32_t m_numAnims;
        Ptr32<StateBlend> m_pBlend;
        std::int32_t m_numBlends;
        Ptr32<StateSelect> m_pSelect;
        std::int32_t m_numSelects;
        Ptr32<StateCurve> m_pCurve;
        std::int32_t m_numCurves;
        NodeRef m_output;
        Ptr32<StateMarker> m_pMarker;
        std::int32_t m_numMarkers;
        std::int32_t m_firstTransition; // -1: none
        std::int32_t m_numTransitions;  // the most urgent first

        std::span<StateAnim> GetAnims() const { return { m_pAnimData.Get(), std::size_t(m_numAnims) }; }
        std::span<StateSelect> GetSelects() const { return { m_pSelect.Get(), std::size_t(m_numSelects) }; }
        std::span<StateCurve> GetCurves() const { return { m_pCurve.Get(), std::size_t(m_numCurves) }; }
        std::span<StateMarker> GetMarkers() const { return { m_pMarker.Get(), std::size_t(m_numMarkers) }; }
    };

    Ptr32<AnimMgrInfo> m_pInfo;
    NameTable m_stateNames;
    Ptr32<State> m_pStates;
    std::int32_t m_numStates;
    Ptr32<MoveTreeTransition> m_pTransitions; // by their source
    std::int32_t m_numTransitions;
    Ptr32<std::int32_t> m_pGraph; // a row for each source, a column for each target: a transition or -1
    GDBHandle m_handle;

    std::span<State> GetStates() const { return { m_pStates.Get(), std::size_t(m_numStates) }; }
    int CountAnims() const;
    int CountSelects() const;

    // `size` is that of its chunk. False, with nothing to unload, when it is damaged.
    bool Load(std::size_t size, MemHeapId heap);
    void Unload();
    bool Relocate(std::size_t size);
    // It has a state, every index names something, and no node feeds itself.
    bool IsSound() const;

    // For those who make a tree: enters transitions, sorted by their source, into its states and graph.
    static void IndexTransitions(std::span<const MoveTreeTransition> transitions, std::span<State> states,
                                 std::int32_t* graph);
};
static_assert(sizeof(MoveTree::State) == 64);
static_assert(offsetof(MoveTree, m_pStates) == 52);
static_assert(sizeof(MoveTree) == 80);
