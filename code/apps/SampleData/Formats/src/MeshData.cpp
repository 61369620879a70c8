/*
 * Builds meshes out of simple shapes and writes them with their materials into a pack. The shape
 * functions end in AddTriangles, which appends vertices to the mesh and indices to a group per
 * material in the newest level of detail. Writing converts the vertices to one of three stored
 * layouts and spreads a mesh over several parts that refer to each other by name. Write remembers
 * the names of the mesh and group parts, and WriteVariant reuses them with other materials, so
 * Write has to run first.
 */
#include "SampleData/Formats/MeshData.h"

#include "Base/Utils.h"
#include "gfx/GfxMtl.h"

#include <algorithm>
#include <cmath>

namespace
{
// The vertex formats 0 and 1 (gfx/GfxVertexDecl.h).
struct StoredVertex
{
    Vec3 m_position;
    std::uint8_t m_normal[4]; // around 127.5
    std::uint16_t m_uv[2];
    std::uint16_t m_uv2[2];
    std::uint32_t m_colour;
};
// Vertices are copied into the pack as they lie in memory, so the struct must have no padding: 12
// + 4 + 4 + 4 + 4 bytes.
static_assert(sizeof(StoredVertex) == 28);

struct StoredSkinnedVertex
{
    Vec3 m_position;
    std::uint8_t m_normal[4];
    std::uint16_t m_uv[2];
    std::uint16_t m_uv2[2];
    std::uint8_t m_weights[4];
    std::uint8_t m_bones[4];
    std::uint32_t m_colour;
};
static_assert(sizeof(StoredSkinnedVertex) == 36);

// Format 7.
struct StoredFloatVertex
{
    Vec3 m_position;
    Vec3 m_normal;
    std::uint32_t m_colour;
    float m_uv[2];
};
// Two vectors, a colour and two floats: 12 + 12 + 4 + 8 bytes.
static_assert(sizeof(StoredFloatVertex) == 36);
constexpr std::uint32_t FloatVertexFormat = 7;

template<class Stored>
Stored Store(const MeshSetData::Vertex& vertex)
{
    // Maps -1 to 0, 0 to 128 and 1 to 255. The components must lie between -1 and 1 to fit into a
    // byte.
    const auto pack = [](float value)
    { return static_cast<std::uint8_t>(std::lround((value + 1) * 127.5f)); };
    // Zeroes the fourth byte of the normal too, which is not set below.
    Stored stored = {};
    stored.m_position = vertex.m_position;
    stored.m_normal[0] = pack(vertex.m_normal.x);
    stored.m_normal[1] = pack(vertex.m_normal.y);
    stored.m_normal[2] = pack(vertex.m_normal.z);
    stored.m_uv[0] = FloatToHalf(vertex.m_uv[0]);
    stored.m_uv[1] = FloatToHalf(vertex.m_uv[1]);
    stored.m_uv2[0] = FloatToHalf(vertex.m_uv2[0]);
    stored.m_uv2[1] = FloatToHalf(vertex.m_uv2[1]);
    stored.m_colour = vertex.m_colour;
    // Decided at compile time, because the rigid layout has no such fields to name.
    if constexpr (std::is_same_v<Stored, StoredSkinnedVertex>)
    {
        std::copy(std::begin(vertex.m_weights), std::end(vertex.m_weights), stored.m_weights);
        std::copy(std::begin(vertex.m_bones), std::end(vertex.m_bones), stored.m_bones);
    }
    return stored;
}

// Keeps the normal and the texture coordinates as floats. This layout has no room for the second
// coordinates.
template<>
StoredFloatVertex Store(const MeshSetData::Vertex& vertex)
{
    return { vertex.m_position, vertex.m_normal, vertex.m_colour, { vertex.m_uv[0], vertex.m_uv[1] } };
}

template<class Stored>
void AddVertices(DataBlock& data, const std::vector<MeshSetData::Vertex>& vertices)
{
    std::vector<Stored> stored;
    for (const MeshSetData::Vertex& vertex : vertices)
        stored.push_back(Store<Stored>(vertex));
    data.AddCopy(stored);
}

// The parameter of a material by its stored name.
template<class Field>
void ReferToParam(PackWriter& pack, DataBlock& data, Field& field, const std::string& param)
{
    // The parameter goes by its prefixed name, and the pack is given the same name, so both must
    // be built alike.
    data.Refer(field, "sp:" + param);
    pack.AddBasicName("sp:" + param);
}
}

