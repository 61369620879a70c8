/*
 * Prepares meshes after loading and draws them. GfxMeshSet::Init makes the device buffers, gives
 * sort groups ids of their own and resolves the materials, all of which drawing relies on. A draw
 * binds the streams once, then goes through the groups of one level of detail, setting material
 * and bone palette for each. Draw handles one mesh at its first level; DrawLOD draws a chosen
 * level for many instances. Relocate keeps the buffers right when the mesh data moves in memory.
 */
#include "gfx/GfxMesh.h"

#include "Base/PooledList.h"
#include "gfx/Gfx.h"
#include "gfx/GfxMtl.h"
#include "gfx/GfxProxyAnim.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"

#include <algorithm>
#include <atomic>
#include <d3d9.h>

// Stretches the distance up to which the first level is used. SelectLOD leaves the later levels
// unscaled.
static float s_lodScale = 1;

// What the groups of one mesh have left on the context.
struct GfxMesh::GroupState
{
    const GfxMeshDraw& m_draw;
    // Null with a count of 0 stands for nothing uploaded yet.
    const std::uint16_t* m_pUploadedRemap = nullptr;
    std::uint32_t m_uploadedCount = 0;
};

bool GfxMesh::IsSkinned() const
{
    // The vertex formats that carry bones. One missing here would be drawn without its palette, as
    // BindPalette asks this first.
    return m_vertexDecl == 1 || m_vertexDecl == 8 || m_vertexDecl == 13 || m_vertexDecl == 16;
}

void GfxMesh::CreateBuffers(MemHeapId heap)
{
    // SelectLOD and DrawLOD take m_lodCount - 1 as the last level, which needs at least one.
    if (m_vertexDecl >= GfxVertexDecl::Count || m_lodCount == 0)
        FATAL("GFX:Mesh with vertex format %u and %u levels of detail", m_vertexDecl, m_lodCount);
    m_heap = heap;
    m_shaderLODScale = 1;
    // Needs no lock: index buffers are managed and stay out of a device reset.
    if (m_indices.m_pData)
        m_indices.CreateOsBuffer();
    SysLock lock(Gfx::GetLock()); // no device reset between creating and linking
    for (int i = 0; i < (m_flags & GFX_MESH_TWO_STREAMS ? 2 : 1); ++i)
        if (m_streams[i].m_pData)
        {
            m_streams[i].CreateOsBuffer();
            m_streams[i].Link();
        }
}

void GfxMesh::Term()
{
    // Frees the device's buffers but not the mesh data. Streams without data were not linked by
    // CreateBuffers, so they are passed over.
    m_indices.Release();
    for (GfxVB& stream : m_streams)
        if (stream.m_pData)
            stream.Term();
}

void GfxMesh::Relocate(const DataMove& move)
{
    // The data must already be at its new place, because CreateOsBuffer fills the buffer from
    // there. With a distance of 0x200, a copy at 0x1800 is now looked for at 0x1600. Release,
    // unlike Term, leaves a dynamic buffer in the list, so it must not be linked again.
    const auto moveBuffer = [&move](auto& buffer)
    {
        const std::uint32_t address = buffer.m_pData.GetAddress();
        if (address < move.m_oldStart || address > move.m_oldEnd)
            return;
        buffer.m_pData = static_cast<std::byte*>(buffer.m_pData.Get()) - move.m_distance;
        buffer.Release();
        buffer.CreateOsBuffer();
    };
    moveBuffer(m_indices);
    // The second one as well: after a device reset it is made again from its copy.
    moveBuffer(m_streams[0]);
    moveBuffer(m_streams[1]);
}

// Takes the first level whose switch distance is beyond the given one. With switches at 10 and 30
// and a scale of 2, a distance of 15 gives level 0 (20 > 15), 25 gives level 1 and 30 or more
// gives the last.
int GfxMesh::SelectLOD(float distance) const
{
    const int last = static_cast<int>(m_lodCount) - 1;
    for (int i = 0; i < last; ++i)
        if (m_pLODs[i].m_switchDistance * (i == 0 ? s_lodScale : 1) > distance)
            return i;
    return last;
}

