#pragma once

// The scripts that MissionMgr::CreateMission chooses from.

// Plays the film that the global variable "VideoToPlay" names.
struct MissionPlayVideo
{
    static void Register();
    static void Start();
};

// The story's first mission. Its stand-in only waits to be completed.
struct Mission10A
{
    static void Register();
    static void Start();
};

// Duels
struct Mission10C
{
    static void Register();
};
struct Mission12
{
    static void Register();
    static void Start();
};
struct Mission15
{
    static void Register();
};
struct Mission16B
{
    static void Register();
};

struct Mission03
{
    static void Register();
    static void Start();
};
struct Mission03_2
{
    static void Register();
    static void Start();
};
struct MissionGR1
{
    static void Register();
    static void Start();
};
struct MissionGR1_2
{
    static void Register();
    static void Start();
};
struct MissionGR3
{
    static void Register();
    static void Start();
};

// Holds the place of those that are not built: their locations run without a script.
struct NoScript
{
    static void Register() {}
    static void Start() {}
};
using Mission04A = NoScript;
using Mission04B = NoScript;
using Mission06 = NoScript;
using Mission06B = NoScript;
using Mission07A = NoScript;
using Mission07B = NoScript;
using Mission07C = NoScript;
using Mission08A = NoScript;
using Mission09 = NoScript;
using Mission09B = NoScript;
using Mission10A2 = NoScript;
using Mission10B = NoScript;
using Mission10D = NoScript;
using Mission11 = NoScript;
using Mission11B = NoScript;
using Mission12B_1 = NoScript;
using Mission13A = NoScript;
using Mission13B = NoScript;
using Mission14 = NoScript;
using MissionScriptedTest = NoScript;
using MissionBT = NoScript;
