/*
 * Three-way comparisons for ordering deferred nodes by group, order and float key, with 0 for a
 * tie. They share two helpers and keep no state.
 */
#include "gfx/GfxMB.h"

static int CompareGroups(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    if (a.m_group != b.m_group)
        return a.m_group < b.m_group ? -1 : 1;
    if (a.m_order != b.m_order)
        return a.m_order < b.m_order ? -1 : 1;
    return 0;
}

static int CompareKeys(float a, float b)
{
    return a < b ? -1 : a > b ? 1 : 0;
}

int GfxMB::CompareGroupFarFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    const int groups = CompareGroups(a, b);
    // Swapping the arguments reverses the keys only: keys 5 and 2 become CompareKeys(2, 5), which
    // is -1, so 5 goes first while groups still ascend.
    return groups ? groups : CompareKeys(b.m_key, a.m_key);
}

int GfxMB::CompareGroupNearFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    const int groups = CompareGroups(a, b);
    return groups ? groups : CompareKeys(a.m_key, b.m_key);
}

int GfxMB::CompareGroup(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    return CompareGroups(a, b);
}

int GfxMB::CompareFarFirst(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    const int groups = a.m_group == b.m_group ? CompareGroups(a, b) : 0;
    return groups ? groups : CompareKeys(b.m_key, a.m_key);
}
