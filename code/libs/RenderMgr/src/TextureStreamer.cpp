/*
 * Swaps the textures of nearby materials for versions streamed from a file, and puts the
 * materials' own back when the camera leaves. Each Update first advances reads and frees unused
 * textures, then stamps the materials in range, and at last binds textures for the stamped ones
 * and releases the rest. Materials hold counted uses of textures, so several can share one read.
 * Nothing happens until Open has given the streamer a file.
 */
#include "RenderMgr/TextureStreamer.h"

#include "Base/CommsMessageData.h"
#include "Base/StreamDataMgr.h"
#include "Base/Utils.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "gfx/Gfx.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxMtl.h"

#include <cstring>
#include <d3d9.h>

namespace
{
// A texture in the file: its record and its image.
struct StreamedTexture
{
    char m_name[GameDB::MaxName];
    // Counts sampler slots, not materials: a material with the texture in two slots holds two
    // uses.
    int m_users;
    int m_framesLeft; // without users, until the last frame that showed it is drawn
    StreamReadItem* m_pRecord;
    StreamReadItem* m_pImage;
    bool m_isRead;          // both of them
    GfxTexture* m_pTexture; // null until then, and for a damaged one
};

struct StreamedMaterial
{
    GfxMtl* m_pMaterial;
    std::uint32_t m_stamp; // of the frame that needed it last
    std::uint32_t m_samplerCount;
    GfxTexture* m_pOwn[GfxMtl::MaxSamplers];
    StreamedTexture* m_pStreamed[GfxMtl::MaxSamplers]; // null for textures that the file lacks
};

StreamDataMgr s_file;
PooledList<StreamedTexture> s_textures;
PooledList<StreamedMaterial> s_materials;
std::uint32_t s_stamp;
bool s_enabled = true;
float s_radius = 20;

// Asks for two items, the record under the full name and the image under the name without its type
// prefix plus ":vram". Either both are held or neither is: if the image is refused, the record
// goes back.
StreamedTexture* AddTexture(const char* name)
{
    char imageName[GameDB::MaxName + 8];
    snprintf(imageName, sizeof imageName, "%s:vram", name + strlen(GameDB::GetPrefix(RESTYPE_TEXTURE)));
    StreamReadItem* const record = s_file.Request(name);
    StreamReadItem* const image = record ? s_file.Request(imageName) : nullptr;
    if (!image)
    {
        if (record)
            s_file.ReleaseItem(false, record);
        return nullptr;
    }
    StreamedTexture* const texture = s_textures.AddBack();
    *texture = { .m_pRecord = record, .m_pImage = image };
    CopyText(texture->m_name, name);
    return texture;
}

// Null for an empty slot, an unnamed texture, a cube map or one that the file lacks; the slot then
// keeps its own texture. A texture waiting to be freed can be found here too, and its new user
// stops the countdown.
StreamedTexture* Acquire(const GfxTexture* own)
{
    const char* const name = own ? GameDB::GetName(&own->m_handle) : nullptr;
    if (!name || own->m_flags & GFX_TEXTURE_CUBE)
        return nullptr;
    StreamedTexture* found = s_textures.GetFirst();
    while (found && strcmp(found->m_name, name) != 0)
        found = s_textures.GetNext(found);
    if (!found)
        found = AddTexture(name);
    if (found)
        ++found->m_users;
    return found;
}

void UseMaterial(GfxMtl* material)
{
    for (StreamedMaterial& known : s_materials)
        if (known.m_pMaterial == material)
        {
            // A known material just gets the new stamp. Recording its textures again would store
            // streamed ones as its own.
            known.m_stamp = s_stamp;
            return;
        }
    StreamedMaterial* const added = s_materials.AddBack();
    *added = { .m_pMaterial = material, .m_stamp = s_stamp, .m_samplerCount = material->m_samplerCount };
    for (std::uint32_t i = 0; i < added->m_samplerCount; ++i)
    {
        added->m_pOwn[i] = material->m_samplers[i].m_pTexture;
        added->m_pStreamed[i] = Acquire(added->m_pOwn[i]);
    }
}

void UseMaterialsInRange()
{
    // Distances are taken from the camera's place in the world to each mesh's box.
    const Vec3 camera = RenderMgr::GetCamera().m_world.GetTranslation();
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_MODEL))
    {
        const RenderMgrModel& model = *static_cast<const RenderMgrModel*>(entry.m_pData);
        // The boxes of this frame come later.
        const Box* box = model.m_pMeshBoxes[(frameCounter - 1) & 1];
        // Models on their way out are skipped, as their countdown is 0 or more, and so are those
        // without a mesh or without boxes from the last frame.
        if (model.m_releaseCountdown >= 0 || !model.m_pMeshSet || !box)
            continue;
        const GfxMeshSet& set = *model.m_pMeshSet;
        for (std::uint32_t i = 0; i < set.m_groupCount; ++i)
        {
            const GfxMeshList& list = *set.m_pGroups[i].m_pMeshList;
            // The boxes lie in the order of groups and meshes. The loop head advances the box, so
            // a mesh skipped by continue still uses up its own.
            for (std::uint32_t j = 0; j < list.m_meshCount; ++j, ++box)
            {
                const GfxMesh& mesh = *list.m_pMeshes[j];
                if (!(mesh.m_flags & GFX_MESH_STREAMED) || DistanceToBox(*box, camera) > s_radius)
                    continue;
                // A variant brings its own materials, which stand in for those of the mesh.
                GfxMtl* const materials = set.IsVariant() ? set.m_pMaterials : mesh.m_pMaterials;
                // Goes through the groups of the first LOD: with m_firstGroup at 4, group 1 reads
                // m_pGroups[5].
                for (std::uint32_t group = 0; group < mesh.m_pLODs[0].m_groupCount; ++group)
                    UseMaterial(&materials[mesh.m_pGroups[mesh.m_pLODs[0].m_firstGroup + group].m_material]);
            }
        }
    }
}

