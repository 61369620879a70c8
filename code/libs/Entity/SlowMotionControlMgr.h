#pragma once

struct SlowMotionControl;

// Lets one of the location's slow motions drive the clock and the screen effects: a request of a higher
// priority takes over, others are refused. Main thread, or the loading thread while a location is loaded.
class SlowMotionControlMgr
{
public:
    static void Init();
    static void Reset(); // after the entities
    static void Update();

    static void Register(SlowMotionControl* control);
    static void Unregister(SlowMotionControl* control); // the clock does not stay slow without it
    static SlowMotionControl* GetCurrent();             // null while none runs
};
