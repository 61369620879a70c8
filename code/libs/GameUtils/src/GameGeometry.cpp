/*
 * Answers small geometric questions for game code about directions, the player's view, bone
 * placement and free space. Matrices hold their axes in rows, 0 for right and 2 for forward, and
 * products apply from left to right. Nothing is kept between calls.
 */
#include "GameUtils/GameGeometry.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Physics/PhysIntersect.h"
#include "Player/PlayerMgr.h"

#include <algorithm>
#include <cmath>

Quadrant GetDirectionQuadrant(const Vec3& direction, const Matrix44& frame)
{
    const float forward = direction.Dot(frame.GetRow(2));
    const float right = direction.Dot(frame.GetRow(0));
    // The larger component decides: forward 0.5 and right -0.8 give Left. A tie goes to the sides.
    if (std::fabs(forward) > std::fabs(right))
        return forward >= 0 ? Quadrant::Front : Quadrant::Back;
    return right >= 0 ? Quadrant::Right : Quadrant::Left;
}

bool GetCharacterHandle(GDBHandle* out, int number)
{
    *out = {};
    for (const PlayerMgrNode& player : PlayerMgr::GetPlayers())
        if (player.m_number == number)
        {
            *out = *player.m_pHandle;
            return true;
        }
    return false;
}

const Matrix44* GetPlayerMatrix(const PlayerContext& context)
{
    if (!context.m_pPlayer)
        return nullptr;
    // The pointer leads into the context or its player and is good only as long as they are.
    return context.m_override ? &context.m_matrix : &context.m_pPlayer->m_worldMatrix;
}

bool IsPointInPlayerView(const Vec3& point)
{
    const Matrix44* camera = CameraMgr::GetActiveCameraMatrix();
    if (!camera)
        return false;
    const Vec3 toPoint = point - camera->GetTranslation();
    // The view is taken as a cone with half the field of view around the camera's axis. Scaling
    // the cosine by the length avoids a division, and a point exactly at the camera compares 0 > 0
    // and is not in view.
    const float cosine = std::cos(CameraMgr::GetActiveCameraFov() / 2);
    return toPoint.Dot(camera->GetRow(2)) > cosine * toPoint.Length();
}

Matrix44 GetPlayerFlatOrientation()
{
    Matrix44 orientation = MatrixIdentity;
    if (const Matrix44* camera = CameraMgr::GetActiveCameraMatrix())
        for (const int row : { 0, 2 })
            orientation.SetRow(row, Flattened(camera->GetRow(row)).Normalized());
    return orientation;
}

Matrix44 GetBoneWorldMatrix(const AnimObj& character, int bone)
{
    Matrix44 pose = MatrixIdentity;
    character.GetBoneMatrix(&pose, bone);
    return pose * character.m_worldMatrix;
}

bool PickRandomNearbyPosition(Vec3* out, const Vec3& centre, float radius)
{
    VolumeQueryResult result;
    // The whole sphere is tested before an angle is drawn, so there is no retry; on failure the
    // output is untouched.
    if (PhysIntersect::SphereQueryType(&result, PHYS_STATIC, centre, radius))
        return false;
    const float yaw = RandFloat(0, 360);
    const float pitch = RandFloat(0, 360);
    *out = PointAtAngles(centre, radius, yaw, pitch);
    return true;
}

bool IsAnyBoxBlocked(std::span<const OrientedBox> boxes)
{
    VolumeQueryResult result;
    // Stops at the first blocked box; an empty span gives false.
    return std::ranges::any_of(boxes,
                               [&](const OrientedBox& box) {
                                   return PhysIntersect::BoxQueryType(&result, PHYS_BVH, box, COLLISION_HERO);
                               });
}

Matrix44 TurnHalfRound(Matrix44 matrix)
{
    // Negating two axes turns the matrix by 180 degrees about row 1 and keeps its handedness; the
    // translation stays.
    matrix.SetRow(0, -matrix.GetRow(0));
    matrix.SetRow(2, -matrix.GetRow(2));
    return matrix;
}
