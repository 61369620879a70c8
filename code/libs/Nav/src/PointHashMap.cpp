/*
 * Keeps positions, each with a data pointer, in a fixed grid of cells, where a cell is the head of
 * a linked chain of entries. Insert, Contains and Remove go from position to cell to chain; a box
 * query walks the chains of a block of cells. Init must lay out the cells first. The map owns its
 * cells and entries but not the data, and Clear frees what it owns.
 */
#include "Nav/PointHashMap.h"

#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace
{
// One step beyond the cells stands for all that lies further out.
int RoundToCell(float offset, float cellSize, int count)
{
    // The added half puts the centre of cell 0 on the origin. With a cell size of 10, offsets of
    // -5 and 4 give 0, 14 gives 1 and -6 gives -1.
    const float number = std::floor(offset / cellSize + 0.5f);
    // Limited while still a float, because a value such as 1e30 does not fit into an int.
    return number >= 0 ? static_cast<int>(std::min(number, static_cast<float>(count))) : -1;
}
}

// Without a cell size or extents the map stays without cells, and queries find nothing. A map that
// has cells needs Clear first, since m_ppCells is overwritten here.
void PointHashMap::Init(const Vec3& origin, float cellSize, const Vec3& extents, MemHeapId heap)
{
    if (cellSize <= 0 || extents.x + extents.y + extents.z == 0)
        return;
    const auto count = [&](float extent)
    { return std::max(0, static_cast<int>(std::ceil(extent / cellSize))); };
    m_counts = { count(extents.x), count(extents.y), count(extents.z) };
    m_cellSize = cellSize;
    m_heap = heap;
    m_origin = origin;
    const std::size_t cellCount = static_cast<std::size_t>(m_counts.x) * m_counts.y * m_counts.z;
    m_ppCells = static_cast<Entry**>(
        MemMgr::AllocChecked(cellCount * sizeof(Entry*), "PointHashMap:m_ppCells", heap));
    std::fill_n(m_ppCells, cellCount, nullptr);
}

void PointHashMap::Clear()
{
    if (m_ppCells)
    {
        // The next entry is read before the present one is freed.
        for (Entry* entry : std::span(m_ppCells, m_counts.x * m_counts.y * m_counts.z))
            while (entry)
                MemMgr::Free(std::exchange(entry, entry->m_pNext), m_heap);
        MemMgr::Free(m_ppCells, m_heap);
    }
    *this = {};
}

PointHashMap::Cell PointHashMap::GetCellOf(const Vec3& position) const
{
    const Vec3 offset = position - m_origin;
    return { RoundToCell(offset.x, m_cellSize, m_counts.x), RoundToCell(offset.y, m_cellSize, m_counts.y),
             RoundToCell(offset.z, m_cellSize, m_counts.z) };
}

PointHashMap::Entry** PointHashMap::GetChain(const Cell& cell) const
{
    if (cell.x < 0 || cell.x >= m_counts.x || cell.y < 0 || cell.y >= m_counts.y || cell.z < 0 ||
        cell.z >= m_counts.z)
        return nullptr;
    // x runs fastest, then y, then z: with counts of 3, 1 and 3, cell (1, 0, 2) is number 7.
    return &m_ppCells[cell.x + m_counts.x * (cell.y + m_counts.y * cell.z)];
}

// Gives the pointer that leads to the entry, be it the head of the chain or the m_pNext of the
// entry before, so Remove can unlink without a search for the predecessor. Positions must match
// exactly.
PointHashMap::Entry** PointHashMap::FindLink(const Vec3& position) const
{
    for (Entry** link = GetChain(GetCellOf(position)); link && *link; link = &(*link)->m_pNext)
        if ((*link)->m_position == position)
            return link;
    return nullptr;
}

void PointHashMap::Insert(const Vec3& position, void* data)
{
    Entry** const chain = GetChain(GetCellOf(position));
    // A position outside the cells is dropped silently, and one already known keeps its first
    // data. New entries go to the head, so a chain runs from latest to oldest.
    if (!chain || Contains(position))
        return;
    Entry* const entry =
        static_cast<Entry*>(MemMgr::AllocChecked(sizeof(Entry), "PointHashMap:pNode", m_heap));
    *entry = { position, data, *chain };
    *chain = entry;
}

bool PointHashMap::Contains(const Vec3& position) const
{
    return FindLink(position) != nullptr;
}

void PointHashMap::Remove(const Vec3& position)
{
    if (Entry** const link = FindLink(position))
        MemMgr::Free(std::exchange(*link, (*link)->m_pNext), m_heap);
}

// Gives whole cells, so entries outside the box come back too and the caller must check distances
// himself. A box beyond the map is clamped to the cells at its border.
const PointHashMap::Entry* PointHashMap::BeginBoxQuery(const Vec3& centre, float radius,
                                                       GridBoxIterator* iterator) const
{
    *iterator = {};
    if (!m_ppCells)
        return nullptr;
    const auto getClampedCell = [&](const Vec3& corner)
    {
        const Cell cell = GetCellOf(corner);
        return Cell{ std::clamp(cell.x, 0, m_counts.x - 1), std::clamp(cell.y, 0, m_counts.y - 1),
                     std::clamp(cell.z, 0, m_counts.z - 1) };
    };
    // The box reaches about 0.816 of the radius along each axis: a radius of 6 gives 4.9.
    const Vec3 half = Vec3{ 1, 1, 1 } * (std::abs(radius) * SqrtF(2.0f / 3));
    iterator->m_pMap = this;
    iterator->m_first = getClampedCell(centre - half);
    iterator->m_last = getClampedCell(centre + half);
    iterator->m_cell = iterator->m_first;
    iterator->m_pCurrent = *GetChain(iterator->m_first);
    return iterator->m_pCurrent ? iterator->m_pCurrent : iterator->Next();
}

const PointHashMap::Entry* GridBoxIterator::Next()
{
    if (m_pCurrent)
        m_pCurrent = m_pCurrent->m_pNext;
    // Goes on through empty cells, z fastest, then y, then x. A null m_pMap marks the end, so
    // further calls keep giving null. The current entry must still exist, as its m_pNext leads on.
    while (!m_pCurrent && m_pMap)
    {
        if (++m_cell.z > m_last.z)
            m_cell = { m_cell.x, m_cell.y + 1, m_first.z };
        if (m_cell.y > m_last.y)
            m_cell = { m_cell.x + 1, m_first.y, m_first.z };
        if (m_cell.x > m_last.x)
            m_pMap = nullptr;
        else
            m_pCurrent = *m_pMap->GetChain(m_cell);
    }
    return m_pCurrent;
}

void PointHashMap::DebugDrawCell(const Cell& cell, std::uint32_t colour) const
{
    const Vec3 centre = m_origin + Vec3{ float(cell.x), float(cell.y), float(cell.z) } * m_cellSize;
    GfxUtils::DrawBoxLocked(centre, Vec3{ 1, 1, 1 } * (m_cellSize / 2), colour);
}

void PointHashMap::DebugDrawCells(const Vec3& centre, float radius) const
{
    GfxDebugDraw()->DrawSphere(centre, radius, 0xFF0000FF, true);
    GridBoxIterator cells;
    // Only the last entry of a chain has no next one, so a cell is drawn once however many entries
    // it holds.
    for (const Entry* entry = BeginBoxQuery(centre, radius, &cells); entry; entry = cells.Next())
        if (!entry->m_pNext)
            DebugDrawCell(cells.GetCell(), 0xFFFFFFFF);
}
