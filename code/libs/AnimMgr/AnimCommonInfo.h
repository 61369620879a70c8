#pragma once

#include "Base/Names.h"
#include "Base/PooledList.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct Skeleton;

// The "ANMMGR_INFO:" resource, used in place inside its pack: the names that the move trees and layers of a
// character share. The saved forms of its three tables follow it.
struct AnimMgrInfo
{
    Ptr32<Skeleton> m_pSkeleton;
    char m_rootBoneName[64]; // a path of bones, joined by '|'
    NameTable m_paramNames;
    NameTable m_eventNames;
    NameTable m_valueNames; // what a marker may hand to its event, such as the name of a sound
    GDBHandle m_handle;

    // `size` is that of its chunk. False, with nothing to unload, when it is damaged.
    bool Load(std::size_t size, MemHeapId heap);
    void Unload();
    bool IsLoaded() const { return !m_handle.IsNone(); } // trees and layers point to a damaged one too
};
static_assert(offsetof(AnimMgrInfo, m_paramNames) == 68);
static_assert(sizeof(AnimMgrInfo) == 220);

// What the move trees of one animation object share: parameters that the game writes each frame, and events
// that the animations send back. Main thread only.
struct AnimCommonInfo
{
    // A marker with a value calls at once, with that value and the name of the animation. All other events
    // call when the object's pose is built, once in a frame, and with null for both.
    using EventCallback = void (*)(void* userData, const char* value, const char* animation);

    struct AnimEventCallback
    {
        EventCallback m_pfnCallback; // null: removed while events were being fired
        void* m_pUserData;
    };

    AnimMgrInfo* m_pInfo;
    Skeleton* m_pSkeleton;
    float* m_pParamValues;                            // cleared after each update of the object
    PooledList<AnimEventCallback>* m_pEventCallbacks; // by event
    std::uint8_t* m_pMarkedEventBits;
    std::int32_t m_markedEventBytes;
    std::int32_t m_paramCount;
    std::int32_t m_eventCount;
    std::int32_t m_firingDepth;
    bool m_hasRemovedCallbacks;

    // Without a skeleton, that of the info.
    void Init(AnimMgrInfo* info, Skeleton* skeleton);
    void Term();

    // Nothing for a name that the animations do not know. Both may be called from a callback.
    void AddEventCallback(const char* event, EventCallback callback, void* userData);
    // Every registration of that callback; -1 for an unknown name.
    int RemoveEventCallback(const char* event, EventCallback callback);

    // Indices out of range: 0, false or nothing done.
    float GetParam(int index) const;
    bool IsParamSet(int index) const; // any of its bits
    void ClearParams();
    void FireEvent(int event, int value, const char* animation);
    void MarkEvent(int event);
    void FireMarkedEvents();
};
