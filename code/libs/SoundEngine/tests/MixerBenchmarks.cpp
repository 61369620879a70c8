/*
 * Times two costs of 64 looping sounds: mixing a second of audio, and one call of RenderAudio.
 * Both benchmarks create a Voices object first, which places the objects and starts their sounds,
 * and destroys them at the end, so neither step falls into the timed loop.
 */
#include "Audio/AudioManager.h"
#include "SoundEngine/Worker.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <vector>

namespace
{
// 64 loops of the sample game in a ring round the listener, each resampled and placed.
class Voices
{
public:
    Voices()
    {
        Scene::Start();
        // Sounds that the scene started itself would add to the measured load.
        AK::SoundEngine::StopAll();
        AudioManager::SetListener({ 0, 0, 1 }, { 0, 1, 0 }, {});
        for (AudioObjectId object = FirstObject; object < FirstObject + Count; ++object)
        {
            AK::SoundEngine::RegisterGameObj(object);
            // Steps of 0.1 radians take 64 objects once round the circle, the last at 6.3, all 4
            // units from the listener.
            const float angle = static_cast<float>(object - FirstObject) * 0.1f;
            AudioManager::SetPosition({ 0, 0, 1 }, Vec3{ std::sin(angle), 0, std::cos(angle) } * 4, object);
            // One failed post clears the flag for good, and the benchmark is then skipped rather
            // than timed with fewer voices.
            m_allPlay &= AudioManager::PostEventByName("Play_Water", object) != 0;
        }
        AK::SoundEngine::RenderAudio();
    }

    ~Voices()
    {
        AK::SoundEngine::StopAll();
        for (AudioObjectId object = FirstObject; object < FirstObject + Count; ++object)
            AK::SoundEngine::UnregisterGameObj(object);
    }

    bool m_allPlay = true;

private:
    static constexpr AudioObjectId FirstObject = 0x70000000;
    static constexpr AudioObjectId Count = 64;
};

// In the device's periods. The target is 5 % of a core: 50 ms.
void MixASecondOf64Voices(benchmark::State& state)
{
    constexpr std::uint32_t Periods = 50;
    // A fiftieth of a second, 20 ms, the same period the worker asks of its device.
    constexpr std::uint32_t Frames = SoundWorker::SampleRate / Periods;
    const Voices voices;
    if (!voices.m_allPlay)
        return state.SkipWithError("the sample sounds are missing");
    std::vector<float> samples(Frames * SoundWorker::Channels);
    // Each pass moves the sounds on by a second; as they loop, the load stays the same however
    // many passes are run.
    for (auto _ : state)
        for (std::uint32_t period = 0; period < Periods; ++period)
            SoundWorker::Mix(samples.data(), Frames);
}
BENCHMARK(MixASecondOf64Voices)->Unit(benchmark::kMillisecond);

// The target is 200 us.
void RenderAudioWith64Voices(benchmark::State& state)
{
    const Voices voices;
    if (!voices.m_allPlay)
        return state.SkipWithError("the sample sounds are missing");
    // Nothing is mixed between the calls, so this is the cost of updating the voices alone.
    for (auto _ : state)
        AK::SoundEngine::RenderAudio();
}
BENCHMARK(RenderAudioWith64Voices)->Unit(benchmark::kMicrosecond);
}
