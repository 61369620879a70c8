#include "CeFrontEndLocal.h"

#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/GfxContext.h"

#include <d3d9.h>

namespace
{
constexpr std::int32_t NameBlockSize = 2048;
constexpr std::int32_t NameIndexGrowth = 2048;

template<class... Pointers>
void Resolve(Pointers&... pointers)
{
    (pointers.Relocate(), ...);
}

// Resolves the links of the list itself; `resolveItem` sees to the rest of each item.
template<class T, class ResolveItem>
void ResolveList(Ptr32<T>& first, ResolveItem resolveItem)
{
    first.Relocate();
    for (T& item : CeList(first))
    {
        resolveItem(item);
        item.m_pNext.Relocate();
    }
}

void ResolveNothingMore(const auto&) {}

void ResolveNamed(CeNamedObject& object)
{
    Resolve(object.m_pSibling, object.m_pChild, object.m_pParent, object.m_pNames);
}

void ResolveDrawable(CeDrawable& object)
{
    Resolve(object.m_pSibling, object.m_pChild, object.m_pParent);
    Resolve(object.m_pParams, object.m_pMoreParams, object.m_pTextures, object.m_pOwner);
    if (object.m_pTextures)
        for (CeTextureBindings::Entry& binding : *object.m_pTextures)
            Resolve(binding.m_pReference);
}

void ResolveNavLink(CeNavLink& link)
{
    Resolve(link.m_pTarget, link.m_pMovie);
}

void ResolveButton(CeButton& button)
{
    ResolveDrawable(button);
    ResolveList(button.m_pLinks, ResolveNavLink);
    Resolve(button.m_pShowMovie, button.m_pFocusMovie, button.m_pPressMovie, button.m_pDisabledMovie);
}

void ResolveNodeSet(CeNodeSet& set)
{
    ResolveNamed(set);
    for (Ptr32<CeObject>& node : set)
        Resolve(node);
}

void ResolveInstance(CeInstance& instance)
{
    ResolveNamed(instance);
    Resolve(instance.m_pSet);
}

void ResolveSpline(CeSpline& spline)
{
    ResolveNamed(spline);
    Resolve(spline.m_pSegments);
}

void ResolveScreen(CeScreen& screen)
{
    ResolveDrawable(screen);
    ResolveList(screen.m_pLinks, ResolveNavLink);
    ResolveList(screen.m_pButtons, ResolveButton);
    ResolveList(screen.m_pSprites, ResolveDrawable);
    ResolveList(screen.m_pTexts, ResolveDrawable);
    ResolveList(screen.m_pGameLinks, ResolveNamed);
    ResolveList(screen.m_pNamedObjects, ResolveNamed);
    ResolveList(screen.m_pNodeSets, ResolveNodeSet);
    ResolveList(screen.m_pInstances, ResolveInstance);
    ResolveList(screen.m_pVariables, ResolveNothingMore<CeScreenVar>);
    Resolve(screen.m_pNames, screen.m_pCamera, screen.m_pCameraPlace, screen.m_pDefaultFocus);
    Resolve(screen.m_pShowMovie, screen.m_pIdleMovie, screen.m_pIntroMovie, screen.m_pAlternativeIntroMovie,
            screen.m_pBackMovie, screen.m_pCloseMovie);
}

void ResolveMovie(CeMovie& movie)
{
    Resolve(movie.m_pNames, movie.m_pPackage);
    ResolveList(movie.m_pTracks,
                [](CeTrack& track) { ResolveList(track.m_pKeys, ResolveNothingMore<CeTrackKey>); });
    CeTracks::Load(&movie);
}

void CreateTexture(CeTextureRef& reference)
{
    GfxTexture* const texture = reference.m_pTexture;
    reference.m_created = texture && !texture->m_pOs && SUCCEEDED(texture->CreateFromMemory());
}

// One that the package found made belongs to another, who still draws with it.
void ReleaseTexture(CeTextureRef& reference)
{
    if (reference.m_created && reference.m_pTexture->m_pOs)
        std::exchange(reference.m_pTexture->m_pOs, nullptr)->Release();
}
}

void CePackage::Relocate()
{
    ResolveList(m_pScreens, ResolveScreen);
    ResolveList(m_pMovies, ResolveMovie);
    ResolveList(m_pCameras, ResolveNamed);
    ResolveList(m_pCurves, [](CeCurve& curve) { Resolve(curve.m_pKeys); });
    ResolveList(m_pEulerAngles, [](CeEulerAngles& angles) { Resolve(angles.m_record.m_pRotation); });
    ResolveList(m_pGameLinks, ResolveNamed);
    ResolveList(m_pNamedObjects, ResolveNamed);
    ResolveList(m_pSplines, ResolveSpline);
    ResolveList(m_pShaderParams, ResolveNothingMore<CeShaderParams>);
    ResolveList(m_pTextures, ResolveNothingMore<CeTextureRef>);
    Resolve(m_pSibling, m_pTree, m_pParent, m_pNext);
}

void CePackage::BindShaderParams(CeShaderParams* params, const NameTable& names)
{
    CeShaderParams::Entry* entry = params->GetFirstEntry();
    for (std::uint32_t i = 0; i < params->m_entryCount; ++i, entry = entry->GetNext())
    {
        const char* const name = names.GetText(entry->m_param);
        entry->m_param = static_cast<std::uint16_t>(Gfx::RegisterShaderConst(
            name ? name : "", static_cast<GfxParamKind>(entry->m_kind), entry->m_valueCount));
    }
}

void CePackage::PostLoad(MemHeapId heap)
{
    const auto* const savedNames = reinterpret_cast<const std::int32_t*>(this + 1);
    m_names.Init("CeFrontEndStringTable", heap, NameBlockSize, NameBlockSize, *savedNames + 1,
                 NameIndexGrowth);
    // The form tells its own end; nothing in a pack is longer than this.
    m_names.Load(savedNames, 0x10000000);

    Relocate();
    for (CeTextureRef& reference : CeList(m_pTextures))
        CreateTexture(reference);
    for (CeShaderParams& params : CeList(m_pShaderParams))
        BindShaderParams(&params, m_names);
    for (CeScreen& screen : CeList(m_pScreens))
        CeFrontEndRender::BindObjectTextures(&screen);
}

void CePackage::OnLoad(GDBResType type, const char* name, void* data, int heap)
{
    CePackage* const package = static_cast<CePackage*>(data);
    if (package->m_version != Version)
        return;
    package->PostLoad(static_cast<MemHeapId>(heap));
    GameDB::Add(&package->m_handle, type, name, package); // last: from here on it is found
}

void CePackage::OnUnload(GDBResType, const char*, void* data, int)
{
    CePackage* const package = static_cast<CePackage*>(data);
    if (package->m_version != Version)
        return;
    {
        const GameDBLock lock;
        CeMovies::ForgetPackage(package);
        CeScreens::ForgetPackage(package);
        CeRequests::Clear();
        if (!g_frontEnd.m_busy) // a load shows nothing of what it unloads, and may be drawing now
            CeFrontEndRender::Reset();
        g_frontEnd.m_pEventTarget = nullptr;
        g_frontEnd.m_pEventExtraText = nullptr;
        GameDB::Remove(&package->m_handle);
    }
    package->m_names.Free();
    for (CeTextureRef& reference : CeList(package->m_pTextures))
        ReleaseTexture(reference);
}
