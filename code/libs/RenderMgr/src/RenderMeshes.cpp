/*
 * Turns the models in the GameDB into draw data for a frame, and draws meshes from it. While a
 * frame is filled, CollectModelRenderData walks models, groups and meshes, and AddInstance chains
 * all places of one mesh under a single MeshRenderData, which FileMesh puts into lists by its
 * flags. For each pass RenderMeshList takes such a list, culls the instances, sorts them into
 * groups and draws each group at once. The scratch arrays hold one mesh at a time, so only one
 * thread may draw; s_meshes belongs to the filling side.
 */
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "Base/HashDict.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxMtl.h"
#include "gfx/GfxProxyAnim.h"
#include "gfx/GfxSheen.h"

#include <algorithm>

namespace
{
// Both limits hold for one mesh in one pass, and going over either is fatal.
constexpr int MAX_MESH_INSTANCES = 256;
constexpr int MAX_MESH_INSTANCE_GROUPS = 32;

RenderMeshes::Statistics s_statistics;

// The meshes that the frame being filled has already, by their address.
HashDict<MeshRenderData*> s_meshes;

struct
{
    std::int32_t m_clothFlap;
    // The first takes the weight of the wrinkle animation, the other two what the animation object
    // gives.
    std::int32_t m_wrinkleWeights[3];
} s_params;

// The visible instances of the mesh being drawn, and those that share a draw.
struct InstanceGroup
{
    // Indexes s_visible and s_instances alike: the same position in both is the same instance.
    int m_start;
    int m_count;
};
MeshInstanceRenderData* s_visible[MAX_MESH_INSTANCES];
GfxMeshInstance s_instances[MAX_MESH_INSTANCES];
InstanceGroup s_groups[MAX_MESH_INSTANCE_GROUPS];

template<class T>
int CompareValues(const T& a, const T& b)
{
    return a < b ? -1 : b < a ? 1 : 0;
}

GfxMtl* GetMaterials(const MeshInstanceRenderData& instance)
{
    return instance.m_pModel->m_pMeshSet->m_pMaterials;
}

// 0 when one draw can show both.
int CompareInstances(const MeshInstanceRenderData& a, const MeshInstanceRenderData& b, const MeshPass& pass)
{
    // In order of weight: the first that differs decides. DrawGroup gives the whole group the
    // first instance's palette, bone count, LOD and materials, so these must be equal. Whether an
    // instance is far matters only where it selects the technique. The shader LOD blend is left
    // out because each instance carries its own.
    const int results[] = {
        pass.m_sheen ? CompareValues(a.m_pModel->m_sheen, b.m_pModel->m_sheen)
                     : CompareValues(a.m_shaderLOD, b.m_shaderLOD),
        CompareValues(a.m_pPalette, b.m_pPalette),
        CompareValues(a.m_boneCount, b.m_boneCount),
        CompareValues(a.m_lod, b.m_lod),
        pass.m_lab ? CompareValues(a.m_far, b.m_far) : 0,
        CompareValues(GetMaterials(a), GetMaterials(b)),
    };
    for (const int result : results)
        if (result != 0)
            return result;
    return 0;
}

// Passes are known by the address of their frustum, not by its planes: only one that points to the
// frame's own m_frustum counts as the camera's. It shares its result through m_cullState; the
// others test anew each time.
bool IsCulled(const RenderFrameData& frame, MeshInstanceRenderData& instance, const MeshPass& pass)
{
    const auto test = [&]
    {
        // Models that opt out and passes without a frustum cull nothing, whatever the pass's own
        // test would say.
        if (!instance.m_pModel->m_cullByFrustum || !pass.m_pFrustum)
            return false;
        if (pass.m_pfnIsVisible)
            return !pass.m_pfnIsVisible(pass.m_pFrustum, *instance.m_pBox);
        return Intersect::FrustumAABB(pass.m_pFrustum, *instance.m_pBox) == FRUSTUM_OUTSIDE;
    };
    // What the camera sees is the same in all passes; mirrors and lights see other things.
    if (pass.m_pFrustum != frame.m_frustum)
        return test();
    // -1 means not tested yet, so the first camera pass decides for the later ones. The result
    // also goes back into the RenderMgrModel through a pointer, which is why a model must outlive
    // the frames that show it.
    if (instance.m_cullState == -1)
        instance.m_cullState = test();
    *instance.m_pModel->m_pCulled = instance.m_cullState;
    return instance.m_cullState == 1;
}

int SelectLOD(const GfxMesh& mesh, float distance, const RenderSettings& settings)
{
    // A forced level beyond the mesh's last is held to it: 5 becomes 2 for a mesh with three
    // levels.
    return settings.m_forcedLOD >= 0 ? std::min<int>(settings.m_forcedLOD, mesh.m_lodCount - 1)
                                     : mesh.SelectLOD(distance);
}

void SelectLODs(const RenderFrameData& frame, const GfxMesh& mesh, MeshInstanceRenderData& instance)
{
    // The distance is measured from the frame's camera, in mirror and shadow passes too, so an
    // instance keeps the same levels in every pass and they are worked out only once.
    if (instance.m_hasLODs)
        return;
    const RenderSettings& settings = frame.m_settings;
    const float distance = DistanceToBox(*instance.m_pBox, frame.m_camera.GetTranslation());
    instance.m_lod = SelectLOD(mesh, distance, settings);
    instance.m_shaderLOD = RenderMeshes::SelectShaderLOD(
        mesh.m_minShaderLOD, &instance.m_shaderLODBlend, mesh.m_shaderLODScale, distance,
        instance.m_pModel->m_allowForcedShaderLOD ? settings.m_forcedShaderLOD : -1);
    // Far instances take the simple lighting in DrawGroup.
    instance.m_far = distance > settings.m_lodScales.x;
    instance.m_hasLODs = true;
}

int CollectVisible(const RenderFrameData& frame, const MeshRenderData& mesh, const MeshPass& pass)
{
    int count = 0;
    for (MeshInstanceRenderData* instance = mesh.m_pFirstInstance; instance; instance = instance->m_pNext)
    {
        const GfxSheenHandle sheen = instance->m_pModel->m_sheen;
        // The test for -1 must come first, since the handle is an index. Instances skipped here
        // don't count as tested.
        if (pass.m_sheen && (sheen == -1 || !frame.m_screen.m_sheen.m_active[sheen]))
            continue;
        ++s_statistics.m_tested;
        if (IsCulled(frame, *instance, pass))
        {
            ++s_statistics.m_culled;
            continue;
        }
        if (count == MAX_MESH_INSTANCES)
            FATAL("Too many mesh proxy instances, greater than MAX_MESH_INSTANCES (%d)", MAX_MESH_INSTANCES);
        // Before the sorting, which compares these levels. Culled instances do without them.
        SelectLODs(frame, *mesh.m_pMesh, *instance);
        s_visible[count++] = instance;
    }
    return count;
}

// Sorts the visible instances so that as many as possible share a draw.
int BuildInstanceGroups(int instanceCount, const RenderFrameData& frame, const MeshPass& pass)
{
    const float clothFlap = frame.m_settings.m_clothFlap >= 1;
    // The same comparison sorts and splits, so instances that can share a draw are neighbours.
    // With LODs 0, 1, 0, 1, 1 and all else equal, the order becomes 0, 0, 1, 1, 1 and the groups
    // are { 0, 2 } and { 2, 3 }.
    std::sort(s_visible, s_visible + instanceCount,
              [&](const MeshInstanceRenderData* a, const MeshInstanceRenderData* b)
              { return CompareInstances(*a, *b, pass) < 0; });
    int groupCount = 0;
    for (int i = 0; i < instanceCount; ++i)
    {
        const MeshInstanceRenderData& instance = *s_visible[i];
        if (i == 0 || CompareInstances(*s_visible[i - 1], instance, pass) != 0)
        {
            if (groupCount == MAX_MESH_INSTANCE_GROUPS)
                FATAL("Too many mesh instance groups, greater than MAX_MESH_INSTANCE_GROUPS (%d)",
                      MAX_MESH_INSTANCE_GROUPS);
            s_groups[groupCount++] = { i, 0 };
        }
        // Points to the matrix in the frame's own instance, which stays until the frame's lists
        // are emptied.
        s_instances[i] = { &instance.m_world, { instance.m_shaderLODBlend, 0, 0, clothFlap } };
        ++s_groups[groupCount - 1].m_count;
    }
    return groupCount;
}

void DrawGroup(const RenderFrameData& frame, GfxMesh& mesh, const InstanceGroup& group, const MeshPass& pass)
{
    // It stands for all in what they share.
    const MeshInstanceRenderData& first = *s_visible[group.m_start];
    const ModelRenderData& model = *first.m_pModel;
    if (model.m_animated)
        for (int i = 0; i < 3; ++i)
            Gfx::SetConst(s_params.m_wrinkleWeights[i], &model.m_wrinkleWeights[i]);
    if (pass.m_sheen)
        GfxSheen::SetShaderParams(frame.m_screen.m_sheen, model.m_sheen, first.m_world);
    // Replaces the technique that RenderMeshList has set for the pass: near instances keep the
    // variant for separate light passes, far ones get the plain one.
    if (pass.m_lab)
        Gfx::SetTechnique(RenderTechniques::Get(pass.m_viewMode, !first.m_far));
    const GfxMeshDraw draw = {
        .m_pPalette = first.m_pPalette,
        .m_paletteCount = first.m_boneCount,
        .m_shaderLOD = first.m_shaderLOD,
        .m_stateMask = pass.m_stateMask,
        .m_pMaterials = GetMaterials(first),
        .m_skipMask = pass.m_excludeFlags,
    };
    mesh.DrawLOD(first.m_lod, std::span(s_instances + group.m_start, group.m_count), draw);
}

// True for objects that the camera's portals leave to be seen.
bool IsInVisibleCell(const GDBHandle& object)
{
    return SpPortalMgr::IsCellVisible(SpPortalMgr::GetObjectCell(&object));
}

std::uint32_t GetBoneCount(const AnimOutput& output)
{
    return output.m_pSkeleton ? output.m_pSkeleton->m_boneCount : 0;
}

ModelRenderData* AddModel(RenderFrameData& frame, RenderMgrModel& model)
{
    // Instances keep this address, so the list must not move its elements while it grows.
    ModelRenderData* const data = frame.m_lstModels.PushBack({});
    data->m_pMeshSet = model.m_pMeshSet;
    data->m_cullByFrustum = model.m_cullByFrustum;
    data->m_allowForcedShaderLOD = model.m_allowForcedShaderLOD;
    data->m_animated = model.m_pAnimObj || model.m_pWrinkle;
    // Only x is used; the other components stay zero.
    if (model.m_pWrinkle)
        data->m_wrinkleWeights[0].x = model.m_pWrinkle->GetWeight();
    if (model.m_pAnimObj)
        model.m_pAnimObj->GetFacsShaderParams(&data->m_wrinkleWeights[1], &data->m_wrinkleWeights[2]);
    // A pointer into the model itself, for the culling result on its way back. Most other values
    // are copies that the game can't change under the drawing side.
    data->m_pCulled = &model.m_culled;
    data->m_sheen = model.m_sheen;
    return data;
}

void FileMesh(RenderFrameData& frame, MeshRenderData* data, float distance)
{
    const GfxMesh& mesh = *data->m_pMesh;
    // The null callback marks the node as a mesh: RenderMeshList then reads its data as
    // MeshRenderData.
    const auto add = [&](GfxMBDeferredList& list, std::int32_t group)
    { GfxMB::AddDeferredRenderable(list, distance, group, mesh.m_sortOrder, nullptr, data); };
    // The first flag that fits decides: a sky box that is also marked as sorted goes into the sky
    // box list alone.
    if (mesh.m_flags & GFX_MESH_SKY_BOX)
        add(frame.m_lstSkyBox, -1);
    else if (mesh.m_flags & GFX_MESH_DECAL)
        add(frame.m_lstDecals, mesh.m_sortGroup);
    else if (mesh.m_flags & GFX_MESH_SORTED)
        add(frame.m_lstSorted, mesh.m_sortGroup);
    else
    {
        // Meshes with sheen are in two lists, to be drawn once more in a sheen pass. The flag has
        // no effect on sky boxes, decals and sorted meshes.
        add(frame.m_lstUnsorted, mesh.m_sortGroup);
        if (mesh.m_flags & GFX_MESH_SHEEN)
            add(frame.m_lstSheen, mesh.m_sortGroup);
    }
}

void AddInstance(RenderFrameData& frame, GfxMesh* mesh, const MeshInstanceRenderData& values, float distance)
{
    const std::uint32_t key = Ptr32<GfxMesh>(mesh).GetAddress();
    // The hash drops the two lowest bits, which are zero for addresses aligned to 4: 0x1000 and
    // 0x1004 give 0x400 and 0x401. The variable is a reference, so the assignment below fills the
    // dictionary's slot. A new slot must come out null.
    MeshRenderData*& data = *s_meshes.FindOrAdd(key >> 2, key);
    if (!data)
    {
        data = frame.m_lstMeshes.PushBack({ mesh, nullptr, 0 });
        // All places of the mesh go where its first one belongs.
        FileMesh(frame, data, distance);
    }
    MeshInstanceRenderData* const instance = frame.m_lstMeshInstances.PushBack(values);
    // Put in at the head, so the chain runs from the last instance to the first. Drawing sorts
    // them anyway.
    instance->m_pNext = data->m_pFirstInstance;
    data->m_pFirstInstance = instance;
    ++data->m_instanceCount;
}

// The boxes, visibility flags and distances of a model are arrays over all its groups; firstMesh
// is where this group starts in them.
void CollectMeshGroup(RenderFrameData& frame, const GfxMeshGroup& group, const RenderMgrModel& model,
                      ModelRenderData* data, std::uint32_t firstMesh)
{
    // The half that the main thread writes in this frame. It stays untouched while the next frame
    // is filled, when the drawing side reads it.
    const int parity = frameCounter & 1;
    // Matrices apply from left to right: the mesh's own first, then the group's, then the model's.
    const Matrix44 parent = group.m_matrix * model.m_world;
    const AnimOutput* output = nullptr;
    // A group's own proxy animation goes before the model's animation object. With neither, the
    // palette stays null and the bone count 0.
    if (group.m_proxyAnim != -1)
        output = model.m_pMeshSet->m_pProxyAnims[group.m_proxyAnim].m_pOutput;
    else if (model.m_pAnimObj)
        output = model.m_pAnimObj->GetAnimOutput();

    const GfxMeshList& list = *group.m_pMeshList;
    for (std::uint32_t i = 0; i < list.m_meshCount; ++i)
    {
        GfxMesh* const mesh = list.m_pMeshes[i];
        const std::uint32_t index = firstMesh + i;
        if (model.m_pMeshVisible && !model.m_pMeshVisible[index])
            continue;
        const Box& box = model.m_pMeshBoxes[parity][index];
        // Noted before the test of the flags, which would pass over a mesh that reflects or
        // refracts.
        if (mesh == RenderMgr::GetSettings().m_pWaterMesh)
            frame.m_water = { mesh, parent, box };
        if (mesh->m_flags & (GFX_MESH_HIDDEN | GFX_MESH_REFLECTS | GFX_MESH_REFRACTS))
            continue;
        MeshInstanceRenderData instance = {};
        instance.m_world = mesh->m_local * parent;
        instance.m_pBox = &box;
        if (output)
        {
            instance.m_pPalette = output->m_pPalettes[parity];
            instance.m_boneCount = GetBoneCount(*output);
        }
        // Must be set: the zero from the initialisation would mean that it was tested and found
        // visible.
        instance.m_cullState = -1;
        instance.m_pModel = data;
        AddInstance(frame, mesh, instance, model.m_pCameraDistSq[index]);
    }
}
}

