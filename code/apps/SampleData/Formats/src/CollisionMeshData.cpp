/*
 * Gathers triangles, loose or in placed batches, and writes them as a PolySoup with a grid laid
 * over them. The Add calls only collect. Writing then measures all triangles in world space, sizes
 * the grid, and sorts loose faces and batch numbers into the cells they reach. Cells, the
 * two-level table that leads to them, batches and surfaces go into one data block, tied together
 * by offsets.
 */
#include "SampleData/Formats/CollisionMeshData.h"

#include "Physics/PolySoup.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/src/OffsetField.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>

namespace
{
constexpr Vec3 Margin = { 0.001f, 0.001f, 0.001f }; // what lies in the face of a cell belongs to both sides
constexpr std::size_t FewTriangles = 16;            // need no more than one cell
constexpr float MaxCellsPerAxis = 256;
constexpr std::uint32_t BlockSize = 4;

Triangle ToWorld(const std::array<Vec3, 3>& corners, const Matrix44& world = MatrixIdentity)
{
    return PolySoup::MakeTriangle(world.TransformPoint(corners[0]), world.TransformPoint(corners[1]),
                                  world.TransformPoint(corners[2]));
}

struct Grid
{
    Bounds m_content;
    Vec3 m_origin;
    float m_cellSize;
    std::uint32_t m_blockSize;
    std::uint32_t m_size[3];

    // Cells about twice as wide as the average triangle.
    explicit Grid(const std::vector<Triangle>& triangles)
    {
        float doubleArea = 0;
        for (const Triangle& triangle : triangles)
        {
            const Vec3* const v = triangle.m_vertices;
            doubleArea += (v[1] - v[0]).Cross(v[2] - v[0]).Length();
            for (const Vec3& vertex : triangle.m_vertices)
                m_content.Add(vertex);
        }
        if (triangles.empty())
            m_content.Add(Vec3{});
        m_origin = m_content.m_min - Margin;
        const Vec3 extent = m_content.m_max + Margin - m_origin;
        const float longest = std::max({ extent.x, extent.y, extent.z });
        const bool isSmall = triangles.size() <= FewTriangles;
        // The cross products add up to twice the area. Right triangles with legs of 1 average 1,
        // so their cells are 2 wide, unless that gives more than 256 along the longest side. The
        // small case also covers an empty mesh, which would otherwise divide by zero.
        m_cellSize = isSmall
                         ? longest
                         : std::max(2 * std::sqrt(doubleArea / triangles.size()), longest / MaxCellsPerAxis);
        m_blockSize = isSmall ? 1 : BlockSize;
        // Rounds up to whole blocks, which GetBlockCount and the numbering of cells rely on. In a
        // larger mesh, an extent of 10 with cells of 2 is 5 cells or 1.25 blocks, so it becomes 2
        // blocks and 8 cells. The margins keep a flat mesh from having no cells on an axis.
        for (int axis = 0; axis < 3; ++axis)
            m_size[axis] =
                static_cast<std::uint32_t>(std::ceil(extent[axis] / m_cellSize / m_blockSize)) * m_blockSize;
    }

    std::uint32_t GetCellsPerBlock() const { return m_blockSize * m_blockSize * m_blockSize; }
    std::uint32_t GetBlockCount() const { return m_size[0] * m_size[1] * m_size[2] / GetCellsPerBlock(); }

    // Calls visit(number) for the cells that the triangle reaches. They are numbered block by block.
    template<class Visit>
    void ForEachCell(const Triangle& triangle, Visit visit) const
    {
        Bounds bounds;
        for (const Vec3& vertex : triangle.m_vertices)
            bounds.Add(Box{ vertex - m_origin, Margin });
        // Clamped before the cast, since a negative float has no defined value as an unsigned
        // integer and the margin may reach beyond the last cell.
        const auto getIndex = [&](const Vec3& v, int axis)
        { return static_cast<std::uint32_t>(std::clamp(v[axis] / m_cellSize, 0.0f, m_size[axis] - 1.0f)); };
        const std::uint32_t b = m_blockSize;
        const Vec3 half = Vec3{ 1, 1, 1 } * (m_cellSize / 2) + Margin;
        for (std::uint32_t i = getIndex(bounds.m_min, 0); i <= getIndex(bounds.m_max, 0); ++i)
            for (std::uint32_t j = getIndex(bounds.m_min, 1); j <= getIndex(bounds.m_max, 1); ++j)
                for (std::uint32_t k = getIndex(bounds.m_min, 2); k <= getIndex(bounds.m_max, 2); ++k)
                {
                    const Vec3 centre = m_origin + Vec3{ i + 0.5f, j + 0.5f, k + 0.5f } * m_cellSize;
                    // Blocks, and the cells inside them, run along x first, then y, then z. With 8
                    // by 4 by 4 cells in blocks of 4, cell (5, 2, 1) is in block 1 at place (1 * 4
                    // + 2) * 4 + 1 = 25, so its number is 64 + 25 = 89.
                    const std::uint32_t block = (k / b * (m_size[1] / b) + j / b) * (m_size[0] / b) + i / b;
                    if (Intersect::TriangleAABB(triangle, { centre, half }))
                        visit(block * GetCellsPerBlock() + (k % b * b + j % b) * b + i % b);
                }
    }
};
}