void GfxMesh::Bind(const Matrix44* view)
{
    Gfx::SetVertexDecl(m_vertexDecl);
    for (int i = 0; i < GfxContext::MaxStreams; ++i)
        if (m_streams[i].m_pData)
            Gfx::SetVertexStream(i, &m_streams[i], 0);
    Gfx::SetIndexBuffer(&m_indices);
    if (view)
        Gfx::SetViewMatrix(*view);
}

void GfxMesh::BindMaterial(const GfxMeshPrimGroup& group, const GroupState& state) const
{
    const GfxMeshDraw& draw = state.m_draw;
    // Materials given with the draw replace the mesh's own and are picked by the same index, so
    // they must cover every index that the groups use.
    const GfxMtl& material = (draw.m_pMaterials ? draw.m_pMaterials : m_pMaterials.Get())[group.m_material];
    // The states that the draw lets materials set and this one did not. If the mask allows bits 0
    // to 2 and the material sets bit 0, bits 1 and 2 remain, and those listed below go back to
    // their defaults.
    const std::uint64_t unset = draw.m_stateMask & ~material.Apply(draw.m_stateMask);
    // What the material before may have set.
    constexpr struct
    {
        GfxRenderState m_state;
        std::uint32_t m_default;
    } Resets[] = {
        { r_alphaBlendEnable, 0 }, { r_separateAlphaBlendEnable, 0 }, { r_alphaTestEnable, 0 },
        { r_alphaRef, 0 },         { r_cullMode, GFX_CULL_CCW },
    };
    for (const auto& reset : Resets)
        if (unset >> reset.m_state & 1)
            Gfx::SetState(reset.m_default, reset.m_state);

    const GfxShaderOverride& override = Gfx::GetShaderOverride();
    const std::int32_t technique = Gfx::GetContext().m_technique;
    // An override beats whatever the material wants. The rigid shaders serve draws without a
    // palette, and the level of detail counts just for the material's main set.
    if (override.m_pSet)
        GfxShader::Select(override.m_pSet, override.m_technique, 0, -1);
    else if (material.m_pRigidShaderSet && !draw.m_pPalette)
        GfxShader::Select(material.m_pRigidShaderSet, technique, 0, -1);
    else
        GfxShader::Select(material.m_pShaderSet, technique, 0, draw.m_shaderLOD);
}

void GfxMesh::BindPalette(const GfxMeshPrimGroup& group, GroupState& state) const
{
    const GfxMeshDraw& draw = state.m_draw;
    if (!draw.m_pPalette || !IsSkinned())
        return;
    // A group with bones of its own picks them from the palette through its slice of the remap
    // table. One without takes the palette as it is.
    const std::uint16_t* const remap = group.m_boneCount ? m_pBoneRemap + group.m_boneRemap : nullptr;
    const std::uint32_t count = group.m_boneCount ? group.m_boneCount : draw.m_paletteCount;
    // Consecutive groups with the same slice share one upload. Comparing addresses is enough, as
    // slices come from the same table.
    if (remap == state.m_pUploadedRemap && count == state.m_uploadedCount)
        return;
    Gfx::SetBonePalette(count, draw.m_pPalette, remap);
    state.m_pUploadedRemap = remap;
    state.m_uploadedCount = count;
}

