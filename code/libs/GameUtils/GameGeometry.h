#pragma once

#include "Base/Math.h"

#include <span>

struct AnimObj;
struct GDBHandle;
struct OrientedBox;
struct PlayerContext;

// Small questions about places and directions that many parts of the game ask. Main thread only.

enum class Quadrant : std::int32_t
{
    Back,
    Front,
    Right,
    Left,
};
// Of a frame's own axes; a diagonal counts as a side.
Quadrant GetDirectionQuadrant(const Vec3& direction, const Matrix44& frame);

// About its own vertical: its place stays.
Matrix44 TurnHalfRound(Matrix44 matrix);

// The player of that number; false, and no handle, when there is none.
bool GetCharacterHandle(GDBHandle* out, int number);
const Matrix44* GetPlayerMatrix(const PlayerContext& context); // null without a player

// Of the active camera. Without one: false, and the identity.
bool IsPointInPlayerView(const Vec3& point); // within a cone as wide as the view
Matrix44 GetPlayerFlatOrientation();

// A bone that does not exist ends the program.
Matrix44 GetBoneWorldMatrix(const AnimObj& character, int bone);

// A random point at that distance. False when anything static is as near.
bool PickRandomNearbyPosition(Vec3* out, const Vec3& centre, float radius);
// By the hero's body.
bool IsAnyBoxBlocked(std::span<const OrientedBox> boxes);

// Two points, each with four values of its owner's.
struct PointPairRecord
{
    Vec3 m_second;
    Vec3 m_first;
    Vec4 m_secondValues;
    Vec4 m_firstValues;
    float m_value;
};
constexpr PointPairRecord FillPointPairRecord(const Vec4& firstValues, const Vec4& secondValues,
                                              const Vec3& first, const Vec3& second, float value)
{
    return { second, first, secondValues, firstValues, value };
}
