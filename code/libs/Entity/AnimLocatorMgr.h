#pragma once

#include "Base/PooledList.h"

struct AnimLocator;

// All places that movies move. They enter and leave the list by themselves.
class AnimLocatorMgr
{
public:
    static void Init();
    static void Term();

    static PooledList<AnimLocator*>& GetLocators();
    static void Remove(const AnimLocator* locator); // nothing when it is not listed
};
