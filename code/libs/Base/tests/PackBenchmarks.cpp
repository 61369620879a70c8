#include "SampleData/Formats/PackWriter.h"
#include "tests/support/Ground.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdio>
#include <filesystem>

namespace
{
constexpr int PackSize = 64 << 20;
constexpr char PackPath[] = "large.bin";

// In parts of 4 KB, each with a reference.
PackWriter MakePack(int chunkCount)
{
    struct Part
    {
        Ptr32<void> m_pNext;
        std::uint32_t m_values[1023];
    };
    const int partCount = PackSize / chunkCount / sizeof(Part);
    PackWriter pack;
    for (int i = 0; i < chunkCount; ++i)
    {
        DataBlock& data = pack.Add("FILE:" + std::to_string(i));
        const Place<Part> parts = data.Add<Part>(partCount);
        for (int part = 0; part < partCount; ++part)
            data.Refer(data[parts + part].m_pNext, "FILE:" + std::to_string((i * 7 + part) % chunkCount));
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

// "ratio" compares the best load with the best plain read and copy of the same file; it should stay below 2.
void LoadsAtMostTwiceAsSlowlyAsReadingAndCopying(benchmark::State& state)
{
    const Ground ground;
    MakePack(static_cast<int>(state.range())).Save(PackPath);
    std::vector<char> read(std::filesystem::file_size(PackPath));
    std::vector<char> copy(read.size());
    const auto readAndCopy = [&]
    {
        FILE* file = fopen(PackPath, "rb");
        fread(read.data(), 1, read.size(), file);
        fclose(file);
        copy = read;
    };

    double bestRead = HUGE_VAL;
    double bestLoad = HUGE_VAL;
    for (auto _ : state)
    {
        bestRead = std::min(bestRead, GetSeconds(readAndCopy));
        StreamPack* pack = nullptr;
        const double load =
            GetSeconds([&] { pack = StreamMgr::LoadFile(PackPath, HEAP_MAIN, HEAP_LOCATION_BIN); });
        StreamMgr::Unload(pack);
        bestLoad = std::min(bestLoad, load);
        state.SetIterationTime(load);
    }
    state.counters["ratio"] = bestLoad / bestRead;
}
BENCHMARK(LoadsAtMostTwiceAsSlowlyAsReadingAndCopying)
    ->Arg(1024)
    ->Iterations(7)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}