// Keeps records as places, not references, because the block's bytes may move whenever something
// is added.
class CollisionMeshData::Writer
{
public:
    Writer(const CollisionMeshData& source, PackWriter& pack, const std::string& name)
        : m_source(source), m_pack(pack), m_data(pack.Add(RESTYPE_POLYSOUP, name)),
          m_mesh(m_data.Add<PolySoup>())
    {
    }

    void Write(bool inWorldSpace)
    {
        const Grid grid(GetWorldTriangles());
        const Cells cells = SortIntoCells(grid);
        WriteGrid(grid);
        WriteBlocks(grid, cells, WriteCells(cells));
        m_data[m_mesh].m_inWorldSpace = inWorldSpace;
        // A placed mesh has one batch, for its matrices.
        WriteBatches(inWorldSpace ? m_source.m_batches : std::vector<Batch>{ { {}, MatrixIdentity } });
        // Comes last, because writing the faces of cells and batches is what fills m_surfaces.
        WriteSurfaces();
    }

private:
    // Holds loose faces in full, so a face that reaches three cells is stored three times. Of
    // batches it holds only the numbers, as their faces are stored once with the batch.
    struct Cell
    {
        std::vector<Face> m_faces;
        std::vector<std::uint32_t> m_batches;
    };
    using Cells = std::map<std::uint32_t, Cell>;

    std::vector<Triangle> GetWorldTriangles() const
    {
        std::vector<Triangle> triangles;
        for (const Face& face : m_source.m_faces)
            triangles.push_back(ToWorld(face.m_corners));
        for (const Batch& batch : m_source.m_batches)
            for (const Face& face : batch.m_faces)
                triangles.push_back(ToWorld(face.m_corners, batch.m_world));
        return triangles;
    }

    // Cells that nothing reaches get no entry. The map keeps the rest in ascending order, and
    // WriteBlocks counts on WriteCells having written them in that order.
    Cells SortIntoCells(const Grid& grid) const
    {
        Cells cells;
        for (const Face& face : m_source.m_faces)
            grid.ForEachCell(ToWorld(face.m_corners),
                             [&](std::uint32_t cell) { cells[cell].m_faces.push_back(face); });
        for (std::uint32_t batch = 0; batch < m_source.m_batches.size(); ++batch)
            for (const Face& face : m_source.m_batches[batch].m_faces)
                grid.ForEachCell(ToWorld(face.m_corners, m_source.m_batches[batch].m_world),
                                 [&](std::uint32_t cell)
                                 {
                                     // Batches come in ascending order, so a repeated number can
                                     // only be the last one, and comparing with back() is enough
                                     // to keep duplicates out.
                                     std::vector<std::uint32_t>& batches = cells[cell].m_batches;
                                     if (batches.empty() || batches.back() != batch)
                                         batches.push_back(batch);
                                 });
        return cells;
    }

    void WriteGrid(const Grid& grid)
    {
        PolySoup& mesh = m_data[m_mesh];
        mesh.m_min = ToVec4(grid.m_content.m_min);
        mesh.m_max = ToVec4(grid.m_content.m_max);
        mesh.m_gridMin = ToVec4(grid.m_origin);
        mesh.m_gridMax = ToVec4(grid.m_content.m_max + Margin);
        mesh.m_cellSize = ToVec4(Vec3{ 1, 1, 1 } * grid.m_cellSize);
        mesh.m_gridSizeFloat = { 1.0f * grid.m_size[0], 1.0f * grid.m_size[1], 1.0f * grid.m_size[2], 0 };
        std::ranges::copy(grid.m_size, mesh.m_gridSize);
        mesh.m_blockSize = grid.m_blockSize;
    }

