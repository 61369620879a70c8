#include "Game/RunApplication.h"
#include "gfx/Gfx.h"

int WINAPI WinMain(HINSTANCE instance, HINSTANCE, LPSTR commandLine, int showCommand)
{
    if (!Gfx::InitWindow(instance, commandLine, showCommand))
        return -11;
    return RunApplication();
}
