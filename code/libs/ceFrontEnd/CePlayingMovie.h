#pragma once

#include <cstdint>

struct CameraContext;
struct CeMovie;
struct CeScreen;

enum CePlayFlags
{
    CE_PLAY_LOOPING = 0,
    CE_PLAY_ONCE = 1,
    CE_PLAY_IN_GAME_TIME = 4, // else in real time
};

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
    float m_seekOffset;              // the next step of a seeking movie
    CameraContext* m_pCameraContext; // of the cut-scene camera, while the movie holds it
    std::uint32_t m_advancedIn;      // the number of an update

    bool HasEnded() const { return m_state == CE_HELD || m_state == CE_FINISHED || m_state == CE_STOPPED; }
};
