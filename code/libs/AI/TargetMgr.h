#pragma once

// Everything that can be aimed at.
class TargetMgr
{
public:
    static void Init();
    static void Term();
};
