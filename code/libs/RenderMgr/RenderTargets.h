#pragma once

// The textures that the passes draw into.
class RenderTargets
{
public:
    // Tells the device layer of them; before there is a device.
    static void InstallHooks();
};
