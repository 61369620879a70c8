#pragma once

#include "Base/PooledList.h"
#include "Nav/GameCoverPoint.h"
#include "Nav/NavData.h"

#include <span>

// Makes cover points from a grid and rays: for cover regions, and for the tools that write "COVER:" blocks.
// Angles are degrees. Main thread, or the loading thread while a location is loaded.

struct PolySoup;

// The values given here are those of a cover region.
struct GameCoverCreationContext
{
    PooledList<GameCoverPoint>* m_pOutput = nullptr;
    const NavData* m_pGrid = nullptr;
    const PolySoup* m_pCollisionObject = nullptr; // what the default ray cast tests
    std::uint32_t m_angleSamples = 6;             // twice as many directions are tried, and so many kept
    float m_nearRadius = 0.5f;                    // no second point within it
    float m_probeLength = 1.5f;
    std::uint32_t m_heightSamples = 1;
    bool m_singleRay = true; // else three side by side
    bool m_groundMustFaceUp = false;
    float m_maxGroundDistance = -1;  // negative: any
    bool m_keepCellPosition = false; // the point stands where the probes start, not at the wall
    bool m_stopAtFirst = true;
    float m_verticalTolerance = 15;
};

// Whoever replaces them puts the former ones back before he returns.
struct GameCoverCallbacks
{
    // Both outputs may be null.
    using RayCast = bool (*)(const GameCoverCreationContext& context, const Vec3& origin, const Vec3& ray,
                             Vec3* normal, Vec3* hit);
    using Reject = bool (*)(const GameCoverCreationContext& context, const Vec3& position, float radius);

    RayCast m_pfnRayCast;
    RayCast m_pfnGroundRayCast;  // null: the cell's own height is the ground
    Reject m_pfnRejectCandidate; // of a cell, before any ray; may be null
    Reject m_pfnRejectPoint;     // of the point found; may be null
};
extern GameCoverCallbacks g_coverCallbacks;

struct GameCoverSettings
{
    float m_lowProbeHeight = 0.8f;
    float m_highProbeHeight = 1.35f;
    float m_probeHalfWidth = 0.25f;
    float m_openSideLowProbeLength = 1;
    std::int32_t m_traceIndex = -1; // the making of this point, counted from the program's start, is traced
};
extern GameCoverSettings g_coverSettings;

enum class WallProbeResult : std::int32_t
{
    NoIntersect = 1,
    NotAllIntersect = 2,
    NotAlignedRays = 3,
    NotVertical = 4,
    NotAlignedNormals = 5,
    Valid = 7,
};

struct CoverWall
{
    Vec3 m_hit;
    Vec3 m_normal; // level
    Vec3 m_tangent;
    CoverType m_type = CoverType::Low;
    std::int32_t m_openSides = 0;
};

// The probes. Directions are level.
class GameCoverSys
{
public:
    // Tries the directions that lie at those offsets from the given one; that one alone without offsets.
    static bool FindCoverAtHeight(const Vec3& direction, const GameCoverCreationContext& context,
                                  const Vec3& base, float height, float probeLength,
                                  std::span<const float> offsets, float wallOffset, GameCoverPoint* out);

    // Fills the hit, normal and tangent of a valid wall.
    static WallProbeResult ProbeWall(const Vec3& direction, const Vec3& start,
                                     const GameCoverCreationContext& context, float length, float halfWidth,
                                     CoverWall* out);
    // Gives a wall found at the low height its type. False when something else stands at the high one.
    static bool ProbeHighCover(const Vec3& base, const GameCoverCreationContext& context,
                               const Vec3& direction, float length, float halfWidth, CoverWall* wall);
    // CoverOpenSides: where one can step out and see past the wall.
    static int ProbeOpenSides(const Vec3& base, const GameCoverCreationContext& context,
                              const Vec3& direction, float sideOffset, float length);
    static void FillCoverPoint(const CoverWall& wall, float wallOffset, const Vec3& base,
                               GameCoverPoint* out);

    static bool IsWallVertical(const Vec3& normal, float tolerance = 55);
    // Whether the cosine of the angle at b lies above the threshold.
    static bool ArePointsAligned(const Vec3& a, const Vec3& b, const Vec3& c, float threshold);

    static bool DefaultRayCast(const GameCoverCreationContext& context, const Vec3& origin, const Vec3& ray,
                               Vec3* normal, Vec3* hit);
};

// What was tried for the point of GameCoverSettings::m_traceIndex.
struct GameCoverTrace
{
    PooledList<float> m_lstAngleOffsets;
    PooledList<Vec3> m_lstIntersections;
    PooledList<Vec3> m_lstInvalidIntersections;
    PooledList<Vec3> m_lstAngleTestPositions;
    float m_baseAngle;
    Vec3 m_base;
    Vec3 m_facingPoint;
};

class GameCoverCreation
{
public:
    // Of a free cell with a blocked one on one side and a free one on the other: the blocked one.
    static bool FindFacingCell(const GameCoverCreationContext& context, NavCell cell, NavCell* facing);
    // The point as it is stored in the context's output; null when the cell has no low cover.
    static GameCoverPoint* CreateCoverPoint(const GameCoverCreationContext& context, NavCell cell,
                                            NavCell facing);
    // Both steps for every cell of a rectangle, its corners included. The points know their cells.
    static void CreateCoverPoints(const GameCoverCreationContext& context, NavCell first, NavCell last);

    // The nearest hit of three rays close together, so that a crack in the floor is not fallen through.
    static bool FindGround(const GameCoverCreationContext& context, const Vec3& reference, const Vec3& start,
                           const Vec3& ray, Vec3* out);
    static bool IsNearExistingPoint(const GameCoverCreationContext& context, const Vec3& position,
                                    float radius);

    static int GetCreationCount();

    // Nothing is traced outside these two: the lists lie in the mission heap.
    static void InitDebugLists();
    static void TermDebugLists();
    static GameCoverTrace& GetTrace();
    static bool IsTracing();
};
