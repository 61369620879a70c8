#pragma once

#include "Base/PooledList.h"

// The balancing of a red-black tree, without keys.
struct RBNode
{
    RBNode* left;
    RBNode* right;
    RBNode* parent;
    bool red;
};

class RBTreeBase
{
protected:
    RBTreeBase() { Clear(); }
    void Clear();
    // Links the node as a leaf below `parent` (the nil node: as the root) and balances.
    void Link(RBNode* node, RBNode* parent, bool left);
    void Unlink(RBNode* node);

    RBNode m_nil;
    RBNode* m_pRoot;

private:
    void Rotate(RBNode* node, bool toLeft);
    void Replace(RBNode* node, RBNode* with);
};

// A red-black tree whose nodes come from a pool. KeyOf gives a payload's key; equal keys are allowed, the
// newer one stands behind. Not locked: the owner guards it.
template<class T, class KeyOf>
class PooledRBTree : RBTreeBase
{
    struct Node : RBNode
    {
        T payload;
    };

public:
    PooledRBTree() = default;
    PooledRBTree(const PooledRBTree&) = delete;
    PooledRBTree& operator=(const PooledRBTree&) = delete;

    void Init(const char* tag, MemHeapId heap, int firstChunk, int growth = -1)
    {
        m_nodes.Init(tag, heap, firstChunk, growth);
        Clear();
    }
    void Reset()
    {
        m_nodes.Reset();
        Clear();
    }

    T* Insert(const T& payload)
    {
        Node* node = m_nodes.AddFront();
        node->payload = payload;
        const auto key = KeyOf()(payload);
        RBNode* parent = &m_nil;
        bool left = false;
        for (RBNode* at = m_pRoot; at != &m_nil; at = left ? at->left : at->right)
        {
            parent = at;
            left = key < KeyOf()(static_cast<Node*>(at)->payload);
        }
        Link(node, parent, left);
        return &node->payload;
    }

    template<class Key>
    T* Find(const Key& key)
    {
        RBNode* at = m_pRoot;
        while (at != &m_nil)
        {
            const auto other = KeyOf()(static_cast<Node*>(at)->payload);
            if (key == other)
                return &static_cast<Node*>(at)->payload;
            at = key < other ? at->left : at->right;
        }
        return nullptr;
    }

    // The payload's key must still be the one it was inserted with.
    void Remove(T* payload)
    {
        Node* node = GetNode(payload);
        Unlink(node);
        m_nodes.Remove(node);
    }

    int GetCount() const { return m_nodes.GetCount(); }

    // Calls visit(payload) for each, in the order of the keys.
    template<class Visit>
    void ForEach(Visit visit)
    {
        VisitBelow(m_pRoot, visit);
    }

private:
    static Node* GetNode(T* payload)
    {
        constexpr std::size_t offset = (sizeof(RBNode) + alignof(T) - 1) / alignof(T) * alignof(T);
        return reinterpret_cast<Node*>(reinterpret_cast<char*>(payload) - offset);
    }
    template<class Visit>
    void VisitBelow(RBNode* node, Visit& visit)
    {
        if (node == &m_nil)
            return;
        VisitBelow(node->left, visit);
        visit(static_cast<Node*>(node)->payload);
        VisitBelow(node->right, visit);
    }

    PooledList<Node> m_nodes;
};
