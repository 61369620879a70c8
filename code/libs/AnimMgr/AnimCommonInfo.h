#pragma once

#include <cstdint>

struct AnimMgrInfo;
struct Skeleton;

// What the move trees of one animation object share: parameters that the game writes each frame, and events
// that the animations send back.
struct AnimCommonInfo
{
    // Texts are null for an event without a value.
    using EventCallback = void (*)(void* userData, const char* value, const char* event);

    AnimMgrInfo* m_pInfo;
    Skeleton* m_pSkeleton;
    float* m_pParamValues; // cleared after each update of the object

    // Nothing for a name that the animations do not know.
    void AddEventCallback(const char* event, EventCallback callback, void* userData);
    // Every registration of that callback; -1 for an unknown name.
    int RemoveEventCallback(const char* event, EventCallback callback);
};
