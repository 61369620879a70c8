#pragma once

#include <cstdint>

struct CeMovie;
struct CeScreen;

enum CePlayingState : std::int32_t
{
    CE_PLAYING = 0,
    CE_FADING_IN = 1,
    CE_FADING_OUT = 2,
    CE_HELD = 4,   // counts as not playing, as the last two
    CE_PAUSED = 6, // its time is what its owner sets
    CE_FINISHED = 7,
    CE_SEEKING = 8,
    CE_STOPPED = 9,
};

// A movie that runs, from CeFrontEndMgr::PlayMovie until it has ended.
struct CePlayingMovie
{
    CeMovie* m_pMovie;
    float m_weight;    // 0 to 1
    float m_fadeSpeed; // weight a second
    float m_time;      // in seconds
    CePlayingState m_state;
    bool m_usesSuppliedTime;
    CeScreen* m_pOwner;
    float m_seekOffset;
};
