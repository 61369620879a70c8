/*
 * Gives a region its volume: picks the shape and axes, tests points and paths against it, measures
 * the distances to its faces and draws it. m_size holds full extents, which are halved before use
 * in most places. SetShape must run before the tests, since they read the m_shape and m_axes that
 * it stores. The tests use m_axes, while ToLocal and GetFaceDistances use the axes of the world
 * matrix; the two can differ for a cylinder.
 */
#include "Base/Log.h"
#include "GameUtils/DebugShapes.h"
#include "Physics/Intersect.h"
#include "Region/BaseRegion.h"
#include "gfx/GfxUtils.h"

#include <cmath>
#include <iterator>

namespace
{
// The names must stand in the order of the enumerators, because the index becomes the value. The
// assertion checks only their number. A name that is not found ends at Unknown.
RegionShapeType ParseShape(const NameKey& name)
{
    constexpr const char* Names[] = { "Line", "Box", "Sphere", "Cylinder", "Exclude" };
    static_assert(std::size(Names) == static_cast<int>(RegionShapeType::Unknown));
    int shape = 0;
    while (shape < std::ssize(Names) && name != Names[shape])
        ++shape;
    return static_cast<RegionShapeType>(shape);
}

// Levels are built around this reading of a cylinder's rotation: by its Euler angles, in a frame whose y and
// z are swapped. It stays upright under a turn about the vertical; a tilt is not that of a box.
void SetCylinderAxes(const Quat& q, Vec3 axes[3])
{
    constexpr float GimbalLock = 1.9073486e-6f;
    const float lengthSquared = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    // Dividing by the squared length makes a quaternion that is not of unit length give the same
    // angles. One of zero length gives s = 0, thus no rotation.
    const float s = lengthSquared > 0 ? 2 / lengthSquared : 0;
    const float x = 1 - s * (q.y * q.y + q.z * q.z);
    const float y = s * (q.w * q.z + q.x * q.y);
    const float level = std::hypot(x, y);
    // Here yaw and roll turn about the same line and cannot be told apart, so yaw is set to 0 and
    // roll takes the whole turn.
    const bool locked = level <= GimbalLock;

    const float yaw = locked ? 0 : std::atan2(y, x);
    // A turn of 30 degrees about y gives yaw 0, roll 0 and pitch 30. Pitch is passed as the angle
    // about z, which becomes the vertical when the axes are swapped back.
    const float pitch = std::atan2(-s * (q.x * q.z - q.w * q.y), level);
    const float roll = locked ? std::atan2(-s * (q.y * q.z - q.w * q.x), 1 - s * (q.x * q.x + q.z * q.z))
                              : std::atan2(s * (q.y * q.z + q.w * q.x), 1 - s * (q.x * q.x + q.y * q.y));
    Matrix44 frame = MatrixIdentity;
    MatrixSetRotationXYZ(&frame, roll, yaw, pitch);
    // Swaps y and z within a row; the rows 1 and 2 change places below as well. The two swaps
    // together keep the handedness.
    const auto swapped = [&](int row) { return Vec3{ frame.m[row][0], frame.m[row][2], frame.m[row][1] }; };
    axes[0] = swapped(0);
    axes[1] = swapped(2);
    axes[2] = swapped(1);
}

Matrix33 GetAxes(const BaseRegion& region)
{
    return { region.m_axes[0], region.m_axes[1], region.m_axes[2] };
}

// A ring around the shape's second axis.
void DrawRing(const BaseRegion& region, float height, float radiusX, float radiusZ)
{
    constexpr int Segments = 16;
    DebugDrawRing(region.GetPosition() + region.m_axes[1] * height, region.m_axes[0] * radiusX,
                  region.m_axes[2] * radiusZ, Segments, region.m_colour);
}

void DrawOutline(const BaseRegion& region)
{
    constexpr int Latitudes = 8;
    const Vec3 half = region.m_size * 0.5f;
    if (region.m_shape == RegionShapeType::Box)
        GfxUtils::DrawBoxLocked({}, half, region.m_colour, &region.m_worldMatrix);
    else if (region.m_shape == RegionShapeType::Cylinder)
        for (const float height : { -half.y, 0.0f, half.y })
            DrawRing(region, height, half.x, half.x);
    else if (region.m_shape == RegionShapeType::Sphere)
        for (int step = 1; step < Latitudes; ++step)
        {
            // Seven rings, without the poles, where the radius would be 0. Step 4 is the equator:
            // height 0 and full radii.
            const float angle = Pi * step / Latitudes;
            DrawRing(region, half.y * std::cos(angle), half.x * std::sin(angle), half.z * std::sin(angle));
        }
}

void DrawFill(const BaseRegion& region)
{
    // Keeps the low 24 bits and replaces the top byte: 0xFF112233 becomes 0x80112233.
    const std::uint32_t colour = (region.m_colour & 0x00FFFFFF) | 0x80000000;
    const Vec3 half = region.m_size * 0.5f;
    GfxDebugDraw debug;
    if (region.m_shape == RegionShapeType::Box)
        debug->DrawBox({}, half, colour, true, &region.m_worldMatrix);
    else if (region.m_shape == RegionShapeType::Sphere)
        debug->DrawSphere(region.GetPosition(), half.x, colour);
    else if (region.m_shape == RegionShapeType::Cylinder)
    {
        // The wall is drawn along z, from its base.
        Matrix44 base = MatrixIdentity;
        // Rotating the order of the axes, not swapping two, puts the cylinder's own axis on z and
        // keeps the handedness.
        base.SetRow(0, region.m_axes[2]);
        base.SetRow(1, region.m_axes[0]);
        base.SetRow(2, region.m_axes[1]);
        base.SetTranslation(region.GetPosition() - region.m_axes[1] * half.y);
        debug->DrawCylinderWallTris(half.x, region.m_size.y, colour, false, &base);
    }
}
}

