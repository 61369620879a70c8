/*
 * Ties loaded meshes, textures, shader sets and light animations to the renderer and looks after
 * the life of models. The load handlers prepare data in place and enter meshes, textures and light
 * animations in GameDB by name; the unload handlers undo that. Running totals in s_loaded rise and
 * fall with the same meshes and textures. Models come from the location heap and carry a
 * countdown: while it is above 0 they wait for release, which comes either step by step or for all
 * of them at once.
 */
#include "GameSys/EngConfigMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxShadow.h"
#include "gfx/GfxTexture.h"

#include <cstring>
#include <d3d9.h>

namespace
{
constexpr MemHeapId ModelHeap = HEAP_LOCATION;
constexpr char BlobShadowTexture[] = "TEX:vfx/textures/system/blobshadowtex.tga";
constexpr char ShadowNoiseTexture[] = "vfx/textures/system/et_noise_rg0_v.tga";

RenderResources::LoadStatistics s_loaded;

// Of what is made for loaded data: it must not outlive the location's data, nor the global data die with it.
MemHeapId GetHeapFor(int dataHeap)
{
    return dataHeap == HEAP_LOCATION_BIN ? HEAP_LOCATION : HEAP_MAIN;
}

// sign is 1 at load and -1 at unload, so both calls must see the same groups and lists for the
// totals to come back to where they were. A list shared by groups counts once per group: two
// groups with one list of 3 meshes add 6.
void CountMeshes(const GfxMeshSet& set, int sign)
{
    for (std::uint32_t i = 0; i < set.m_groupCount; ++i)
    {
        const GfxMeshList& list = *set.m_pGroups[i].m_pMeshList;
        for (std::uint32_t j = 0; j < list.m_meshCount; ++j)
        {
            const GfxMesh& mesh = *list.m_pMeshes[j];
            s_loaded.m_meshCount += sign;
            s_loaded.m_primitiveCount += sign * static_cast<std::int32_t>(mesh.m_primitiveCount);
            for (int k = 0; k < 4; ++k)
                s_loaded.m_meshSums[k] += sign * static_cast<std::int32_t>(mesh.m_statistics[k]);
        }
    }
}

void ReleaseTexture(GfxTexture* texture)
{
    if (texture->m_pOs)
        texture->m_pOs->Release();
    texture->m_pOs = nullptr;
}

void FreeModel(RenderMgrModel* model)
{
    RenderSettings& settings = RenderMgr::GetSettings();
    // The settings must not keep a model that is about to be freed, nor the mesh that goes with
    // it.
    if (settings.m_pWaterModel == model)
    {
        settings.m_pWaterModel = nullptr;
        settings.m_pWaterMesh = nullptr;
    }
    // The handle lies inside the model, so it has to leave GameDB before the memory is given back.
    GameDB::Remove(&model->m_handle);
    model->Term();
    MemMgr::Free(model, ModelHeap);
}

// Models whose countdown stands above 0 wait for their release.
template<class ShouldFree>
void FreeModels(ShouldFree shouldFree)
{
    for (GDBEntry& entry : GameDB::GetEntries(RESTYPE_MODEL))
    {
        RenderMgrModel* const model = static_cast<RenderMgrModel*>(entry.m_pData);
        // The countdown is tested first, so a callback that decrements it doesn't run for living
        // models, which stand at -1.
        if (model->m_releaseCountdown > 0 && shouldFree(*model))
            FreeModel(model);
    }
}
}

const RenderResources::LoadStatistics& RenderResources::GetLoadStatistics()
{
    return s_loaded;
}

void RenderMgr::OnMeshLoad(GDBResType type, const char* name, void* data, int heap)
{
    GfxMeshSet* const set = static_cast<GfxMeshSet*>(data);
    set->Init(GameDB::GetDataMgr().GetNames(), GetHeapFor(heap));
    // Variants stay out of the totals; the unload handler makes the same test, which keeps the two
    // in balance.
    if (!set->IsVariant())
    {
        // A group without a list takes its predecessor's. Going upwards lets a run of them
        // inherit: A, null, null becomes A, A, A. Group 0 has no predecessor and must bring its
        // own list.
        for (std::uint32_t i = 1; i < set->m_groupCount; ++i)
            if (!set->m_pGroups[i].m_pMeshList)
                set->m_pGroups[i].m_pMeshList = set->m_pGroups[i - 1].m_pMeshList;
        CountMeshes(*set, 1);
    }
    GameDB::Add(&set->m_handle, type, name, set);
}

void RenderMgr::OnMeshUnload(GDBResType, const char*, void* data, int)
{
    GfxMeshSet* const set = static_cast<GfxMeshSet*>(data);
    // Counting walks the groups and lists, so it comes before Term.
    if (!set->IsVariant())
        CountMeshes(*set, -1);
    set->Term();
    GameDB::Remove(&set->m_handle);
}

void RenderMgr::OnMeshCompact(GDBResType, const char*, void* data, int, const DataMove* move)
{
    static_cast<GfxMeshSet*>(data)->Relocate(*move);
}

void RenderMgr::OnTextureLoad(GDBResType type, const char* name, void* data, int)
{
    GfxTexture* const texture = static_cast<GfxTexture*>(data);
    // A texture that already has its Direct3D object keeps it.
    if (!texture->m_pOs)
        texture->CreateFromMemory();
    ++s_loaded.m_textureCount;
    s_loaded.m_textureBytes += static_cast<std::int32_t>(texture->m_sourceSize);
    GameDB::Add(&texture->m_handle, type, name, texture);
    if (strcmp(name, BlobShadowTexture) == 0)
        GfxShadowSimple::SetTexture(texture);
}

