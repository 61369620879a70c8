#pragma once

#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "Physics/SpPortalMgr.h"

// What all types of cameras do alike. A record has Kind, m_handle, m_interface and m_matrix. Cameras are
// entities, but take no part in the entities' passes.

template<class Camera>
void TerminateCamera(void* data)
{
    Camera* const camera = static_cast<Camera*>(data);
    CameraMgr::RemoveCamera(&camera->m_handle);
    GameDB::Remove(&camera->m_handle);
    MemMgr::Free(camera, HEAP_MISSION);
}

// The first step of Create. The caller fills the rest of the interface.
template<class Camera>
Camera* AllocCamera(const NamedData* node, const char* tag, CameraType type,
                    GameDB::TerminateFunction terminate = TerminateCamera<Camera>)
{
    Camera* const camera = AllocEntity<Camera>(tag);
    EntityFactory::AddEntity(node, camera, &camera->m_handle, Camera::Kind, terminate);
    camera->m_interface = {
        .m_type = type, .m_pHandle = &camera->m_handle, .m_pOwner = camera, .m_pMatrix = &camera->m_matrix
    };
    return camera;
}

// The last step of Create, whose result this is.
template<class Camera>
bool FinishCamera(Camera* camera, GDBHandle* out, int cell = CELL_OUTSIDE)
{
    SpPortalMgr::AddObject(&camera->m_handle, cell, camera->m_matrix);
    CameraMgr::AddCamera(&camera->m_handle, &camera->m_interface);
    if (out)
        *out = camera->m_handle;
    return true;
}

// A member function as a callback of the interface.
template<auto Method, class... Arguments>
void CallCamera(void* owner, Arguments... arguments)
{
    [&]<class Camera>(void (Camera::*method)(Arguments...))
    { (static_cast<Camera*>(owner)->*method)(arguments...); }(Method);
}

inline float ReadAngle(const NamedData& node, const char* key)
{
    return node.GetFloat(key) * DegreesToRadians;
}
