#pragma once

#include "Nav/NavMgr.h"

// Taken by every plan, and given back by EntityMgr::Update: of all characters together, only one plans a
// route in a frame, unless he insists.
extern bool NavPlanToken;

enum class NavPathStatus : std::int32_t
{
    Moving = 0,
    Arrived = 2, // or there was no route
    Invalid = 3,
};

// A character's route to a goal, and where on it he is. It tells the way; the owner does the moving.
// Main thread only.
struct NavPath
{
    const Matrix44* m_pOwnerTransform = nullptr;
    GDBHandle m_owner;
    bool m_flying = false; // its points get heights between the owner's and the goal's, below the ceiling
    float m_arrivalRadius = 0;
    std::int32_t m_cell = -1; // the owner's portal cell
    const NavBlockerMask* m_pBlockerMask = nullptr;
    bool m_hasRoute = false;
    NavRoute m_route;
    Vec3 m_target = {};
    std::int32_t m_currentIndex = -1; // the point headed for
    std::int32_t m_nearestIndex = -1; // -1 until the first Update of a route

    void Init(const Matrix44* ownerTransform, const GDBHandle& owner, float arrivalRadius, int cell,
              bool flying);
    void Release(); // gives the memory of the route back
    void Reset();   // forgets the route

    // From where the owner stands; the route ends at the very point. The reasons are those of
    // NavMgr::PlotRoute and "AlreadyFrame", which alone leaves an earlier route as it is.
    bool PlanRoute(const Vec3& target, bool force = false, const char** reason = nullptr);
    // Whether a route, once straightened, is no longer than the limit. It is left in `route`. Takes no token.
    static bool PlanRouteWithin(const Vec3& target, NavRoute* route, const Vec3& start, int startCell,
                                int targetCell, float maxLength);

    // Heads for the furthest point in plain view. The direction has length 1 while moving and is zero
    // otherwise. Arriving forgets the route.
    NavPathStatus Update(int cell, Vec3* direction);

    bool GetTarget(Vec3* out) const;       // false without a route
    bool GetCurrentPoint(Vec3* out) const; // the same
    // Whether a point lies further along the route than the owner. Adds the length of the route between the
    // two to `length`, unless that is null or the route has had no Update yet.
    bool GetRouteDistanceTo(const Vec3& point, float* length) const;

    void DebugDraw() const;

    static void InitNodeList(NavRoute* route, MemHeapId heap, bool preallocate);
    static void ClearNodeList(NavRoute* route) { route->RemoveAll(); }
    static void CopyNodeList(NavRoute* destination, const NavRoute& source);
    static void AppendPoint(NavRoute* route, const Vec3& point, NavData* grid)
    {
        *route->Add() = { grid, point };
    }
    static void ComputeFlightHeights(NavRoute* route, float startHeight, float targetHeight);

private:
    int FindFurthestVisiblePoint(int from, NavPointList* lineCells) const;
    void LookAhead();
};
