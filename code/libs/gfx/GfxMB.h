#pragma once

#include "Base/PooledList.h"

#include <cstdint>

// Something to be drawn in the order of its list.
struct GfxMBDeferredNode
{
    float m_key; // the squared distance from the camera
    std::int32_t m_group;
    std::int32_t m_order;
    void (*m_pfnDraw)(void* data); // null for what the list's owner draws itself, such as meshes
    void* m_pData;
};
using GfxMBDeferredList = PooledList<GfxMBDeferredNode>;

// The lists of what is sorted before it is drawn.
class GfxMB
{
public:
    static constexpr const char* ListName = "GfxMB:Deferred renderable list";

    static void AddDeferredRenderable(GfxMBDeferredList& list, float key, std::int32_t group,
                                      std::int32_t order, void (*draw)(void* data), void* data)
    {
        list.PushBack({ key, group, order, draw, data });
    }

    // For GfxMBDeferredList::Sort: by group, by order, then by distance.
    static int CompareGroupFarFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b);
    static int CompareGroupNearFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b);
    static int CompareGroup(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b); // whatever the distance
    // The farthest first, but those of one group by their order.
    static int CompareFarFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b);

    // The effects' own lists. Built and freed around every change of location, which gives back what play
    // made them grow. The effects' thread must be idle.
    static void InitDeferredLists();
    static void TermDeferredLists();
    // Empties the lists of the frame that has just been drawn, or left out.
    static void RecycleDeferredLists();
};