void BindTextures(StreamedMaterial& streamed)
{
    // Runs each frame for materials in use, so a texture shows up in the first Update that finds
    // it read. Until then the slot keeps its own.
    for (std::uint32_t i = 0; i < streamed.m_samplerCount; ++i)
        if (streamed.m_pStreamed[i] && streamed.m_pStreamed[i]->m_pTexture)
            streamed.m_pMaterial->m_samplers[i].m_pTexture = streamed.m_pStreamed[i]->m_pTexture;
}

void ReleaseMaterial(StreamedMaterial& streamed)
{
    for (std::uint32_t i = 0; i < streamed.m_samplerCount; ++i)
    {
        // The own texture returns before the use is given up, so no sampler points at a streamed
        // one when that is freed. The wait starts at 2: the next Update makes it 1, the one after
        // it 0.
        streamed.m_pMaterial->m_samplers[i].m_pTexture = streamed.m_pOwn[i];
        if (StreamedTexture* texture = streamed.m_pStreamed[i]; texture && --texture->m_users == 0)
            texture->m_framesLeft = 2;
    }
    s_materials.Remove(&streamed);
}

void FinishRead(StreamedTexture& texture)
{
    if (texture.m_isRead || texture.m_pRecord->m_state != STREAM_READ_READY ||
        texture.m_pImage->m_state != STREAM_READ_READY)
        return;
    // Set before the size check, so a damaged record isn't tried again in each frame.
    texture.m_isRead = true;
    if (texture.m_pRecord->m_pBlock->m_size < sizeof(GfxTexture))
        return;
    // The record is used where it was read, with its pointers and size filled in here. Both blocks
    // therefore have to stay until the texture is freed.
    GfxTexture* const record = reinterpret_cast<GfxTexture*>(texture.m_pRecord->m_pBlock->m_pData.Get());
    record->m_pSource = reinterpret_cast<const std::uint8_t*>(texture.m_pImage->m_pBlock->m_pData.Get());
    record->m_sourceSize = texture.m_pImage->m_pBlock->m_size;
    record->m_pOs = nullptr;
    record->CreateFromMemory();
    if (record->m_pOs)
        texture.m_pTexture = record;
}

// Doesn't look for materials that still use the texture, so they must be released first. The
// Direct3D object goes before the blocks it was made from.
void FreeTexture(StreamedTexture& texture)
{
    if (texture.m_pTexture)
        texture.m_pTexture->m_pOs->Release();
    s_file.ReleaseItem(false, texture.m_pRecord);
    s_file.ReleaseItem(false, texture.m_pImage);
    s_textures.Remove(&texture);
}
}

void TextureStreamer::Init()
{
    s_file.Init();
    s_textures.Init("StreamMgr:StreamTextures", HEAP_MAIN, 100);
    s_materials.Init("StreamMgr:Stream", HEAP_MAIN, 100);
    MessageHandlerTable::Register(TweakBool, &s_enabled);
    MessageHandlerTable::Register(TweakFloat, &s_radius);
}

void TextureStreamer::Shutdown()
{
    Close();
    s_file.Term();
    s_textures.Reset();
    s_materials.Reset();
}

void TextureStreamer::Open(const char* name)
{
    Close();
    s_file.Open(name, { HEAP_MAIN, HEAP_VRAM });
}

void TextureStreamer::Close()
{
    // Materials first: they put back their own textures and drop their uses before the streamed
    // ones go, without the usual wait.
    for (StreamedMaterial& material : s_materials)
        ReleaseMaterial(material);
    for (StreamedTexture& texture : s_textures)
        FreeTexture(texture);
    s_file.Close();
}

void TextureStreamer::SetEnabled(bool on)
{
    // Takes effect at the next Update, which stamps no materials when off and so releases them
    // all.
    s_enabled = on;
}

void TextureStreamer::Update()
{
    if (!s_file.IsOpen())
        return;
    s_file.Update();
    // The countdown moves only while there are no users; in the other cases the read may go on.
    for (StreamedTexture& texture : s_textures)
        if (texture.m_users == 0 && --texture.m_framesLeft == 0)
            FreeTexture(texture);
        else
            FinishRead(texture);

    // The new stamp makes all known materials out of date until UseMaterial renews them.
    ++s_stamp;
    if (s_enabled)
        UseMaterialsInRange();
    for (StreamedMaterial& material : s_materials)
        if (material.m_stamp == s_stamp)
            BindTextures(material);
        else
            ReleaseMaterial(material);
}
