/*
 * Times the decoding of one 1280 by 720 frame with either set of routines. The film is encoded
 * before the timed loop, which then goes round its ten frames, 20 times with SSE2 and 5 times with
 * the plain routines. A counter reports the size of the film divided by its frames.
 */
#include "SampleData/Formats/VideoWriter.h"
#include "VideoPlayer/VP6Decoder.h"
#include "VideoPlayer/VP6Dispatch.h"

#include <benchmark/benchmark.h>

namespace
{
// Rings that spread over the whole picture: no block is left out.
VideoWriter MakeRings()
{
    VideoWriter video(1280, 720, 50);
    for (int frame = 0; frame < 10; ++frame)
        video.AddFrame(Picture(1280, 720,
                               [frame](int x, int y)
                               {
                                   // The rings move inwards by 9 a frame. At the centre of frame 0
                                   // the ring is 0, which gives the colour 128 * 0x010201 =
                                   // 0x810080.
                                   const int ring =
                                       ((x - 640) * (x - 640) + (y - 360) * (y - 360)) / 512 + 9 * frame;
                                   return std::uint32_t(abs(ring % 256 - 128) * 0x010201 % 0xFFFFFF);
                               }));
    return video;
}

// The time of one frame, of the 33 ms that it is shown.
void DecodesAFilmOf1280By720(benchmark::State& state, const VP6Routines* routines)
{
    const VideoWriter video = MakeRings();
    VP6Dispatch::Use(*routines);
    VP6Decoder::Create(1280, 720, HEAP_INTERNAL);
    std::size_t frame = 0;
    for (auto _ : state)
        VP6Decoder::DecodeFrame(video.GetFrames()[frame++ % video.GetFrames().size()]);
    VP6Decoder::Destroy();
    state.counters["bytes_a_frame"] = double(video.GetBytes().size()) / double(video.GetFrames().size());
}
BENCHMARK_CAPTURE(DecodesAFilmOf1280By720, Sse2, &VP6Dispatch::Sse2)
    ->Iterations(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DecodesAFilmOf1280By720, Plain, &VP6Dispatch::Plain)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);
}
