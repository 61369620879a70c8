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
BossMode* MakeBlockExit();
BossMode* MakeCorwenBridgeFCA();
BossMode* MakeDrownedcryptFCA();
BossMode* MakeWishingvaultFCA();
BossMode* MakeMalgrithVsAldren();
BossMode* MakeSevrine();
BossMode* MakeGorvath();
BossMode* MakeKestrinVsThornquistStage1();
BossMode* MakeMalgrithFlitstrideAttack();
BossMode* MakeMalgrithVsAldrenPt3();
BossMode* MakeMalgrithVsAldrenPt5();

// Every boss has one of each.
inline constexpr BossMode* (*All[])() = {
    MakeIdle,
    MakePatrol,
    MakeTimeline,
    MakeRunOnSpline,
    MakeBlockExit,
    MakeCorwenBridgeFCA,
    MakeDrownedcryptFCA,
    MakeWishingvaultFCA,
    MakeMalgrithVsAldren,
    MakeSevrine,
    MakeGorvath,
    MakeKestrinVsThornquistStage1,
    MakeMalgrithFlitstrideAttack,
    MakeMalgrithVsAldrenPt3,
    MakeMalgrithVsAldrenPt5,
};
}
