#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>
#include <span>

// A "PORTAL:" resource, used in place. In the file, a pointer is the distance from the start of the record
// that holds it.

// One way through an opening: the way back is a portal of the other cell.
struct Portal
{
    Vec4 m_corners[4];
    std::uint8_t m_unused[100];
    std::int32_t m_farCell;
    std::int32_t m_endsView; // the far cell is seen from the portal's own cell only, and nothing beyond it
};
static_assert(sizeof(Portal) == 172);

struct PortalCell
{
    Ptr32<std::int32_t> m_pPortals; // their numbers
    std::int32_t m_portalCount;
    Vec4 m_centre;
    Vec4 m_half;
    std::uint32_t m_stamp; // of the last gathering that entered it

    std::span<const std::int32_t> GetPortals() const
    {
        return { m_pPortals.Get(), m_pPortals + m_portalCount };
    }
};
static_assert(sizeof(PortalCell) == 44);

// The saved form of the cells' names follows it.
struct SpPortalMgrData
{
    static constexpr int MaxCells = 256;

    Ptr32<PortalCell> m_pCells;
    std::int32_t m_cellCount;
    NameTable m_cellStrTbl;
    Ptr32<Portal> m_pPortals;
    std::int32_t m_portalCount;
    GDBHandle m_handle;

    void Fixup();
    bool IsCell(int cell) const { return cell >= 0 && cell < m_cellCount; }
};
static_assert(offsetof(SpPortalMgrData, m_pPortals) == 0x38);
static_assert(sizeof(SpPortalMgrData) == 0x48);
