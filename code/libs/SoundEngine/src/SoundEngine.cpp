// The engine's start, its frame and its end, and the way of the callbacks.
#include "BankLoads.h"
#include "Base/Windows.h"
#include "Engine.h"
#include "Rumble.h"
#include "SoundEngine/Worker.h"

using namespace AK::Internal;

std::mutex AK::Internal::g_mutex;
Engine* AK::Internal::g_pEngine;

namespace
{
std::optional<Engine> s_engine;

// Held while a callback runs, and taken before the engine's own by those who must wait for one.
std::recursive_mutex s_callbackMutex;

void EndPlayingIds(Engine& engine)
{
    for (auto& [id, playing] : engine.m_playing)
    {
        // Goes first, so that a finished item's successor has started before the test below.
        if (playing.m_sequence)
            UpdateSequence(engine, playing);
        const bool isOpen =
            playing.m_sequence && (!playing.m_sequence->m_isClosed || playing.m_sequence->m_hasItem ||
                                   playing.m_sequence->m_isLocked);
        // The entry stays in the map until its last notice is delivered, so m_hasEnded keeps later
        // frames from posting a second AK_EndOfEvent.
        if (playing.m_hasEnded || playing.m_voiceCount > 0 || isOpen)
            continue;
        engine.m_eventNotices.push_back({ id, AK_EndOfEvent });
        playing.m_hasEnded = true;
    }
}

// These two return false when none is left.
bool DeliverBankNotice()
{
    BankRequest notice;
    const auto take = [&](Engine& engine)
    {
        if (engine.m_bankNotices.empty())
            return false;
        notice = engine.m_bankNotices.front();
        engine.m_bankNotices.pop_front();
        return true;
    };
    if (!WithEngine(false, take))
        return false;
    // Runs after WithEngine has returned, so that the callback can call back into the engine. It
    // is null after a cancel, and the notice is still used up.
    if (notice.m_pfnCallback)
        notice.m_pfnCallback(notice.m_id, notice.m_result, notice.m_pool, notice.m_pCookie);
    return true;
}

bool DeliverEventNotice()
{
    EventNotice notice;
    AkCallbackFunc callback = nullptr;
    AkCallbackInfo info = {};
    const auto take = [&](Engine& engine)
    {
        if (engine.m_eventNotices.empty())
            return false;
        notice = std::move(engine.m_eventNotices.front());
        engine.m_eventNotices.pop_front();

        // The entry must outlive its notices, so EndPlayingIds leaves it in place and
        // AK_EndOfEvent erases it here.
        const Playing& playing = engine.m_playing.at(notice.m_playing);
        if (playing.m_flags & notice.m_type)
            callback = playing.m_pfnCallback;
        // Copied before the erase below, which destroys what playing refers to.
        info = { playing.m_pCookie, playing.m_pObject->m_id, playing.m_id, playing.m_event };
        if (notice.m_type == AK_EndOfEvent)
            engine.m_playing.erase(notice.m_playing);
        return true;
    };
    if (!WithEngine(false, take))
        return false;
    if (notice.m_marker)
    {
        info.m_pLabel = notice.m_marker.m_pBank->GetLabel(*notice.m_marker);
        info.m_position = notice.m_marker->m_position;
        info.m_userCue = AK::SoundEngine::GetIDFromString(info.m_pLabel);
    }
    if (callback)
        callback(notice.m_type, &info);
    return true;
}

// Needs g_pEngine still set. The count is polled in separate short calls, so loads can finish
// between them.
void WaitForSynchronousLoads()
{
    Change([](Engine& engine) { engine.m_isEnding = true; });
    while (WithEngine(false, [](Engine& engine) { return engine.m_synchronousLoads > 0; }))
        Sleep(1);
}
}

void AK::SoundEngine::GetDefaultInitSettings(AkInitSettings& settings)
{
    settings = { .m_defaultPoolSize = 16 << 20,
                 .m_defaultPoolRatioThreshold = 1,
                 .m_commandQueueSize = 256 << 10,
                 .m_prepareEventPool = AK_INVALID_POOL_ID };
}

void AK::SoundEngine::GetDefaultPlatformInitSettings(AkPlatformInitSettings& settings)
{
    settings = { .m_lowerEnginePoolSize = 16 << 20, .m_lowerEnginePoolRatioThreshold = 1 };
}

