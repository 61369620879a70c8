/*
 * Keeps track of which cell of the level each physics object is in, and answers which cells a
 * shape reaches or a camera sees. For each cell and type of resource there is a linked list of
 * objects, with one more row for the outside. SetData builds these lists and ReleaseData undoes
 * them, both under the database's mutex, which must allow one thread to lock it again, since the
 * methods here call each other while they hold it. Lists of cells come from a pool, and the caller
 * gives them back with FreeCellList.
 */
#include "Physics/SpPortalMgr.h"

#include "Base/CommsMessageData.h"
#include "Base/SysMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Physics/SpPortalMgrData.h"
#include "Physics/src/World/OffsetPointer.h"
#include "Physics/src/World/PortalVisibility.h"

#include <algorithm>

namespace
{
constexpr MemHeapId Heap = HEAP_LOCATION;

SpPortalMgrData* s_pData;
std::span<GDBCellLink*> s_cellResList; // a list for each type of resource in each cell, the outside first
PooledList<CellQueryList> s_lstQueries;
// A cell whose stamp equals this was already met in the current walk. Raising it makes all cells
// unmet again without touching them.
std::uint32_t s_walkStamp;

// The render thread reads these two, and never the data.
CellSet s_visible;
bool s_hasPortals;

bool IsCell(int cell)
{
    return s_pData && s_pData->IsCell(cell);
}

// The outside, as cell -1, takes the first row. With 10 types, type 3 of cell 2 would be at 3 * 10
// + 3 = 33.
GDBCellLink*& GetListHead(int cell, GDBResType type)
{
    return s_cellResList[(cell + 1) * RESTYPE_COUNT + type];
}

// Built anew from all static objects of the cell, as bounds that only grow couldn't shrink when an
// object leaves.
void UpdateCellBounds(int cell)
{
    if (!IsCell(cell))
        return;
    Bounds bounds;
    for (const GDBCellLink* link = GetListHead(cell, RESTYPE_PHYSOBJ_STATIC); link; link = link->m_pNext)
        if (const StaticObj* const object = static_cast<StaticObj*>(link->m_pEntry->m_pData); object->m_pMesh)
            bounds.Add(object->GetWorldBox());
    const auto [centre, half] = bounds.GetBox();
    s_pData->m_pCells[cell].m_centre = ToVec4(centre);
    s_pData->m_pCells[cell].m_half = ToVec4(half);
}

// Puts the object at the head of its list; it must not be in one already. A number that is no cell
// leads to the outside.
void LinkObject(GDBEntry& entry, int cell)
{
    if (s_cellResList.empty())
        return;
    GDBCellLink& link = entry.m_cells[0];
    link.m_cell = IsCell(cell) ? cell : CELL_OUTSIDE;
    GDBCellLink*& head = GetListHead(link.m_cell, entry.m_type);
    link.m_pNext = head;
    // Points at the pointer that leads to this link, be it the head or another link's m_pNext, so
    // RemoveObject needs no search.
    link.m_ppPrevious = &head;
    if (head)
        head->m_ppPrevious = &link.m_pNext;
    head = &link;
    if (entry.m_type == RESTYPE_PHYSOBJ_STATIC)
        UpdateCellBounds(cell);
}

// Cells beyond the capacity are silently left out.
void Append(CellQueryList& list, int cell)
{
    if (list.m_count < CellQueryList::Capacity)
        list.m_cells[list.m_count++] = cell;
}

// Spreads from cell to cell through the portals. The first cell is taken untested, and a cell
// counts only if a chain of reached cells leads to it. The stamp is set before going on, or two
// neighbours would call each other without end.
template<class Reaches>
void Gather(CellQueryList& list, int cell, Reaches reaches)
{
    s_pData->m_pCells[cell].m_stamp = s_walkStamp;
    Append(list, cell);
    for (const int portal : s_pData->m_pCells[cell].GetPortals())
        if (const int beyond = s_pData->m_pPortals[portal].m_farCell;
            IsCell(beyond) && s_pData->m_pCells[beyond].m_stamp != s_walkStamp &&
            reaches(SpPortalMgr::GetCellBounds(beyond)))
            Gather(list, beyond, reaches);
}

// `reaches` tells whether the shape meets a cell's bounds.
template<class Reaches>
CellQueryList* GatherCells(int cell, Reaches reaches)
{
    // For a real cell this list is still empty; for other values it is already complete and no
    // walk follows.
    CellQueryList* const list = SpPortalMgr::AllocCellList(cell);
    if (IsCell(cell))
    {
        ++s_walkStamp;
        Gather(*list, cell, reaches);
    }
    return list;
}
}

