#pragma once

#include "Base/DataMgr.h"
#include "Base/Math.h"
#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"
#include "Physics/Intersect.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxContext.h"

#include <cstddef>
#include <cstdint>
#include <span>

struct GfxMtl;
struct GfxProxyAnim;

// The "MSH:" resources, used in place inside their packs.

// Bits 0x200 to 0x1000 keep a mesh out of passes; groups of primitives have them as well.
enum GfxMeshFlags : std::uint32_t
{
    GFX_MESH_DECAL = 0x1,
    GFX_MESH_HIDDEN = 0x2,
    GFX_MESH_NO_SHADOW = 0x4,
    GFX_MESH_REFLECTS = 0x8, // the water surface, as the next
    GFX_MESH_REFRACTS = 0x10,
    GFX_MESH_SKY_BOX = 0x40,
    GFX_MESH_SORTED = 0x80,    // blended: drawn from back to front, without writing depth
    GFX_MESH_STREAMED = 0x100, // its textures come when the camera is near
    GFX_MESH_SHADOW_ONLY = 0x200,
    GFX_MESH_DEPTH_ONLY = 0x400,
    GFX_MESH_ALPHA_TESTED = 0x800, // for the depth passes, which draw these and the opaque ones apart
    GFX_MESH_OPAQUE = 0x1000,
    GFX_MESH_TWO_STREAMS = 0x4000,
    GFX_MESH_SHEEN = 0x40000, // can show a highlight
};

// A part of a mesh with one material: one draw.
struct GfxMeshPrimGroup
{
    GfxPrimitiveType m_type;
    std::uint32_t m_startIndex;
    std::uint32_t m_indexCount;
    std::uint32_t m_material;
    std::uint32_t m_unused[2];
    std::uint32_t m_boneRemap; // its first entry in the mesh's table
    std::uint32_t m_boneCount; // 0: the whole palette of the caller
    std::uint32_t m_skipFlags; // of the passes that leave it out
};
static_assert(sizeof(GfxMeshPrimGroup) == 36);

struct GfxMeshLOD
{
    float m_switchDistance; // where the next one takes over
    std::uint32_t m_firstGroup;
    std::uint32_t m_groupCount;
};
static_assert(sizeof(GfxMeshLOD) == 12);

// A placed mesh.
struct GfxMeshInstance
{
    const Matrix44* m_pWorld;
    Vec4 m_lod; // "g_LOD": how far the shader's level blends into the next, 0, 0, and 1 for flapping cloth
};

// What all instances of a draw share.
struct GfxMeshDraw
{
    const Matrix44* m_pView = nullptr; // null: the context's view stays
    const Matrix44* m_pViewInverse = nullptr;
    const Matrix44* const* m_pPalette = nullptr;
    std::uint32_t m_paletteCount = 0;
    std::int32_t m_shaderLOD = 0;
    std::uint64_t m_stateMask = ~0ull; // of the render states that materials may set
    GfxMtl* m_pMaterials = nullptr;    // in place of the mesh's own
    std::uint32_t m_skipMask = 0;      // leaves out groups that share a skip flag with it
};

struct GfxMesh
{
    std::int32_t m_name; // an index of the database's names; -1: none
    std::uint32_t m_unused4[3];
    Vec4 m_boxCentre; // the box in its own space
    Vec4 m_boxHalf;
    std::uint32_t m_hidden;         // while the water draws what it mirrors
    std::uint32_t m_primitiveCount; // and more for the load statistics
    std::uint32_t m_statistics[4];
    std::uint8_t m_unused72[44];
    std::uint32_t m_vertexCount;
    std::uint32_t m_unused120[2];
    std::uint32_t m_materialCount; // of the array that the meshes of a set share
    std::uint32_t m_vertexDecl;
    std::uint8_t m_unused136[20];
    GfxVB m_streams[GfxContext::MaxStreams];
    std::uint32_t m_unused216;
    GfxIB m_indices;
    std::uint32_t m_unused244;
    Matrix44 m_local;
    std::int32_t m_bone; // of the caller's palette, which then places the mesh; -1: none
    Ptr32<GfxMeshPrimGroup> m_pGroups;
    Ptr32<GfxMtl> m_pMaterials;
    Ptr32<std::byte> m_pMaterialValues;
    std::uint32_t m_unused328;
    Ptr32<std::uint16_t> m_pBoneRemap;
    std::uint32_t m_unused336[4];
    std::int32_t m_sortGroup; // of meshes that are drawn one after the other; -1: none
    std::int32_t m_sortOrder;
    std::uint32_t m_flags; // GfxMeshFlags
    Ptr32<GfxMeshLOD> m_pLODs;
    std::uint32_t m_lodCount; // at least 1
    std::uint32_t m_unused372;
    std::int32_t m_minShaderLOD;
    float m_shaderLODScale;
    MemHeapId m_heap;

