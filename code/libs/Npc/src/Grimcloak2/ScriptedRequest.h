#pragma once

#include "Npc/Grimcloak2.h"
#include "PathMgr/Path.h"

enum GC2_SCRIPTED_REQUEST : std::int32_t
{
    GC2_SCRIPTED_REQUEST_NONE = 0,
    GC2_SCRIPTED_REQUEST_MOVETOPOS = 1,
    GC2_SCRIPTED_REQUEST_FOLLOWTOPOS = 2,
    GC2_SCRIPTED_REQUEST_HOLDPOS = 3,
    GC2_SCRIPTED_REQUEST_KILL = 4,
    GC2_SCRIPTED_REQUEST_DISFLITSTRIDEAWAY = 5,
    GC2_SCRIPTED_REQUEST_MOVETOCOVER = 6,
    GC2_SCRIPTED_REQUEST_HOLDCOVER = 7,
    GC2_SCRIPTED_REQUEST_AEGISCA = 8,
    GC2_SCRIPTED_REQUEST_IDLE = 9,
    GC2_SCRIPTED_REQUEST_PLAY_ANIMATION = 10,
    GC2_SCRIPTED_REQUEST_PLAY_TIMELINE = 11,
    GC2_SCRIPTED_REQUEST_FLITSTRIDE_TO_SPECIFIC_LOCATION = 12,
    GC2_SCRIPTED_ESCORT_ALONG_PATH = 13,
    GC2_SCRIPTED_REQUEST_CAST_SPELL = 14,
    GC2_SCRIPTED_REQUEST_RESERAVO = 15,
    GC2_SCRIPTED_REQUEST_COUNT,
};

// What a scripted soldier is asked to do, and how far he is with it. A request uses what it needs.
struct ScriptedRequest
{
    GC2_SCRIPTED_REQUEST m_id = GC2_SCRIPTED_REQUEST_NONE;
    Vec3 m_point = {}; // where to go, hold, take cover, appear, or stand
    float m_timer = 0; // on the game clock, unscaled: until then he only holds

    Vec3 m_facing = {}; // of a move; the flag tells whether it counts
    bool m_hasFacing = false;
    bool m_moving = false;

    GDBHandle m_followed;
    float m_followDistance = 0;
    int m_followPhase = 0;

    float m_searchRadius = 10; // for cover

    bool m_hasLeft = false; // to appear elsewhere

    NameKey m_name; // of a state or a movie
    bool m_looped = true;
    bool m_hasBegun = false;

    SpellType m_spell = SPELL_TORPEX;
    bool m_fired = false;

    Vec3 m_target = {}; // of the unlocking spell
    bool m_done = false;
    GDBHandle m_liveSpell;

    struct Escort
    {
        enum State
        {
            Start,
            Lead,
            Wait,
            GoBack,
            CatchUp,
            BackAway,
        };

        EscortSettings m_settings;
        State m_state = Start;
        EntityRef<Path> m_path;
        float m_playerProgress = 0; // 0 to 1, the last that was accepted
        std::int32_t m_savedLocoMode = 3;
        float m_playerNearTime = 0;
        float m_waitStartTime = 0;
        float m_lastLineTime = 0;
    } m_escort;
};
