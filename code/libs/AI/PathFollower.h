#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "GameDB/EntityRef.h"

#include <cstdint>

struct Path;

enum class PathType : std::int32_t
{
    PingPong,
    Looping,
    OneWay,
};

// "LoopingPath", "OneWayPath"; anything else is "PingPongPath".
PathType ParsePathType(const NameKey& text);

enum class PathStartDirection : std::int32_t
{
    ByFacing,
    Forwards,
    Backwards,
};

enum class PathFollowResult : std::int32_t
{
    Moved,
    Turned,  // at an end of a ping-pong path, or after the wait there
    Waiting, // or paused
    Ended,   // of a one-way path
};

// Walks a character along a path entity, at an offset of his own so that several do not go in single file.
// It gives the placement; the owner takes what he wants of it. A path that is missing ends the program.
// Waits run on the game clock, unscaled. Main thread only.
struct PathFollower
{
    const Matrix44* m_pOwnerTransform = nullptr;
    EntityRef<Path> m_path;
    PathType m_pathType = PathType::PingPong;
    PathStartDirection m_startDirection = PathStartDirection::ByFacing;
    bool m_keepDirection = false; // Start then takes m_keptDirection
    std::int32_t m_keptDirection = 0;
    bool m_uprightMode = false; // the placement does not lean with the path
    bool m_started = false;
    bool m_paused = false;

    bool m_waitEnabled = true; // at the points that have a pause
    bool m_canWait = true;     // once for each
    bool m_waiting = false;
    bool m_waitAtTurn = false;
    float m_waitEndTime = 0;

    std::int32_t m_nextIndex = -1; // the point walked towards
    std::int32_t m_direction = 1;  // along the indices
    Vec3 m_offset = {};            // in the axes of each point
    Vec3 m_startPosition = {};
    Vec3 m_startForward = {};
    Vec3 m_position = {}; // on the straight line between the points; the placement lies on a curve over it
    Vec3 m_previousNode = {};
    Vec3 m_previousTangent = {};
    Quat m_previousRotation = QuatIdentity;
    Vec3 m_travelDirection = {};

    void Init(const Matrix44* ownerTransform) { *this = { .m_pOwnerTransform = ownerTransform }; }
    void SetPath(PathType type, PathStartDirection startDirection, bool upright, const GDBHandle& path);
    // From where the owner stands, towards the point after the nearest one.
    void Start();

    // Goes on by a distance. The placement stays untouched when he does not move; at the end of a one-way
    // path only its translation is written. The end of a wait is noticed only by a call with a distance.
    PathFollowResult Update(float distance, Matrix44* placement);

    bool IsWaiting() const;       // by the clock, for owners who take no step meanwhile
    float GetSpeedFactor() const; // the path's progress at his place, from 0 to 1
    void DebugDraw() const;

private:
    const Path& GetPath() const;
    int NextIndex(const Path& path, int index, std::int32_t* direction) const;
    int ChooseStartDirection(const Path& path, int index) const;
    Vec3 GetOffsetPoint(const Path& path, int index) const;
    void StartWait(float seconds, bool atTurn);
    PathFollowResult PassPoints(const Path& path, float* distance);
    float GetShareOfLeg(const Path& path) const;
    void EvaluateCurve(const Path& path, Matrix44* placement);
};
