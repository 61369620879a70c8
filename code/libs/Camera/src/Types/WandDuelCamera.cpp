#include "Camera/WandDuelCamera.h"

#include "Camera/src/Aiming.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "GameUtils/DebugShapes.h"
#include "gfx/GfxFont.h"

#include <algorithm>

namespace
{
void PrintVector(int line, const char* label, const Vec3& v)
{
    PlaceDebugText(200, 30 + 16 * line, 0xFFC8C8C8, 14);
    GfxFont::Printf("%s (%0.2f, %0.2f, %0.2f)", label, v.x, v.y, v.z);
}
}

bool WandDuelCamera::Create(const NamedData* node, GDBHandle* out)
{
    WandDuelCamera* const camera =
        AllocCamera<WandDuelCamera>(node, "Entity:WandDuelCamera", CAMERA_WAND_DUEL);
    CameraInterface& callbacks = camera->m_interface;
    callbacks.m_pFov = &camera->m_fov;
    callbacks.m_pfnUpdate = CallCamera<&WandDuelCamera::Update>;
    callbacks.m_pfnOnActivate = NullFunc;
    return FinishCamera(camera, out);
}

void WandDuelCamera::Update()
{
    float roll = 0;
    if (const BezierSpline* spline = m_useSpline ? m_spline.Get() : nullptr)
    {
        SplinePos place;
        spline->GetPositionOnSpline(std::clamp(m_splineDistance, 0.0f, 1.0f), &place);
        m_position = place.m_point;
        if (spline->GetNodeUserData(&place))
            roll = place.m_userValue;
    }
    const Vec3 up = GetRolledUp(roll);
    m_matrix = MakeView(m_position, m_lookAt - m_position, up);
    UpdateHealthBars();

    if (!g_cameraSwitches.m_debugText)
        return;
    PrintVector(0, "Camera Pos", m_position);
    PrintVector(1, "Target Pos", m_lookAt);
    PrintVector(2, "Up Axis", up);
}