// Finds the group of a material in the newest level of detail, or appends an empty one. The
// reference holds until another group is added.
std::vector<std::uint16_t>& MeshSetData::Mesh::GetIndices(int material)
{
    std::vector<Group>& groups = m_lods.back().m_groups;
    for (Group& group : groups)
        if (group.m_material == material)
            return group.m_indices;
    groups.push_back({ material, {} });
    return groups.back().m_indices;
}

MeshSetData::Mesh& MeshSetData::Mesh::AddTriangles(const std::vector<Vertex>& vertices,
                                                   const std::vector<std::uint16_t>& indices, int material)
{
    // Taken before the vertices are appended, so the caller can count indices from 0. With 100
    // vertices present, index 2 becomes 102. The sum is stored in 16 bits, which limits a mesh to
    // 65536 vertices.
    const std::size_t first = m_vertices.size();
    m_vertices.insert(m_vertices.end(), vertices.begin(), vertices.end());
    for (const std::uint16_t index : indices)
        GetIndices(material).push_back(static_cast<std::uint16_t>(first + index));
    return *this;
}

MeshSetData::Mesh& MeshSetData::Mesh::AddSkinnedTriangles(const std::vector<Vertex>& vertices,
                                                          const std::vector<std::uint16_t>& indices,
                                                          int material)
{
    AddTriangles(vertices, indices, material);
    // These vertices bring their own bones and weights, so a later SetBone must not reach them. A
    // value above 0 also makes the set count as skinned.
    m_boneStart = m_vertices.size();
    return *this;
}

MeshSetData::Mesh& MeshSetData::Mesh::AddQuad(const Vec3& corner, const Vec3& right, const Vec3& down,
                                              int material)
{
    // Corner is where right and down begin, and their cross product is the side the quad faces.
    // The first texture coordinates grow with the length, so a quad 2 wide repeats its texture
    // twice. The second run from 0 to 1 over the quad.
    const Vec3 normal = right.Cross(down).Normalized();
    const float width = right.Length();
    const float height = down.Length();
    return AddTriangles({ { corner, normal, { 0, 0 }, { 0, 0 } },
                          { corner + right, normal, { width, 0 }, { 1, 0 } },
                          { corner + right + down, normal, { width, height }, { 1, 1 } },
                          { corner + down, normal, { 0, height }, { 0, 1 } } },
                        { 0, 1, 2, 0, 2, 3 }, material);
}

MeshSetData::Mesh& MeshSetData::Mesh::AddBox(const Vec3& centre, const Vec3& size, int material,
                                             const Matrix44& frame)
{
    // Faces do not share vertices, so their normals stay flat and a box has 24 of them.
    for (const Vec3& face : { Vec3{ 1, 0, 0 }, Vec3{ -1, 0, 0 }, Vec3{ 0, 1, 0 }, Vec3{ 0, -1, 0 },
                              Vec3{ 0, 0, 1 }, Vec3{ 0, 0, -1 } })
    {
        // Down must not be parallel to the face's direction, so the top and the bottom use another
        // axis. With right taken from the cross product, AddQuad arrives at the face's direction
        // as its normal.
        const Vec3 down = face.y == 0 ? Vec3{ 0, -1, 0 } : Vec3{ 0, 0, -1 };
        const Vec3 right = down.Cross(face);
        // For a box of size 2 about the origin, the face towards +z begins at (1, 1, 1) and runs 2
        // towards -x and 2 downwards.
        AddQuad(frame.TransformPoint(centre + (face - right - down).Scaled(size) * 0.5f),
                frame.TransformDirection(right.Scaled(size)), frame.TransformDirection(down.Scaled(size)),
                material);
    }
    return *this;
}