    // Returns the index of the surface, adding it on first use. The index is stored in one byte,
    // so 256 different surfaces fit, numbered 0 to 255, and the next one throws.
    std::uint8_t GetAttribute(const CollisionSurface& surface)
    {
        const std::size_t attribute = std::ranges::find(m_surfaces, surface) - m_surfaces.begin();
        if (attribute > UINT8_MAX)
            throw std::length_error("a collision mesh has too many surfaces");
        if (attribute == m_surfaces.size())
            m_surfaces.push_back(surface);
        return static_cast<std::uint8_t>(attribute);
    }

    // For a cell or a batch.
    template<class Record>
    void WriteFaces(Place<Record> record, const std::vector<Face>& faces)
    {
        // The faces may share no corners, so the limit of 21845 faces can need 65535 vertices,
        // which 16-bit indices still reach.
        if (faces.size() > UINT16_MAX / 3)
            throw std::length_error("a collision mesh has too many triangles in one place");
        if (faces.empty())
            return;
        std::vector<Vec4> vertices;
        std::vector<PolySoupIndices> triangles;
        std::vector<std::uint8_t> attributes;
        // Equal corners become one vertex, so a quad of two triangles stores four vertices, not
        // six. The search is linear, so the time grows steeply with the number of vertices.
        const auto getIndex = [&](const Vec3& corner)
        {
            const std::size_t index = std::ranges::find(vertices, corner,
                                                        [](const Vec4& v) {
                                                            return Vec3{ v.x, v.y, v.z };
                                                        }) -
                                      vertices.begin();
            if (index == vertices.size())
                vertices.push_back(ToVec4(corner));
            return static_cast<std::uint16_t>(index);
        };
        for (const auto& [corners, surface] : faces)
        {
            triangles.push_back({ getIndex(corners[0]), getIndex(corners[1]), getIndex(corners[2]) });
            attributes.push_back(GetAttribute(surface));
        }
        m_data.Align(16);
        WriteArray(record, &Record::m_pVertices, vertices);
        WriteArray(record, &Record::m_pTriangles, triangles);
        WriteArray(record, &Record::m_pAttributes, attributes);
        m_data[record].m_triangleCount = faces.size();
    }

    template<class Record, class Item>
    Place<Item> WriteArray(Place<Record> record, Ptr32<Item> Record::*field, const std::vector<Item>& items)
    {
        // Adding may move the block's bytes, so the record is looked up only afterwards, which is
        // why the field comes as a member pointer. An empty list gets offset 0, not the place of
        // whatever is added next.
        const Place<Item> array = m_data.AddCopy(items);
        SetOffset(m_data[record].*field, items.empty() ? 0 : array.m_offset);
        return array;
    }

    Place<PolySoupCell> WriteCells(const Cells& cells)
    {
        // Reserves all records at once so that they stay adjacent, then fills them while their own
        // arrays are added behind. The count doubles as the index of the next record.
        const Place<PolySoupCell> first =
            WriteArray(m_mesh, &PolySoup::m_pCells, std::vector<PolySoupCell>(cells.size()));
        for (const auto& [number, cell] : cells)
        {
            const Place<PolySoupCell> record = first + m_data[m_mesh].m_cellCount++;
            WriteFaces(record, cell.m_faces);
            WriteArray(record, &PolySoupCell::m_pBatches, cell.m_batches);
            m_data[record].m_batchCount = cell.m_batches.size();
        }
        return first;
    }

    // Builds a table in two levels: a block's entry leads to a run of pointers, one for each of
    // its cells, and only blocks with a written cell get a run. Given cells 3 and 200 with 64 to a
    // block, block 0 has slots 0 to 63 and block 3 has slots 64 to 127, so cell 200 is in slot 64
    // + 200 % 64 = 72. Blocks 1 and 2 keep blank entries.
    void WriteBlocks(const Grid& grid, const Cells& cells, Place<PolySoupCell> record)
    {
        const std::uint32_t perBlock = grid.GetCellsPerBlock();
        std::map<std::uint32_t, std::size_t> firstPointerOfBlock;
        std::vector<Ptr32<PolySoupCell>> pointers;
        for (const auto& [number, cell] : cells)
        {
            const auto [block, isNew] = firstPointerOfBlock.emplace(number / perBlock, pointers.size());
            if (isNew)
                pointers.resize(pointers.size() + perBlock);
            SetOffset(pointers[block->second + number % perBlock], record.m_offset);
            record = record + 1;
        }
        const auto table = WriteArray(m_mesh, &PolySoup::m_pCellPointers, pointers);
        m_data[m_mesh].m_cellPointerCount = pointers.size();

        std::vector<Ptr32<Ptr32<PolySoupCell>>> blocks(grid.GetBlockCount());
        for (const auto& [block, firstPointer] : firstPointerOfBlock)
            SetOffset(blocks[block], (table + firstPointer).m_offset);
        WriteArray(m_mesh, &PolySoup::m_pBlocks, blocks);
        m_data[m_mesh].m_blockCount = blocks.size();
    }