int GfxMesh::Draw(const Matrix44& parent, const Matrix44* view, const Matrix44* const* palette,
                  std::uint32_t paletteCount, GfxMtl* materials)
{
    Bind(view);
    // A mesh tied to a bone takes the bone's matrix alone; m_local and parent do not enter into
    // it.
    if (m_bone != -1 && palette && palette[m_bone])
    {
        Matrix44 world = *palette[m_bone];
        // The last column is put back to 0, 0, 0, 1, so whatever the palette keeps there does not
        // reach the transform.
        for (int row = 0; row < 4; ++row)
            world.m[row][3] = MatrixIdentity.m[row][3];
        Gfx::SetWorldMatrix(world);
    }
    else
        Gfx::SetWorldMatrix(m_local * parent);

    // Remembered because sorted meshes draw without depth writes, and the caller's setting has to
    // be back afterwards.
    const std::uint32_t depthWrite = Gfx::GetState(r_depthWriteEnable);
    if (m_flags & GFX_MESH_SORTED)
        Gfx::SetState(0, r_depthWriteEnable);
    const GfxMeshDraw draw = { .m_pPalette = palette,
                               .m_paletteCount = paletteCount,
                               .m_pMaterials = materials };
    GroupState state = { draw };
    const GfxMeshLOD& level = m_pLODs[0];
    for (std::uint32_t i = 0; i < level.m_groupCount; ++i)
    {
        const GfxMeshPrimGroup& group = m_pGroups[level.m_firstGroup + i];
        BindMaterial(group, state);
        BindPalette(group, state);
        Gfx::DrawIndexedPrimitive(group.m_type, 0, group.m_startIndex, group.m_indexCount, m_vertexCount);
    }
    Gfx::SetState(depthWrite, r_depthWriteEnable);
    return static_cast<int>(level.m_groupCount);
}

int GfxMesh::DrawLOD(int lod, std::span<const GfxMeshInstance> instances, const GfxMeshDraw& draw)
{
    Bind(draw.m_pView);
    if (draw.m_pViewInverse)
        Gfx::SetViewInverseMatrix(*draw.m_pViewInverse);
    const std::uint32_t depthWrite = Gfx::GetState(r_depthWriteEnable);
    if (m_flags & GFX_MESH_SORTED)
        Gfx::SetState(0, r_depthWriteEnable);
    GroupState state = { draw };
    // A level beyond the last becomes the last. So does a negative one, which turns into a huge
    // number as unsigned.
    const GfxMeshLOD& level = m_pLODs[std::min<std::uint32_t>(lod, m_lodCount - 1)];
    for (std::uint32_t i = 0; i < level.m_groupCount; ++i)
    {
        const GfxMeshPrimGroup& group = m_pGroups[level.m_firstGroup + i];
        if (group.m_skipFlags & draw.m_skipMask)
            continue;
        BindMaterial(group, state);
        BindPalette(group, state);
        // Commits what the group's instances have in common once. Inside the loop just the
        // constants of each instance change.
        Gfx::CommitState(0, false);
        for (const GfxMeshInstance& instance : instances)
        {
            if (!Gfx::UploadInstanceConsts(*instance.m_pWorld, instance.m_lod))
            {
                LogHook("Invalid shader?\n");
                // Gives up on the remaining instances of this group; the next group is still
                // tried.
                break;
            }
            const HRESULT result = Gfx::DrawIndexedCommitted(group.m_type, group.m_startIndex,
                                                             group.m_indexCount, m_vertexCount);
            if (FAILED(result))
                LogHook("Error drawing indexed primitive: %s\n", Gfx::GetErrorText(result));
        }
    }
    Gfx::SetState(depthWrite, r_depthWriteEnable);
    // Includes the groups passed over by the skip mask.
    return static_cast<int>(level.m_groupCount);
}

// Ids of sort groups hold within a set; the program's own keep those of different sets apart.
static void RemapSortGroups(std::span<Ptr32<GfxMesh>> meshes)
{
    struct Remap
    {
        std::int32_t m_stored;
        std::int32_t m_id;
    };
    PooledList<Remap> remaps;
    remaps.Init("GfxMeshSetInit:SortGroupRemap(TEMP)", HEAP_MAIN, 128);
    for (GfxMesh* mesh : meshes)
    {
        // -1 marks a mesh without a sort group and stays.
        if (mesh->m_sortGroup == -1)
            continue;
        Remap* known = remaps.GetFirst();
        while (known && known->m_stored != mesh->m_sortGroup)
            known = remaps.GetNext(known);
        // The first mesh of a group draws a new id and later ones find it: stored groups 1, 2, 1
        // may become 7, 8, 7.
        if (!known)
            known = remaps.PushBack({ mesh->m_sortGroup, Gfx::NewSortGroup() });
        mesh->m_sortGroup = known->m_id;
    }
    remaps.Reset();
}