AKRESULT AK::SoundEngine::Init(const AkInitSettings& settings, const AkPlatformInitSettings&)
{
    if (s_engine)
        return AK_Fail;

    ma_engine_config mixer = ma_engine_config_init();
    mixer.noDevice = true; // the worker has one, and another when that one is lost
    mixer.channels = SoundWorker::Channels;
    mixer.sampleRate = SoundWorker::SampleRate;
    mixer.allocationCallbacks = g_mixerMemory;
    // Built in place inside s_engine, because a miniaudio engine must not move once it is
    // initialised.
    if (ma_engine_init(&mixer, &s_engine.emplace().m_mixer) != MA_SUCCESS)
    {
        s_engine.reset();
        return AK_Fail;
    }

    // This sets the default pool's use back to 0, so it comes before the engine is published and
    // banks can be charged.
    SetDefaultPoolSize(settings.m_defaultPoolSize);
    {
        const std::lock_guard lock(g_mutex);
        g_pEngine = &*s_engine;
    }
    SoundWorker::Start();
    return AK_Success;
}

void AK::SoundEngine::Term()
{
    if (!s_engine)
        return;
    // The order matters: the worker stops first, then the wait runs while the engine can still be
    // reached, and only then is it withdrawn.
    SoundWorker::Stop();
    WaitForSynchronousLoads();
    {
        const std::lock_guard lock(g_mutex);
        g_pEngine = nullptr;
    }

    ResetRumble();
    AbandonLoad();
    // Pools are the host's and may outlive the engine, so the charges of banks still loaded are
    // given back.
    for (const LoadedBank& loaded : s_engine->m_banks)
        RefundPool(loaded.m_pool, loaded.m_pBank->GetSize());
    s_engine->m_voices.clear(); // before their mixer
    ma_engine_uninit(&s_engine->m_mixer);
    s_engine.reset();
}

void AK::SoundEngine::RenderAudio()
{
    // Carried out of the lambda because SetRumble must not run under the engine's lock. Without an
    // engine it stays 0 and the motors rest.
    float rumble = 0;
    Change(
        [&](Engine& engine)
        {
            // Voices come first: a voice ending now lowers the count that EndPlayingIds tests in
            // the same frame.
            rumble = UpdateVoices(engine);
            EndPlayingIds(engine);
        });
    SetRumble(rumble);

    const std::lock_guard lock(s_callbackMutex);
    // Bank notices are preferred: an event notice is delivered only when no bank notice waits.
    // Notices a callback adds are delivered in the same loop.
    while (DeliverBankNotice() || DeliverEventNotice())
    {
    }
}

void AK::SoundEngine::CancelEventCallback(AkPlayingID id)
{
    // Waits for a callback running on another thread, so none for this id runs after the return.
    // The mutex is recursive, so a callback may cancel itself.
    const std::lock_guard lock(s_callbackMutex);
    Change(
        [&](Engine& engine)
        {
            if (Playing* const playing = FindIn(engine.m_playing, id))
                playing->m_pfnCallback = nullptr;
        });
}

void AK::SoundEngine::CancelBankCallbackCookie(void* cookie)
{
    const std::lock_guard lock(s_callbackMutex);
    Change(
        [&](Engine& engine)
        {
            // Both lists are searched: requests still waiting and results not yet delivered. The
            // entries stay, only their callback goes.
            for (List<BankRequest>* const requests : { &engine.m_bankRequests, &engine.m_bankNotices })
                for (BankRequest& request : *requests)
                    if (request.m_pCookie == cookie)
                        request.m_pfnCallback = nullptr;
        });
}

// The arguments are not looked at; any plugin is accepted.
AKRESULT AK::SoundEngine::RegisterPlugin(AkPluginType, std::uint32_t, std::uint32_t)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::RegisterCodec(std::uint32_t, std::uint32_t)
{
    return AK_Success;
}

void AK::MusicEngine::GetDefaultInitSettings(AkMusicSettings& settings)
{
    settings = { .m_streamingLookAheadRatio = 1 };
}

AKRESULT AK::MusicEngine::Init(const AkMusicSettings&)
{
    return AK_Success;
}

void AK::MusicEngine::Term() {}
