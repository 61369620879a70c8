/*
 * Unlinks an entry from its cell lists; m_ppPrevious addresses whichever pointer leads to a link,
 * so a list head needs no special case.
 */
#include "Physics/SpPortalMgr.h"

#include "GameDB/GameDB.h"

void SpPortalMgr::RemoveObject(GDBEntry* entry)
{
    for (GDBCellLink& link : entry->m_cells)
    {
        if (!link.m_ppPrevious)
            continue;
        *link.m_ppPrevious = link.m_pNext;
        if (link.m_pNext)
            link.m_pNext->m_ppPrevious = link.m_ppPrevious;
        link.m_pNext = nullptr;
        link.m_ppPrevious = nullptr;
    }
}
