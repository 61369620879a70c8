#pragma once

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/VP6Encoder.h"

#include <string>
#include <vector>

// Writes a video file of 30 frames a second:
//
//     VideoWriter video(640, 368);
//     for (int frame = 0; frame < 90; ++frame)
//         video.AddFrame(Paint(frame));
//     video.Save(gameFolder, "Intro");
class VideoWriter
{
public:
    static constexpr int FramesPerSecond = 30;

    // As for VP6Encoder. The player stretches any size over a screen of 16 : 9.
    VideoWriter(int width, int height, int quantizer = 60);

    void AddFrame(const Picture& picture);

    const std::vector<std::vector<std::uint8_t>>& GetFrames() const { return m_frames; }
    std::vector<std::byte> GetBytes() const;
    // Where the game looks for it; the name may begin with a language's folder. False when that fails.
    bool Save(const std::string& gameFolder, const std::string& name) const;

private:
    VP6Encoder m_encoder;
    std::vector<std::vector<std::uint8_t>> m_frames;
};

// The sound of a video: the events to post, each at its frame.
struct VideoSound
{
    struct Event
    {
        std::string m_name;
        int m_frame;
    };

    std::string m_video;
    std::vector<Event> m_events;
    bool m_gameWaitsUntilAudioEnd = false;
};

// The node "CutsceneAudioLookup", for data that is loaded while the front end is shown.
void AddVideoSounds(LevelData& data, const std::vector<VideoSound>& sounds);
