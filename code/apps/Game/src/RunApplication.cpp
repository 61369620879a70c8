#include "Game/RunApplication.h"

#include "Base/MemMgr.h"
#include "GameSys/GameTimer.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxFont.h"

int RunApplication()
{
    SysMgr::Init();
    MemMgr::InitHeaps();
    Gfx::Init();
    g_realTimeClock.Init();
    g_realTimeClock.Resume();
    while (!Gfx::HasQuit())
    {
        g_realTimeClock.Update();
        GfxFont::SetCursor(32, 32);
        GfxFont::Printf("Thornmere  %.1f s", g_realTimeClock.m_totalSeconds);

        ++frameCounter;
        frameParity ^= 1;
        Gfx::PumpMessages();
        Gfx::CheckDevice();
        if (Gfx::GetDeviceState() == DeviceState::Usable)
        {
            Gfx::SetClearValues(0xFF000080, 1);
            Gfx::BeginFrame(true);
            Gfx::EndFrame();
        }
    }
    Gfx::Shutdown();
    SysMgr::Shutdown();
    MemMgr::Shutdown();
    return 0;
}
