/*
 * Registers a load and an unload callback with StreamMgr for each resource type in a table.
 * Loading checks the chunk's size, lets the Prepare that fits the type make the data usable, and
 * enters it in GameDB; a resource that fails is logged and stays out. The resource's own m_handle
 * carries that outcome over to unloading, which passes over those that were never added.
 */
#include "AnimMgr/AnimHandlers.h"

#include "AnimMgr/AnimCloth.h"
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/MoveTree.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "AnimMgr/WrinkleAnim.h"
#include "Base/StreamMgr.h"

namespace
{
// Each makes a resource ready for use, or finds it damaged.
template<class Resource>
bool Prepare(Resource* resource, std::size_t size, MemHeapId heap)
{
    // Serves the types without an overload of their own. Overloads have to stand above OnLoad,
    // which would otherwise pick this template for them.
    return resource->Load(size, heap);
}

bool Prepare(AnimResource* anim, std::size_t size, MemHeapId)
{
    anim->m_pfnGetFrame = StreamAnimMgr::GetAnimFrame;
    return anim->Relocate(size);
}

bool Prepare(FacsAnimResource* anim, std::size_t size, MemHeapId)
{
    anim->m_pfnGetFrame = StreamAnimMgr::GetFacsFrame;
    return anim->Relocate(size);
}

bool Prepare(Skeleton* skeleton, std::size_t, MemHeapId)
{
    if (skeleton->IsSound())
        return true;
    skeleton->m_boneCount = skeleton->m_extraBoneCount = 0; // other resources point to it all the same
    return false;
}

// Its indices are checked against the skeleton that is to wear it.
bool Prepare(AnimCloth* cloth, std::size_t, MemHeapId)
{
    return cloth->IsWhole();
}

bool Prepare(WrinkleAnim* anim, std::size_t, MemHeapId)
{
    return anim->IsWhole();
}

template<class Resource>
void OnLoad(GDBResType type, const char* name, void* data, int heap)
{
    Resource* const resource = static_cast<Resource*>(data);
    const std::size_t size = GameDB::GetDataMgr().GetChunkSize(name);
    // Until this holds, no field may be touched: m_handle could lie beyond the end of the chunk.
    if (size >= sizeof *resource)
    {
        // Cleared before Prepare can fail, so that OnUnload finds no handle and leaves a damaged
        // resource alone.
        resource->m_handle = {};
        if (Prepare(resource, size, static_cast<MemHeapId>(heap)))
            return GameDB::Add(&resource->m_handle, type, name, resource);
    }
    LogHook("%s is damaged\n", name);
}

template<class Resource>
void OnUnload(GDBResType, const char* name, void* data, int)
{
    Resource* const resource = static_cast<Resource*>(data);
    // The size is tested first, as a chunk too small for the type has no m_handle to ask.
    if (GameDB::GetDataMgr().GetChunkSize(name) < sizeof *resource || resource->m_handle.IsNone())
        return;
    if constexpr (requires { resource->Unload(); })
        resource->Unload();
    GameDB::Remove(&resource->m_handle);
}

// A tree from the editor that has taken this one's place goes with it: it points into the pack.
void OnMoveTreeUnload(GDBResType type, const char* name, void* data, int heap)
{
    if (GDBHandle edited; GameDB::Find(name, &edited))
        GameDB::Terminate(&edited);
    OnUnload<MoveTree>(type, name, data, heap);
}

// The class named in a row must fit the row's resource type, as the callbacks cast the untyped
// data to it without a check.
constexpr struct
{
    GDBResType m_type;
    StreamMgr::Callback m_pfnLoad;
    StreamMgr::Callback m_pfnUnload;
} Handlers[] = {
    { RESTYPE_ANIM, OnLoad<AnimResource>, OnUnload<AnimResource> },
    { RESTYPE_SKEL, OnLoad<Skeleton>, OnUnload<Skeleton> },
    { RESTYPE_ANIMMGR_MOVETREE, OnLoad<MoveTree>, OnMoveTreeUnload },
    { RESTYPE_ANIMMGR_LAYERS, OnLoad<AnimLayersData>, OnUnload<AnimLayersData> },
    { RESTYPE_ANIMMGR_INFO, OnLoad<AnimMgrInfo>, OnUnload<AnimMgrInfo> },
    { RESTYPE_CLOTH, OnLoad<AnimCloth>, OnUnload<AnimCloth> },
    { RESTYPE_WRINKLEANIM, OnLoad<WrinkleAnim>, OnUnload<WrinkleAnim> },
    { RESTYPE_FACSANIM, OnLoad<FacsAnimResource>, OnUnload<FacsAnimResource> },
};
}

void AnimHandlers::Register()
{
    for (const auto& handler : Handlers)
    {
        StreamMgr::RegisterLoadCallback(handler.m_type, handler.m_pfnLoad);
        StreamMgr::RegisterUnloadCallback(handler.m_type, handler.m_pfnUnload);
    }
}
