#pragma once

#include "Physics/SpPortalMgrData.h"
#include "SampleData/Formats/PackWriter.h"

#include <string>
#include <vector>

// Writes a "PORTAL:" resource. Cells are numbered as they are first named; the terrain whose "Cell" names one
// gives it its bounds, and is the ground that tells what stands in it.
//
//     PortalData().AddOpening("hall", "yard", { 0, 1.5f, 9 }, { 2, 3, 0 }).Write(pack, "world/hall");
class PortalData
{
public:
    int AddCell(const std::string& name); // its number

    // Both ways: an upright rectangle, whose width is the level part of `size`.
    PortalData& AddOpening(const std::string& a, const std::string& b, const Vec3& centre, const Vec3& size,
                           bool endsView = false);

    void Write(PackWriter& pack, const std::string& name) const;

private:
    std::vector<std::string> m_names;
    std::vector<std::vector<std::int32_t>> m_portalsOfCell;
    std::vector<Portal> m_portals;
};
