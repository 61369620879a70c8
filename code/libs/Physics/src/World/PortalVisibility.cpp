/*
 * Finds the cells that can be seen from a camera's cell by going depth first through the portals.
 * Each step carries the rectangle of the screen that is still open, and Clip narrows it by the
 * portal; an empty rectangle ends that branch.
 */
#include "Physics/src/World/PortalVisibility.h"

#include "Physics/Intersect.h"

#include <algorithm>

namespace
{
// Rectangles on the screen, from -1 to 1, are Bounds without a depth.
constexpr Bounds WholeScreen = { { -1, -1, 0 }, { 1, 1, 0 } };

struct PortalWalk
{
    const SpPortalMgrData& m_data;
    const Matrix44& m_view;
    const Matrix44& m_projection;
    bool m_openOwnPortals;
    CellSet m_visible = {};
    CellSet m_path = {}; // a cell may be seen along another path through another part of the screen

    // Narrows the window to what the portal covers of it; false when that is nothing.
    bool Clip(const Portal& portal, Bounds* window) const
    {
        // Corners beside or behind the camera are drawn up to this depth, which keeps the division
        // by w usable and throws them far outwards, so a portal close to the camera still covers
        // what it should. One with no corner ahead is refused.
        constexpr float NearestDepth = 0.001f;
        Bounds covered;
        bool isAhead = false;
        for (const Vec4& corner : portal.m_corners)
        {
            Vec4 inView = m_view.Transform({ corner.x, corner.y, corner.z, 1 });
            isAhead |= inView.z > 0;
            inView.z = std::max(inView.z, NearestDepth);
            const Vec4 clip = m_projection.Transform(inView);
            covered.Add(Vec3{ clip.x / clip.w, clip.y / clip.w, 0 });
        }
        *window = { Vec3::Max(window->m_min, covered.m_min), Vec3::Min(window->m_max, covered.m_max) };
        return isAhead && window->m_min.x <= window->m_max.x && window->m_min.y <= window->m_max.y;
    }

    // Cells on the current path are not entered again, which ends loops of portals. `cell` must be
    // valid.
    void Enter(int cell, const Bounds& window, bool isCameraCell)
    {
        m_visible[cell] = m_path[cell] = true;
        for (const int number : m_data.m_pCells[cell].GetPortals())
        {
            const Portal& portal = m_data.m_pPortals[number];
            const int beyond = portal.m_farCell;
            if (!m_data.IsCell(beyond) || m_path[beyond])
                continue;
            // A copy for each portal, as the next one starts from the full window again.
            Bounds narrowed = window;
            // Such a portal shows the cell behind it only from the camera's own cell, and the walk
            // never goes on through it.
            if (portal.m_endsView)
                m_visible[beyond] = m_visible[beyond] || isCameraCell;
            else if ((isCameraCell && m_openOwnPortals) || Clip(portal, &narrowed))
                Enter(beyond, narrowed, false);
        }
        m_path[cell] = false;
    }
};
}

CellSet WalkPortals(const SpPortalMgrData& data, int cameraCell, const Matrix44& view,
                    const Matrix44& projection, bool openOwnPortals)
{
    PortalWalk walk = { data, view, projection, openOwnPortals };
    walk.Enter(cameraCell, WholeScreen, true);
    return walk.m_visible;
}
