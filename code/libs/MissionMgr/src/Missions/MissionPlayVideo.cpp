/*
 * Plays one video as a mission of its own. Entering the start state asks for the movie, the play
 * state polls the player until it stops, and the end state reports the mission done. Terminate
 * closes the movie as well, so a normal run may do that twice.
 */
#include "MissionMgr/Mission.h"
#include "MissionMgr/src/MissionLocal.h"
#include "Scripts.h"
#include "VideoPlayer/VideoPlayer.h"

namespace
{
enum
{
    PV_STATE_DISABLED,
    PV_STATE_START_CUTSCENE,
    PV_STATE_PLAY_CUTSCENE,
    PV_STATE_END_CUTSCENE,
};

MissionRecord s_mission;

int StateStart(void*, std::int32_t phase)
{
    // With an empty name nothing is started, yet the updates still lead on through the other
    // states.
    if (phase == STATE_ENTER && *GetVideoToPlay())
        MissionMgr::PlayIntroMovie(GetVideoToPlay());
    else if (phase == STATE_UPDATE)
        s_mission.m_states.SetState(PV_STATE_PLAY_CUTSCENE);
    return 0;
}

int StatePlay(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE && !VideoPlayer::IsPlaying())
    {
        MissionMgr::EndIntroMovie();
        s_mission.m_states.SetState(PV_STATE_END_CUTSCENE);
    }
    return 0;
}

int StateEnd(void*, std::int32_t phase)
{
    // A mission request that is still pending goes first; the report waits for an update without
    // one.
    if (phase == STATE_UPDATE && !g_missionRequests.m_pending)
        MissionMgr::OnVideoMissionDone();
    return 0;
}

void Terminate(void* owner)
{
    MissionMgr::EndIntroMovie(); // when it was skipped or left
    MissionCommon::Terminate(owner);
}

// Indexed by the PV_STATE values, as are the names below.
constexpr StateFunction States[] = { nullptr, StateStart, StatePlay, StateEnd };
constexpr const char* StateNames[] = { "PV_STATE_DISABLED", "PV_STATE_START_CUTSCENE",
                                       "PV_STATE_PLAY_CUTSCENE", "PV_STATE_END_CUTSCENE" };
constexpr MissionScript Script = { .m_pEntityName = "MissionPlayVideo",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_completedState = PV_STATE_END_CUTSCENE,
                                   .m_pfnTerminate = Terminate };
}

void MissionPlayVideo::Register()
{
    s_mission.Register(Script, { .m_pfnSkip = MissionCommon::Skip });
}

void MissionPlayVideo::Start()
{
    s_mission.m_states.SetState(PV_STATE_START_CUTSCENE);
}
