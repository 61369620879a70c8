#pragma once

#include <cstdint>
#include <optional>

struct CutsceneAudioEntry;

// Keeps a video and its sound together. A picture that is early waits; when it is late, the sound is slowed a
// little or, where that would be heard, sent back. All times are milliseconds, "now" those of the system.
class VideoPacer
{
public:
    // What to do with the sound of a picture that is not early.
    struct Correction
    {
        std::optional<float> m_pitchCents;
        std::optional<std::uint32_t> m_seekTo;
    };
    // The pace is the video's time by the time that has passed.
    static Correction GetCorrection(std::uint32_t frameIndex, float pace, std::uint32_t pictureTime,
                                    std::uint32_t soundTime);

    void StartFile();
    void BeginUpdate(std::uint32_t now); // every update, also while nothing plays
    void SyncToAudio(const CutsceneAudioEntry& sound, std::uint32_t frameIndex, std::uint32_t pictureTime);

private:
    std::uint32_t m_now = 0;
    std::uint32_t m_sinceLastUpdate = 0;
    std::optional<std::uint32_t> m_startTime; // of the file's first update
    std::uint32_t m_stallTime = 0;
};
