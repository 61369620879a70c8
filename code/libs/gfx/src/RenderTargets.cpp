/*
 * Makes the surfaces and textures that frames are drawn into, binds them for drawing and frees
 * them again. Gfx reaches this code through the hooks that InstallHooks hands over. Descs tells
 * how a slot is made, s_slots holds its device objects and s_records describes its texture to
 * other code. Slots can share a depth buffer, so CreateAll has to make the owner of one before its
 * sharers. Begin binds a slot, and End copies a multisampled surface into the texture that shaders
 * can read.
 */
#include "gfx/RenderTargets.h"

#include "GameSys/EngConfigMgr.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxTexture.h"

#include <algorithm>
#include <cstring>
#include <d3d9.h>
#include <iterator>

namespace
{
constexpr D3DFORMAT Colour = D3DFMT_A8R8G8B8;
constexpr D3DFORMAT Float = D3DFMT_R32F;
constexpr D3DFORMAT DepthStencil = D3DFMT_D24S8;

// Negative, so that neither can be mistaken for the number of a slot.
constexpr int NoDepth = -1;
constexpr int OwnDepth = -2;

struct SlotDesc
{
    D3DFORMAT m_format;
    std::uint32_t m_width; // 0: of the back buffer, divided by 2 as often as the next tells
    std::uint32_t m_height;
    int m_divisions;
    int m_depth; // the slot whose depth buffer it shares, or one of the above
    bool m_multisampled = false;
};

// The depth passes lay down the scene's own depth, so they are multisampled with it.
constexpr SlotDesc Descs[] = {
    { D3DFMT_UNKNOWN, 0, 0, 0, RT_SCENE },
    { Float, 3648, 1216, 0, OwnDepth },
    { Colour, 0, 0, 0, OwnDepth, true },
    { Colour, 0, 0, 0, OwnDepth },
    { Float, 0, 0, 0, RT_SCENE, true },
    { Colour, 0, 0, 0, RT_SCENE, true },
    { Float, 0, 0, 0, RT_SCENE, true },
    { Colour, 0, 0, 0, RT_SCENE, true },
    { Colour, 512, 512, 0, OwnDepth }, // the back buffer may be lower than that
    { Colour, 512, 512, 0, RT_REFRACTION },
    { Colour, 0, 0, 0, RT_BACK_BUFFER },
    { Colour, 0, 0, 0, RT_BACK_BUFFER },
    { Colour, 0, 0, 1, NoDepth },
    { Colour, 0, 0, 1, NoDepth },
    { Float, 0, 0, 1, NoDepth },
    { Colour, 0, 0, 2, NoDepth },
    { Colour, 0, 0, 2, NoDepth },
    { Float, 0, 0, 2, NoDepth },
    { Float, 0, 0, 2, NoDepth },
    { Colour, 0, 0, 3, NoDepth },
    { Colour, 0, 0, 3, NoDepth },
    { Colour, 0, 0, 4, NoDepth },
    { Colour, 0, 0, 4, NoDepth },
    { Colour, 0, 0, 1, OwnDepth },
    { Float, 0, 0, 1, OwnDepth },
};
// Rows are looked up by slot number, so they must stand in the order of the enum. This catches a
// missing row but not two that are swapped.
static_assert(std::size(Descs) == RT_COUNT);

// Each pointer that is set holds a reference of its own, also for a depth buffer shared with
// another slot, so a slot can be released without regard to its sharers.
struct Slot
{
    IDirect3DSurface9* m_pColour; // what is drawn into; null while the slot does not exist
    IDirect3DSurface9* m_pDepth;
    IDirect3DTexture9* m_pTexture; // receives it when it is multisampled
};
Slot s_slots[RT_COUNT];
GfxTexture s_records[RT_COUNT];

D3DMULTISAMPLE_TYPE s_samples = D3DMULTISAMPLE_NONE;
DWORD s_sampleQuality;
bool s_created; // all but the optional ones
bool s_shadowMap;
bool s_lights;

constexpr RenderTargetSlot LightSlots[] = { RT_NORMALS, RT_LIGHT_DEPTH, RT_LIGHT };

template<class T>
void ReleaseAndClear(T*& object)
{
    if (object)
        object->Release();
    object = nullptr;
}

// Nothing when the display cannot do it with all the formats that are drawn into together.
void ReadMultisampling()
{
    const char* text;
    // Without a setting s_samples keeps its value, which is none at the start. A text other than
    // 2x or 4x turns multisampling off.
    if (EngConfigMgr::GetMSAA(&text))
        s_samples = _stricmp(text, "2x") == 0   ? D3DMULTISAMPLE_2_SAMPLES
                    : _stricmp(text, "4x") == 0 ? D3DMULTISAMPLE_4_SAMPLES
                                                : D3DMULTISAMPLE_NONE;
    s_sampleQuality = 0;
    if (s_samples == D3DMULTISAMPLE_NONE)
        return;
    IDirect3D9* d3d;
    // GetDirect3D adds a reference, which the Release below gives back.
    Gfx::GetDevice()->GetDirect3D(&d3d);
    DWORD levels = 0;
    for (const D3DFORMAT format : { Float, DepthStencil, Colour })
        if (FAILED(d3d->CheckDeviceMultiSampleType(D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, format, TRUE,
                                                   s_samples, &levels)))
        {
            s_samples = D3DMULTISAMPLE_NONE;
            break;
        }
    d3d->Release();
    if (s_samples != D3DMULTISAMPLE_NONE && levels > 0)
        s_sampleQuality = levels - 1;
}

void ReleaseSlot(int index)
{
    // The record goes first, as its m_pOs points to the texture released below.
    s_records[index] = {};
    ReleaseAndClear(s_slots[index].m_pColour);
    ReleaseAndClear(s_slots[index].m_pDepth);
    ReleaseAndClear(s_slots[index].m_pTexture);
}

void CreateSlot(int index)
{
    IDirect3DDevice9* const device = Gfx::GetDevice();
    const SlotDesc& desc = Descs[index];
    Slot& slot = s_slots[index];
    // A slot that exists is left alone, so UpdateOptionalTargets may ask for it again at no cost.
    if (slot.m_pColour)
        return;
    ReleaseSlot(index); // a surface may have been refused last time, after its texture was made
    // Each division halves the size: a back buffer 1280 wide gives 160 with 3 divisions. The lower
    // bound of 1 keeps a tiny window from asking for a texture of size 0.
    const std::uint32_t width =
        desc.m_width ? desc.m_width : std::max(Gfx::GetBackBufferWidth() >> desc.m_divisions, 1u);
    const std::uint32_t height =
        desc.m_height ? desc.m_height : std::max(Gfx::GetBackBufferHeight() >> desc.m_divisions, 1u);
    // Render targets must live in the default pool, which does not survive a device reset. That is
    // why ReleaseAll and CreateAll have to run around one.
    const HRESULT result = device->CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET, desc.m_format,
                                                 D3DPOOL_DEFAULT, &slot.m_pTexture, nullptr);
    // Lost again already: it comes with the next reset.
    if (result == D3DERR_DEVICELOST || result == D3DERR_DEVICENOTRESET)
        return;
    if (FAILED(result))
        FATAL("Error InitTextureBuffer: %s\n", Gfx::GetErrorText(result));

