#include "SoundEngine/Worker.h"

#include "BankLoads.h"
#include "Base/SysMgr.h"
#include "Engine.h"

#include <algorithm>
#include <chrono>
#include <utility>

using namespace AK::Internal;

namespace
{
constexpr DWORD StepMilliseconds = 10;
constexpr std::int32_t PeriodMilliseconds = 20;
constexpr std::int64_t SilenceOfLostDevice = 1000; // milliseconds
constexpr std::int64_t NoDevice = -1;

SysThread* s_pThread;
SysSemaphore* s_pQuit;
std::atomic<std::int64_t> s_lastMix = NoDevice;

std::int64_t GetMilliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// Without a sound card it is one that only keeps the time, so that sounds last as long as with one.
class Device
{
public:
    ~Device() { Close(); }

    // Whoever waits for the end of a sound must not wait for an unplugged headset.
    void KeepOpen()
    {
        if (s_lastMix != NoDevice && GetMilliseconds() - s_lastMix < SilenceOfLostDevice)
            return;
        Close();
        ma_device_config settings = ma_device_config_init(ma_device_type_playback);
        settings.playback.format = ma_format_f32;
        settings.playback.channels = SoundWorker::Channels;
        settings.sampleRate = SoundWorker::SampleRate;
        settings.periodSizeInMilliseconds = PeriodMilliseconds;
        settings.dataCallback = OnSamplesWanted;
        m_isOpen = ma_device_init(nullptr, &settings, &m_device) == MA_SUCCESS;
        if (m_isOpen)
            ma_device_start(&m_device);
        s_lastMix = GetMilliseconds();
    }

private:
    static void OnSamplesWanted(ma_device*, void* samples, const void*, ma_uint32 frameCount)
    {
        SoundWorker::Mix(static_cast<float*>(samples), frameCount);
        s_lastMix = GetMilliseconds();
    }

    void Close()
    {
        if (std::exchange(m_isOpen, false))
            ma_device_uninit(&m_device);
        s_lastMix = NoDevice;
    }

    ma_device m_device;
    bool m_isOpen = false;
};

DWORD WINAPI Work(void*)
{
    Device device; // opened and closed on one thread, as COM wants it
    while (WaitForSingleObject(s_pQuit->m_handle, StepMilliseconds) == WAIT_TIMEOUT)
    {
        device.KeepOpen();
        SoundWorker::Step();
    }
    return 0;
}

// Files are read and closed outside the lock, so the streams are taken out of the engine for the while. Those
// that are opened meanwhile wait for the next step.
void FeedStreams()
{
    List<std::shared_ptr<Stream>> streams;
    List<std::shared_ptr<Stream>> finished;
    Change(
        [&](Engine& engine)
        {
            while (!engine.m_streams.empty())
            {
                auto& list = engine.m_streams.front().use_count() > 1 ? streams : finished;
                list.splice(list.end(), engine.m_streams, engine.m_streams.begin());
            }
        });
    for (const std::shared_ptr<Stream>& stream : streams)
        stream->Fill();
    Change([&](Engine& engine) { engine.m_streams.splice(engine.m_streams.begin(), streams); });
}
}

void SoundWorker::Start()
{
    if (s_pThread)
        return;
    s_pQuit = SysMgr::CreateSemaphore(0, 1);
    s_pThread = SysMgr::StartThread(Work, nullptr, 1000, 256 << 10, "SoundEngine");
}

void SoundWorker::Stop()
{
    if (!s_pThread)
        return;
    s_pQuit->Signal();
    WaitForSingleObject(s_pThread->m_handle, INFINITE);
    SysMgr::CloseThread(std::exchange(s_pThread, nullptr));
    SysMgr::CloseSemaphore(s_pQuit);
}

void SoundWorker::Step()
{
    FeedStreams();
    AdvanceBankRequests();
}

void SoundWorker::Mix(float* samples, std::uint32_t frameCount)
{
    ma_uint64 mixed = 0;
    Change([&](Engine& engine) { ma_engine_read_pcm_frames(&engine.m_mixer, samples, frameCount, &mixed); });
    std::fill(samples + mixed * Channels, samples + frameCount * Channels, 0.0f);
}

std::int32_t SoundWorker::GetMillisecondsSinceMix()
{
    const std::int64_t lastMix = s_lastMix;
    if (lastMix == NoDevice)
        return 0;
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(GetMilliseconds() - lastMix, 0, PeriodMilliseconds));
}
