/*
 * Holds the geometry that the cameras share: angles between directions, view matrices and the
 * corners of the near plane. Angles are in radians except for the roll, which is given in degrees.
 * Views keep right, up and forward in rows 0 to 2.
 */
#include "Camera/src/CameraMath.h"

#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"

#include <cmath>

namespace
{
constexpr float TinySquared = 1e-10f;
}

float CosineEase(float x)
{
    return (1 - std::cos(x * Pi)) / 2;
}

// From { 0, 0, 1 } to { 1, 0, 0 } the cross product has y = 1 and the dot product is 0, which
// gives a quarter turn.
float GetYawBetween(const Vec3& from, const Vec3& to)
{
    return std::atan2(from.Cross(to).y, Flattened(from).Dot(to));
}

float GetElevation(const Vec3& v)
{
    return std::atan2(v.y, Flattened(v).Length());
}

Matrix44 MakeView(const Vec3& position, const Vec3& forward, const Vec3& up)
{
    const Vec3 ahead = forward.Normalized();
    const Vec3 side = up.Cross(ahead);
    // Looking straight along up leaves no side to normalize, so the x axis stands in.
    const Vec3 right = side.LengthSquared() > TinySquared ? side.Normalized() : Vec3{ 1, 0, 0 };
    Matrix44 view = MatrixIdentity;
    view.SetRow(0, right);
    view.SetRow(1, ahead.Cross(right));
    view.SetRow(2, ahead);
    view.SetTranslation(position);
    return view;
}

Vec3 GetRolledUp(float degrees)
{
    return { -std::sin(degrees * DegreesToRadians), std::cos(degrees * DegreesToRadians), 0 };
}

std::array<Vec3, 4> GetNearPlaneCorners(const Vec3& forward, float fov)
{
    constexpr float Margin = 1.1f;
    const Matrix44 view = MakeView({}, forward);
    const float z = RenderMgr::GetSettings().m_cameraNear;
    const float x = std::tan(fov / 2) * z * Margin;
    const float y = x / Gfx::GetAspectRatio();
    return { view.TransformDirection({ -x, y, z }), view.TransformDirection({ x, y, z }),
             view.TransformDirection({ x, -y, z }), view.TransformDirection({ -x, -y, z }) };
}
