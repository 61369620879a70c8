#pragma once

#include "ceFrontEnd/CeFrontEndMgr.h"

// The ways in which regions play movies: all in game time.
constexpr int MovieMovesListener = 0x10;
constexpr int MovieOnce = CE_PLAY_IN_GAME_TIME | CE_PLAY_ONCE;
constexpr int MovieWithListener = MovieOnce | MovieMovesListener;
constexpr int MovieLooped = CE_PLAY_IN_GAME_TIME | MovieMovesListener;

// Nothing for null.
inline void PlayRegionMovie(CeMovie* movie, int flags)
{
    CeFrontEndMgr::PlayMovie(movie, flags, 0, false, nullptr);
}
