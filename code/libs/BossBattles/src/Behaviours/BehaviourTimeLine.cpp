/*
 * A movie is looked up by name and played once in game time, and the behaviour lasts as long as
 * the front end still lists it as playing and not ended.
 */
#include "BehaviourTimeLine.h"

#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CePlayingMovie.h"

void BehaviourTimeLine::Enter()
{
    m_pPlaying = m_pMovie ? CeFrontEndMgr::FindMovieAndBind(m_pMovie) : nullptr;
    if (m_pPlaying)
        CeFrontEndMgr::PlayMovie(m_pPlaying, CE_PLAY_ONCE | CE_PLAY_IN_GAME_TIME, 0, false, nullptr);
}

bool BehaviourTimeLine::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return true;
    const CePlayingMovie* const playing = CeFrontEndMgr::FindPlayingMovie(m_pPlaying);
    return playing && !playing->HasEnded();
}

void BehaviourTimeLine::PlayNext(const char* movie)
{
    CeMovie* const former = m_pPlaying;
    m_pMovie = movie;
    Enter(); // first, so that the scene does not show between them
    // If the same movie was asked for again, stopping the former would stop the one just started.
    if (former != m_pPlaying)
        CeFrontEndMgr::StopMovie(former);
}

float BehaviourTimeLine::GetTime() const
{
    const CePlayingMovie* const playing = CeFrontEndMgr::FindPlayingMovie(m_pPlaying);
    return playing ? playing->m_time : 0;
}