// Turns an outline about the vertical axis. The rings go from top to bottom, which makes the
// normals point outwards, and there must be at least one.
MeshSetData::Mesh& MeshSetData::Mesh::AddTurned(const Vec3& position, const std::vector<Ring>& outline,
                                                int sides, int material, const Matrix44& frame)
{
    constexpr float FullTurn = 2 * Pi;
    // Rounded up to a whole number so that the texture meets itself at the seam: a largest radius
    // of 0.5 gives 4 repeats.
    const float repeats = std::ceil(std::ranges::max(outline, {}, &Ring::m_radius).m_radius * FullTurn);
    std::vector<Vertex> vertices;
    std::vector<std::uint16_t> indices;
    float top = 0; // of the band, along the outline
    for (std::size_t band = 0; band + 1 < outline.size(); ++band)
    {
        const Ring& upper = outline[band];
        const Ring& lower = outline[band + 1];
        // At right angles to the outline: a straight wall from height 2 to 0 gives (2, 0, 0). Its
        // length is the distance between the two rings, by which the texture moves on.
        Vec3 normal = { upper.m_height - lower.m_height, lower.m_radius - upper.m_radius, 0 };
        const float bottom = top + normal.Normalize();
        const bool isLevel = std::fabs(normal.y) > 0.9f; // its texture then lies flat, as on a lid
        // The last step lies on the first again but has its own texture coordinates, so the seam
        // needs vertices of its own.
        for (int side = 0; side <= sides; ++side)
        {
            const float turns = static_cast<float>(side) / sides;
            const std::size_t first = vertices.size();
            // Each step adds the upper vertex and then the lower one, so 0 and 1 are this step's
            // and 2 and 3 the next one's.
            for (const auto& [ring, along] : { std::pair(upper, top), std::pair(lower, bottom) })
            {
                const Vec3 point =
                    RotateAboutVertical({ ring.m_radius, ring.m_height, 0 }, -turns * FullTurn);
                vertices.push_back({ frame.TransformPoint(position + point),
                                     frame.TransformDirection(RotateAboutVertical(normal, -turns * FullTurn)),
                                     { isLevel ? point.x : turns * repeats, isLevel ? point.z : along } });
            }
            // A ring of radius 0 is a single point. The triangle with two corners on that ring
            // would have no area and is left out; the same goes for the lower ring below.
            if (side < sides && upper.m_radius > 0)
                for (const int corner : { 0, 2, 3 })
                    indices.push_back(first + corner);
            if (side < sides && lower.m_radius > 0)
                for (const int corner : { 0, 3, 1 })
                    indices.push_back(first + corner);
        }
        top = bottom;
    }
    return AddTriangles(vertices, indices, material);
}

MeshSetData::Mesh& MeshSetData::Mesh::AddSphere(const Vec3& centre, float radius, int material)
{
    constexpr int Segments = 24;
    constexpr int Bands = 12;
    std::vector<Vertex> vertices;
    std::vector<std::uint16_t> indices;
    // Both loops include their end, which gives 13 rows of 25 vertices. The last column repeats
    // the first place with other texture coordinates.
    for (int band = 0; band <= Bands; ++band)
        for (int segment = 0; segment <= Segments; ++segment)
        {
            // Runs from 0 at the top to Pi at the bottom.
            const float latitude = Pi * band / Bands;
            const float longitude = 2 * Pi * segment / Segments;
            const Vec3 normal = { std::sin(latitude) * std::cos(longitude), std::cos(latitude),
                                  std::sin(latitude) * std::sin(longitude) };
            const float u = static_cast<float>(segment) / Segments;
            const float v = static_cast<float>(band) / Bands;
            // The repeats are rounded to whole numbers so that the seam fits: a radius of 1 gives
            // 6 around and 3 down.
            vertices.push_back({ centre + normal * radius,
                                 normal,
                                 { std::round(2 * Pi * radius) * u, std::round(Pi * radius) * v },
                                 { u, v } });
            // The last row and column have no neighbours beyond them to form a quad with.
            if (band == Bands || segment == Segments)
                continue;
            // A row has 25 vertices. Band 1 and segment 2 give 27, and the other corners are 28,
            // 53 and 52.
            const int at = band * (Segments + 1) + segment;
            for (const int index :
                 { at, at + 1, at + Segments + 2, at, at + Segments + 2, at + Segments + 1 })
                indices.push_back(static_cast<std::uint16_t>(index));
        }
    return AddTriangles(vertices, indices, material);
}

