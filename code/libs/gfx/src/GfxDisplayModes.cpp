/*
 * Lists the display modes of the default adapter in a fixed table and picks the one to use.
 * EnumerateDisplayModes has to run first; the other functions read the table it fills. The
 * configuration stores a position in the sorted table, so a change of filter or order changes what
 * a stored number means.
 */
#include "GameSys/EngConfigMgr.h"
#include "gfx/Gfx.h"
#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <d3d9.h>
#include <tuple>

namespace
{
constexpr int MaxModes = 178;

GfxDisplayMode s_modes[MaxModes];
int s_modeCount;

void AddMode(const GfxDisplayMode& mode)
{
    // The refresh rate is left out, so the first rate found for a size and format stays. Once the
    // table is full, further modes are dropped.
    const auto isSame = [&](const GfxDisplayMode& known)
    {
        return known.m_width == mode.m_width && known.m_height == mode.m_height &&
               known.m_format == mode.m_format;
    };
    if (s_modeCount < MaxModes && std::none_of(s_modes, s_modes + s_modeCount, isSame))
        s_modes[s_modeCount++] = mode;
}

// A refresh rate of 0 takes any.
void CollectModes(IDirect3D9* d3d, D3DFORMAT format, UINT refreshRate, bool withSmall)
{
    const UINT count = d3d->GetAdapterModeCount(D3DADAPTER_DEFAULT, format);
    for (UINT i = 0; i < count; ++i)
    {
        D3DDISPLAYMODE mode;
        if (FAILED(d3d->EnumAdapterModes(D3DADAPTER_DEFAULT, format, i, &mode)))
            continue;
        if ((refreshRate == 0 || mode.RefreshRate == refreshRate) &&
            (withSmall || (mode.Width >= 640 && mode.Height >= 480)))
            AddMode({ mode.Width, mode.Height, mode.RefreshRate, std::uint32_t(mode.Format) });
    }
}

int FindMode(std::uint32_t width, std::uint32_t height)
{
    for (int i = 0; i < s_modeCount; ++i)
        if (s_modes[i].m_width == width && s_modes[i].m_height == height)
            return i;
    return -1;
}

// The mode of the present size, unless that is larger than the game should choose by itself.
int FindPresentMode()
{
    // Sorting the two sides treats upright screens alike: 1200 by 1600 passes, 1920 by 1080 does
    // not.
    const auto [small, large] = std::minmax({ Gfx::GetBackBufferWidth(), Gfx::GetBackBufferHeight() });
    return large <= 1600 && small <= 1200 ? FindMode(Gfx::GetBackBufferWidth(), Gfx::GetBackBufferHeight())
                                          : -1;
}
}

void Gfx::EnumerateDisplayModes(IDirect3D9* d3d)
{
    // From the most to the least wanted; the first pass that finds a mode in either format ends
    // the search. Sizes below 640 by 480 come last.
    constexpr struct
    {
        UINT refreshRate;
        bool withSmall;
    } passes[] = { { 60, false }, { 59, false }, { 0, false }, { 60, true }, { 59, true }, { 0, true } };

    s_modeCount = 0;
    for (const auto& pass : passes)
    {
        CollectModes(d3d, D3DFMT_X8R8G8B8, pass.refreshRate, pass.withSmall);
        CollectModes(d3d, D3DFMT_R5G6B5, pass.refreshRate, pass.withSmall);
        if (s_modeCount > 0)
            break;
    }
    std::sort(s_modes, s_modes + s_modeCount,
              [](const GfxDisplayMode& a, const GfxDisplayMode& b) {
                  // Larger sizes first, then the lower format number, which puts 32-bit colour
                  // before 16-bit. FindMode thus meets the 32-bit mode first.
                  return std::tuple(b.m_width, b.m_height, a.m_format) <
                         std::tuple(a.m_width, a.m_height, b.m_format);
              });
}

const GfxDisplayMode* Gfx::SelectDisplayMode(bool useSmallest)
{
    int index = -1;
    EngConfigMgr::GetResolutionIdx(&index);
    if (useSmallest || index < 0 || index >= s_modeCount)
    {
        index = useSmallest ? -1 : FindPresentMode();
        if (index == -1)
            index = FindMode(640, 480);
        if (index == -1)
            index = FindMode(480, 640);
        // Without either small size this takes the first mode, the largest.
        index = std::max(index, 0);
        EngConfigMgr::SetInt("resolutionIdx", index);
    }
    return s_modeCount > 0 ? &s_modes[index] : nullptr;
}

int Gfx::GetDisplayModeCount()
{
    return s_modeCount;
}

// The index has to be below GetDisplayModeCount.
const GfxDisplayMode& Gfx::GetDisplayMode(int index)
{
    return s_modes[index];
}
