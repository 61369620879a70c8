/*
 * Brings the pixels of the device's render target into memory that the processor can read. The
 * wanted part goes first into a target of its own, then into a system memory surface, whose rows
 * are copied out.
 */
#pragma once

#include "Base/Windows.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cstdint>
#include <d3d9.h>
#include <iterator>
#include <vector>

// The current target, or a part of it, row after row, in colours (RGB).
inline std::vector<std::uint32_t> ReadImage(const RECT* part = nullptr)
{
    IDirect3DDevice9* const device = Gfx::GetDevice();
    IDirect3DSurface9* target;
    IDirect3DSurface9* image;
    IDirect3DSurface9* copy;
    D3DSURFACE_DESC desc;
    device->GetRenderTarget(0, &target);
    target->GetDesc(&desc);
    if (part)
    {
        // Right and bottom are exclusive: a part from 10 to 30 across is 20 pixels wide.
        desc.Width = part->right - part->left;
        desc.Height = part->bottom - part->top;
    }
    // GetRenderTargetData takes neither a part nor a multisampled source, hence this step between.
    device->CreateRenderTarget(desc.Width, desc.Height, desc.Format, D3DMULTISAMPLE_NONE, 0, FALSE, &image,
                               nullptr);
    device->StretchRect(target, part, image, nullptr, D3DTEXF_NONE);
    device->CreateOffscreenPlainSurface(desc.Width, desc.Height, desc.Format, D3DPOOL_SYSTEMMEM, &copy,
                                        nullptr);
    device->GetRenderTargetData(image, copy);
    image->Release();
    D3DLOCKED_RECT rect;
    copy->LockRect(&rect, nullptr, D3DLOCK_READONLY);
    std::vector<std::uint32_t> pixels;
    for (UINT y = 0; y < desc.Height; ++y)
    {
        // Rows are Pitch bytes apart, which can be more than the pixels fill. Each pixel is read
        // as 32 bits.
        const auto* const row =
            reinterpret_cast<std::uint32_t*>(static_cast<char*>(rect.pBits) + y * rect.Pitch);
        // Drops the top byte, so 0xFF102030 becomes 0x102030.
        std::transform(row, row + desc.Width, std::back_inserter(pixels),
                       [](std::uint32_t pixel) { return pixel & 0xFFFFFF; });
    }
    copy->UnlockRect();
    copy->Release();
    target->Release();
    return pixels;
}