// Ties the vertices added since the last call, or since AddSkinnedTriangles, to one bone. After a
// first box and SetBone(3), vertices 0 to 23 have bone 3 and m_boneStart is 24. Weights are left
// as they are.
MeshSetData::Mesh& MeshSetData::Mesh::SetBone(int bone)
{
    for (; m_boneStart < m_vertices.size(); ++m_boneStart)
        m_vertices[m_boneStart].m_bones[0] = static_cast<std::uint8_t>(bone);
    return *this;
}

// The distance belongs to the level that ends here, so call this after adding its shapes. Shapes
// added later go into the new level, while the vertices remain common to the whole mesh.
MeshSetData::Mesh& MeshSetData::Mesh::AddLOD(float distance)
{
    m_lods.back().m_switchDistance = distance;
    m_lods.emplace_back();
    return *this;
}

// The result is the number to pass as the material of a shape.
int MeshSetData::AddMaterial(const MaterialData& material)
{
    m_materials.push_back(material);
    return static_cast<int>(m_materials.size()) - 1;
}

MeshSetData::Mesh& MeshSetData::AddMesh(std::uint32_t flags, const std::string& name)
{
    Mesh& mesh = m_meshes.emplace_back();
    mesh.m_name = name;
    mesh.m_settings.m_flags = flags;
    mesh.m_settings.m_sortGroup = -1;
    return mesh;
}

// One skinned mesh is enough: the meshes of a set share their materials, so they are then written
// in the skinned layout together.
bool MeshSetData::IsSkinned() const
{
    return std::any_of(m_meshes.begin(), m_meshes.end(),
                       [](const Mesh& mesh) { return mesh.m_boneStart > 0; });
}

void WriteMaterial(PackWriter& pack, DataBlock& records, GfxMtl& material, DataBlock& values,
                   const MaterialData& source, bool skinned)
{
    const std::string shaders = "SHDR:" + source.m_shaders;
    // A skinned material names both shader sets, the skinned one and the rigid one.
    records.Refer(material.m_pShaderSet, skinned ? shaders + "_skinned" : shaders);
    if (skinned)
        records.Refer(material.m_pRigidShaderSet, shaders);

    for (const auto& [param, texture] : source.m_textures)
    {
        // Takes the next slot of an array inside the material record, which limits the number of
        // textures. The constants below work the same way.
        GfxSamplerEntry& entry = material.m_samplers[material.m_samplerCount++];
        GfxTexture::InitSamplerEntry(&entry);
        ReferToParam(pack, records, entry.m_param, param);
        records.Refer(entry.m_pTexture, "TEX:" + texture);
    }

    // The values of each material begin on a boundary of 128 bytes, to which the part itself is
    // aligned.
    values.Align(128);
    const auto addConst =
        [&](const std::string& param, GfxParamKind kind, std::span<const std::uint32_t> words)
    {
        // The entry holds a size in words but no position. Values must therefore be appended in
        // the order of the entries.
        GfxMtlConst& entry = material.m_consts[material.m_constCount++];
        entry.m_kind = kind;
        entry.m_size = static_cast<std::uint32_t>(words.size());
        ReferToParam(pack, records, entry.m_param, param);
        values.AddCopy(words);
    };
    for (const auto& [param, floats] : source.m_values)
    {
        // The floats go in as raw bits, through the same path as the states.
        const auto* const words = reinterpret_cast<const std::uint32_t*>(floats.data());
        addConst(param, GFX_PARAM_FLOAT, { words, floats.size() });
    }
    for (const auto& [state, value] : source.m_states)
        addConst(state, GFX_PARAM_NONE, { &value, 1 });
}

MeshSetData::Materials MeshSetData::WriteMaterials(PackWriter& pack, const std::string& owner,
                                                   const std::vector<MaterialData>& materials) const
{
    PackPart records = pack.AddPart(owner);
    PackPart values = pack.AddPart(owner, { .m_alignment = 128 });
    // The records are added in one go, so they form an array in which a group can find its
    // material by number.
    const Place<GfxMtl> first = records.m_data.Add<GfxMtl>(materials.size());
    for (std::size_t i = 0; i < materials.size(); ++i)
        WriteMaterial(pack, records.m_data, records.m_data[first + i], values.m_data, materials[i],
                      IsSkinned());
    return { records.m_name, values.m_name };
}

