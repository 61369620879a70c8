#pragma once

#include "Entity/LogicController.h"

// The commands of the scripts, for the program's table of them.
namespace LogicCommands
{
using Parser = const LogicCommandDef::ParseFunction;

// The course of a script.
extern Parser Label, Goto, GotoRandom, GotoIfNPCHealth, Pause, Finish, ModifyAnotherScript;

// Waiting.
extern Parser WaitForTime, WaitForMessage, WaitForRegionActive, WaitForObjectExistence, WaitForQTEResult,
    WaitForPlayerHealthLessThan, WaitForPlayerInCover, WaitForNPCHealthLessThan, WaitForBossModeFinished,
    WaitForTimelineFinished;

// Acting on the world.
extern Parser SpawnObjects, ShowText, StartTimeline, EndTimeline, StartZoomCamera, SetWWiseState, MusicEvent,
    RegionEvent, SetNPCHealth, SetBossMode, StartChallengeTimer;

// Saving and restoring.
extern Parser Persistence;
}
