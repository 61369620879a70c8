#pragma once

#include "Base/PooledList.h"
#include "Camera/CameraInterface.h"

struct CameraTypeInfo
{
    const char* m_pName;
    std::int32_t m_priority;
    bool m_isCinematic;
    bool m_fovInDegrees;
};
const CameraTypeInfo& GetCameraTypeInfo(CameraType type);

// The cameras of a location, and how often each is activated.
struct CameraList
{
    PooledList<CameraContext> m_lstAll;
    PooledList<CameraContext*> m_lstActivated; // in the order of their activation

    void Init();
    void Reset();

    template<class Condition>
    CameraContext* Find(Condition condition) // the first, or null
    {
        for (CameraContext& context : m_lstAll)
            if (condition(context))
                return &context;
        return nullptr;
    }
    CameraContext* FindByType(CameraType type);
    CameraContext* FindByHandle(const GDBHandle* handle);

    void Remove(CameraContext* context);
    void AddReference(CameraContext* context);
    void ReleaseReference(CameraContext* context);

    // Of equals the current one stays, else the one that was activated first. Null when none is activated.
    CameraContext* ChooseBest(CameraContext* current);

private:
    void Unlist(CameraContext* context);
};