    bool IsSkinned() const;
    Box GetBox() const { return { ToVec3(m_boxCentre), ToVec3(m_boxHalf) }; }

    void Term();
    void Relocate(const DataMove& move);

    int SelectLOD(float distance) const;
    // The level of detail 0 under a matrix. Returns its number of groups.
    int Draw(const Matrix44& parent, const Matrix44* view = nullptr, const Matrix44* const* palette = nullptr,
             std::uint32_t paletteCount = 0, GfxMtl* materials = nullptr);
    int DrawLOD(int lod, std::span<const GfxMeshInstance> instances, const GfxMeshDraw& draw);

private:
    friend struct GfxMeshSet;
    struct GroupState;

    void CreateBuffers(MemHeapId heap);
    void Bind(const Matrix44* view);
    void BindMaterial(const GfxMeshPrimGroup& group, const GroupState& state) const;
    void BindPalette(const GfxMeshPrimGroup& group, GroupState& state) const;
};
static_assert(sizeof(GfxMesh) == 0x184);
static_assert(offsetof(GfxMesh, m_vertexCount) == 0x74);
static_assert(offsetof(GfxMesh, m_materialCount) == 0x80);
static_assert(offsetof(GfxMesh, m_streams) == 0x9C);
static_assert(offsetof(GfxMesh, m_indices) == 0xDC);
static_assert(offsetof(GfxMesh, m_local) == 0xF8);
static_assert(offsetof(GfxMesh, m_bone) == 0x138);
static_assert(offsetof(GfxMesh, m_pBoneRemap) == 0x14C);
static_assert(offsetof(GfxMesh, m_sortGroup) == 0x160);
static_assert(offsetof(GfxMesh, m_flags) == 0x168);
static_assert(offsetof(GfxMesh, m_lodCount) == 0x170);
static_assert(offsetof(GfxMesh, m_minShaderLOD) == 0x178);

struct GfxMeshList
{
    std::uint32_t m_unused[2];
    std::uint32_t m_meshCount;
    Ptr32<Ptr32<GfxMesh>> m_pMeshes;
};
static_assert(offsetof(GfxMeshList, m_pMeshes) == 12);

// Meshes under one matrix, moved by one animation.
struct GfxMeshGroup
{
    Ptr32<GfxMeshList> m_pMeshList; // null: that of the group before
    Matrix44 m_matrix;
    std::int32_t m_proxyAnim; // -1: the model's own animation
};
static_assert(sizeof(GfxMeshGroup) == 72);

// A mesh set with materials of its own is a variant of another one, whose meshes it shares.
struct GfxMeshSet
{
    GDBHandle m_handle;
    std::uint32_t m_meshCount;
    Ptr32<Ptr32<GfxMesh>> m_pMeshes;
    std::uint32_t m_groupCount;
    Ptr32<GfxMeshGroup> m_pGroups;
    std::uint32_t m_proxyAnimCount;
    Ptr32<GfxProxyAnim> m_pProxyAnims;
    std::uint32_t m_materialCount;
    Ptr32<GfxMtl> m_pMaterials;
    Ptr32<std::byte> m_pMaterialValues;

    // Once, after its pack is loaded: makes the buffers and prepares the materials. `names` holds the names
    // that the data refers to.
    void Init(const NameTable& names, MemHeapId heap);
    void Term();
    // After the memory under its vertices and indices has moved.
    void Relocate(const DataMove& move);

    bool IsVariant() const { return m_pMaterials != nullptr; }
    // Of all groups: the size of arrays that hold something for each mesh.
    int GetMeshCount() const;

    // The level of detail 0 of all meshes.
    void Draw(const Matrix44& parent, const Matrix44* view = nullptr,
              const Matrix44* const* palette = nullptr, std::uint32_t paletteCount = 0);
};
static_assert(sizeof(GfxMeshSet) == 44);
static_assert(offsetof(GfxMeshSet, m_pMaterials) == 0x24);

// From a point to the nearest point of a box; 0 inside.
float DistanceToBox(const Box& box, const Vec3& point);

namespace Gfx
{
// Stretches the distances at which meshes change to their second level of detail.
void SetLODScale(float scale);
// One that no mesh or effect has yet, from 1 on.
std::int32_t NewSortGroup();
}
