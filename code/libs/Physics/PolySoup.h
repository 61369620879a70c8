#pragma once

#include "Base/Math.h"
#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"
#include "Physics/Intersect.h"

#include <cstddef>
#include <cstdint>
#include <span>

// A "POLYSOUP:" resource, used in place. In the file, its pointers are distances from the start of the
// PolySoup, 0 for none.

struct PolySoupIndices
{
    std::uint16_t m_vertices[3];
};

struct PolySoupCell
{
    Ptr32<Vec4> m_pVertices;
    Ptr32<PolySoupIndices> m_pTriangles;
    Ptr32<std::uint32_t> m_pBatches;   // the numbers of those that reach into the cell
    Ptr32<std::uint8_t> m_pAttributes; // one for each triangle
    std::uint16_t m_triangleCount;
    std::uint16_t m_batchCount;
    std::uint32_t m_unused[3];
};
static_assert(sizeof(PolySoupCell) == 32);

// Triangles with a frame of their own.
struct PolySoupBatch
{
    Matrix44 m_world;
    Matrix44 m_inverse;
    Ptr32<Vec4> m_pVertices;
    Ptr32<PolySoupIndices> m_pTriangles;
    Ptr32<std::uint8_t> m_pAttributes;
    std::uint32_t m_triangleCount;
};
static_assert(sizeof(PolySoupBatch) == 144);

struct PolySoupHit
{
    float m_fraction;
    Vec3 m_normal;
    std::uint8_t m_attribute;
};

// Of the grid; both ends belong to it.
struct PolySoupCellRange
{
    int m_low[3];
    int m_high[3];
};

// A collision mesh: triangles, sorted into a grid whose cells come in blocks, of which the empty ones are
// left out. All arguments and results are in world space; StaticObj::RefreshMeshTransform comes before each
// use.
struct PolySoup
{
    std::uint8_t m_scratch[0x60];
    GDBHandle m_handle;
    std::uint32_t m_unused0[2];
    Vec4 m_min; // around all triangles, in the frame of the grid
    Vec4 m_max;
    Vec4 m_gridMin;
    Vec4 m_gridMax;
    Vec4 m_cellSize;
    Vec4 m_gridSizeFloat;
    std::uint32_t m_gridSize[3]; // in cells, whole blocks
    std::uint32_t m_blockSize;   // cells along each edge
    std::uint32_t m_blockCount;
    Ptr32<Ptr32<Ptr32<PolySoupCell>>> m_pBlocks; // each points into the next table
    std::uint32_t m_cellPointerCount;
    Ptr32<Ptr32<PolySoupCell>> m_pCellPointers;
    std::uint32_t m_cellCount;
    Ptr32<PolySoupCell> m_pCells;
    Ptr32<void> m_pToolTables[4];
    std::uint32_t m_unused1[4];
    std::uint32_t m_inWorldSpace;
    std::uint32_t m_unused2;
    Ptr32<PolySoupBatch> m_pBatches;
    std::uint32_t m_batchCount;
    Ptr32<std::int32_t> m_pMaterials; // by attribute: the index of a name in the database
    Ptr32<std::uint32_t> m_pFlags;    // by attribute: TriangleFlag

    void Fixup();

    // A placed mesh has its grid in the frame of its only batch, and goes where its object goes.
    bool IsPlaced() const { return !m_inWorldSpace && m_batchCount == 1; }
    Box GetBounds() const; // in the frame of the grid
    Box GetWorldBox() const;
    std::int32_t GetMaterial(std::uint8_t attribute) const
    {
        return m_pMaterials ? m_pMaterials[attribute] : -1;
    }
    std::uint32_t GetFlags(std::uint8_t attribute) const { return m_pFlags ? m_pFlags[attribute] : 0; }

    const PolySoupCell* GetCell(int i, int j, int k) const; // of the grid; null for an empty one
    // False when the box lies beside the grid.
    bool GetCellRange(const Box& box, PolySoupCellRange* out) const;

    // The nearest front of a triangle between start and start + delta, leaving out those with a flag of the
    // mask. A miss leaves `hit` untouched.
    bool RayCast(const Vec3& start, const Vec3& delta, std::uint32_t triangleMask, PolySoupHit* hit) const;
    // The same among the triangles that give cover.
    bool RayCastDir(const Vec3& start, const Vec3& delta, PolySoupHit* hit) const;

    bool OverlapsAABB(const Box& box) const; // of the triangles that stop bodies
    bool OverlapsOBB(const OrientedBox& box, std::uint32_t triangleMask) const;
    bool OverlapsSphere(const Vec3& centre, float radius) const;

    static Triangle MakeTriangle(const Vec3& v0, const Vec3& v1, const Vec3& v2);
};
static_assert(offsetof(PolySoup, m_handle) == 0x60);
static_assert(offsetof(PolySoup, m_min) == 0x70);
static_assert(offsetof(PolySoup, m_gridSize) == 0xD0);
static_assert(offsetof(PolySoup, m_pToolTables) == 0xF8);
static_assert(offsetof(PolySoup, m_inWorldSpace) == 0x118);
static_assert(offsetof(PolySoup, m_pBatches) == 0x120);
static_assert(sizeof(PolySoup) == 0x130);
