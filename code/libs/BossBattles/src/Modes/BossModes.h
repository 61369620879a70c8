#pragma once

#include "BossBattles/src/BossMode.h"

#include <new>

// All modes, each of which lies in one file of this folder. That ends with
//
//     BossMode* BossModes::MakeIdle()
//     {
//         return Make<ModeBossIdle>();
//     }
namespace BossModes
{
template<class Mode>
BossMode* Make()
{
    return new (MemMgr::Alloc(alignof(Mode), sizeof(Mode), "Entity:BossMode", HEAP_MISSION)) Mode();
}

BossMode* MakeIdle();
BossMode* MakePatrol();
BossMode* MakeTimeline();
BossMode* MakeRunOnSpline();
BossMode* MakeSevrine();
BossMode* MakeGorvath();

// Every boss has one of each.
inline constexpr BossMode* (*All[])() = {
    MakeIdle, MakePatrol, MakeTimeline, MakeRunOnSpline, MakeSevrine, MakeGorvath,
};
}
