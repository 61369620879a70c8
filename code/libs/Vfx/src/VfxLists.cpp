// The lists of a frame's particle draws: the main thread fills one set while the other is drawn.
#include "Vfx/src/VfxLocal.h"

#include "Pfx/PfxEffect.h"
#include "Pfx/PfxVB.h"
#include "RenderMgr/RenderFrameData.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxMB.h"
#include "gfx/RenderTargets.h"

namespace
{
// It names its group itself: its handle may be gone by the time it is drawn.
struct FrontEndDraw
{
    // Holds the sort key, the effect's index, the emitter's index and the draw record, as filled
    // in by Add.
    GfxMBDeferredNode m_node;
    std::int32_t m_drawGroup;
};

struct ListSet
{
    GfxMBDeferredList m_lstWarp;
    GfxMBDeferredList m_lstFullResolution;
    GfxMBDeferredList m_lstLowResolution;
    // Bare records without a sort key: decals are drawn in the order in which they were added.
    PooledList<const PfxVBEmitter*> m_lstDecals;
    PooledList<FrontEndDraw> m_lstFrontEnd;
} s_sets[2];

// Add fills the set of frameCounter & 1, and this picks the other one. At 7 the main thread fills
// set 1 while set 0 is drawn; at 8 set 1 is drawn. This holds as long as the counter moves on by
// one between filling a set and drawing it.
ListSet& GetDrawSet()
{
    return s_sets[(frameCounter - 1) & 1];
}

// The farthest first; of one effect, whose draws share their key, in the order of its emitters.
int CompareDraws(const GfxMBDeferredNode& a, const GfxMBDeferredNode& b)
{
    if (a.m_key != b.m_key)
        return a.m_key > b.m_key ? -1 : 1;
    return GfxMB::CompareGroup(a, b);
}

int CompareFrontendEffects(const FrontEndDraw& a, const FrontEndDraw& b)
{
    return CompareDraws(a.m_node, b.m_node);
}

// With `empty` false the draws stay in the list, so that the same frame can draw them once more;
// they must then be removed by a later call or by RecycleDeferredLists.
void DrawSorted(GfxMBDeferredList& list, GfxTexture* colour, GfxTexture* depth, bool separateAlpha,
                bool empty)
{
    Gfx::ForgetShaderSelection();
    list.Sort<CompareDraws>();
    for (const GfxMBDeferredNode& node : list)
        Pfx::DrawEmitter(static_cast<const PfxVBEmitter*>(node.m_pData), colour, depth, separateAlpha);
    if (empty)
        list.RemoveAll();
}

void DrawSortedMeshRenderable(void* record)
{
    // Read from the settings kept with the frame being drawn. The live ones, which Add looks at,
    // may already belong to the next frame.
    const bool hasDepth = !RenderMgr::GetDrawFrame().m_settings.m_lab;
    Pfx::DrawEmitter(static_cast<const PfxVBEmitter*>(record), nullptr,
                     hasDepth ? RenderTargets::GetRecord(RT_PERSP_DEPTH) : nullptr, false);
}

// The two "only" modes overrule the record. In any other mode its own flag decides.
bool IsLowResolution(const PfxVBEmitter& record, int resolutionMode)
{
    return resolutionMode == EFFECT_LAYERS_LOW_ONLY ||
           (resolutionMode != EFFECT_LAYERS_HIGH_ONLY && record.m_flags & PFX_DRAW_LOW_RESOLUTION);
}
}

void VfxLists::Init()
{
    for (ListSet& set : s_sets)
    {
        set.m_lstDecals.Init("VfxMgr:DecalList", HEAP_MAIN, 512, 256);
        // The node is taken and given back at once, so the list starts out empty and the pool has
        // served its first node before any frame needs one.
        set.m_lstDecals.Release(set.m_lstDecals.AllocNode());
        set.m_lstFrontEnd.Init("VfxMgr:FrontendEffects", HEAP_MAIN, 512, 512);
        set.m_lstFrontEnd.Release(set.m_lstFrontEnd.AllocNode());
    }
    // Sets up the other three lists of both sets, which belong to GfxMB's functions further down.
    GfxMB::InitDeferredLists();
}

void VfxLists::Term()
{
    GfxMB::TermDeferredLists();
    for (ListSet& set : s_sets)
    {
        set.m_lstDecals.Reset();
        set.m_lstFrontEnd.Reset();
    }
}

