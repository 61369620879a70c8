#pragma once

#include "Base/Math.h"
#include "Physics/Intersect.h"
#include "Region/RegionRecord.h"

#include <array>

// Only boxes, spheres and cylinders contain points.
enum class RegionShapeType : std::int32_t
{
    Line,
    Box,
    Sphere, // an ellipsoid, where its sizes differ
    Cylinder,
    Exclude,
    Unknown,
};

// What a region does about a dash of the hero's that passes through it.
enum class FlitstrideThroughType : std::int32_t
{
    NeverTrigger,
    AlwaysTrigger, // it is entered when the dash ends, and left again
    InterruptAndTrigger,
    DisallowFlitstride,
};

enum class RegionInsideState : std::int32_t
{
    Outside,
    Inside,
    InsideFromWrongSide,
};

// To the faces at +x, +y, +z, -x, -y and -z; positive inside.
using FaceDistances = std::array<float, 6>;

// A volume that watches one entity, its trigger, come and go: the record of every type of region but the
// cover region. Main thread, or the loading thread while a location is loaded.
struct BaseRegion : RegionRecord
{
    Matrix44 m_worldMatrix = MatrixIdentity;
    Quat m_rotation = QuatIdentity;
    Vec3 m_size = { 1, 1, 1 }; // from face to face
    RegionShapeType m_shape = RegionShapeType::Unknown;
    Vec3 m_axes[3] = {}; // of the shape; a cylinder stands along the second
    std::int32_t m_cell = -1;
    std::uint32_t m_colour = 0; // ARGB, in the debug view
    NameKey m_attachedTo;       // whose position it follows; empty: nobody's
    GDBHandle m_attached;

    enum class TriggerSource : std::uint8_t
    {
        Hero,
        Listener,
        Nobody, // until a spawner names its member
        Entity,
    };
    NameKey m_triggeredBy;
    TriggerSource m_triggerSource = TriggerSource::Nobody;
    GDBHandle m_trigger; // of a named entity, once it is found
    Vec3 m_triggerPosition = {};
    Vec3 m_previousTriggerPosition = {};

    bool m_fromRedSideOnly = false; // through its face at +x
    bool m_flipInsideOutside = false;
    bool m_triggerOnce = false; // it rests once it has been left
    bool m_firesAtEntry = true; // else its type says when, with NoteFired
    FlitstrideThroughType m_flitstrideThrough = FlitstrideThroughType::AlwaysTrigger;

    RegionInsideState m_insideState = RegionInsideState::Inside;
    bool m_inside = false;
    bool m_entered = false; // in its last update, as the next
    bool m_left = false;
    bool m_hasLeft = false; // ever
    bool m_passedThrough = false;

    // Both as they were before a dash was tried out.
    RegionInsideState m_insideStateBefore = RegionInsideState::Inside;
    Vec3 m_triggerPositionBefore = {};

    static bool Matches(const GDBEntry& entry); // for EntityRef: a region with a shape

    void Read(const NamedData& node);
    void SetShape(const NameKey& shape);
    void SetTriggeredBy(const NameKey& trigger); // its text is kept by address
    void Update();
    void NoteFired() const; // a region that triggers once is not there again after the next checkpoint
    void BeginDashProbe();
    void EndDashProbe();
    void DebugDraw() const;

    Vec3 GetPosition() const { return m_worldMatrix.GetTranslation(); }
    Vec3 ToLocal(const Vec3& point) const;
    bool IsInside() const { return m_inside; }
    OrientedBox GetBox() const
    {
        return { GetPosition(), { m_axes[0], m_axes[1], m_axes[2] }, m_size * 0.5f };
    }
    bool ContainsPoint(const Vec3& point) const;
    // Whether the way from start to end leads into it. A sphere counts twice as large here.
    bool IsPathInRegion(const Vec3& end, const Vec3& start) const;
    // `out` is untouched for a shape that contains nothing.
    RegionShapeType GetFaceDistances(FaceDistances* out, const Vec3& point) const;
};
