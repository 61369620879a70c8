/*
 * Keeps static objects in a tree of quadrants, so that a ray query skips the parts of the world
 * its segment misses. An insert walks down from the root, splitting nodes as it goes, and hangs
 * the object in the deepest node that holds its whole box; a removal walks the same way without
 * splitting. Nodes and list entries come from two pools, so Init has to run before objects are
 * inserted, removed or collected.
 */
#include "Physics/src/World/SpatialQuadTree.h"

#include <algorithm>
#include <iterator>

SpatialQuadTree g_staticTree;

void SpatialQuadTree::Init(const Bounds& bounds, int objectCount)
{
    // The five full levels come to 341 nodes, as many as MaxDepth lets FindNode make.
    constexpr int FullTree = 1 + 4 + 16 + 64 + 256;
    constexpr int LaterObjects = 16;
    m_nodePool.Init("SpatialQuadTree::m_nodePool", HEAP_LOCATION, FullTree);
    m_entityPool.Init("SpatialQuadTree::m_entityPool", HEAP_LOCATION, std::max(objectCount, 1), LaterObjects);
    m_pRoot = m_nodePool.PushBack({ bounds });
}

void SpatialQuadTree::Term()
{
    m_pRoot = nullptr;
    m_nodePool.Reset();
    m_entityPool.Reset();
}

bool SpatialQuadTree::Insert(StaticObj* object, const Box& box)
{
    const Bounds bounds = { box.GetMin(), box.GetMax() };
    if (!m_pRoot->m_bounds.Contains(bounds))
        return false;
    Append(FindNode(bounds, true), object);
    return true;
}

void SpatialQuadTree::Remove(const StaticObj* object, const Box& box)
{
    if (RemoveFrom(FindNode({ box.GetMin(), box.GetMax() }, false), object))
        return;
    // An object put at the root regardless of its box is not where the box leads, so the nodes are
    // searched one by one.
    for (Node& node : m_nodePool)
        if (RemoveFrom(node, object))
            return;
}

void SpatialQuadTree::Split(Node& node)
{
    const Vec3 middle = node.m_bounds.GetBox().m_centre;
    for (int i = 0; i < 4; ++i)
    {
        // Bit 0 of i picks the upper half in x, bit 1 that in z; y is not divided. With x and z
        // from 0 to 8, child 1 gets x 4 to 8 and z 0 to 4.
        Bounds quadrant = node.m_bounds;
        (i & 1 ? quadrant.m_min : quadrant.m_max).x = middle.x;
        (i & 2 ? quadrant.m_min : quadrant.m_max).z = middle.z;
        node.m_children[i] = m_nodePool.PushBack({ quadrant });
    }
}

SpatialQuadTree::Node& SpatialQuadTree::FindNode(const Bounds& bounds, bool split)
{
    Node* node = m_pRoot;
    for (int depth = 1; depth < MaxDepth; ++depth)
    {
        if (split && !node->m_children[0])
            Split(*node);
        const auto found = std::ranges::find_if(node->m_children, [&](const Node* child)
                                                { return child && child->m_bounds.Contains(bounds); });
        // A box that lies across a dividing line fits no child and stays in this node.
        if (found == std::end(node->m_children))
            break;
        node = *found;
    }
    return *node;
}

void SpatialQuadTree::Append(Node& node, StaticObj* object)
{
    Entity** end = &node.m_pFirst;
    while (*end)
        end = &(*end)->m_pNext;
    *end = m_entityPool.PushBack({ nullptr, object });
}

bool SpatialQuadTree::RemoveFrom(Node& node, const StaticObj* object)
{
    for (Entity** link = &node.m_pFirst; *link; link = &(*link)->m_pNext)
        if ((*link)->m_pObject == object)
        {
            m_entityPool.Remove(std::exchange(*link, (*link)->m_pNext));
            return true;
        }
    return false;
}

bool SpatialQuadTree::IsCrossed(const Node& node, const Vec3& start, const Vec3& delta)
{
    // Floors and walls lie right in the faces of the nodes: rounding must not lose them.
    constexpr Vec3 Margin = { 0.01f, 0.01f, 0.01f };
    const Box box = Box::FromCorners(node.m_bounds.m_min - Margin, node.m_bounds.m_max + Margin);
    float fraction;
    // The delta spans the whole segment, so a fraction above 1 is a hit beyond its end.
    return Intersect::RayAABB(start, delta, box, &fraction) && fraction <= 1;
}
