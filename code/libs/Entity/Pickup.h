#pragma once

#include "GameDB/GameDB.h"

// Something that the hero collects.
struct Pickup
{
    static constexpr int Kind = 80;

    GDBHandle m_handle;
    Vec3 m_position;

    void Launch(const Vec3& from, const Vec3& target); // in an arc
};
