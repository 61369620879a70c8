#pragma once

#include "AnimMgr/MoveTree.h"
#include "AnimMgr/src/LiveEdit/CanTextParser.h"
#include "Base/IndexedPool.h"

// Shows what is wrong with an edit. Returns false.
bool RefuseEdit(const char* format, ...) PRINTF_LIKE(1);

// A move tree as the editor's document describes it: things name each other by ids. Its texts point into the
// document.
class CanMoveTree
{
public:
    // A transition between states, or, within a state, the way of one node's result into another.
    struct Link
    {
        std::int32_t m_toPort = 0;
        float m_priority = 0;
        MoveTreeTransition m_transition = { .m_durationMs = 1000 }; // with ids for its two ends
    };

    struct Node
    {
        NodeRef m_ref; // the builder fills its index
        std::int32_t m_id = -1;
        const CanEntry* m_pValue = nullptr; // an animation's path, a parameter's name or a curve's keys
        float m_overrideLength = 0;
        std::int32_t m_startFrame = 0;
    };

    struct StateNode
    {
        std::int32_t m_id = -1;
        bool m_looped = true;
        CanTextView m_name;
        IndexedPool<Node> m_arrNodes;
        IndexedPool<Link> m_arrConnections;
        IndexedPool<StateMarker> m_arrMarkers;
    };

    explicit CanMoveTree(AnimMgrInfo* info);
    ~CanMoveTree();
    CanMoveTree(const CanMoveTree&) = delete;
    CanMoveTree& operator=(const CanMoveTree&) = delete;

    // False, after a message, when the document names what the game's data does not have. Values of markers
    // are added to the info.
    bool Load(const CanEntry& document);

    // The place of the state with that id, or of the one that a reference with that id names; else -1.
    int ResolveStateId(int id) const;

    AnimMgrInfo* const m_pInfo;
    IndexedPool<StateNode> m_arrStates;
    IndexedPool<Link> m_arrTransitions;

private:
    struct StateReference
    {
        std::int32_t m_id;
        CanTextView m_name;
    };

    bool CheckAttributes(const CanEntry& attributes) const;
    bool LoadStates(const CanEntry& list);
    bool LoadState(const CanEntry& element);
    bool LoadMarker(const CanEntry& element, StateMarker* marker) const;
    bool LoadLinks(const CanEntry& list, IndexedPool<Link>* links) const;
    bool LoadBlendRules(const CanEntry& rules, Link* link) const;
    bool FindEvent(const CanEntry& name, std::int32_t* event) const;

    IndexedPool<StateReference> m_arrStateMapping;
};
