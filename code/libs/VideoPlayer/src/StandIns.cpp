// Bodies for what others call already, until the video player is here: no video is found.
#include "VideoPlayer/VideoPlayer.h"

void VideoPlayer::Init() {}
void VideoPlayer::Shutdown() {}
int VideoPlayer::Play(const char*, bool, bool)
{
    return 0;
}
void VideoPlayer::Stop() {}
void VideoPlayer::Update(bool) {}
bool VideoPlayer::IsPlaying()
{
    return false;
}
bool VideoPlayer::IsWaitingForAudio()
{
    return false;
}
void VideoPlayer::SetPaused(bool) {}
void VideoPlayer::RequestRestart() {}
void VideoPlayer::SetBrightness(float) {}
void VideoPlayer::Render() {}