void SpPortalMgrData::Fixup()
{
    constexpr int NameBlock = 1024;
    constexpr std::size_t MaxNameBytes = 1 << 20; // the resource does not tell its size
    // Later code indexes by cell into sets of MaxCells, so the count is limited before it is used.
    m_cellCount = std::clamp(m_cellCount, 0, MaxCells);
    m_cellStrTbl.Init("SpPortalMgrData:m_cellStrTbl", Heap, NameBlock, NameBlock, MaxCells, MaxCells);
    // The names follow directly after the structure.
    m_cellStrTbl.Load(this + 1, MaxNameBytes);
    ResolveOffset(m_pCells, this);
    ResolveOffset(m_pPortals, this);
    for (PortalCell& cell : std::span(m_pCells.Get(), m_cellCount))
    {
        // Relative to the cell itself, unlike the tables above.
        ResolveOffset(cell.m_pPortals, &cell);
        cell.m_stamp = s_walkStamp;
    }
}

void SpPortalMgr::Init()
{
    m_bShowCameraCell = false;
    m_bOpenCameraCellPortals = true;
    MessageHandlerTable::Register(TweakBool, &m_bShowCameraCell);
    MessageHandlerTable::Register(TweakBool, &m_bOpenCameraCellPortals);
    s_lstQueries.Init("PortalMgr:Query results linked list", Heap, 4);
    s_lstQueries.Release(s_lstQueries.AllocNode()); // so that no query has to
    // Makes the lists for the outside, so objects can be linked before any portal data is loaded.
    SetData(nullptr);
}

void SpPortalMgr::Shutdown()
{
    ReleaseData();
    s_lstQueries.Reset();
}

// Takes the place of the former data. Objects linked until then fall out of the lists and come
// back through AddObject or UpdateObject.
void SpPortalMgr::SetData(SpPortalMgrData* data)
{
    const SysLock lock(GameDB::GetMutex());
    ReleaseData();
    const std::size_t count = ((data ? data->m_cellCount : 0) + 1) * RESTYPE_COUNT;
    void* const heads =
        MemMgr::AllocChecked(count * sizeof(GDBCellLink*), "SpPortalMgr::m_pCellResList", Heap);
    s_cellResList = { static_cast<GDBCellLink**>(heads), count };
    std::ranges::fill(s_cellResList, nullptr);
    // An object that leaves the database is thereby unlinked too.
    GameDB::SetRemoveCallback(RemoveObject);
    s_pData = data;
    s_hasPortals = data && data->m_portalCount > 0;
}

// May be called repeatedly: with no lists left there is nothing to unlink or free. The data itself
// is not freed here.
void SpPortalMgr::ReleaseData()
{
    const SysLock lock(GameDB::GetMutex());
    for (GDBCellLink* next : s_cellResList)
        while (GDBCellLink* const link = next)
        {
            // Read before the link is cleared. The link keeps its entry, so it can be used again.
            next = link->m_pNext;
            *link = { nullptr, nullptr, CELL_OUTSIDE, link->m_pEntry };
        }
    if (!s_cellResList.empty())
        MemMgr::Free(s_cellResList.data(), Heap);
    s_cellResList = {};
    s_pData = nullptr;
    s_hasPortals = false;
    s_visible.reset();
}

bool SpPortalMgr::HasData()
{
    return s_pData != nullptr;
}

int SpPortalMgr::GetCellCount()
{
    return s_pData ? s_pData->m_cellCount : 0;
}

int SpPortalMgr::FindCell(const char* name)
{
    return s_pData ? s_pData->m_cellStrTbl.Find(name) : CELL_OUTSIDE;
}