std::string MeshSetData::WriteMesh(PackWriter& pack, const std::string& owner, const Mesh& mesh,
                                   const Materials& materials) const
{
    const bool skinned = IsSkinned();
    PackPart vertices = pack.AddPart(owner, { .m_heap = HEAP_VRAM });
    // The order of these tests has to match the choice of m_vertexDecl below: skinning wins over
    // float normals.
    if (skinned)
        AddVertices<StoredSkinnedVertex>(vertices.m_data, mesh.m_vertices);
    else if (mesh.m_floatNormals)
        AddVertices<StoredFloatVertex>(vertices.m_data, mesh.m_vertices);
    else
        AddVertices<StoredVertex>(vertices.m_data, mesh.m_vertices);

    std::vector<std::uint16_t> indices;
    std::vector<GfxMeshPrimGroup> groups;
    std::vector<GfxMeshLOD> lods;
    for (const Mesh::LOD& lod : mesh.m_lods)
    {
        // Read before the groups of this level are appended. Levels with 2 and 1 groups get the
        // ranges 0 to 1 and 2 to 2.
        lods.push_back({ lod.m_switchDistance, static_cast<std::uint32_t>(groups.size()),
                         static_cast<std::uint32_t>(lod.m_groups.size()) });
        for (const Mesh::Group& group : lod.m_groups)
        {
            // The start counts within the index list that the levels share, so it is taken before
            // this group's indices are added.
            groups.push_back({ .m_type = GFX_PRIM_TRIANGLELIST,
                               .m_startIndex = static_cast<std::uint32_t>(indices.size()),
                               .m_indexCount = static_cast<std::uint32_t>(group.m_indices.size()),
                               .m_material = static_cast<std::uint32_t>(group.m_material) });
            indices.insert(indices.end(), group.m_indices.begin(), group.m_indices.end());
        }
    }
    PackPart indexPart = pack.AddPart(owner, { .m_heap = HEAP_VRAM });
    indexPart.m_data.AddCopy(indices);
    PackPart groupPart = pack.AddPart(owner);
    groupPart.m_data.AddCopy(groups);
    PackPart lodPart = pack.AddPart(owner);
    lodPart.m_data.AddCopy(lods);

    // The box grows from the first vertex, so a mesh needs at least one.
    Vec3 low = mesh.m_vertices[0].m_position;
    Vec3 high = low;
    for (const Vertex& vertex : mesh.m_vertices)
    {
        const Vec3& p = vertex.m_position;
        low = { std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z) };
        high = { std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z) };
    }
    // The box is stored as its centre and half its size: 0 to 4 becomes 2 and 2.
    const Vec3 centre = (low + high) * 0.5f;
    const Vec3 half = (high - low) * 0.5f;

    PackPart part = pack.AddPart(owner);
    DataBlock& data = part.m_data;
    GfxMesh& record = data[data.Add<GfxMesh>()];
    // Copies the settings whole, so it must come before the fields set below or it would overwrite
    // them.
    record = mesh.m_settings;
    // Stays -1 for a mesh without a name.
    record.m_name = -1;
    if (!mesh.m_name.empty())
    {
        data.Refer(record.m_name, mesh.m_name);
        pack.AddBasicName(mesh.m_name);
    }
    record.m_boxCentre = ToVec4(centre);
    record.m_boxHalf = ToVec4(half);
    // Counts the triangles of the levels of detail together, not just those of the first.
    record.m_primitiveCount = static_cast<std::uint32_t>(indices.size() / 3);
    record.m_vertexCount = static_cast<std::uint32_t>(mesh.m_vertices.size());
    // The skinned flag itself serves as format 0 or 1.
    record.m_vertexDecl = !skinned && mesh.m_floatNormals ? FloatVertexFormat : skinned;
    record.m_streams[0].m_size = static_cast<std::uint32_t>(vertices.m_data.GetBytes().size());
    record.m_streams[0].m_static = 1;
    data.Refer(record.m_streams[0].m_pData, vertices.m_name);
    // In bytes, at two for each index.
    record.m_indices.m_size = static_cast<std::uint32_t>(indices.size() * 2);
    record.m_indices.m_indexCount = static_cast<std::uint32_t>(indices.size());
    data.Refer(record.m_indices.m_pData, indexPart.m_name);
    record.m_local = MatrixIdentity;
    record.m_bone = -1;
    data.Refer(record.m_pGroups, groupPart.m_name);
    // The whole list of the set, because the groups hold indices into it.
    record.m_materialCount = static_cast<std::uint32_t>(m_materials.size());
    data.Refer(record.m_pMaterials, materials.m_records);
    data.Refer(record.m_pMaterialValues, materials.m_values);
    data.Refer(record.m_pLODs, lodPart.m_name);
    record.m_lodCount = static_cast<std::uint32_t>(lods.size());
    return part.m_name;
}

