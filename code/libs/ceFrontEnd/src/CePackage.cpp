/*
 * Brings a loaded package into use and takes it out again. Loading claims the block, checks the
 * version, reads the names, turns distances into pointers, and then makes textures and binds
 * shader parameters; the package is registered last. Unloading first makes the movies, screens,
 * requests and drawing let go of it under the database lock, and then frees the names and the
 * textures it made.
 */
#include "CeFrontEndLocal.h"
#include "CeStoredBlock.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/GfxContext.h"

#include <d3d9.h>

namespace
{
constexpr std::int32_t NameBlockSize = 2048;
constexpr std::int32_t NameIndexGrowth = 2048;

void CreateTexture(CeTextureRef& reference)
{
    GfxTexture* const texture = reference.m_pTexture;
    // Stays false if the texture was already made or making it failed, so that ReleaseTexture
    // leaves it alone.
    reference.m_created = texture && !texture->m_pOs && SUCCEEDED(texture->CreateFromMemory());
}

// One that the package found made belongs to another, who still draws with it.
void ReleaseTexture(CeTextureRef& reference)
{
    if (reference.m_created && reference.m_pTexture->m_pOs)
        std::exchange(reference.m_pTexture->m_pOs, nullptr)->Release();
}
}

void CePackage::BindShaderParams(CeShaderParams* params, const NameTable& names)
{
    CeShaderParams::Entry* entry = params->GetFirstEntry();
    for (std::uint32_t i = 0; i < params->m_entryCount; ++i, entry = entry->GetNext())
    {
        const char* const name = names.GetText(entry->m_param);
        // The field holds the index of a name until here and the registered constant afterwards,
        // so this must run just once for each package.
        entry->m_param = static_cast<std::uint16_t>(Gfx::RegisterShaderConst(
            name ? name : "", static_cast<GfxParamKind>(entry->m_kind), entry->m_valueCount));
    }
}

bool CePackage::PostLoad(CeStoredBlock& block, MemHeapId heap)
{
    const auto* const savedNames = reinterpret_cast<const std::uint32_t*>(this + 1); // their count first
    const std::size_t room = block.GetBytesFrom(savedNames);
    // The count is claimed before it is read, and it must be smaller than the bytes left in the
    // block.
    if (!block.Claim(savedNames) || !block.Require(*savedNames < room))
        return false;
    m_names.Init("CeFrontEndStringTable", heap, NameBlockSize, NameBlockSize, *savedNames + 1,
                 NameIndexGrowth);
    if (!block.Require(m_names.Load(savedNames, room) != 0) || !Relocate(block))
    {
        // A package refused here is never registered, and OnUnload returns early for it, so the
        // names must be freed now.
        m_names.Free();
        return false;
    }

    // The lists can be walked only now, after Relocate has made their links into pointers.
    for (CeTextureRef& reference : CeList(m_pTextures))
        CreateTexture(reference);
    for (CeShaderParams& params : CeList(m_pShaderParams))
        BindShaderParams(&params, m_names);
    for (CeScreen& screen : CeList(m_pScreens))
        CeFrontEndRender::BindObjectTextures(&screen);
    return true;
}

void CePackage::OnLoad(GDBResType type, const char* name, void* data, int heap)
{
    CePackage* const package = static_cast<CePackage*>(data);
    CeStoredBlock block(name, data);
    if (block.Claim(package) && package->m_version == Version &&
        package->PostLoad(block, static_cast<MemHeapId>(heap)))
        GameDB::Add(&package->m_handle, type, name, package); // last: from here on it is found
}

void CePackage::OnUnload(GDBResType type, const char*, void* data, int)
{
    CePackage* const package = static_cast<CePackage*>(data);
    // Without a handle the package was refused by OnLoad, and there is nothing to undo.
    if (!FindHandleOf(type, data))
        return;
    {
        const GameDBLock lock;
        CeMovies::ForgetPackage(package);
        CeScreens::ForgetPackage(package);
        CeRequests::Clear();
        CeFrontEndRender::Reset();
        g_frontEnd.m_pEventTarget = nullptr;
        g_frontEnd.m_pEventExtraText = nullptr;
        GameDB::Remove(&package->m_handle);
    }
    package->m_names.Free();
    for (CeTextureRef& reference : CeList(package->m_pTextures))
        ReleaseTexture(reference);
}