    // A Direct3D 9 texture cannot be multisampled. Such a slot is drawn into a separate surface,
    // while the others draw straight into the top level of their texture.
    const bool multisampled = desc.m_multisampled && s_samples != D3DMULTISAMPLE_NONE;
    const D3DMULTISAMPLE_TYPE samples = multisampled ? s_samples : D3DMULTISAMPLE_NONE;
    const DWORD quality = multisampled ? s_sampleQuality : 0;
    if (multisampled)
        device->CreateRenderTarget(width, height, desc.m_format, samples, quality, FALSE, &slot.m_pColour,
                                   nullptr);
    else
        slot.m_pTexture->GetSurfaceLevel(0, &slot.m_pColour);
    // A depth buffer has to match the colour surface in its samples, so it is made with the same
    // type and quality.
    if (desc.m_depth == OwnDepth)
        device->CreateDepthStencilSurface(width, height, DepthStencil, samples, quality, TRUE, &slot.m_pDepth,
                                          nullptr);
    else if (desc.m_depth != NoDepth && s_slots[desc.m_depth].m_pDepth)
    {
        // The owner must exist by now, otherwise the slot is left without depth. This is what
        // fixes the order in CreateAll.
        slot.m_pDepth = s_slots[desc.m_depth].m_pDepth;
        slot.m_pDepth->AddRef();
    }

    GfxTexture& record = s_records[index];
    record.m_format = desc.m_format;
    record.m_mipCount = 1;
    record.m_width = width;
    record.m_height = height;
    record.m_pOs = slot.m_pTexture;
}

void UpdateOptionalTargets()
{
    // Both calls may be repeated: creating skips a slot that exists, and releasing an empty one
    // does nothing.
    s_shadowMap ? CreateSlot(RT_SHADOW_MAP) : ReleaseSlot(RT_SHADOW_MAP);
    for (const RenderTargetSlot slot : LightSlots)
        s_lights ? CreateSlot(slot) : ReleaseSlot(slot);
}

// The device keeps references to what is bound, so a released target would live on and block a
// reset.
void UnbindAll()
{
    IDirect3DDevice9* const device = Gfx::GetDevice();
    for (int stage = 0; stage < GfxContext::MaxSamplers; ++stage)
        device->SetTexture(stage, nullptr);
    device->SetDepthStencilSurface(nullptr);
}

int GetIndex(std::int32_t slot)
{
    // Callers may pass -1 for the back buffer.
    return slot == -1 ? RT_BACK_BUFFER : slot;
}
}