// Expects an effect with a render record, which QueueRenderables checks beforehand. Everything
// goes into the set being filled, or into the renderer's own list for the frame being filled, so
// drawing is not disturbed.
void VfxLists::Add(const VfxEffectHandle& handle, int effectIndex, int resolutionMode)
{
    ListSet& set = s_sets[frameCounter & 1];
    const PfxVBEffect& effect = *handle.m_pEffect->m_pRenderRecord;
    const bool joinsMeshes = handle.m_sortGroup != -1 && RenderMgr::GetSettings().m_lab;
    for (int i = 0; i < static_cast<int>(effect.m_count); ++i)
    {
        // The lists keep this pointer, not a copy, so the slot's records must last until the set
        // has been drawn. The emitters of an effect lie side by side, starting at m_first.
        PfxVBEmitter* const record = &Pfx::GetBuildSlot().m_emitters[effect.m_first + i];
        // All draws of an effect share its distance as their key. The effect's index and then the
        // emitter's are there to settle the order between equal keys.
        const GfxMBDeferredNode node = { effect.m_sortDistance, effectIndex, i, nullptr, record };
        // The first match wins, so the order of these tests matters. A front-end effect goes to
        // its own list even if it warps or is a decal, and a decal stays one even if it is flagged
        // for low resolution.
        if (handle.m_flags & VFX_FRONT_END)
            set.m_lstFrontEnd.PushBack({ node, handle.m_drawGroup });
        else if (joinsMeshes)
            GfxMB::AddDeferredRenderable(RenderMgr::GetFillFrame().m_lstSorted, node.m_key,
                                         handle.m_sortGroup, i, DrawSortedMeshRenderable, record);
        else if (record->m_flags & PFX_DRAW_WARP)
            set.m_lstWarp.PushBack(node);
        else if (record->m_flags & PFX_DRAW_DECAL)
            set.m_lstDecals.PushBack(record);
        else if (IsLowResolution(*record, resolutionMode))
            set.m_lstLowResolution.PushBack(node);
        else
            set.m_lstFullResolution.PushBack(node);
    }
}

void GfxMB::InitDeferredLists()
{
    for (ListSet& set : s_sets)
    {
        set.m_lstWarp.Init(ListName, HEAP_MAIN, 256, 128);
        set.m_lstFullResolution.Init(ListName, HEAP_MAIN, 1024, 512);
        set.m_lstLowResolution.Init(ListName, HEAP_MAIN, 1024, 512);
    }
}

void GfxMB::TermDeferredLists()
{
    for (ListSet& set : s_sets)
        for (GfxMBDeferredList* list : { &set.m_lstWarp, &set.m_lstFullResolution, &set.m_lstLowResolution })
            list->Reset();
}

// Clears the set being drawn, whatever was or was not drawn from it. That is the set to be filled
// next, which must not start with old pointers in it.
void GfxMB::RecycleDeferredLists()
{
    ListSet& set = GetDrawSet();
    for (GfxMBDeferredList* list : { &set.m_lstWarp, &set.m_lstFullResolution, &set.m_lstLowResolution })
        list->RemoveAll();
    set.m_lstDecals.RemoveAll();
    set.m_lstFrontEnd.RemoveAll();
}

void VfxMgr::RenderDecals(GfxTexture* depth)
{
    Gfx::ForgetShaderSelection();
    for (const PfxVBEmitter* record : GetDrawSet().m_lstDecals)
        Pfx::DrawEmitter(record, nullptr, depth, false);
    // Emptied after one pass, so a second call in the same frame draws no decals.
    GetDrawSet().m_lstDecals.RemoveAll();
}

void VfxMgr::RenderDeferredSortedA(GfxTexture* depth, bool empty)
{
    // Low resolution is the one list drawn with separate alpha.
    DrawSorted(GetDrawSet().m_lstLowResolution, nullptr, depth, true, empty);
}

void VfxMgr::RenderDeferredSortedB(GfxTexture* depth, bool empty)
{
    DrawSorted(GetDrawSet().m_lstFullResolution, nullptr, depth, false, empty);
}

void VfxMgr::RenderDeferredSortedC(GfxTexture* colour, GfxTexture* depth)
{
    // Warp draws are the only ones here that are given a colour texture, and their list is emptied
    // every time.
    DrawSorted(GetDrawSet().m_lstWarp, colour, depth, false, true);
}

// Tells whether RenderDeferredByGroup would have something to draw for these groups. As that
// removes what it has drawn, only draws still waiting are found.
bool VfxMgr::FindDeferredInGroup(int groupA, int groupB)
{
    for (const FrontEndDraw& draw : GetDrawSet().m_lstFrontEnd)
        if (draw.m_drawGroup == groupA || draw.m_drawGroup == groupB)
            return true;
    return false;
}

void VfxMgr::RenderDeferredByGroup(GfxTexture* depth, int groupA, int groupB)
{
    PooledList<FrontEndDraw>& list = GetDrawSet().m_lstFrontEnd;
    Gfx::ForgetShaderSelection();
    // Later calls rely on this order, so a frame has to ask for group 0 first, and as groupA.
    if (groupA == 0) // the first of a frame
        list.Sort<CompareFrontendEffects>();
    for (FrontEndDraw& draw : list)
        if (draw.m_drawGroup == groupA || draw.m_drawGroup == groupB)
        {
            Pfx::DrawEmitter(static_cast<const PfxVBEmitter*>(draw.m_node.m_pData), nullptr, depth, false);
            // Each draw is used once. Those of other groups stay for later calls, or until
            // ClearFrontendEffects or RecycleDeferredLists drops them.
            list.Remove(&draw);
        }
}

void VfxMgr::ClearFrontendEffects()
{
    GetDrawSet().m_lstFrontEnd.RemoveAll();
}
