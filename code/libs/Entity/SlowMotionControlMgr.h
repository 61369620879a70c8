#pragma once

// Slow motion: the most important of the active controls drives the game clock and its screen effects.
class SlowMotionControlMgr
{
public:
    static void Init();
    static void Reset(); // back to normal speed
    static void Update();
};
