#pragma once

// The places where characters play their animations together.
class AnimLocatorMgr
{
public:
    static void Init();
    static void Term();
};
