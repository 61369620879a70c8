#pragma once

// The noises and sights that NPCs notice.
class SensorInputMgr
{
public:
    static void Update();
    static void Clear();
};