void RenderMeshes::Init()
{
    s_meshes.Init("RenderMgr::MeshDataNodeLookupDictionary", HEAP_MAIN, 1024, 1024);
    const auto add = [](const char* name) { return Gfx::RegisterShaderConst(name, GFX_PARAM_FLOAT, 4); };
    s_params = { Gfx::RegisterShaderConst("g_clothFlap", GFX_PARAM_BOOL, 1),
                 { add("g_WrinkleWeights"), add("g_WrinkleWeights0"), add("g_WrinkleWeights1") } };
}

void RenderMeshes::Term()
{
    s_meshes.Clear();
}

void RenderMeshes::CollectModelRenderData(RenderFrameData& frame)
{
    // The slots point to nodes of the frame filled before, which this one must not add to.
    s_meshes.RemoveAll();
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_MODEL))
    {
        RenderMgrModel& model = *static_cast<RenderMgrModel*>(entry.m_pData);
        // Without boxes there is nothing for CollectMeshGroup to index.
        if (!model.m_visible || !model.m_updateEnabled || !model.m_pMeshBoxes[0])
            continue;
        if (!model.m_alwaysVisible && !IsInVisibleCell(model.m_handle))
            continue;
        ModelRenderData* const data = AddModel(frame, model);
        std::uint32_t firstMesh = 0;
        for (std::uint32_t i = 0; i < model.m_pMeshSet->m_groupCount; ++i)
        {
            const GfxMeshGroup& group = model.m_pMeshSet->m_pGroups[i];
            CollectMeshGroup(frame, group, model, data, firstMesh);
            // Hidden meshes count too. With groups of 3 and 2 meshes, the second starts at index
            // 3.
            firstMesh += group.m_pMeshList->m_meshCount;
        }
    }
}

