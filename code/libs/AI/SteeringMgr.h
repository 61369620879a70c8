#pragma once

// Keeps moving characters out of each other's way.
class SteeringMgr
{
public:
    static void Init();
    static void Shutdown();
};
