#include "VideoPlayer/src/VideoPacer.h"

#include "Base/Windows.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr AkUniqueID PitchParameter = AudioManager::GetIDFromString("Cutscene_Sync_Speed");
static_assert(PitchParameter == 0xB43AE971);

constexpr std::uint32_t LongestPacedUpdate = 100; // a longer one is a stall, which says nothing of the pace
constexpr std::uint32_t LongestUnpacedUpdate = 10;
constexpr std::uint32_t CorrectionFrames = 10;
constexpr float CorrectionTime = 333.3f;      // of so many frames
constexpr std::uint32_t SettlingFrames = 400; // until the pace is known well enough to bend the pitch by it
constexpr std::uint32_t LongestWait = 250;    // without a look at the sound
constexpr std::int32_t Tolerance = 40;

std::optional<std::uint32_t> GetSoundTime(AkPlayingID sound)
{
    AkTimeMs position;
    if (AK::SoundEngine::GetSourcePlayPosition(sound, &position) != AK_Success)
        return {};
    return position;
}

// Gives up on a sound that stands still or has ended, whatever time a damaged file gives the picture.
void WaitForSound(AkPlayingID sound, std::uint32_t soundTime, std::uint32_t pictureTime)
{
    while (soundTime < pictureTime)
    {
        Sleep(std::min(pictureTime - soundTime, LongestWait));
        const std::uint32_t later = GetSoundTime(sound).value_or(soundTime);
        if (later <= soundTime)
            return;
        soundTime = later;
    }
}
}

VideoPacer::Correction VideoPacer::GetCorrection(std::uint32_t frameIndex, float pace,
                                                 std::uint32_t pictureTime, std::uint32_t soundTime)
{
    if (frameIndex % CorrectionFrames != 0)
        return {};
    // The speed at which the sound would meet the picture at the next correction.
    const float speed = (pace * CorrectionTime + float(pictureTime) - float(soundTime)) / CorrectionTime;
    if (speed >= 0.9f && speed <= 1.1f)
        return frameIndex > SettlingFrames ? Correction{ 1200 * std::log2(speed) } : Correction();

    const auto lead = static_cast<std::int32_t>(pictureTime - soundTime);
    if (lead >= -Tolerance && lead < Tolerance)
        return {};
    return { 0.0f, pictureTime + Tolerance };
}

void VideoPacer::StartFile()
{
    m_startTime.reset();
    m_stallTime = 0;
    AK::SoundEngine::SetRTPCValue(PitchParameter, 0);
}

void VideoPacer::BeginUpdate(std::uint32_t now)
{
    m_sinceLastUpdate = now - m_now;
    m_now = now;
    if (!m_startTime)
        m_startTime = now;
}

void VideoPacer::SyncToAudio(const CutsceneAudioEntry& sound, std::uint32_t frameIndex,
                             std::uint32_t pictureTime)
{
    const std::optional<std::uint32_t> soundTime = GetSoundTime(sound.m_firstPlayingId);
    if (!soundTime || m_sinceLastUpdate <= LongestUnpacedUpdate)
        return;
    if (m_sinceLastUpdate > LongestPacedUpdate)
    {
        m_stallTime += m_sinceLastUpdate;
        return;
    }
    if (pictureTime > *soundTime)
        return WaitForSound(sound.m_firstPlayingId, *soundTime, pictureTime);

    const float pace = float(pictureTime + m_stallTime) / float(m_now - m_startTime.value_or(m_now));
    const Correction correction = GetCorrection(frameIndex, pace, pictureTime, *soundTime);
    if (correction.m_pitchCents)
        AK::SoundEngine::SetRTPCValue(PitchParameter, *correction.m_pitchCents);
    if (correction.m_seekTo)
        AK::SoundEngine::SeekOnEvent(sound.m_events[0].m_name, AK_INVALID_GAME_OBJECT, *correction.m_seekTo);
}
