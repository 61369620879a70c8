#pragma once

class AmbienceMgr
{
public:
    static void Init();
    static void Update();
    static void StopAll(); // fades within 200 ms
};