const char* SpPortalMgr::GetCellName(int cell)
{
    return IsCell(cell) ? s_pData->m_cellStrTbl.GetText(cell) : nullptr;
}

// Without a name it is the outside, whatever the position; a name that isn't found falls back on
// the position.
int SpPortalMgr::GetNamedCell(const char* name, const Vec3& position)
{
    if (!name)
        return CELL_OUTSIDE;
    const int cell = FindCell(name);
    return cell != CELL_OUTSIDE ? cell : GetCellOfPoint(position);
}

// Takes the cell of the static ground below the point, or `hint` if there is none. The thick ray
// begins 0.5 above, so a point on the floor finds that floor, and ends 99.5 below. Without data
// the hint is ignored.
int SpPortalMgr::GetCellOfPoint(const Vec3& point, int hint)
{
    constexpr Vec3 Lift = { 0, 0.5f, 0 };
    constexpr Vec3 Down = { 0, -100, 0 };
    constexpr float Radius = 0.075f; // wider than the gaps between floors
    const SysLock lock(GameDB::GetMutex());
    if (!s_pData)
        return CELL_OUTSIDE;
    RayQueryResult ground;
    return PhysIntersect::ThickRayTest(&ground, point + Lift, Down, CELL_ANY, PHYS_STATIC, {},
                                       TRIANGLE_SKIP_NONE, Radius)
               ? ground.m_cell
               : hint;
}

Box SpPortalMgr::GetCellBounds(int cell)
{
    if (!IsCell(cell))
        return {};
    const Vec4& centre = s_pData->m_pCells[cell].m_centre;
    const Vec4& half = s_pData->m_pCells[cell].m_half;
    return { ToVec3(centre), ToVec3(half) };
}

void SpPortalMgr::AddObject(const GDBHandle* object, int cell, const Matrix44& transform)
{
    const SysLock lock(GameDB::GetMutex());
    GDBEntry* const entry = GameDB::GetEntry(object);
    if (!entry)
        return;
    entry->m_transform = transform;
    // Unlinks first, so that the object is never in two lists; does nothing if it was in none.
    RemoveObject(entry);
    LinkObject(*entry, cell);
}

void SpPortalMgr::UpdateObject(const GDBHandle* object, const Matrix44& transform)
{
    // The square of about 0.028 units.
    constexpr float SmallestMoveSquared = 0.000797f;
    const SysLock lock(GameDB::GetMutex());
    GDBEntry* const entry = GameDB::GetEntry(object);
    if (!entry)
        return;
    const Vec3 position = transform.GetTranslation();
    const bool isListed = entry->m_cells[0].m_ppPrevious != nullptr;
    // The stored transform changes only when the object is linked anew, so slow movement adds up
    // until it passes the limit. An object that merely turns keeps its old transform here.
    if (isListed && (position - entry->m_transform.GetTranslation()).LengthSquared() < SmallestMoveSquared)
        return;
    RemoveObject(entry);
    // The old cell survives the unlinking and serves as the hint, so an object with no ground
    // below stays where it was.
    LinkObject(*entry, GetCellOfPoint(position, entry->m_cells[0].m_cell));
    entry->m_transform = transform;
}

void SpPortalMgr::RemoveObject(GDBEntry* entry)
{
    const SysLock lock(GameDB::GetMutex());
    for (GDBCellLink& link : entry->m_cells)
    {
        // Not in a list, so there is nothing to undo.
        if (!link.m_ppPrevious)
            continue;
        *link.m_ppPrevious = link.m_pNext;
        if (link.m_pNext)
            link.m_pNext->m_ppPrevious = link.m_ppPrevious;
        link.m_pNext = nullptr;
        link.m_ppPrevious = nullptr;
        // After the unlinking, so that the object no longer counts for the bounds.
        if (entry->m_type == RESTYPE_PHYSOBJ_STATIC)
            UpdateCellBounds(link.m_cell);
    }
}

// For an object that was unlinked by RemoveObject this is still its last cell.
int SpPortalMgr::GetObjectCell(const GDBHandle* object)
{
    const GDBEntry* const entry = GameDB::GetEntry(object);
    return entry ? entry->m_cells[0].m_cell : CELL_OUTSIDE;
}

