/*
 * Plays a queue of VP6 files, at most one frame for each update. The first request in the list is
 * the one that runs, and the requests share one reader, pacer, decoder and screen in turn. Update
 * pulls a compressed frame from the reader, decodes it, uploads the picture, has the pacer fit it
 * to the sound and then posts the audio events of that frame. Render uses only the screen and two
 * atomic flags. Init has to come before everything else, and the textures outlive the last video
 * by a few updates.
 */
#include "VideoPlayer/VideoPlayer.h"

#include "Base/FileMgr.h"
#include "Base/PooledList.h"
#include "RenderMgr/RenderMgr.h"
#include "VideoPlayer/VP6Decoder.h"
#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"
#include "VideoPlayer/src/VideoPacer.h"
#include "VideoPlayer/src/VideoReader.h"
#include "VideoPlayer/src/VideoScreen.h"

#include <cstring>
#include <utility>

#define MMNOMIDI // its records need the "far" that Base/Windows.h takes away
#include <mmsystem.h>

namespace
{
// The render side may draw the last pictures for so long.
constexpr int ReleaseDelayUpdates = 3;

struct VideoRequest
{
    OpenFile* m_pFile;
    bool m_renderScene;
    bool m_loop;
    CutsceneAudioEntry* m_pSound; // null for none
    int m_id;
};

VideoPlayerHooks s_hooks;
PooledList<VideoRequest> s_lstRequests; // the first one plays
std::uint32_t s_nextPlayId = 1;
VideoReader s_reader;
VideoPacer s_pacer;
VideoScreen s_screen;

std::uint32_t s_lastUpdateFrame;
std::uint32_t s_frameIndex; // of the video's next frame
bool s_isRestartRequested;
bool s_wasInterrupted;
int s_releaseCountdown;

// These two are read by the render side.
std::atomic<bool> s_hasScreen; // from the first video until its textures are released
std::atomic<bool> s_isPaused;

OpenFile* OpenVideoFile(const char* folder, const char* name)
{
    char path[MaxFilePath];
    // snprintf returns the length that the whole path would have, so a path that does not fit is
    // refused instead of opened under a shortened name.
    const int length = snprintf(path, sizeof path, "%s%s%s.vp6", folder, *folder ? "\\" : "", name);
    return length < MaxFilePath ? FileMgr::Open(path, FILES_VIDEO, "rb") : nullptr;
}

// 0 is passed over when the counter wraps, because Play returns it for failure and IsQueued takes
// it to mean any video.
int TakePlayId()
{
    const std::uint32_t id = s_nextPlayId;
    if (++s_nextPlayId == 0)
        s_nextPlayId = 1;
    return static_cast<int>(id);
}

void TakeScreen()
{
    // A release still counting down is called off, so a video that starts soon after another keeps
    // the textures.
    s_releaseCountdown = 0;
    if (!s_hasScreen.exchange(true))
        timeBeginPeriod(1); // the pacer sleeps for fractions of a frame
}

void ReleaseScreen()
{
    if (s_hasScreen.exchange(false))
        timeEndPeriod(1);
    s_screen.ReleaseTextures();
    s_releaseCountdown = 0;
}

void StartFile(const VideoRequest& request)
{
    s_reader.StartFile(request.m_pFile);
    s_pacer.StartFile();
    s_frameIndex = 0;
    VideoPlayerAudioTable::Begin(request.m_pSound);
}

void PostIfWithSound(const VideoRequest& request, const char* event)
{
    if (request.m_pSound)
        AudioManager::PostEventByName(event);
}

void Restart(const VideoRequest& request)
{
    PostIfWithSound(request, "Restart_Cutscene");
    StartFile(request);
}

// For the playing request the reader must have been stopped before, as its stream may still be
// reading from the file.
void RemoveRequest(VideoRequest* request)
{
    FileMgr::Close(request->m_pFile);
    s_lstRequests.Remove(request);
}

// The decoder can go at once since its pictures were copied into textures. Those stay: a countdown
// of 3 set in one update reaches 0, and frees them, in the third after it.
void BecomeIdle()
{
    VP6Decoder::Destroy();
    s_releaseCountdown = ReleaseDelayUpdates;
}

// The end event needs the request, so it is posted before the removal. The next video is only
// started here: its first frame is read in the following update, with the decoder kept from this
// one.
void EndVideo(VideoRequest* request)
{
    s_reader.Stop();
    PostIfWithSound(*request, "End_Cutscene");
    RemoveRequest(request);
    s_hooks.m_pfnHideSubtitle();
    if (const VideoRequest* next = s_lstRequests.GetFirst())
        StartFile(*next);
    else
        BecomeIdle();
}

void ShowPicture()
{
    VP6FrameInfo picture;
    VP6Decoder::GetFrame(&picture);
    s_screen.UploadFrame(picture);
}

void Advance(VideoRequest* request)
{
    const auto frame = s_reader.ReadFrame();
    if (frame)
        VP6Decoder::DecodeFrame(*frame);
    ShowPicture(); // at the end the last one again: this frame's textures hold an older one

    if (frame)
    {
        if (CutsceneAudioEntry* sound = request->m_pSound)
        {
            // Waiting for an early picture comes before the events, so a sound that begins with
            // this frame does not run ahead of it.
            s_pacer.SyncToAudio(*sound, s_frameIndex, s_reader.GetMilliseconds(s_frameIndex));
            VideoPlayerAudioTable::PostFrameEvents(sound, s_frameIndex);
        }
        ++s_frameIndex;
    }
    else if (request->m_loop)
        Restart(*request);
    else
        EndVideo(request);
}
}

