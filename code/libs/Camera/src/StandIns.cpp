// Bodies for what others call already, until the cameras are here.
#include "Camera/CameraMgr.h"

void CameraMgr::Init() {}
void CameraMgr::Shutdown() {}
void CameraMgr::CreateHud() {}
void CameraMgr::Update() {}
void CameraMgr::BroadcastLiveformUpdate(NamedData*) {}
const Matrix44* CameraMgr::GetActiveCameraMatrix()
{
    return nullptr;
}
