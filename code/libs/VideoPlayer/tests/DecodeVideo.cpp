// Runs the decoder over the VP6 frames of an FLV file, to compare it with others:
//
//     DecodeVideo [--plain] [--time] CLIP.flv
//
// Prints the CRC-32 of each picture or, with --time, the best of five times for the whole clip, in
// milliseconds. With --plain it does without SSE2.

#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/tests/FrameChecksum.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <fstream>
#include <io.h>
#include <iterator>
#include <string_view>
#include <vector>

namespace
{
using Bytes = std::span<const std::uint8_t>;

// After the file's header come tags: the kind, 3 bytes of size, 7 more bytes, the body and 4 more bytes. A
// body of video has 2 bytes before its frame. The last may be cut short.
std::vector<Bytes> FindFrames(Bytes file)
{
    constexpr std::size_t FileHeader = 13, TagHeader = 11, TagTrailer = 4, BodyHeader = 2;
    constexpr std::uint8_t VideoTag = 9;

    std::vector<Bytes> frames;
    for (std::size_t at = FileHeader; at + TagHeader <= file.size();)
    {
        const std::size_t size = file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3];
        const Bytes body = file.subspan(at + TagHeader, std::min(size, file.size() - at - TagHeader));
        if (file[at] == VideoTag && body.size() >= BodyHeader)
            frames.push_back(body.subspan(BodyHeader));
        at += TagHeader + size + TagTrailer;
    }
    return frames;
}

template<class AfterFrame>
void Decode(const std::vector<Bytes>& frames, AfterFrame afterFrame)
{
    VP6Decoder::Create(0, 0, HEAP_INTERNAL);
    for (const Bytes frame : frames)
    {
        VP6Decoder::DecodeFrame(frame);
        afterFrame();
    }
    VP6Decoder::Destroy();
}

double MeasureMilliseconds(const std::vector<Bytes>& frames)
{
    auto best = std::chrono::steady_clock::duration::max();
    for (int run = 0; run < 5; ++run)
    {
        const auto start = std::chrono::steady_clock::now();
        Decode(frames, [] {});
        best = std::min(best, std::chrono::steady_clock::now() - start);
    }
    return std::chrono::duration<double, std::milli>(best).count();
}
}

int main(int argc, char** argv)
{
    VP6Dispatch::Init();
    bool isTimed = false;
    std::vector<const char*> paths;
    for (const char* argument : std::span(argv + 1, argv + argc))
        if (argument == std::string_view("--time"))
            isTimed = true;
        else if (argument == std::string_view("--plain"))
            VP6Dispatch::Use(VP6Dispatch::Plain);
        else
            paths.push_back(argument);
    if (paths.size() != 1)
    {
        fprintf(stderr, "usage: DecodeVideo [--plain] [--time] CLIP.flv\n");
        return 2;
    }

    std::ifstream stream(paths[0], std::ios::binary);
    const std::vector<std::uint8_t> file(std::istreambuf_iterator<char>(stream), {});
    const std::vector<Bytes> frames = FindFrames(file);
    if (frames.empty() || !std::ranges::equal(Bytes(file).first(3), std::string_view("FLV")))
    {
        fprintf(stderr, "%s cannot be read, or is no FLV file with video\n", paths[0]);
        return 1;
    }

    _setmode(_fileno(stdout), _O_BINARY); // lists of checksums are compared byte for byte
    if (isTimed)
        printf("%.1f\n", MeasureMilliseconds(frames));
    else
        Decode(frames, [] { printf("%08x\n", GetFrameChecksum()); });
    return 0;
}
