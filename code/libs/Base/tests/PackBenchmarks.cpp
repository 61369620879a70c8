/*
 * Measures how long StreamMgr takes to load a 64 MB pack, relative to a yardstick doing the bare
 * minimum on the same file. MakePack generates the contents and each benchmark saves them, plain
 * or compressed. MeasureLoads then alternates yardstick and load, and reports the load time along
 * with the ratio of the two best times. The files are written to the working directory and removed
 * at the end.
 */
#include "SampleData/Formats/PackWriter.h"
#include "tests/support/Ground.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <random>
#include <zlib.h>

namespace
{
constexpr int PackSize = 64 << 20;
constexpr char PackPath[] = "large.bin";
constexpr char CompressedPath[] = "large.bin.gz";

// In parts of 4 KB, each with a reference. They deflate to about a half, as meshes and textures do.
PackWriter MakePack(int chunkCount)
{
    struct Part
    {
        Ptr32<void> m_pNext;
        std::uint32_t m_values[1023];
    };
    // The total size stays the same while the chunk count varies: 1024 chunks get 16 parts each,
    // 4096 get 4 and 16384 get 1. More chunks than that would leave no parts at all.
    const int partCount = PackSize / chunkCount / sizeof(Part);
    PackWriter pack;
    // Default-seeded, so each run measures the same data.
    std::minstd_rand random;
    for (int i = 0; i < chunkCount; ++i)
    {
        DataBlock& data = pack.Add("FILE:" + std::to_string(i));
        const Place<Part> parts = data.Add<Part>(partCount);
        for (int part = 0; part < partCount; ++part)
        {
            std::ranges::generate(data[parts + part].m_values, [&] { return random() & 0x0F0F0F0F; });
            // The remainder keeps the target within the existing chunks. It may be a chunk that is
            // added only later, since references go by name.
            data.Refer(data[parts + part].m_pNext, "FILE:" + std::to_string((i * 7 + part) % chunkCount));
        }
    }
    return pack;
}

template<class Work>
double GetSeconds(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// "ratio" compares the best load with the best run of the yardstick.
template<class Yardstick>
void MeasureLoads(benchmark::State& state, Yardstick yardstick)
{
    // Disturbances only ever add time, so the fastest run is the steadiest measure.
    double bestYardstick = HUGE_VAL;
    double bestLoad = HUGE_VAL;
    for (auto _ : state)
    {
        // Run right before each load, so that both meet similar conditions, such as the state of
        // the file cache.
        bestYardstick = std::min(bestYardstick, GetSeconds(yardstick));
        StreamPack* pack = nullptr;
        const double load =
            GetSeconds([&] { pack = StreamMgr::LoadFile(PackPath, HEAP_MAIN, HEAP_LOCATION_BIN); });
        StreamMgr::Unload(pack);
        bestLoad = std::min(bestLoad, load);
        // Only the load is counted; the yardstick and the unloading stay out of the reported time.
        // This needs UseManualTime at the registration.
        state.SetIterationTime(load);
    }
    state.counters["ratio"] = bestLoad / bestYardstick;
}

void ReadFile(const char* path, std::vector<Bytef>& bytes)
{
    // Reads as many bytes as the vector already holds, so callers size it to the file first.
    FILE* file = fopen(path, "rb");
    fread(bytes.data(), 1, bytes.size(), file);
    fclose(file);
}

void LoadsAtMostTwiceAsSlowlyAsReadingAndCopying(benchmark::State& state)
{
    const Ground ground;
    MakePack(static_cast<int>(state.range())).Save(PackPath);
    std::vector<Bytef> read(std::filesystem::file_size(PackPath));
    // Sized before timing starts, so the assignment in the yardstick reuses this memory and
    // measures only the copy.
    std::vector<Bytef> copy(read.size());
    MeasureLoads(state,
                 [&]
                 {
                     ReadFile(PackPath, read);
                     copy = read;
                 });
    std::filesystem::remove(PackPath);
}
BENCHMARK(LoadsAtMostTwiceAsSlowlyAsReadingAndCopying)
    ->Arg(1024)
    ->Arg(4096)
    ->Arg(16384)
    ->Iterations(7)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

void LoadsAtMostAQuarterSlowerThanInflating(benchmark::State& state)
{
    const Ground ground;
    const PackWriter pack = MakePack(static_cast<int>(state.range()));
    // Only the compressed file is written here. The load still asks for the plain name, and
    // StreamMgr finds the .gz beside it.
    pack.SaveCompressed(CompressedPath);
    std::vector<Bytef> read(std::filesystem::file_size(CompressedPath));
    std::vector<Bytef> inflated(pack.Write().size());
    MeasureLoads(state,
                 [&]
                 {
                     ReadFile(CompressedPath, read);
                     // Set anew in each run, because uncompress takes the buffer size here and
                     // overwrites it with the resulting length.
                     uLongf size = inflated.size();
                     uncompress(inflated.data(), &size, read.data(), read.size());
                 });
    std::filesystem::remove(CompressedPath);
}
BENCHMARK(LoadsAtMostAQuarterSlowerThanInflating)
    ->Arg(1024)
    ->Iterations(7)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}
