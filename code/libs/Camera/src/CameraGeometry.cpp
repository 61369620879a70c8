/*
 * Shakes a view, tests whether something cuts into its near plane, and converts between screen and
 * world. A view matrix leads from the camera's space to the world, so offsets to the right, up and
 * forward go through TransformPoint. ApplyShake changes the view it is given and remembers the
 * side of the last swing between calls, for whichever shake comes next.
 */
#include "Camera/CameraMgr.h"

#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraMath.h"
#include "GameSys/GameTimer.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/Gfx.h"

#include <cmath>
#include <utility>

bool CameraMgr::ApplyShake(const CameraShake& shake, Matrix44* view)
{
    constexpr float MetresPerRadian = 7;
    static bool s_swingsBack = true;

    const float now = g_gameClock.m_totalSeconds;
    if (now < shake.m_start || now >= shake.m_end)
        return false;
    // While the clock stands still the shake counts as running, but the view is left as it is.
    if (g_gameClock.m_stepSeconds <= 0)
        return true;

    // Falls from 1 towards 0; the check above rules out an end equal to the start. Halfway
    // through, amplitude 4 at clock scale 1 gives at most 2 degrees.
    const float remaining = (shake.m_end - now) / (shake.m_end - shake.m_start);
    const float strength = remaining * shake.m_amplitude * g_gameClock.m_scale * DegreesToRadians;
    Vec3 angles = Vec3{ RandFloat(0, 1), RandFloat(0, 1), RandFloat(0, 1) } * strength;
    // A view that the player aims with shakes to one side only, and never leaves its place.
    const bool isAiming = IsAimingSplineCameraActive();
    // The side changes with each swing; while the player aims, the flag isn't touched.
    if (!isAiming && std::exchange(s_swingsBack, !s_swingsBack))
        angles = -angles;
    if (!isAiming && shake.m_translate)
    {
        view->SetTranslation(view->TransformPoint(Vec3{ angles.x, angles.y, 0 } * MetresPerRadian));
        return true;
    }
    Matrix44 turn = MatrixIdentity;
    MatrixSetRotationXYZ(&turn, angles.x, angles.y, angles.z);
    // The product also swings the position round the world's origin, so only its rotation is
    // taken.
    MatrixCopyRotation(*view * turn, view);
    return true;
}

bool CameraMgr::IsNearPlaneBlocked(const Vec3& direction, float fov, const Vec3& position)
{
    const std::array<Vec3, 4> corners = GetNearPlaneCorners(direction, fov);
    for (std::size_t i = 0; i < corners.size(); ++i)
    {
        const Vec3 start = position + corners[i];
        // The last corner joins back to the first, which closes the rectangle.
        const Vec3 edge = corners[(i + 1) % corners.size()] - corners[i];
        RayQueryResult hit;
        const bool isBlocked = PhysIntersect::RayTest(&hit, start, edge, CELL_ANY, PHYS_ANY,
                                                      PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE),
                                                      TRIANGLE_NO_BODIES | TRIANGLE_NO_CAMERA);
        if (g_cameraSwitches.m_occlusionRays)
            DrawDebugRay(start, edge, isBlocked ? &hit : nullptr);
        if (isBlocked)
            return true;
    }
    return false;
}

Vec3 CameraMgr::ScreenPointToWorld(const Matrix44& view, const RenderCamera& camera, float x, float y,
                                   float fov, float distance)
{
    const float halfWidth = std::tan(fov / 2) * distance;
    const float halfHeight = halfWidth / camera.m_aspect;
    // Pixels become -1 to 1, with y turned over because it grows downwards: x 1440 of 1920 gives
    // 0.5. With a fov of 90 degrees and distance 10, halfWidth is 10, so the point lies 5 to the
    // right. The distance counts along forward, not along the slanted line.
    return view.TransformPoint({ halfWidth * (2 * x / Gfx::GetBackBufferWidth() - 1),
                                 halfHeight * (1 - 2 * y / Gfx::GetBackBufferHeight()), distance });
}

bool CameraMgr::ProjectToScreen(const Vec3& point, Vec3* out)
{
    const RenderCamera& camera = RenderMgr::GetCamera();
    return WorldToScreen(camera.m_projection, camera.m_view, out, point, false);
}

int CameraMgr::GetCharacterCell(const GDBHandle& character)
{
    return SpPortalMgr::GetObjectCell(&character);
}
