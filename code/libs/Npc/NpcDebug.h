#pragma once

// The debug switches that NPCs share. All off at start.
class NpcDebug
{
public:
    static void RegisterCreatureSwitches();
    static void RegisterSwitches();
};
