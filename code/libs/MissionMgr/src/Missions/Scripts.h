#pragma once

#include "MissionMgr/Mission08A.h"

// The scripts that MissionMgr::CreateMission chooses from.

// Plays the film that the global variable "VideoToPlay" names.
struct MissionPlayVideo
{
    static void Register();
    static void Start();
};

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
struct Mission07A
{
    static void Register();
    static void Start();
};
struct Mission07B
{
    static void Register();
    static void Start();
};
struct MissionScriptedTest
{
    static void Register();
    static void Start();
};
struct MissionBT
{
    static void Register();
    static void Start();
};
struct Mission06
{
    static void Register();
    static void Start();
};
struct Mission10A2
{
    static void Register();
    static void Start();
};
struct Mission10B
{
    static void Register();
};
struct Mission10D
{
    static void Register();
};
struct Mission13A
{
    static void Register();
    static void Start();
};
struct Mission09
{
    static void Register();
    static void Start();
};
struct Mission11
{
    static void Register();
    static void Start();
};
struct Mission11B
{
    static void Register();
    static void Start();
};
struct Mission13B
{
    static void Register();
    static void Start();
};
struct Mission04A
{
    static void Register();
    static void Start();
};
struct Mission04B
{
    static void Register();
    static void Start();
};
struct Mission14
{
    static void Register();
    static void Start();
};
struct Mission12B_1
{
    static void Register();
    static void Start();
};
struct Mission07C
{
    static void Register();
    static void Start();
};
struct Mission09B
{
    static void Register();
    static void Start();
};
struct Mission06B
{
    static void Register();
    static void Start();
};
