/*
 * Holds one model's placement in the world together with what is derived from its mesh set: a box
 * and a camera distance for each mesh, and the skinning of its proxy animations. The boxes exist
 * twice, and the lowest bit of frameCounter picks the set that Update refreshes, while the other
 * set stays as it was. Init comes first, one mesh set may then be attached, and Term gives the
 * memory back. Per-mesh arrays share one running index, which counts through the groups in order
 * and through the meshes of each.
 */
#include "RenderMgr/RenderMgrModel.h"

#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxProxyAnim.h"

#include <algorithm>
#include <cfloat>
#include <span>

namespace
{
constexpr MemHeapId Heap = HEAP_LOCATION;

std::span<GfxMeshGroup> GetGroups(const GfxMeshSet& set)
{
    return { set.m_pGroups.Get(), set.m_groupCount };
}

// A null set gives an empty span, so the loops over proxies need no check of their own.
std::span<GfxProxyAnim> GetProxyAnims(const GfxMeshSet* set)
{
    return set ? std::span(set->m_pProxyAnims.Get(), set->m_proxyAnimCount) : std::span<GfxProxyAnim>();
}

std::span<Ptr32<GfxMesh>> GetMeshes(const GfxMeshGroup& group)
{
    return { group.m_pMeshList->m_pMeshes.Get(), group.m_pMeshList->m_meshCount };
}

// Around the bones, and at least as large as the mesh was made.
Box GetPoseBox(const AnimOutput& pose, const GfxMesh& mesh)
{
    // Bounds from 0 to 4 give centre 2 and half 2; a mesh whose half is 3 widens that to -1 to 5.
    const Vec3 low = ToVec3(pose.m_boundsMin);
    const Vec3 high = ToVec3(pose.m_boundsMax);
    return { (low + high) * 0.5f, Vec3::Max((high - low) * 0.5f, mesh.GetBox().m_half) };
}
}

void RenderMgrModel::Init()
{
    // The reset below would wipe the handle, which AddObject needs at the end. It also drops the
    // array pointers without freeing them, so a model that owns memory must go through Term first.
    const GDBHandle handle = m_handle;
    *this = {};
    m_handle = handle;
    m_sheen = -1;
    m_world = MatrixIdentity;
    m_releaseCountdown = -1;
    m_cullByFrustum = m_allowForcedShaderLOD = m_visible = m_updateEnabled = true;
    m_culled = 1;
    SpPortalMgr::AddObject(&m_handle, -1, MatrixIdentity);
}

void RenderMgrModel::Term()
{
    // Both sets of boxes are one allocation, so only the first pointer is freed. Clearing the
    // pointers afterwards makes a second Term harmless and lets AttachMeshSet accept a new set.
    if (m_pMeshBoxes[0])
        MemMgr::Free(m_pMeshBoxes[0], Heap);
    if (m_pCameraDistSq)
        MemMgr::Free(m_pCameraDistSq, Heap);
    if (m_pWrinkle)
        MemMgr::Free(m_pWrinkle, Heap);
    m_pMeshSet = nullptr;
    m_pMeshBoxes[0] = m_pMeshBoxes[1] = nullptr;
    m_pCameraDistSq = nullptr;
    m_pWrinkle = nullptr;
    m_box[0] = m_box[1] = {};
}

// Only hides the model and starts the countdown; its memory stays until the count has run out.
void RenderMgrModel::Release()
{
    m_visible = false;
    m_releaseCountdown = ReleaseFrames;
}

// A null name is ignored, while a name that the database does not know is fatal.
void RenderMgrModel::SetMesh(const char* name)
{
    if (!name)
        return;
    GDBHandle meshSet;
    if (!GameDB::Find(RESTYPE_MESH, name, &meshSet))
        FATAL("SetMesh Failed (can't find resource): %s%s", GameDB::GetPrefix(RESTYPE_MESH), name);
    AttachMeshSet(meshSet);
}