void RenderTargets::InstallHooks()
{
    Gfx::SetRenderTargetHooks({ CreateAll, ReleaseAll, Begin, End, GetRecord, GetRect });
}

void RenderTargets::CreateAll()
{
    // Comes before the slots, since CreateSlot and IsMultisampled go by s_samples.
    ReadMultisampling();
    CreateSlot(RT_SCENE);
    if (IsMultisampled())
        CreateSlot(RT_SCENE_RESOLVED);

    // The back buffer belongs to the device, so its slot is filled by hand. GetRenderTarget adds a
    // reference, and ReleaseSlot can treat it like the others. The depth buffer is borrowed from a
    // scene slot made above.
    Slot& backBuffer = s_slots[RT_BACK_BUFFER];
    Gfx::GetDevice()->GetRenderTarget(0, &backBuffer.m_pColour);
    backBuffer.m_pDepth = s_slots[GetSceneSlot()].m_pDepth;
    if (backBuffer.m_pDepth)
        backBuffer.m_pDepth->AddRef();

    // The optional light slots are passed over here, as UpdateOptionalTargets decides on them
    // below.
    for (int i = RT_PERSP_DEPTH; i < RT_COUNT; ++i)
        if (std::find(std::begin(LightSlots), std::end(LightSlots), i) == std::end(LightSlots))
            CreateSlot(i);
    s_created = true;
    UpdateOptionalTargets();
}

void RenderTargets::ReleaseAll()
{
    UnbindAll();
    s_created = false;
    for (int i = RT_COUNT; i-- > 0;)
        ReleaseSlot(i);
}

// Before CreateAll the wishes are just stored, and CreateAll acts on them. Later a change takes
// effect at once.
void RenderTargets::SetOptionalTargets(bool shadowMap, bool lights)
{
    if (shadowMap == s_shadowMap && lights == s_lights)
        return;
    s_shadowMap = shadowMap;
    s_lights = lights;
    if (!s_created)
        return;
    UnbindAll();
    UpdateOptionalTargets();
}

bool RenderTargets::IsMultisampled()
{
    return s_samples != D3DMULTISAMPLE_NONE;
}

void RenderTargets::Begin(std::int32_t slot)
{
    const Slot& target = s_slots[GetIndex(slot)];
    // Opened before the check for a missing surface, because End closes the event in either case.
    Gfx::BeginPerfEvent("RT#%d", GetIndex(slot));
    if (!target.m_pColour)
        return;
    IDirect3DDevice9* const device = Gfx::GetDevice();
    device->SetRenderTarget(0, target.m_pColour);
    device->SetDepthStencilSurface(target.m_pDepth);
    // The size is read from the surface, as slots with a fixed size or divisions differ from the
    // back buffer.
    D3DSURFACE_DESC desc;
    target.m_pColour->GetDesc(&desc);
    Gfx::SetViewport({ 0, 0, desc.Width, desc.Height, 0, 1 });
    Gfx::SetScissor(0, 0, desc.Width, desc.Height);
}

void RenderTargets::End(std::int32_t slot)
{
    const int index = GetIndex(slot);
    const Slot& target = s_slots[index];
    // StretchRect between whole surfaces resolves the samples into the texture. Until this has
    // run, shaders that read the texture see its former content.
    if (IsMultisampled() && Descs[index].m_multisampled && target.m_pColour)
    {
        IDirect3DSurface9* level;
        if (SUCCEEDED(target.m_pTexture->GetSurfaceLevel(0, &level)))
        {
            Gfx::GetDevice()->StretchRect(target.m_pColour, nullptr, level, nullptr, D3DTEXF_NONE);
            level->Release();
        }
    }
    D3DPERF_EndEvent();
}

GfxTexture* RenderTargets::GetRecord(std::int32_t slot)
{
    // The back buffer has no texture and so no record. A valid slot that does not exist yields an
    // empty record, not null.
    return slot > RT_BACK_BUFFER && slot < RT_COUNT ? &s_records[slot] : nullptr;
}

// Serves two questions. With a rect it gives the size of the slot, and fails with a zeroed rect if
// the slot does not exist. Without one it tells through valid that the slot number is in range,
// whether or not a surface was made.
bool RenderTargets::GetRect(std::int32_t slot, std::uint32_t request, GfxRect* rect, bool* valid)
{
    const int index = GetIndex(slot);
    if (index < 0 || index >= RT_COUNT || (rect && request == 0))
        return false;
    if (valid)
        *valid = true;
    if (!rect)
        return valid != nullptr;
    *rect = {};
    if (!s_slots[index].m_pColour)
        return false;
    D3DSURFACE_DESC desc;
    s_slots[index].m_pColour->GetDesc(&desc);
    rect->width = static_cast<float>(desc.Width);
    rect->height = static_cast<float>(desc.Height);
    return true;
}
