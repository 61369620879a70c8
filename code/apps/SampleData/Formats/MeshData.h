#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/PackWriter.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxRenderState.h"

#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <vector>

struct MaterialData
{
    std::string m_shaders = "plain"; // see AddMaterialShaders; "_skinned" is added where it belongs
    std::map<std::string, std::string> m_textures; // by parameter: { "t_colour", "wood" }
    std::map<std::string, std::vector<float>> m_values = {};
    std::map<std::string, std::uint32_t> m_states = {}; // { "r_cullMode", D3DCULL_NONE }
};

// Fills a material that lies in `records`, and adds the values of its constants to `values`.
void WriteMaterial(PackWriter& pack, DataBlock& records, GfxMtl& material, DataBlock& values,
                   const MaterialData& source, bool skinned = false);

// Writes "MSH:" resources:
//
//     MeshSetData set;
//     const int wood = set.AddMaterial({ .m_textures = { { "t_colour", "wood" } } });
//     set.AddMesh().AddBox({ 0, 0.5f, 0 }, { 1, 1, 1 }, wood);
//     set.Write(pack, "crate");
class MeshSetData
{
public:
    struct Vertex
    {
        Vec3 m_position;
        Vec3 m_normal;
        float m_uv[2] = {};
        float m_uv2[2] = {};
        std::uint32_t m_colour = 0xFFFFFFFF;
        std::uint8_t m_bones[4] = {};
        std::uint8_t m_weights[4] = { 255 };
    };

    // Of an outline that is turned about the vertical.
    struct Ring
    {
        float m_radius;
        float m_height;
    };

    class Mesh
    {
    public:
        // Front faces are clockwise. Textures repeat every unit of length, and their second coordinates run
        // from 0 to 1 over a face.
        Mesh& AddQuad(const Vec3& corner, const Vec3& right, const Vec3& down, int material);
        Mesh& AddBox(const Vec3& centre, const Vec3& size, int material,
                     const Matrix44& frame = MatrixIdentity);
        // The outline runs from the top down, as seen from outside.
        Mesh& AddTurned(const Vec3& position, const std::vector<Ring>& outline, int sides, int material,
                        const Matrix44& frame = MatrixIdentity);
        Mesh& AddSphere(const Vec3& centre, float radius, int material);
        Mesh& AddTriangles(const std::vector<Vertex>& vertices, const std::vector<std::uint16_t>& indices,
                           int material);
        // With the bones and weights that the vertices have.
        Mesh& AddSkinnedTriangles(const std::vector<Vertex>& vertices,
                                  const std::vector<std::uint16_t>& indices, int material);
        // What was added since the last call belongs to this bone; the mesh is then skinned.
        Mesh& SetBone(int bone);
        // What is added from now on takes the place of what came before, beyond that distance.
        Mesh& AddLOD(float distance);

        GfxMesh m_settings = {};     // flags, sort group and such; the rest is filled by Write
        bool m_floatNormals = false; // in place of bytes; for meshes without bones

    private:
        friend MeshSetData;
        struct Group
        {
            int m_material;
            std::vector<std::uint16_t> m_indices;
        };
        struct LOD
        {
            float m_switchDistance = 0;
            std::vector<Group> m_groups;
        };
        std::vector<std::uint16_t>& GetIndices(int material);

        std::vector<Vertex> m_vertices;
        std::vector<LOD> m_lods = std::vector<LOD>(1);
        std::size_t m_boneStart = 0;
        std::string m_name;
    };

    int AddMaterial(const MaterialData& material);
    Mesh& AddMesh(std::uint32_t flags = GFX_MESH_OPAQUE, const std::string& name = {});

    // Three corners for each triangle of the nearest level of detail, without those of water.
    std::vector<Vec3> GetSolidTriangles() const;

    void Write(PackWriter& pack, const std::string& name);
    // After Write: the same meshes with other materials in place of their own.
    void WriteVariant(PackWriter& pack, const std::string& name,
                      const std::vector<MaterialData>& materials) const;

private:
    struct Materials // the names of their parts
    {
        std::string m_records;
        std::string m_values;
    };
    Materials WriteMaterials(PackWriter& pack, const std::string& owner,
                             const std::vector<MaterialData>& materials) const;
    std::string WriteMesh(PackWriter& pack, const std::string& owner, const Mesh& mesh,
                          const Materials& materials) const;
    GfxMeshSet& AddSet(DataBlock& data) const;
    bool IsSkinned() const;

    std::vector<MaterialData> m_materials;
    std::list<Mesh> m_meshes;

    // The names of what Write made.
    std::string m_meshArray;
    std::string m_groupArray;
};