void RenderMeshes::RenderMeshList(RenderFrameData& frame, GfxMBDeferredList& list, const MeshPass& pass)
{
    Gfx::SetTechnique(RenderTechniques::Get(pass.m_viewMode, pass.m_lab));
    // The shader constant is a switch and takes an integer; the instances carry the same value as
    // a float.
    const std::uint32_t clothFlap = frame.m_settings.m_clothFlap >= 1;
    Gfx::SetConst(s_params.m_clothFlap, &clothFlap);
    for (const GfxMBDeferredNode& node : list)
    {
        if (node.m_pfnDraw)
        {
            // Nodes with a callback are no meshes, and are passed over in passes that don't ask
            // for them.
            if (pass.m_drawsCallbacks)
                node.m_pfnDraw(node.m_pData);
            continue;
        }
        const MeshRenderData& mesh = *static_cast<const MeshRenderData*>(node.m_pData);
        if (mesh.m_pMesh->m_flags & pass.m_excludeFlags)
            continue;
        // Each mesh must be drawn before the next is collected, as both use the same scratch
        // arrays.
        const int instanceCount = CollectVisible(frame, mesh, pass);
        const int groupCount = BuildInstanceGroups(instanceCount, frame, pass);
        for (int i = 0; i < groupCount; ++i)
            DrawGroup(frame, *mesh.m_pMesh, s_groups[i], pass);
    }
}

