/*
 * Shortcuts for testing that jump over whatever is running. A playing film is stopped and nothing
 * else happens; otherwise the missions are skipped, animated objects' movies are wound forward and
 * a sound event is posted.
 */
#include "Audio/AudioManager.h"
#include "Entity/AnimatedObject.h"
#include "GameDB/EntityRef.h"
#include "MissionLocal.h"
#include "MissionMgr/Mission.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeTrack.h"

namespace
{
constexpr std::uint32_t SoundSkip = 0xF3C33A07;

void WindToLastSecond(CeMovie* movie)
{
    // An m_endTime of 30 gives 29, so the movie stops short of its end; one that is not playing is
    // left as it is.
    if (CePlayingMovie* playing = CeFrontEndMgr::FindPlayingMovie(movie))
        playing->m_time = movie->m_endTime - 1;
}
}

void MissionMgr::DebugSkip()
{
    if (VideoPlayer::IsPlaying())
        return VideoPlayer::Stop();
    for (const RegisteredMission& mission : GetRegisteredMissions())
        if (mission.m_pCallbacks->m_pfnSkip)
            mission.m_pCallbacks->m_pfnSkip(mission.m_pCallbacks->m_pOwner);
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (IsEntityOfType<AnimatedObject>(entry))
            WindToLastSecond(static_cast<AnimatedObject*>(entry.m_pData)->m_pMovie);
    AudioManager::PostEventWithCallback(nullptr, AudioManager::GetGlobalObject(), SoundSkip);
}

void MissionMgr::DebugSetVideoDone()
{
    // Sets the flag that OnVideoMissionDone sets for a film outside the story.
    g_missionRequests.m_loadSave = true;
}
