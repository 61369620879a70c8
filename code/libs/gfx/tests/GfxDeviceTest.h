#pragma once

#include "Base/MemMgr.h"
#include "GameSys/EngConfigMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "tests/support/TestSupport.h"

#include <algorithm>
#include <cstdlib>
#include <d3dx9.h>
#include <iterator>
#include <string>
#include <vector>

// Tests with the game's window and a real device, which a suite's tests share: making it takes a second. Name
// such suites ...DeviceTest: they then run one after the other, alone on the display.
class GfxDeviceTest : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        SysMgr::Init();
        MemMgr::Init();
        MemMgr::CreateHeap(32 << 20, HEAP_MAIN, "MAIN");
        MemMgr::CreateBudgetHeap(64 << 20, HEAP_VRAM, "VRAM");
        EngConfigMgr::Init(L"");
        // The window stays: closing it takes seconds on a display without a window manager.
        ASSERT_TRUE(Gfx::GetWindow() || Gfx::InitWindow(GetModuleHandleA(nullptr), "", SW_SHOW));
        Gfx::Init();
    }

    static void TearDownTestSuite()
    {
        Gfx::Shutdown();
        EngConfigMgr::Shutdown();
        SysMgr::Shutdown();
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        EXPECT_EQ(MemMgr::GetUsed(HEAP_VRAM), 0u);
        MemMgr::Shutdown();
    }

    // A frame on a black screen; `draw` fills it and `check` looks at it, with ReadPixel. With the
    // environment variable PICTURES the frames are also saved, in the folder that it names.
    template<class Draw, class Check>
    static void RunFrame(Draw draw, Check check)
    {
        Gfx::SetClearValues(0xFF000000, 1);
        Gfx::BeginFrame(true);
        draw();
        if (const char* folder = getenv("PICTURES"))
            SavePicture(folder);
        check();
        Gfx::EndFrame();
    }

    static void SavePicture(const std::string& folder)
    {
        static int s_number;
        const auto* const test = testing::UnitTest::GetInstance()->current_test_info();
        const std::string path = folder + "/" + test->name() + "." + std::to_string(s_number++) + ".png";
        IDirect3DSurface9* target;
        Gfx::GetDevice()->GetRenderTarget(0, &target);
        D3DXSaveSurfaceToFileA(path.c_str(), D3DXIFF_PNG, target, nullptr, nullptr);
        target->Release();
    }

    // The current target, or a part of it, row after row, in colours (RGB).
    static std::vector<std::uint32_t> ReadImage(const RECT* part = nullptr)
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
            desc.Width = part->right - part->left;
            desc.Height = part->bottom - part->top;
        }
        device->CreateRenderTarget(desc.Width, desc.Height, desc.Format, D3DMULTISAMPLE_NONE, 0, FALSE,
                                   &image, nullptr);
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
            const auto* const row =
                reinterpret_cast<std::uint32_t*>(static_cast<char*>(rect.pBits) + y * rect.Pitch);
            std::transform(row, row + desc.Width, std::back_inserter(pixels),
                           [](std::uint32_t pixel) { return pixel & 0xFFFFFF; });
        }
        copy->UnlockRect();
        copy->Release();
        target->Release();
        return pixels;
    }

    static std::uint32_t ReadPixel(int x, int y)
    {
        const RECT pixel = { x, y, x + 1, y + 1 };
        return ReadImage(&pixel)[0];
    }
};