static void ResolveMaterials(GfxMtl* materials, std::uint32_t count, std::byte* values,
                             const NameTable& names, MemHeapId heap)
{
    for (std::uint32_t i = 0; i < count; ++i)
    {
        const auto end = reinterpret_cast<std::uintptr_t>(materials[i].ResolveParams(values, names, heap));
        // The values of the next material start at the next multiple of 128: an end at 0x1010
        // gives 0x1080, and one at 0x1080 stays.
        values = reinterpret_cast<std::byte*>((end + 127) & ~std::uintptr_t(127));
    }
}

void GfxMeshSet::Init(const NameTable& names, MemHeapId heap)
{
    // A variant brings nothing but materials, so there are no buffers to make here, and Term and
    // Relocate leave it alone.
    if (IsVariant())
    {
        ResolveMaterials(m_pMaterials, m_materialCount, m_pMaterialValues, names, heap);
        return;
    }
    const std::span<Ptr32<GfxMesh>> meshes(m_pMeshes.Get(), m_meshCount);
    for (GfxMesh* mesh : meshes)
        mesh->CreateBuffers(heap);
    RemapSortGroups(meshes);
    // Resolves the table of the first mesh, once for the set. A second pass would go wrong, since
    // resolving replaces name indices by parameter ids.
    if (!meshes.empty() && meshes[0]->m_pMaterials)
        ResolveMaterials(meshes[0]->m_pMaterials, meshes[0]->m_materialCount, meshes[0]->m_pMaterialValues,
                         names, heap);
    for (std::uint32_t i = 0; i < m_proxyAnimCount; ++i)
        m_pProxyAnims[i].Init(heap);
}

void GfxMeshSet::Term()
{
    if (IsVariant())
        return;
    for (std::uint32_t i = 0; i < m_meshCount; ++i)
        m_pMeshes[i]->Term();
    for (std::uint32_t i = 0; i < m_proxyAnimCount; ++i)
        m_pProxyAnims[i].Term();
}

void GfxMeshSet::Relocate(const DataMove& move)
{
    if (IsVariant())
        return;
    for (std::uint32_t i = 0; i < m_meshCount; ++i)
        m_pMeshes[i]->Relocate(move);
}

int GfxMeshSet::GetMeshCount() const
{
    // Adds up the lists of the groups, so a mesh that is in two lists counts twice. m_meshCount is
    // a different number.
    int count = 0;
    for (std::uint32_t i = 0; i < m_groupCount; ++i)
        count += m_pGroups[i].m_pMeshList->m_meshCount;
    return count;
}

void GfxMeshSet::Draw(const Matrix44& parent, const Matrix44* view, const Matrix44* const* palette,
                      std::uint32_t paletteCount)
{
    // If the set has no materials this passes null, and each mesh uses its own.
    for (std::uint32_t i = 0; i < m_meshCount; ++i)
        m_pMeshes[i]->Draw(parent, view, palette, paletteCount, m_pMaterials);
}

// Zero inside the box. For half sizes of 1 and an offset of (4, 0.5, 5), the parts beyond are 3, 0
// and 4, which makes 5.
float DistanceToBox(const Box& box, const Vec3& point)
{
    const Vec3 offset = point - box.m_centre;
    const auto beyond = [](float distance, float half) { return std::max(std::abs(distance) - half, 0.0f); };
    return Vec3{ beyond(offset.x, box.m_half.x), beyond(offset.y, box.m_half.y),
                 beyond(offset.z, box.m_half.z) }
        .Length();
}

void Gfx::SetLODScale(float scale)
{
    s_lodScale = scale;
}

std::int32_t Gfx::NewSortGroup()
{
    // Atomic, so that sets initialised on different threads get different ids. The first is 1,
    // which keeps clear of the -1 for no group.
    static std::atomic<std::int32_t> s_last;
    return ++s_last;
}