void RenderMgr::OnTextureUnload(GDBResType, const char* name, void* data, int)
{
    GfxTexture* const texture = static_cast<GfxTexture*>(data);
    --s_loaded.m_textureCount;
    s_loaded.m_textureBytes -= static_cast<std::int32_t>(texture->m_sourceSize);
    // The blob shadow, RenderMgrComms and the shadow noise setting let go of the texture before
    // its Direct3D object is released.
    if (strcmp(name, BlobShadowTexture) == 0)
        GfxShadowSimple::SetTexture(nullptr);
    RenderMgrComms::ForgetTexture(texture);
    if (texture == GetSettings().m_pShadowNoise)
        GetSettings().m_pShadowNoise = nullptr;
    ReleaseTexture(texture);
    GameDB::Remove(&texture->m_handle);
}

void RenderMgr::OnTextureCompact(GDBResType, const char*, void* data, int, const DataMove* move)
{
    GfxTexture* const texture = static_cast<GfxTexture*>(data);
    const std::uint32_t address = texture->m_pSource.GetAddress();
    // A source image outside the moved range keeps its address, so there is nothing to rebuild.
    if (address < move->m_oldStart || address > move->m_oldEnd)
        return;
    // The distance is subtracted: a source at 5000 moved by 1000 is then read at 4000. The pointer
    // must be right before CreateFromMemory makes the new Direct3D object from it.
    texture->m_pSource = texture->m_pSource - move->m_distance;
    ReleaseTexture(texture);
    texture->CreateFromMemory();
}

void RenderMgr::OnShaderSetLoad(GDBResType, const char*, void* data, int heap)
{
    static_cast<GfxShaderSet*>(data)->Load(GameDB::GetDataMgr().GetNames(), GetHeapFor(heap));
}

void RenderMgr::OnShaderSetUnload(GDBResType, const char*, void* data, int)
{
    static_cast<GfxShaderSet*>(data)->Term();
}

// Behind the first three words of its record.
static GDBHandle* GetLightAnimHandle(void* data)
{
    return reinterpret_cast<GDBHandle*>(static_cast<std::uint32_t*>(data) + 3);
}

void RenderMgr::OnLightAnimLoad(GDBResType type, const char* name, void* data, int)
{
    GameDB::Add(GetLightAnimHandle(data), type, name, data);
}

void RenderMgr::OnLightAnimUnload(GDBResType, const char*, void* data, int)
{
    GameDB::Remove(GetLightAnimHandle(data));
}

RenderMgrModel* RenderMgr::CreateModel(const char* name)
{
    RenderMgrModel* const model =
        static_cast<RenderMgrModel*>(MemMgr::Alloc(16, sizeof(RenderMgrModel), "RenderMgr:Model", ModelHeap));
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(RESTYPE_MODEL, fullName, sizeof fullName, name);
    GameDB::Add(&model->m_handle, RESTYPE_MODEL, fullName, model);
    // Init resets the whole model but carries the handle across, so the registration just made
    // survives.
    model->Init();
    return model;
}

void RenderResources::CountDownReleasedModels()
{
    // A countdown of 2 becomes 1 at the first call and the model stays; the second call reaches 0
    // and frees it.
    FreeModels([](RenderMgrModel& model) { return --model.m_releaseCountdown == 0; });
}

// Frees the waiting models whatever is left of their countdown; living ones at -1 stay.
void RenderMgr::FreeReleasedModels()
{
    FreeModels([](RenderMgrModel&) { return true; });
}

// If the texture isn't in GameDB, the setting keeps its value. OnTextureUnload clears it, so a
// texture loaded again has to be looked up again.
void RenderResources::FindShadowNoiseTexture()
{
    if (GfxTexture* const texture = GameDB::FindData<GfxTexture>(RESTYPE_TEXTURE, ShadowNoiseTexture))
        RenderMgr::GetSettings().m_pShadowNoise = texture;
}

// The preset comes first and the single keys after it, so they win: quality 2 with shadows 1 draws
// shadows at a LOD scale of 0.4. A quality other than 0, 1 or 2 changes nothing by itself.
void RenderMgr::ApplyQualitySettings()
{
    RenderSettings& settings = GetSettings();
    int quality = 0;
    EngConfigMgr::GetInt(&quality, "quality");
    if (quality == 0 || quality == 1)
    {
        // 0 and 1 differ in this switch alone. HDR, bloom and depth of field aren't switched back
        // on here after quality 2.
        settings.m_lab = quality == 0;
        settings.m_forcedShaderLOD = -1;
        settings.m_shadows = true;
        Gfx::SetLODScale(1);
    }
    else if (quality == 2)
    {
        settings.m_shadows = settings.m_lab = false;
        settings.m_forcedShaderLOD = 3;
        settings.m_hdr.m_enabled = settings.m_bloom.m_enabled = settings.m_dof.m_enabled = false;
        Gfx::SetLODScale(0.4f);
    }
    int value;
    if (EngConfigMgr::GetInt(&value, "shadows"))
        settings.m_shadows = value != 0;
    if (EngConfigMgr::GetInt(&value, "lab"))
        settings.m_lab = value != 0;
    if (EngConfigMgr::GetInt(&value, "shaderLodBias"))
        settings.m_forcedShaderLOD = value;
}
