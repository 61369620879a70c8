/*
 * Starts films, either as a mission of their own or as intro movies around a load. For the former,
 * RequestVideo stores the film's name in the global persistent data and requests the video
 * mission, which finds the name there later. For the latter, PlayIntroMovie holds texture
 * streaming off until EndIntroMovie, and may leave an intro screen pending that
 * ShowPendingIntroScreen brings up again after an interruption.
 */
#include "Base/Utils.h"
#include "GameDB/NamedData.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionLocal.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "RenderMgr/TextureStreamer.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstring>
#include <utility>

namespace
{
constexpr char VideoVariable[] = "VideoToPlay";
constexpr int IntroScreenPriority = 10;

// A copy outside the persistent data, from which KeepRequestedVideo can write the name again.
char s_requestedVideo[PersistentDataChunk::StringSize];
bool s_streamingHeld;
bool s_introScreenPending;

bool Play(const char* name)
{
    return VideoPlayer::Play(name, false, false) != 0;
}

void ShowIntroScreen()
{
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("Intro_CS01"), IntroScreenPriority);
}
}

const char* GetVideoToPlay()
{
    const PersistentDataChunk* global = PersistentDataMgr::GetGlobalChunk();
    const char* video = global->GetString(global->Find(VideoVariable));
    return video ? video : "";
}

void SetVideoToPlay(const char* video)
{
    PersistentDataChunk* global = PersistentDataMgr::GetGlobalChunk();
    global->SetString(global->AddString(VideoVariable), video);
}

void RequestVideo(const char* location, const char* video, bool fresh)
{
    CopyText(s_requestedVideo, video);
    SetVideoToPlay(video);
    MissionMgr::RequestMission(location, MissionMgr::VideoMission, fresh);
}

// The load for a fresh start begins the persistent data anew, but must still know its film.
void KeepRequestedVideo()
{
    if (g_missionRequests.m_pending && strcmp(g_missionRequests.m_mission, MissionMgr::VideoMission) == 0)
        SetVideoToPlay(s_requestedVideo);
}

void MissionMgr::OnVideoPlayerEvent(const char* data, CeScreen*)
{
    if (!data)
        return;
    if (strcmp(data, "Stop") == 0)
        return VideoPlayer::Stop();
    const NamedData* node = LevelMgr::FindActiveNamedData(data);
    if (!node || !node->Has("CutsceneName"))
        return;
    // The checkpoint comes before the request, as OnVideoMissionDone returns to it after a film
    // outside the story.
    SaveCheckpoint(true);
    RequestVideo(nullptr, node->GetText("CutsceneName"), false);
}

bool MissionMgr::PlayIntroMovie(const char* name)
{
    // The film needs the disk for itself.
    TextureStreamer::SetEnabled(false);
    s_streamingHeld = true;

    char first[128];
    CopyText(first, name);
    // "a+b" plays "a" and then "b"; the second is tried only if the first started.
    char* second = strchr(first, '+');
    if (second)
        *second++ = '\0';
    const bool started = Play(first);
    if (started && second)
        Play(second);

    s_introScreenPending = _strnicmp(name, "cs01", 4) == 0;
    if (s_introScreenPending)
        ShowIntroScreen();
    return started || Play("Placeholder.vp6");
}

void MissionMgr::EndIntroMovie()
{
    ForgetIntroScreen();
    // The exchange makes a second call harmless to streaming: it is switched on only if
    // PlayIntroMovie switched it off.
    if (std::exchange(s_streamingHeld, false))
        TextureStreamer::SetEnabled(true);
}

void ForgetIntroScreen()
{
    s_introScreenPending = false;
}

void MissionMgr::ShowPendingIntroScreen()
{
    // The interruption is taken only while a screen is pending; the flag itself stays set until
    // ForgetIntroScreen.
    if (!s_introScreenPending || !VideoPlayer::TakeInterruption())
        return;
    ShowIntroScreen();
    CeFrontEndMgr::ResetClock();
    CeFrontEndMgr::DrawScreens();
}
