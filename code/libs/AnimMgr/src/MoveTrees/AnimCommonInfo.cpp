/*
 * Holds what the move trees and layers of an animated object share: a float for each parameter
 * name and a callback list for each event name in the loaded info. AnimMgrInfo loads those name
 * lists; AnimCommonInfo::Init sizes its arrays by them, so the info has to be loaded first and
 * stay while events are looked up by name. Events go two ways: FireEvent calls the callbacks at
 * once, while MarkEvent sets a bit that FireMarkedEvents later turns into a FireEvent.
 */
#include "AnimMgr/AnimCommonInfo.h"

#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/Resources/PackReferences.h"
#include "AnimMgr/src/Resources/StoredImage.h"

#include <algorithm>
#include <bit>
#include <span>

using CallbackList = PooledList<AnimCommonInfo::AnimEventCallback>;

bool AnimMgrInfo::Load(std::size_t size, MemHeapId heap)
{
    // The name comes from stored data, and FindRootBone later reads it up to its terminator.
    m_rootBoneName[sizeof m_rootBoneName - 1] = '\0';
    if (!PackReferences::IsResourceOrNull(m_pSkeleton.Get(), RESTYPE_SKEL))
        return false;
    return StoredImage(this, size)
        .LoadNames(sizeof *this, heap,
                   { { &m_paramNames, "MoveTreeData::m_paramNames" },
                     { &m_eventNames, "MoveTreeData::m_eventNames" },
                     { &m_valueNames, "MoveTreeData::m_valueNames" } });
}

void AnimMgrInfo::Unload()
{
    m_paramNames.Free();
    m_eventNames.Free();
    m_valueNames.Free();
}

void AnimCommonInfo::Init(AnimMgrInfo* info, Skeleton* skeleton)
{
    *this = {};
    m_pInfo = info;
    m_pSkeleton = skeleton ? skeleton : info->m_pSkeleton.Get();
    m_paramCount = info->m_paramNames.GetCount();
    m_eventCount = info->m_eventNames.GetCount();
    // One byte per eight events and one to spare: 8 events take 2 bytes, none take 1.
    m_markedEventBytes = m_eventCount / 8 + 1;
    m_pParamValues = AnimAlloc<float>("AnimCommonInfo:m_pParamValues", m_paramCount);
    m_pEventCallbacks = AnimAlloc<CallbackList>("AnimCommonInfo:m_pEventCallbacks", m_eventCount);
    for (CallbackList& callbacks : std::span(m_pEventCallbacks, m_eventCount))
        callbacks.Init("AnimCommonInfo::Callbacks_LST", AnimMgr::Heap, 8);
    m_pMarkedEventBits = AnimAlloc<std::uint8_t>("AnimCommonInfo::m_pMarkedEventBits", m_markedEventBytes);
}

void AnimCommonInfo::Term()
{
    for (CallbackList& callbacks : std::span(m_pEventCallbacks, m_eventCount))
        callbacks.Reset();
    AnimFree(m_pParamValues);
    AnimFree(m_pEventCallbacks);
    AnimFree(m_pMarkedEventBits);
}

static bool IsIndex(int index, int count)
{
    return index >= 0 && index < count;
}

// Not while a list is being walked.
static void UnlinkRemovedCallbacks(AnimCommonInfo* info)
{
    // The flag is only taken once nothing fires, so a removal inside a callback waits for the
    // outermost FireEvent.
    if (info->m_firingDepth > 0 || !std::exchange(info->m_hasRemovedCallbacks, false))
        return;
    for (CallbackList& callbacks : std::span(info->m_pEventCallbacks, info->m_eventCount))
        for (AnimCommonInfo::AnimEventCallback& entry : callbacks)
            if (!entry.m_pfnCallback)
                callbacks.Remove(&entry);
}

void AnimCommonInfo::AddEventCallback(const char* event, EventCallback callback, void* userData)
{
    if (const int index = m_pInfo->m_eventNames.Find(event); IsIndex(index, m_eventCount))
        m_pEventCallbacks[index].PushBack({ callback, userData });
}

int AnimCommonInfo::RemoveEventCallback(const char* event, EventCallback callback)
{
    const int index = m_pInfo->m_eventNames.Find(event);
    if (!IsIndex(index, m_eventCount))
        return -1;
    // Entries are emptied, not unlinked, because a callback may remove itself while FireEvent
    // stands on its entry. Each entry with this function goes, whatever its user data, and the
    // event's index comes back even if there was none.
    for (AnimEventCallback& entry : m_pEventCallbacks[index])
        if (entry.m_pfnCallback == callback)
            entry.m_pfnCallback = nullptr;
    m_hasRemovedCallbacks = true;
    UnlinkRemovedCallbacks(this);
    return index;
}

float AnimCommonInfo::GetParam(int index) const
{
    return IsIndex(index, m_paramCount) ? m_pParamValues[index] : 0;
}

bool AnimCommonInfo::IsParamSet(int index) const
{
    // Looks at the bits, not the number, so -0.0 counts as set; an index out of range counts as
    // unset.
    return std::bit_cast<std::uint32_t>(GetParam(index)) != 0;
}

void AnimCommonInfo::ClearParams()
{
    std::fill_n(m_pParamValues, m_paramCount, 0.0f);
}

void AnimCommonInfo::FireEvent(int event, int value, const char* animation)
{
    if (!IsIndex(event, m_eventCount))
        return;
    const char* const valueText = value < 0 ? nullptr : m_pInfo->m_valueNames.GetText(value);
    CallbackList& callbacks = m_pEventCallbacks[event];
    ++m_firingDepth;
    // The next one is looked up after each call, which may have added it.
    for (AnimEventCallback* entry = callbacks.GetFirst(); entry; entry = callbacks.GetNext(entry))
        if (entry->m_pfnCallback)
            entry->m_pfnCallback(entry->m_pUserData, valueText, animation);
    --m_firingDepth;
    UnlinkRemovedCallbacks(this);
}

// Marking an event twice before it is fired leaves one bit and so one firing; an index out of
// range is ignored.
void AnimCommonInfo::MarkEvent(int event)
{
    if (IsIndex(event, m_eventCount))
        m_pMarkedEventBits[event / 8] |= 1 << event % 8;
}

void AnimCommonInfo::FireMarkedEvents()
{
    // The byte is emptied before its events fire, so one marked again by a callback is not lost. A
    // byte 1 of binary 101 fires event 8, then event 10.
    for (int byte = 0; byte < m_markedEventBytes; ++byte)
        for (unsigned bits = std::exchange(m_pMarkedEventBits[byte], 0); bits != 0; bits &= bits - 1)
            FireEvent(8 * byte + std::countr_zero(bits), -1, nullptr);
}
