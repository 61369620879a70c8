#pragma once

#include "Base/Math.h"

// The hero's tests for a wall to lean on. Main thread.

// Three level rays side by side.
struct CoverProbe
{
    Vec3 m_position;  // where the middle one starts
    Vec3 m_direction; // towards the wall
    float m_length;
    float m_halfWidth; // between the middle ray and the others
    std::int32_t m_cell;
};

// Live tweaks.
struct CoverTweaks
{
    bool m_drawProbes = false;
    bool m_drawHits = false;
    float m_probeHeight = 1.6f; // above the position, in CheckCoverAtPosition
    float m_coverHeight = 0.8f; // of its reference point
};
extern CoverTweaks g_coverTweaks;
void InitCoverTweaks();

enum class CoverRayMode
{
    Solid,   // passes all that shots or bodies pass
    Bodily,  // passes only what bodies pass
    Leaning, // as that, and tells of what shots pass
};

struct CoverRayHit
{
    Vec3 m_point;
    Vec3 m_normal;
    bool m_passesShots; // and so hides nobody
};
bool CoverRayProbe(const Vec3& start, const Vec3& ray, int cell, CoverRayMode mode, CoverRayHit* out);

enum class CoverStatus : std::int32_t
{
    Forbidden = 0, // by a region
    Missed = 1,
    NotInLine = 3,
    NotAWall = 4,
    Crooked = 5,
    PassesShots = 6,
    Usable = 7,
};

struct CoverSurface
{
    Vec3 m_point = {};
    Vec3 m_normal = {}; // level, away from the wall
    Vec3 m_side = {};   // along it
};
// Fills `out` for usable cover, and its point for forbidden cover. With `checkFacing` the wall must be flat
// on one side at least. It may lean by so many degrees.
CoverStatus EvaluateCoverPosition(const CoverProbe& probe, CoverSurface* out, bool checkFacing,
                                  float tolerance = 55);

enum class CoverMove : std::int32_t
{
    None = 0, // the cover is lost
    Continues = 1,
    Blocked = 2,
};
// Whether the cover that one leans on goes on at the probe's position, which is that of the feet. Where it
// does, `cover` follows it.
CoverMove CheckCoverAtPosition(const CoverProbe& probe, CoverSurface* cover, bool checkFacing);

// Whether all three rays meet something that a body cannot pass.
bool CheckCoverClearance(const CoverProbe& probe);

struct CoverProbeResult
{
    struct Ray
    {
        bool m_found;
        Vec3 m_point;
    };

    std::int32_t m_hitCount;
    Ray m_left; // at minus (direction x up): on the right hand of one who faces the wall
    Ray m_centre;
    Ray m_right;
};
// Without `up`, that of the balcony around the position or the world's.
CoverProbeResult ProbeCoverPoint(const CoverProbe& probe, const Vec3* up = nullptr);

// A place at a wall, as the hero keeps it.
struct CoverPoint
{
    Vec3 m_facing = {};
    Vec3 m_side = {};
    Vec3 m_cornerA = {};
    Vec3 m_cornerB = {};
    std::int32_t m_kind = 2;
    Vec3 m_position = {};
};
CoverPoint MakeCoverPoint(const Vec3& position, const Vec3& direction, float width, float height, int kind);

bool IsPointInNoCoverRegion(const Vec3& point);
bool IsPointInNoCoverRegionAI(const Vec3& point);
