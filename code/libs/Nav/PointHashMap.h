#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"

class GridBoxIterator;

// Finds what lies near a place: a box of the world in cubic cells, each with a chain of entries. Cell 0 has
// its centre at the origin, so the last half cell of the box belongs to no cell; what is done with a point
// that has no cell is done in vain. Entries are known by their exact positions. Main thread only.
class PointHashMap
{
public:
    struct Entry
    {
        Vec3 m_position;
        void* m_pData; // not owned
        Entry* m_pNext;
    };

    struct Cell
    {
        int x;
        int y;
        int z;
    };

    // Of a map that is clear. Nothing without a cell size or without any extent.
    void Init(const Vec3& origin, float cellSize, const Vec3& extents, MemHeapId heap);
    void Clear();

    void Insert(const Vec3& position, void* data); // nothing when that position has an entry
    bool Contains(const Vec3& position) const;
    void Remove(const Vec3& position);

    // The first entry of the cells around a point, or null; the iterator gives the others. The cells cover
    // at least four fifths of the radius along each axis.
    const Entry* BeginBoxQuery(const Vec3& centre, float radius, GridBoxIterator* iterator) const;

    void DebugDrawCells(const Vec3& centre, float radius) const;
    void DebugDrawCell(const Cell& cell, std::uint32_t colour) const;

private:
    friend class GridBoxIterator;

    Cell GetCellOf(const Vec3& position) const;
    Entry** GetChain(const Cell& cell) const;     // null when there is no such cell
    Entry** FindLink(const Vec3& position) const; // the pointer to its entry; null without one

    Cell m_counts = {};
    float m_cellSize = 0;
    MemHeapId m_heap = HEAP_INTERNAL;
    Vec3 m_origin = {};
    Entry** m_ppCells = nullptr;
};

// The entries of a box of cells, x outermost and z innermost. The map must not change meanwhile.
class GridBoxIterator
{
public:
    const PointHashMap::Entry* Next();                           // null at the end, and from then on
    const PointHashMap::Cell& GetCell() const { return m_cell; } // of the latest entry

private:
    friend class PointHashMap;

    const PointHashMap* m_pMap = nullptr;
    PointHashMap::Cell m_first = {};
    PointHashMap::Cell m_last = {};
    PointHashMap::Cell m_cell = {};
    const PointHashMap::Entry* m_pCurrent = nullptr;
};