const GDBCellLink* SpPortalMgr::GetFirstObject(int cell, GDBResType type)
{
    return !s_cellResList.empty() && (cell == CELL_OUTSIDE || IsCell(cell)) ? GetListHead(cell, type)
                                                                            : nullptr;
}

// CELL_ANY gives all cells up to the limits, or the outside when there is no data. Another value
// that is no cell is listed as it is, and a real cell gives an empty list for the caller to fill.
CellQueryList* SpPortalMgr::AllocCellList(int cell)
{
    constexpr int MaxOfAnyCell = 255;
    CellQueryList* const list = s_lstQueries.AddFront();
    list->m_count = 0;
    if (cell == CELL_ANY && s_pData)
        for (int i = 0; i < std::min(s_pData->m_cellCount, MaxOfAnyCell); ++i)
            Append(*list, i);
    else if (!IsCell(cell))
        Append(*list, cell == CELL_ANY ? CELL_OUTSIDE : cell);
    return list;
}

void SpPortalMgr::FreeCellList(CellQueryList* list)
{
    s_lstQueries.Remove(list);
}

// A neighbour behind two portals is listed twice.
CellQueryList* SpPortalMgr::GetCellAndNeighbours(int cell)
{
    CellQueryList* const list = AllocCellList(cell);
    if (!IsCell(cell))
        return list;
    Append(*list, cell);
    for (const int portal : s_pData->m_pCells[cell].GetPortals())
        Append(*list, s_pData->m_pPortals[portal].m_farCell);
    return list;
}

CellQueryList* SpPortalMgr::GetCellsOnSegment(const Vec3& start, int cell, const Vec3& end)
{
    return GatherCells(cell,
                       [&](const Box& bounds)
                       {
                           float fraction;
                           // The ray test alone would also take cells beyond the end of the
                           // segment.
                           return Intersect::RayAABB(start, end - start, bounds, &fraction) && fraction <= 1;
                       });
}

CellQueryList* SpPortalMgr::GetCellsInBox(int cell, const Box& box)
{
    return GatherCells(cell, [&](const Box& bounds) { return Intersect::AABBOverlap(box, bounds); });
}

CellQueryList* SpPortalMgr::GetCellsInBox(int cell, const OrientedBox& box)
{
    return GatherCells(cell, [&](const Box& bounds) { return Intersect::OBBAABB(box, bounds); });
}

CellQueryList* SpPortalMgr::GetCellsInSphere(int cell, const Vec3& centre, float radius)
{
    return GatherCells(cell,
                       [&](const Box& bounds) { return Intersect::SphereAABB(centre, radius, bounds); });
}

void SpPortalMgr::FindVisibleCells(int cameraCell, const Matrix44& view, const Matrix44& projection)
{
    // With the camera outside all cells the last result stays in force.
    if (IsCell(cameraCell))
        s_visible = WalkPortals(*s_pData, cameraCell, view, projection, m_bOpenCameraCellPortals);
}

// The outside shows only in a level without portals. The upper limit is tested before the set is
// indexed.
bool SpPortalMgr::IsCellVisible(int cell)
{
    return cell < 0 ? !s_hasPortals : cell < SpPortalMgrData::MaxCells && s_visible[cell];
}

void SpPortalMgr::OnPortalLoad(GDBResType type, const char* name, void* data, int)
{
    SpPortalMgrData* const portals = static_cast<SpPortalMgrData*>(data);
    // Must come first: SetData reads the cell count that is limited here, and later queries need
    // the resolved pointers.
    portals->Fixup();
    GameDB::Add(&portals->m_handle, type, name, portals);
    SetData(portals);
}

void SpPortalMgr::OnPortalUnload(GDBResType, const char*, void* data, int)
{
    SpPortalMgrData* const portals = static_cast<SpPortalMgrData*>(data);
    // Lets go of the data before its names are freed, so that no query finds it half taken down.
    ReleaseData();
    portals->m_cellStrTbl.Free();
    GameDB::Remove(&portals->m_handle);
}
