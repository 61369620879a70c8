#pragma once

// Echo and occlusion: how a place sounds.
class EnvMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
};