    void WriteBatches(const std::vector<Batch>& batches)
    {
        m_data.Align(16);
        const Place<PolySoupBatch> first =
            WriteArray(m_mesh, &PolySoup::m_pBatches, std::vector<PolySoupBatch>(batches.size()));
        for (const Batch& batch : batches)
        {
            const Place<PolySoupBatch> record = first + m_data[m_mesh].m_batchCount++;
            m_data[record].m_world = batch.m_world;
            MatrixInverse(&m_data[record].m_inverse, batch.m_world);
            // These faces stay in the batch's own coordinates; the world matrix was applied only
            // for measuring and sorting into cells.
            WriteFaces(record, batch.m_faces);
        }
    }

    void WriteSurfaces()
    {
        // Both tables are indexed by the attribute that GetAttribute gave out. A surface without a
        // material keeps -1.
        const auto flags =
            WriteArray(m_mesh, &PolySoup::m_pFlags, std::vector<std::uint32_t>(m_surfaces.size()));
        const auto materials =
            WriteArray(m_mesh, &PolySoup::m_pMaterials, std::vector<std::int32_t>(m_surfaces.size(), -1));
        for (std::size_t i = 0; i < m_surfaces.size(); ++i)
        {
            m_data[flags + i] = m_surfaces[i].m_flags;
            if (m_surfaces[i].m_material.empty())
                continue;
            m_data.Refer(m_data[materials + i], m_surfaces[i].m_material);
            m_pack.AddBasicName(m_surfaces[i].m_material);
        }
    }

    const CollisionMeshData& m_source;
    PackWriter& m_pack;
    DataBlock& m_data;
    Place<PolySoup> m_mesh;
    std::vector<CollisionSurface> m_surfaces; // by attribute
};

CollisionMeshData& CollisionMeshData::AddTriangle(const Vec3& a, const Vec3& b, const Vec3& c,
                                                  const CollisionSurface& surface)
{
    // Drops triangles without area, such as (0, 0, 0), (1, 0, 0), (2, 0, 0), whose cross product
    // is zero and which so have no normal.
    if (!(b - a).Cross(c - a).IsZero())
        m_faces.push_back({ { a, b, c }, surface });
    return *this;
}

CollisionMeshData& CollisionMeshData::AddQuad(const Vec3& corner, const Vec3& right, const Vec3& down,
                                              const CollisionSurface& surface)
{
    const Vec3 opposite = corner + right + down;
    return AddTriangle(corner, corner + right, opposite, surface)
        .AddTriangle(corner, opposite, corner + down, surface);
}

CollisionMeshData& CollisionMeshData::AddBox(const Vec3& centre, const Vec3& size,
                                             const CollisionSurface& surface)
{
    MeshSetData box;
    box.AddMesh().AddBox(centre, size, 0);
    return AddMeshSet(box, surface);
}

CollisionMeshData& CollisionMeshData::AddMeshSet(const MeshSetData& set, const CollisionSurface& surface)
{
    const std::vector<Vec3> corners = set.GetSolidTriangles();
    for (std::size_t i = 0; i < corners.size(); i += 3)
        AddTriangle(corners[i], corners[i + 1], corners[i + 2], surface);
    return *this;
}

CollisionMeshData& CollisionMeshData::AddBatch(const CollisionMeshData& other, const Matrix44& world)
{
    // Copies the faces, so later additions to the other mesh do not show here. Batches held by the
    // other mesh are not taken along.
    m_batches.push_back({ other.m_faces, world });
    return *this;
}

void CollisionMeshData::Write(PackWriter& pack, const std::string& name) const
{
    // A single batch is enough to make the mesh a world-space one. Without batches it gets one
    // identity batch instead.
    Writer(*this, pack, name).Write(!m_batches.empty());
}

void CollisionMeshData::WriteInWorldSpace(PackWriter& pack, const std::string& name) const
{
    Writer(*this, pack, name).Write(true);
}