void VideoPlayer::Init(const VideoPlayerHooks& hooks)
{
    s_hooks = hooks;
    s_lstRequests.Init("VideoPlayer:RequestQueue", HEAP_MAIN, 5, 5);
    s_lstRequests.Release(s_lstRequests.AllocNode()); // its chunk lies below all that comes and goes
    s_lastUpdateFrame = frameCounter - 1;
    s_isPaused = s_isRestartRequested = s_wasInterrupted = false;

    VideoPlayerAudioTable::Init(&s_hooks);
    VP6Dispatch::Init();
    s_screen.Init();
    RenderMgr::SetVideoHook(Render);
}

void VideoPlayer::Shutdown()
{
    // Stop alone would leave the textures to the countdown. Here the render side is waited for and
    // unhooked, and they are released directly.
    Stop();
    RenderMgr::WaitUntilDrawn();
    RenderMgr::SetVideoHook(nullptr);
    ReleaseScreen();
    s_screen.Shutdown();
    VideoPlayerAudioTable::Shutdown();
    s_lstRequests.Reset();
}

int VideoPlayer::Play(const char* name, bool renderScene, bool loop)
{
    char baseName[MaxFilePath];
    // Cut at the first dot: "intro.vp6" becomes "intro".
    snprintf(baseName, sizeof baseName, "%.*s", static_cast<int>(strcspn(name, ".")), name);
    const char* const language = s_hooks.m_pfnGetLanguage();
    OpenFile* file = language ? OpenVideoFile(language, baseName) : nullptr;
    if (!file)
        file = OpenVideoFile("", baseName);
    if (!file)
        return 0;

    const int id = TakePlayId();
    const VideoRequest* request =
        s_lstRequests.PushBack({ file, renderScene, loop, VideoPlayerAudioTable::Find(baseName), id });
    // EndVideo starts the videos that wait behind another. The decoder is made in this case alone
    // because BecomeIdle destroys it whenever the queue runs empty.
    if (s_lstRequests.GetCount() == 1)
    {
        TakeScreen();
        if (!VP6Decoder::Create(0, 0, HEAP_MISSION))
            FATAL("Error starting VP6 decoder\n");
        StartFile(*request);
    }
    s_hooks.m_pfnOnVideoStarted(baseName);
    return id;
}

void VideoPlayer::Stop()
{
    s_isPaused = s_isRestartRequested = s_wasInterrupted = false;
    if (!IsPlaying())
        return;
    s_reader.Stop();
    PostIfWithSound(*s_lstRequests.GetFirst(), "Skip_Cutscene");
    for (VideoRequest& request : s_lstRequests)
        RemoveRequest(&request);
    // A skipped sound no longer holds up the game. EndVideo does not do this, so there the game
    // can wait for sounds that outlast the picture.
    VideoPlayerAudioTable::Abandon();
    BecomeIdle();
}

void VideoPlayer::Update(bool force)
{
    if (!force && s_lastUpdateFrame == frameCounter)
        return;
    s_lastUpdateFrame = frameCounter;
    s_screen.BeginFrame();

    VideoRequest* const request = s_lstRequests.GetFirst();
    // A restart asked for during the pause stays pending until the first update after it.
    if (request && s_isPaused)
        return;
    if (request && std::exchange(s_isRestartRequested, false))
        Restart(*request);

    s_pacer.BeginUpdate(timeGetTime());
    if (request)
        Advance(request);
    else if (s_releaseCountdown != 0 && --s_releaseCountdown == 0)
        ReleaseScreen();

    // Advance may have removed the request, so the list is asked again and the pointer is not
    // used.
    RenderMgr::SetRenderWorld(!IsPlaying() || s_lstRequests.GetFirst()->m_renderScene);
    s_hooks.m_pfnUpdateSkip();
}

bool VideoPlayer::IsPlaying()
{
    return !s_lstRequests.IsEmpty();
}

bool VideoPlayer::IsQueued(int id)
{
    for (const VideoRequest& request : s_lstRequests)
        if (id == 0 || request.m_id == id)
            return true;
    return false;
}

bool VideoPlayer::IsWaitingForAudio()
{
    return VideoPlayerAudioTable::IsGameWaiting();
}

void VideoPlayer::SetPaused(bool paused)
{
    s_isPaused = paused;
}

// Two flags, because they are used up separately: Update takes the one, TakeInterruption the
// other.
void VideoPlayer::RequestRestart()
{
    s_isRestartRequested = s_wasInterrupted = true;
}

bool VideoPlayer::TakeInterruption()
{
    return std::exchange(s_wasInterrupted, false);
}

void VideoPlayer::SetBrightness(float offset)
{
    s_screen.m_brightness = offset;
}

void VideoPlayer::SetLetterbox(bool letterbox)
{
    s_screen.m_letterbox = letterbox;
}

void VideoPlayer::Render()
{
    if (s_hasScreen)
        s_screen.DrawFrame(s_isPaused);
}
