/*
 * Turns pictures into a VP6 video file and notes in level data which sounds belong to which video.
 * AddFrame converts a picture to YUV, encodes it at once and keeps only the compressed frame. The
 * encoder predicts from the frames already added, so the order of calls is the order of playback.
 * GetBytes wraps the kept frames in chunks behind a header, and Save writes the result below the
 * game folder.
 */
#include "SampleData/Formats/VideoWriter.h"

#include "VideoPlayer/VideoFile.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace
{
constexpr char VideoFolder[] = "data/export/video/hd";
constexpr int KeyFrameDistance = 2 * VideoWriter::FramesPerSecond;

// In the range of television, and upside down.
YuvPicture ToYuv(const Picture& picture)
{
    // Both must be even, as the loops take two by two texels for one sample of u and v.
    const int width = picture.GetWidth(), height = picture.GetHeight();
    YuvPicture yuv(width, height);
    const std::uint32_t* const texels = picture.GetTexels().data();
    std::uint8_t* const luma = yuv.m_planes[0].data();
    std::uint8_t* u = yuv.m_planes[1].data();
    std::uint8_t* v = yuv.m_planes[2].data();
    for (int top = 0; top < height; top += 2)
        for (int left = 0; left < width; left += 2)
        {
            float blueSum = 0, redSum = 0;
            for (int y = top; y < top + 2; ++y)
                for (int x = left; x < left + 2; ++x)
                {
                    const std::uint32_t texel = texels[(height - 1 - y) * width + x];
                    const float red = texel >> 16 & 0xFF, green = texel >> 8 & 0xFF, blue = texel & 0xFF;
                    const float grey = 0.299f * red + 0.587f * green + 0.114f * blue;
                    // The extra 0.5 rounds to the nearest value: white gives 16.5 + 219 = 235.5,
                    // cut to 235.
                    luma[y * width + x] = static_cast<std::uint8_t>(16.5f + grey * (219.0f / 255));
                    // The sums cover four texels, hence the division by 4 below. Pure blue adds
                    // 225.93 four times and ends at 240, while grey stays at 128.
                    blueSum += blue - grey;
                    redSum += red - grey;
                }
            *u++ = static_cast<std::uint8_t>(128.5f + blueSum * (224.0f / 255 / 1.772f / 4));
            *v++ = static_cast<std::uint8_t>(128.5f + redSum * (224.0f / 255 / 1.402f / 4));
        }
    return yuv;
}

void AddChunk(std::vector<std::byte>& file, const char* tag, std::span<const std::byte> payload)
{
    // The stored size counts the chunk's own header too.
    VideoChunkHeader header = { .m_size = static_cast<std::uint32_t>(sizeof header + payload.size()) };
    std::copy_n(tag, sizeof header.m_tag, header.m_tag);
    for (const std::span<const std::byte> part : { std::as_bytes(std::span(&header, 1)), payload })
        file.insert(file.end(), part.begin(), part.end());
}
}

VideoWriter::VideoWriter(int width, int height, int quantizer) : m_encoder(width, height, quantizer) {}

void VideoWriter::AddFrame(const Picture& picture)
{
    // The count is taken before this frame is added, so the first frame is a key frame and the
    // next one follows KeyFrameDistance frames later.
    m_frames.push_back(m_encoder.Encode(ToYuv(picture), m_frames.size() % KeyFrameDistance == 0));
}

std::vector<std::byte> VideoWriter::GetBytes() const
{
    VideoFileHeader header = { .m_width = static_cast<std::int16_t>(m_encoder.GetDecoded().m_width),
                               .m_height = static_cast<std::int16_t>(m_encoder.GetDecoded().m_height),
                               .m_frameRate = FramesPerSecond * VideoFileHeader::RateSeconds };
    // The header goes out first, so the largest chunk has to be found before any frame is added to
    // the file.
    for (const std::vector<std::uint8_t>& frame : m_frames)
        header.m_largestChunk = std::max(header.m_largestChunk,
                                         static_cast<std::uint32_t>(sizeof(VideoChunkHeader) + frame.size()));

    std::vector<std::byte> file;
    AddChunk(file, VideoHeaderTag, std::as_bytes(std::span(&header, 1)));
    const std::string frameTag = std::string(VideoFrameTag) + 'F';
    for (const std::vector<std::uint8_t>& frame : m_frames)
        AddChunk(file, frameTag.c_str(), std::as_bytes(std::span(frame)));
    return file;
}

bool VideoWriter::Save(const std::string& gameFolder, const std::string& name) const
{
    const std::filesystem::path path = std::filesystem::path(gameFolder) / VideoFolder / (name + ".vp6");
    // This error needs no handling of its own: without the folder the file does not open, the
    // stream stays failed through the write, and the result is false.
    std::error_code ignored;
    std::filesystem::create_directories(path.parent_path(), ignored);
    const std::vector<std::byte> bytes = GetBytes();
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return file.flush().good();
}

void AddVideoSounds(LevelData& data, const std::vector<VideoSound>& sounds)
{
    LevelData::Node& node = data.Add("CutsceneAudioLookup");
    for (int i = 0; i < std::ssize(sounds); ++i)
    {
        node.Set(NameKey::MakeIndexed("Cutscene", i), sounds[i].m_video);
        node.Set(NameKey::MakeIndexed("GameWaitsUntilAudioEnd", i), sounds[i].m_gameWaitsUntilAudioEnd);
        for (int j = 0; j < std::ssize(sounds[i].m_events); ++j)
        {
            // The names carry the video's index and the event's, so that events of different
            // videos stay apart.
            const int indices[] = { i, j };
            node.Set(NameKey::MakeIndexed("Event", indices, 2), sounds[i].m_events[j].m_name);
            node.Set(NameKey::MakeIndexed("FrameNumber", indices, 2), sounds[i].m_events[j].m_frame);
        }
    }
}
