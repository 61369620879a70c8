#pragma once

#include "Base/MemMgr.h"
#include "GameSys/EngConfigMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "tests/support/ReadImage.h"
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

    static std::uint32_t ReadPixel(int x, int y)
    {
        const RECT pixel = { x, y, x + 1, y + 1 };
        return ReadImage(&pixel)[0];
    }
};