RenderMeshes::Statistics& RenderMeshes::GetStatistics()
{
    return s_statistics;
}

// Gives the level and, in blend, how far the distance is on the way to the next one. With scale 1
// and minimum 0, a distance of 22 passes 20 but not 25: level 1, blend (22 - 20) / (25 - 20) =
// 0.4. At 5 it is level 0 and blend 0, at 35 level 3 and blend 1.
std::int32_t RenderMeshes::SelectShaderLOD(std::int32_t minimumLevel, float* blend, float scale,
                                           float distance, std::int32_t forced)
{
    constexpr float Distances[] = { 10, 20, 25, 30 };
    constexpr std::int32_t Last = std::size(Distances) - 1;
    std::int32_t level = Last;
    while (level > std::max(minimumLevel, 0) && distance <= Distances[level] * scale)
        --level;
    const float start = Distances[level] * scale;
    // Happens below the first distance, or when the minimum level stops the descent: minimum 2 at
    // distance 5 gives level 2 and blend 0.
    if (distance <= start)
        *blend = 0;
    else
        *blend = level == Last ? 1 : (distance - start) / (Distances[level + 1] * scale - start);
    // A forced level replaces only the result, held to 3; the blend still follows the distance.
    return forced >= 0 ? std::min(forced, Last) : level;
}

