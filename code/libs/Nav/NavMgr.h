#pragma once

#include "Base/PooledList.h"
#include "Nav/NavData.h"
#include "Physics/CollisionTypes.h"

class CommsMessageData;

struct NavRoutePoint
{
    NavData* m_pGrid; // null for a goal that lies off the grids
    Vec3 m_position;
};

// See NavPath::InitNodeList. Reset gives its memory back.
using NavRoute = IndexedPool<NavRoutePoint>;

// The cells that an entity itself blocks.
struct NavGridProjection
{
    std::uint32_t m_entityId;
    NavBlockerMask m_mask;
};

enum class NavDrawMode : std::int32_t
{
    Off,
    Wireframe,
    Solid,
};

struct NavDebugSettings
{
    NavDrawMode m_mode = NavDrawMode::Off; // terrain hides while the grids are shown
    bool m_atCeiling = false;
    std::int32_t m_gridIndex = -1; // -1: all
    std::int32_t m_seedIndex = -1; // whose ways are shown; -1: none
};

// All loaded grids, and routes over them. Main thread, or the loading thread while a location is loaded.
//
// Terrain puts its grids into its portal cell. A query names the cell of its point, or CELL_ANY, and sees the
// grids of that cell and its neighbours, and those that no terrain has claimed.
class NavMgr
{
public:
    static void Init();
    static void Shutdown();
    static void BeginLevel();
    static void EndLevel(); // takes all dynamic blockers away
    static void Update();

    static PooledList<NavData*>& GetGrids(); // in the order of loading

    // The grid with a walkable cell under the point, whose ground lies within the tolerance of it; of several
    // the nearest, else null.
    static NavData* FindNavDataAt(int cell, const Vec3& point, float heightTolerance);
    // Moves the point to the centre of the nearest usable cell, less than 5 away. `gridOut` may be null.
    static bool FindNearestNavPoint(int cell, Vec3* point, NavData** gridOut, bool ignoreDynamic = false);
    static NavData* FindNavDataNear(const Vec3& point, int cell, bool ignoreDynamic = false);

    // Moves both ends onto the grids and adds the cells between them to `out`, unless that is null. The
    // reason of a failure is "StartPt" or "EndPt" (that end is off the grids), "PlotAB" (no way within their
    // one grid), "NoneFound" (no open joins between their grids) or "PlotNavRouteFromAToB" (no way across
    // one of the grids; the legs before it stay in `out`).
    static bool PlotRoute(Vec3* a, int cellA, int cellB, Vec3* b, NavRoute* out,
                          const NavBlockerMask* mask = nullptr, const char** reason = nullptr);

    // No type of entity registers as a user or projects itself onto a grid: these find nothing.
    static void UnregisterUser(std::uint32_t entityId);
    static const NavGridProjection* FindGridProjection(std::uint32_t entityId);

    static NavDebugSettings& GetDebugSettings();
    // A tuning handler for a NavDrawMode: "Value" is "No", "Wireframe" or "Solid".
    static void SetDebugDrawMode(const CommsMessageData& message, void* mode);

    // A damaged grid is reported and left out.
    static void OnNavDataLoaded(GDBResType type, const char* name, void* data, int heap);
    static void OnNavDataUnloaded(GDBResType type, const char* name, void* data, int heap);
};
