/*
 * Works out the settings of a lens vignette for a changing strength. Create reads the node into
 * m_full and copies it to the render settings; Update then rebuilds that copy from m_full when
 * m_amount has changed to something other than 0. The render slot is shared by all vignettes, so
 * it holds the settings of whichever wrote last.
 */
#include "Entity/Vignette.h"

#include "Entity/EntityRecord.h"
#include "Entity/src/Looks/LookTexture.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr int Slot = 0;

GfxLensVignetteSettings& GetShown()
{
    return RenderMgr::GetSettings().m_lensVignettes[Slot];
}

GfxLensVignetteSettings ReadSettings(const NamedData& node)
{
    GfxLensVignetteSettings settings = {
        .m_innerRadii = { node.GetFloat("InnerRadiusX"), node.GetFloat("InnerRadiusY") },
        .m_outerRadii = { node.GetFloat("OuterRadiusX"), node.GetFloat("OuterRadiusY") },
        .m_pTexture = FindLookTexture(node),
        .m_tessellation = static_cast<std::int32_t>(node.GetFloat("Tessellation")),
    };
    std::ranges::fill(settings.m_colours, node.GetInt("RGBA"));
    return settings;
}

void Update(void* owner)
{
    Vignette& vignette = *static_cast<Vignette*>(owner);
    const float amount = vignette.m_amount;
    if (std::exchange(vignette.m_lastAmount, amount) == amount)
        return;
    if (amount == 0)
        return vignette.Switch(false);
    if (!vignette.m_on)
        vignette.Switch(true);

    // Each pass starts from the full settings, so the scaling below does not pile up from one
    // update to the next.
    GfxLensVignetteSettings& shown = GetShown() = vignette.m_full;
    // The top byte of a colour is scaled and the rest kept: 0x80 at an amount of 0.5 becomes 0x40.
    if (vignette.m_fade)
        for (std::uint32_t& colour : shown.m_colours)
            colour = static_cast<std::uint32_t>((colour >> 24) * amount) << 24 | (colour & 0xFFFFFF);
    // Radii move from 1 to their full values: 0.6 at an amount of 0.5 gives 0.8.
    if (vignette.m_animateRadii)
        for (float* radii : { shown.m_innerRadii, shown.m_outerRadii })
            for (int axis = 0; axis < 2; ++axis)
                radii[axis] = std::lerp(1.0f, radii[axis], amount);
}
}

bool Vignette::Create(const NamedData* node, GDBHandle* out)
{
    Vignette* const vignette = AllocEntity<Vignette>("Entity:Vignette");
    EntityFactory::AddEntity(node, vignette, &vignette->m_handle, Kind, Terminate);
    GetShown() = vignette->m_full = ReadSettings(*node);
    vignette->Switch(true);
    vignette->m_callbacks.m_pfnUpdate = Update;
    return FinishEntity(vignette, out);
}

// The slot may by now hold another vignette's settings, so its texture is cleared only if it is
// this one's.
void Vignette::Terminate(void* data)
{
    Vignette* const vignette = static_cast<Vignette*>(data);
    vignette->Switch(false);
    // The texture may go with the location.
    if (GetShown().m_pTexture == vignette->m_full.m_pTexture)
        GetShown().m_pTexture = nullptr;
    FreeEntity(vignette);
}

void Vignette::Switch(bool on)
{
    m_on = on;
    RenderMgr::GetSettings().m_lensVignetteOn[Slot] = false; // either way
}