void RenderMgrModel::AttachMeshSet(const GDBHandle& meshSet)
{
    // A second set would overwrite the pointers to the first one's arrays.
    if (m_pMeshSet)
        FATAL("SetMesh Failed, you already called SetMesh on this Model\n");
    m_pMeshSet = static_cast<GfxMeshSet*>(GameDB::GetData(&meshSet));
    // A set without meshes stays attached but gets no arrays, which is why the methods that use
    // them test their pointers.
    const int count = m_pMeshSet ? m_pMeshSet->GetMeshCount() : 0;
    if (count == 0)
        return;
    // With three meshes, boxes 0 to 2 belong to parity 0 and boxes 3 to 5 to parity 1.
    m_pMeshBoxes[0] = static_cast<Box*>(MemMgr::Alloc(16, 2 * count * sizeof(Box), "Model:MeshAABBs", Heap));
    m_pMeshBoxes[1] = m_pMeshBoxes[0] + count;
    m_pCameraDistSq =
        static_cast<float*>(MemMgr::Alloc(16, count * sizeof(float), "Model:MeshDistFromCameraSq", Heap));
    std::fill_n(m_pCameraDistSq, count, 0.0f);
    // The new memory is not initialised. Both flags must be set, or ComputeBounds could return
    // early, and both sets are filled now because either parity may be read first.
    m_boxesOutdated[0] = m_boxesOutdated[1] = true;
    ComputeBounds(0);
    ComputeBounds(1);

    for (const GfxMeshGroup& group : GetGroups(*m_pMeshSet))
        for (GfxMesh* mesh : GetMeshes(group))
            if (mesh->m_flags & (GFX_MESH_REFLECTS | GFX_MESH_REFRACTS))
            {
                // The settings hold a single water mesh, so the last one found here replaces any
                // earlier one.
                RenderMgr::GetSettings().m_pWaterModel = this;
                RenderMgr::GetSettings().m_pWaterMesh = mesh;
            }
}

// The caller's array needs room for as many names as the set has meshes; without a set nothing is
// written.
void RenderMgrModel::GetMeshData(const char** names) const
{
    if (!m_pMeshSet)
        return;
    for (const GfxMeshGroup& group : GetGroups(*m_pMeshSet))
        for (const GfxMesh* mesh : GetMeshes(group))
            *names++ = GameDB::GetDataMgr().GetNames().GetText(mesh->m_name);
}

// On failure the result is false and `out` is left untouched.
bool RenderMgrModel::GetBoneMatrix(int bone, Matrix44* out) const
{
    const AnimOutput* const pose = m_pAnimObj ? m_pAnimObj->GetAnimOutput() : nullptr;
    if (!pose || !pose->HasBone(bone))
        return false;
    // The pose's matrices are relative to the model, whatever their getter is called, so m_world
    // is applied last.
    Matrix44 matrix = MatrixIdentity;
    for (int row = 0; row < 4; ++row)
        matrix.SetRow(row, pose->GetWorldMatrices()[bone].GetRow(row));
    *out = matrix * m_world;
    return true;
}

// Gives 0 or 1. The first mesh fixed to the bone decides alone, even when it is hidden and skinned
// meshes are drawn; only without such a mesh does any drawn skinned mesh count.
float RenderMgrModel::GetBoneDrawWeight(int bone) const
{
    const AnimOutput* const pose = m_pAnimObj ? m_pAnimObj->GetAnimOutput() : nullptr;
    if (!m_visible || !m_updateEnabled || !m_pMeshSet || !pose || !pose->HasBone(bone))
        return 0;
    // Meshes name their bone by its render index: if bone 12 has m_renderIndex 5, a mesh with
    // m_bone 5 belongs to it.
    const std::int32_t paletteIndex = pose->m_pSkeleton->m_pBones[bone].m_renderIndex;
    bool isSkinDrawn = false;
    int index = 0;
    for (const GfxMeshGroup& group : GetGroups(*m_pMeshSet))
        for (const GfxMesh* mesh : GetMeshes(group))
        {
            const bool isDrawn =
                (!m_pMeshVisible || m_pMeshVisible[index]) && !(mesh->m_flags & GFX_MESH_HIDDEN);
            // -1 marks a mesh without a bone and must not match a bone whose render index is -1
            // too.
            if (mesh->m_bone != -1 && mesh->m_bone == paletteIndex)
                return isDrawn;
            isSkinDrawn |= isDrawn && mesh->IsSkinned();
            ++index;
        }
    return isSkinDrawn;
}

// Only marks the boxes; they follow at the next Update. Both flags are needed: a move in frame 7
// is worked into set 1 by that frame's Update and into set 0 by that of frame 8.
void RenderMgrModel::SetTransform(const Matrix44& world)
{
    if (world != m_world)
        m_boxesOutdated[0] = m_boxesOutdated[1] = true;
    m_world = world;
    SpPortalMgr::UpdateObject(&m_handle, world);
}

