#pragma once

#include "Game/Game.h"
#include "GameSys/StateMachine.h"

// The record of the running game, for the sources of Game alone.
struct GameData
{
    bool m_running;
    bool m_finished;
    bool m_finishRequested;
    void* m_pWorkBlock;

    GameState m_state;
    GameState m_previousState;
    bool m_changePending;
    int m_loadedChallenge = -1;

    enum FadeOwner
    {
        FADE_OFF,
        FADE_LOAD,
        FADE_RESTART, // towards black, before a mission or challenge starts again
        FADE_SCENE,   // what scenes and scripts ask for; it gives way to a restart
    };
    // Of the particles only.
    struct
    {
        bool m_requested;
        bool m_short;
        FadeOwner m_owner;
        float m_elapsed; // in seconds, as the duration
        float m_duration;
        float m_start;
        float m_end;
    } m_fade;

    bool m_pauseMenuRequested;
    bool m_pauseScreensOpen;
    bool m_lastCheckpointRequested;
    bool m_returnFromOptions;
    bool m_debugPause;
    bool m_magazine;     // rather than the newspaper
    float m_restartTime; // after a failure, in unscaled seconds; 0: not set

    bool m_clockStepped;
    bool m_frameRun;
};
extern GameData g_game;

// From one amount to another: at 1 no particle is seen.
void StartEffectFade(GameData::FadeOwner owner, float duration, float start, float end);

using GameStateFn = void (*)(StatePhase phase);
extern const GameStateFn g_gameStates[GAME_STATE_COUNT];
