/*
 * Collects named cells and the openings between them, then writes them as one portal chunk. Each
 * opening becomes two portals, one seen from each side, and each cell keeps a list of indices into
 * the shared portal array. Write adds the records and lists first and sets offsets as their places
 * become known.
 */
#include "SampleData/Formats/PortalData.h"

#include "SampleData/Formats/src/OffsetField.h"

#include <algorithm>

int PortalData::AddCell(const std::string& name)
{
    // A failed search gives the size of the list, which is just the index the new cell gets. Both
    // lists grow together, so one index serves for both.
    const std::size_t cell = std::ranges::find(m_names, name) - m_names.begin();
    if (cell == m_names.size())
    {
        m_names.push_back(name);
        m_portalsOfCell.emplace_back();
    }
    return static_cast<int>(cell);
}

PortalData& PortalData::AddOpening(const std::string& a, const std::string& b, const Vec3& centre,
                                   const Vec3& size, bool endsView)
{
    // Corners run around the opening from the top: size (2, 3, 0) at centre (0, 1.5, 0) gives (-1,
    // 3), (1, 3), (1, 0) and (-1, 0) in x and y.
    const Vec3 right = Flattened(size) * 0.5f;
    const Vec3 up = WorldUp * (size.y / 2);
    Portal portal = { .m_endsView = endsView };
    std::ranges::transform(std::initializer_list<Vec3>{ centre - right + up, centre + right + up,
                                                        centre + right - up, centre - right - up },
                           portal.m_corners, ToVec4);

    const int cells[2] = { AddCell(a), AddCell(b) };
    for (const int side : { 0, 1 })
    {
        portal.m_farCell = cells[1 - side];
        // The size before the push is the index of the portal about to be added.
        m_portalsOfCell[cells[side]].push_back(m_portals.size());
        m_portals.push_back(portal);
    }
    return *this;
}

void PortalData::Write(PackWriter& pack, const std::string& name) const
{
    DataBlock& data = pack.Add(RESTYPE_PORTAL, name);
    const Place<SpPortalMgrData> header = data.Add<SpPortalMgrData>();
    data.AddNames(m_names);
    const Place<Portal> portals = data.AddCopy(m_portals);
    const Place<PortalCell> cells = data.Add<PortalCell>(m_names.size());
    for (std::size_t i = 0; i < m_names.size(); ++i)
    {
        const Place<std::int32_t> list = data.AddCopy(m_portalsOfCell[i]);
        // Counts from the cell's own record: a list at 400 for a cell at 320 is stored as 80.
        SetOffset(data[cells + i].m_pPortals, list.m_offset - (cells + i).m_offset);
        data[cells + i].m_portalCount = m_portalsOfCell[i].size();
    }
    // The header was added first, so places in the block already count from its start.
    SetOffset(data[header].m_pCells, cells.m_offset);
    data[header].m_cellCount = m_names.size();
    SetOffset(data[header].m_pPortals, portals.m_offset);
    data[header].m_portalCount = m_portals.size();
}