void RenderMgrModel::SetWrinkleAnim(const char* name)
{
    if (WrinkleAnim* const anim = GameDB::FindData<WrinkleAnim>(RESTYPE_WRINKLEANIM, name))
        AttachWrinkleAnim(anim);
}

void RenderMgrModel::AttachWrinkleAnim(WrinkleAnim* anim)
{
    if (!anim)
        return;
    // The sample is allocated once and reused by later animations. It holds on to the pose output
    // of this moment, so m_pAnimObj must be set beforehand.
    if (!m_pWrinkle)
        m_pWrinkle =
            static_cast<WrinkleSample*>(MemMgr::Alloc(16, sizeof(WrinkleSample), "Model:AnimWrinkle", Heap));
    *m_pWrinkle = { m_pAnimObj->GetAnimOutput(), anim, {} };
}

void RenderMgrModel::Update(std::uint64_t microseconds)
{
    // The proxies move first because the bounds are taken from their poses.
    AdvanceProxyAnims(microseconds);
    ComputeBounds(frameCounter & 1);
    if (m_pWrinkle)
        WrinkleAnim::SampleAtTime(m_pWrinkle, microseconds / 1000);
    BuildSkinMatrices();
}

void RenderMgrModel::AdvanceProxyAnims(std::uint64_t microseconds)
{
    for (GfxProxyAnim& anim : GetProxyAnims(m_pMeshSet))
        anim.Advance(static_cast<std::int64_t>(microseconds));
}

void RenderMgrModel::BuildSkinMatrices()
{
    for (GfxProxyAnim& anim : GetProxyAnims(m_pMeshSet))
        if (anim.m_pOutput)
            anim.m_pOutput->BuildSkinMatrices();
}

void RenderMgrModel::ComputeBounds(int parity)
{
    if (!m_pMeshBoxes[parity])
        return;
    // A pose can change without SetTransform, so animated models are measured again at every call.
    if (m_pAnimObj || m_pMeshSet->m_proxyAnimCount > 0)
        m_boxesOutdated[0] = m_boxesOutdated[1] = true;
    if (!m_boxesOutdated[parity])
        return;

    // The limits start inside out, so that the first box replaces both.
    Vec3 low = { FLT_MAX, FLT_MAX, FLT_MAX };
    Vec3 high = -low;
    const AnimOutput* const ownPose = m_pAnimObj ? m_pAnimObj->GetAnimOutput() : nullptr;
    Box* box = m_pMeshBoxes[parity];
    for (const GfxMeshGroup& group : GetGroups(*m_pMeshSet))
    {
        const Matrix44 parent = group.m_matrix * m_world;
        // A group with a proxy animation follows that one's pose, not the model's. The pose may be
        // null, and then the mesh's own box is used, as it is for rigid meshes.
        const AnimOutput* const pose =
            group.m_proxyAnim != -1 ? m_pMeshSet->m_pProxyAnims[group.m_proxyAnim].m_pOutput : ownPose;
        for (const GfxMesh* mesh : GetMeshes(group))
        {
            Intersect::TransformAABB(mesh->m_local * parent,
                                     pose && mesh->IsSkinned() ? GetPoseBox(*pose, *mesh) : mesh->GetBox(),
                                     box);
            low = Vec3::Min(low, box->m_centre - box->m_half);
            high = Vec3::Max(high, box->m_centre + box->m_half);
            ++box;
        }
    }
    // A low of 1 and a high of 5 give half 2 and centre 3.
    const Vec3 half = (high - low) * 0.5f;
    m_box[parity] = { low + half, half };
    m_boxesOutdated[parity] = false;
}

void RenderMgrModel::ComputeCameraDistances(const Vec3& camera)
{
    if (!m_pCameraDistSq)
        return;
    // Reads the set that Update fills in this frame, so Update has to come first.
    const Box* const boxes = m_pMeshBoxes[frameCounter & 1];
    for (int i = 0; i < m_pMeshSet->GetMeshCount(); ++i)
    {
        const float distance = DistanceToBox(boxes[i], camera);
        m_pCameraDistSq[i] = distance * distance;
    }
}