// Refers to the parts by the names that Write has stored. Their contents are not written again.
GfxMeshSet& MeshSetData::AddSet(DataBlock& data) const
{
    GfxMeshSet& set = data[data.Add<GfxMeshSet>()];
    set.m_handle = {};
    set.m_meshCount = static_cast<std::uint32_t>(m_meshes.size());
    data.Refer(set.m_pMeshes, m_meshArray);
    set.m_groupCount = 1;
    data.Refer(set.m_pGroups, m_groupArray);
    return set;
}

// Gives three positions for each triangle, in the finest shape, that of the first level. Meshes
// that reflect or refract do not count as solid.
std::vector<Vec3> MeshSetData::GetSolidTriangles() const
{
    std::vector<Vec3> corners;
    for (const Mesh& mesh : m_meshes)
        if (!(mesh.m_settings.m_flags & (GFX_MESH_REFLECTS | GFX_MESH_REFRACTS)))
            for (const Mesh::Group& group : mesh.m_lods.front().m_groups)
                for (const std::uint16_t index : group.m_indices)
                    corners.push_back(mesh.m_vertices[index].m_position);
    return corners;
}

void MeshSetData::Write(PackWriter& pack, const std::string& name)
{
    const std::string owner = "MSH/" + name;
    // Comes first because the mesh records refer to the names of these parts.
    const Materials materials = WriteMaterials(pack, owner, m_materials);
    PackPart pointers = pack.AddPart(owner);
    const Place<Ptr32<GfxMesh>> firstPointer = pointers.m_data.Add<Ptr32<GfxMesh>>(m_meshes.size());
    std::size_t index = 0;
    // The pointers keep the order of the meshes.
    for (const Mesh& mesh : m_meshes)
        pointers.m_data.Refer(pointers.m_data[firstPointer + index++],
                              WriteMesh(pack, owner, mesh, materials));

    PackPart list = pack.AddPart(owner);
    GfxMeshList& listRecord = list.m_data[list.m_data.Add<GfxMeshList>()];
    listRecord.m_meshCount = static_cast<std::uint32_t>(m_meshes.size());
    list.m_data.Refer(listRecord.m_pMeshes, pointers.m_name);

    PackPart group = pack.AddPart(owner);
    GfxMeshGroup& groupRecord = group.m_data[group.m_data.Add<GfxMeshGroup>()];
    groupRecord.m_matrix = MatrixIdentity;
    groupRecord.m_proxyAnim = -1;
    group.m_data.Refer(groupRecord.m_pMeshList, list.m_name);

    // Must be set before AddSet, which reads both names, and they stay for later variants.
    m_meshArray = pointers.m_name;
    m_groupArray = group.m_name;
    AddSet(pack.Add(RESTYPE_MESH, name));
}

// Adds a set with materials of its own over the meshes already written. The groups keep their
// material numbers, so the list needs the same order and at least the same length as the one the
// meshes were built with.
void MeshSetData::WriteVariant(PackWriter& pack, const std::string& name,
                               const std::vector<MaterialData>& materials) const
{
    const Materials written = WriteMaterials(pack, "MSH/" + name, materials);
    DataBlock& data = pack.Add(RESTYPE_MESH, name);
    GfxMeshSet& set = AddSet(data);
    set.m_materialCount = static_cast<std::uint32_t>(materials.size());
    data.Refer(set.m_pMaterials, written.m_records);
    data.Refer(set.m_pMaterialValues, written.m_values);
}
