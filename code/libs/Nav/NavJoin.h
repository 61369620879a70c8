#pragma once

#include "GameDB/EntityKind.h"
#include "GameDB/NamedData.h"
#include "Nav/NavData.h"

// The entity "NavJoin": where routes cross from the grid "NavigationMesh0" to "NavigationMesh1" or back. One
// that finds no usable cell in either is made all the same, and takes no part in any route.
struct NavJoin
{
    static constexpr int Kind = KIND_NAV_JOIN;

    struct End
    {
        NavData* m_pGrid; // null while the join is not connected
        NavCell m_cell;
        Vec3 m_point;
    };

    // Of the latest search, in which a route's start and goal stand as joins with one end.
    struct Search
    {
        bool m_open;
        float m_distance;
        NavJoin* m_pPrevious;
        NavData* m_pCrossed; // on the way from the previous one
    };

    NameKey m_name;
    bool m_enabled;
    Vec3 m_position;
    End m_ends[2];
    Search m_search;
    GDBHandle m_handle;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Destroy(void* join);

    void Disconnect();
};
