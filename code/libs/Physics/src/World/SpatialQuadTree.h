#pragma once

#include "Base/PooledList.h"
#include "Physics/Intersect.h"

struct StaticObj;

// Static objects by where they lie in x and z: each is kept in the smallest node that holds all of its box.
class SpatialQuadTree
{
public:
    void Init(const Bounds& bounds, int objectCount);
    void Term();
    bool IsBuilt() const { return m_pRoot != nullptr; }

    bool Insert(StaticObj* object, const Box& box); // false for a box that does not lie within the root's
    void InsertAtRoot(StaticObj* object) { Append(*m_pRoot, object); }
    // The box only tells where to look first.
    void Remove(const StaticObj* object, const Box& box);

    // Calls visit(StaticObj&) for the objects at the root and in the nodes that the segment crosses.
    template<class Visit>
    void CollectRay(const Vec3& start, const Vec3& delta, Visit visit) const
    {
        CollectRay(*m_pRoot, start, delta, visit);
    }

private:
    static constexpr int MaxDepth = 5; // the root has depth 1

    struct Entity
    {
        Entity* m_pNext;
        StaticObj* m_pObject;
    };
    struct Node
    {
        Bounds m_bounds;
        Node* m_children[4]; // all or none
        Entity* m_pFirst;
    };

    void Split(Node& node);
    Node& FindNode(const Bounds& bounds, bool split);
    void Append(Node& node, StaticObj* object);
    bool RemoveFrom(Node& node, const StaticObj* object);
    static bool IsCrossed(const Node& node, const Vec3& start, const Vec3& delta);

    template<class Visit>
    static void CollectRay(const Node& node, const Vec3& start, const Vec3& delta, Visit& visit)
    {
        for (const Entity* entity = node.m_pFirst; entity; entity = entity->m_pNext)
            visit(*entity->m_pObject);
        for (const Node* child : node.m_children)
            if (child && (child->m_pFirst || child->m_children[0]) && IsCrossed(*child, start, delta))
                CollectRay(*child, start, delta, visit);
    }

    PooledList<Node> m_nodePool;
    PooledList<Entity> m_entityPool;
    Node* m_pRoot = nullptr;
};

// The location's. PhysicsMgr builds and changes it, under the database's lock.
extern SpatialQuadTree g_staticTree;