void RenderMeshes::PrintLODs(RenderFrameData& frame)
{
    constexpr std::uint32_t Colours[] = { 0xFFFF0000, 0xFF00FF00, 0xFF0000FF,
                                          0xFFFFFF00, 0xFFFF00FF, 0xFF00FFFF };
    constexpr int Last = std::size(Colours) - 1;
    const auto setColour = [&](int lod)
    {
        const std::uint32_t colour = Colours[lod];
        GfxFont::SetColour(colour >> 16 & 255, colour >> 8 & 255, colour & 255, 255);
    };
    GfxFont::SetCursor(75, 50);
    for (int i = 0; i <= Last; ++i)
    {
        setColour(i);
        // The last colour stands for its level and all above: LOD5+.
        GfxFont::Printf(i == Last ? "LOD%d+" : "LOD%d ", i);
    }

    GfxDebugDraw debug;
    // Sheen meshes are in the unsorted list already, so their own list would only repeat them.
    for (GfxMBDeferredList* list : { &frame.m_lstUnsorted, &frame.m_lstDecals, &frame.m_lstSorted })
        for (const GfxMBDeferredNode& node : *list)
        {
            if (node.m_pfnDraw)
                continue;
            const MeshRenderData& mesh = *static_cast<const MeshRenderData*>(node.m_pData);
            for (const MeshInstanceRenderData* i = mesh.m_pFirstInstance; i; i = i->m_pNext)
            {
                const Box& box = *i->m_pBox;
                const float distance = DistanceToBox(box, frame.m_camera.GetTranslation());
                // Worked out here because the instances get their levels only when they are drawn,
                // which comes later.
                const int lod = SelectLOD(*mesh.m_pMesh, distance, frame.m_settings);
                debug->DrawBox(box.m_centre, box.m_half, Colours[std::min(lod, Last)]);
                Vec3 place;
                if (!WorldToScreen(frame.m_projection, frame.m_view, &place, box.m_centre, false))
                    continue;
                setColour(std::min(lod, Last));
                GfxFont::SetCursor(static_cast<int>(place.x), static_cast<int>(place.y));
                // The switch distance of the level in use and the distance to the camera. The
                // index is not held to the colours, since a mesh may have more levels.
                GfxFont::Printf("SD:%.02fm; CD:%.02fm", mesh.m_pMesh->m_pLODs[lod].m_switchDistance,
                                distance);
            }
        }
    // White again for whoever prints next.
    GfxFont::SetColour(255, 255, 255, 255);
}
