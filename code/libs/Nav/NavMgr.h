#pragma once

#include "Base/Math.h"

// A grid of cells that characters can walk on.
struct NavData
{
    // False when an end lies outside the grid or the line is blocked.
    bool IsLineWalkable(const Vec3& from, const Vec3& to) const;
};

class NavMgr
{
public:
    static void Init();
    static void Shutdown();
    static void BeginLevel();
    static void EndLevel();
    static void Update();

    // The grid under a point, whose ground lies within the tolerance of it; null without one.
    static NavData* FindNavDataAt(int cell, const Vec3& point, float heightTolerance);
};
