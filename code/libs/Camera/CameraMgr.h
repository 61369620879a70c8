#pragma once

#include "Base/Math.h"

struct NamedData;

// Chooses the camera that the scene is seen through, and places the render camera. Main thread only.
class CameraMgr
{
public:
    static void Init(); // with the mission's other managers
    static void Shutdown();
    // Finds the screens of the health bars, once.
    static void CreateHud();

    static void Update();
    static void BroadcastLiveformUpdate(NamedData* node);

    // Null without an active camera.
    static const Matrix44* GetActiveCameraMatrix();
};