void BaseRegion::SetShape(const NameKey& shape)
{
    // m_rotation and m_worldMatrix must be set by now. The axes are copies, so a later turn of the
    // region needs another call.
    m_shape = ParseShape(shape);
    if (m_shape == RegionShapeType::Cylinder)
        SetCylinderAxes(m_rotation, m_axes);
    else
        for (int axis = 0; axis < 3; ++axis)
            m_axes[axis] = m_worldMatrix.GetRow(axis);
}

Vec3 BaseRegion::ToLocal(const Vec3& point) const
{
    return Matrix33::AxesOf(m_worldMatrix).Project(point - GetPosition());
}

bool BaseRegion::ContainsPoint(const Vec3& point) const
{
    // The shapes are symmetric about their centre, so with absolute values one comparison per axis
    // covers both sides.
    const Vec3 p = GetAxes(*this).Project(point - GetPosition()).Abs();
    const Vec3 half = m_size * 0.5f;
    switch (m_shape)
    {
    case RegionShapeType::Box:
        return p.x <= half.x && p.y <= half.y && p.z <= half.z;
    case RegionShapeType::Sphere:
        // Scales the ellipsoid to a unit sphere: with half extents 2, 1, 2 the offset 1, 0.5, 0
        // gives 0.25 + 0.25, which is inside. The surface itself is outside, unlike that of the
        // box and cylinder.
        return Vec3{ p.x / half.x, p.y / half.y, p.z / half.z }.LengthSquared() < 1;
    case RegionShapeType::Cylinder:
        // Only m_size.x sets the radius; m_size.z is ignored.
        return p.y <= half.y && p.x * p.x + p.z * p.z <= half.x * half.x;
    default:
        return false;
    }
}

// True when the path enters the region on its way; note that the end comes first. A path that
// starts inside gives false, as its entry lies before the start.
bool BaseRegion::IsPathInRegion(const Vec3& end, const Vec3& start) const
{
    // The ray begins behind the whole shape, to find an entry before the start too; no farther, or a float
    // loses the shape beside the distance.
    const Vec3 centre = GetPosition();
    const Vec3 direction = (end - start).Normalized();
    const float runUp = Distance(centre, start) + m_size.Length() + 1;
    const Vec3 origin = start - direction * runUp;
    const Vec3 half = m_size * 0.5f;

    float distance = 0;
    bool hit = false;
    if (m_shape == RegionShapeType::Box)
        hit = Intersect::RayOBB(origin, direction, { centre, GetAxes(*this), half }, &distance);
    else if (m_shape == RegionShapeType::Cylinder)
        hit = Intersect::RayCylinder(origin, direction, { centre, m_axes[1], half.x, half.y }, &distance);
    else if (m_shape == RegionShapeType::Sphere)
        hit = Intersect::RaySphere(origin, direction, centre, m_size.x, &distance);
    else
        LogHook("IsPathInRegion:: Not implemented for this region type!\n");
    // With a box from 4 to 6 on the way from 0 to 10, the hit lies 4 beyond the run-up, and 4 is
    // within the length of 10.
    return hit && distance > runUp && distance - runUp <= Distance(end, start);
}

RegionShapeType BaseRegion::GetFaceDistances(FaceDistances* out, const Vec3& point) const
{
    // Round shapes are measured by the box around them, with m_size.x as the width. For shapes
    // without faces nothing is written to out.
    Vec3 half = m_size * 0.5f;
    if (m_shape == RegionShapeType::Sphere)
        half.y = half.z = half.x;
    else if (m_shape == RegionShapeType::Cylinder)
        half.z = half.x;
    else if (m_shape != RegionShapeType::Box)
        return m_shape;
    // The high ends of x, y and z come first, then the low ends, so an axis and its opposite are
    // three apart. With a half extent of 5 and the point at 2, they are 3 and 7. A negative
    // distance means the point is beyond that face.
    const Vec3 p = ToLocal(point);
    *out = { half.x - p.x, half.y - p.y, half.z - p.z, half.x + p.x, half.y + p.y, half.z + p.z };
    return m_shape;
}

void BaseRegion::DebugDraw() const
{
    DrawOutline(*this);
    if (!m_inside)
        return;
    DrawFill(*this);
    DebugPrint3D(GetPosition(), "Active Region: %s", m_name.GetText());
}
