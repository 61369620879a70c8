#pragma once

#include "Voice.h"

#include <mutex>
#include <optional>
#include <random>

// The state of the running engine. One mutex guards all of it and every use of the mixer. It is never held
// across the host's file IO, a callback, the monitor's output, a pad or the device; only the memory hooks run
// under it.
namespace AK::Internal
{
constexpr int MaxDepth = 8; // of choices within choices, and of buses within buses

// Shared with what plays on it, which may outlast its registration.
struct GameObject
{
    AkGameObjectID m_id;
    Vector<AkVector> m_positions;
    float m_rangeScale = 1;
    float m_occlusion = 0;
    IdMap<float> m_parameters;
    IdMap<AkUniqueID> m_switches;
};

struct Bus
{
    BankBus m_record;
    bool m_isPaused = false;
    bool m_isMuted = false;
};

struct LoadedBank
{
    std::shared_ptr<const Bank> m_pBank;
    AkMemPoolId m_pool;
};

struct Sequence
{
    SoundEngine::DynamicSequence::Playlist m_playlist = {};
    bool m_isLocked = false;
    bool m_isPlaying = false;
    bool m_hasItem = false; // one has begun, and its end is not yet reported
    bool m_isClosed = false;
};

// A posted event or a sequence, until its end is delivered.
struct Playing
{
    AkPlayingID m_id;
    AkUniqueID m_event;
    std::shared_ptr<GameObject> m_pObject;
    std::uint32_t m_flags;
    AkCallbackFunc m_pfnCallback;
    void* m_pCookie;

    int m_voiceCount = 0;
    AkTimeMs m_position = 0;
    bool m_hasEnded = false;
    std::optional<Sequence> m_sequence;
};

// What a target came to, and the states that had a say in it.
struct Chosen
{
    InBank<BankSound> m_sound;
    AkUniqueID m_firstStateChoice = 0;
    AkUniqueID m_stateGroups[MaxDepth] = {};
};

struct PlayingVoice
{
    PlayingVoice(ma_engine& mixer, Playing& playing, const Chosen& chosen, std::shared_ptr<Stream> stream,
                 AkTimeMs fadeIn)
        : m_voice(mixer, chosen.m_sound, std::move(stream), fadeIn), m_playing(playing), m_chosen(chosen),
          m_isFirst(playing.m_voiceCount == 0)
    {
    }

    Voice m_voice;
    Playing& m_playing;
    Chosen m_chosen;
    bool m_isFirst; // gives the position of its id
};

struct EventNotice
{
    AkPlayingID m_playing;
    AkCallbackType m_type;
    InBank<BankMarker> m_marker;
};

struct BankRequest
{
    enum Kind
    {
        Load,
        Unload,
        Prepare,
    };

    Kind m_kind;
    AkUniqueID m_id;
    AkMemPoolId m_pool;
    AkBankCallbackFunc m_pfnCallback;
    void* m_pCookie;
    AKRESULT m_result = AK_Fail;
};

struct Engine
{
    ma_engine m_mixer;
    AkVector m_listenerPosition = {};

    IdMap<std::shared_ptr<GameObject>> m_objects;
    IdMap<float> m_parameters;
    IdMap<AkUniqueID> m_states;

    Vector<LoadedBank> m_banks; // the newest first
    IdMap<Bus> m_buses;
    List<BankRequest> m_bankRequests;
    int m_synchronousLoads = 0;
    bool m_isEnding = false;

    IdMap<Playing> m_playing;
    List<PlayingVoice> m_voices;
    List<std::shared_ptr<Stream>> m_streams; // only the worker takes one out, once no voice shares it
    AkPlayingID m_lastPlayingId = 0;
    std::minstd_rand m_random; // its own: the game's numbers do not depend on what is heard
    IdMap<bool> m_reportedEvents;

    List<EventNotice> m_eventNotices;
    List<BankRequest> m_bankNotices;

    // In all loaded banks.
    template<class Record>
    InBank<Record> Find(const Record* (Bank::*find)(AkUniqueID) const, AkUniqueID id) const
    {
        for (const LoadedBank& loaded : m_banks)
            if (const Record* const record = (*loaded.m_pBank.*find)(id))
                return { loaded.m_pBank, record };
        return {};
    }

    // Calls visit(bus) from that bus up to the master.
    template<class Visit>
    void ForBusAndParents(AkUniqueID id, Visit visit) const
    {
        const Bus* bus = FindIn(m_buses, id);
        for (int depth = 0; bus && depth < MaxDepth; ++depth, bus = FindIn(m_buses, bus->m_record.m_parent))
            visit(*bus);
    }
};

extern std::mutex g_mutex;
extern Engine* g_pEngine; // null while it does not run

// The body of every entry point: call(engine) under the lock, or `failure` without an engine or memory.
template<class Result, class Call>
Result WithEngine(Result failure, Call call)
{
    const std::lock_guard lock(g_mutex);
    try
    {
        return g_pEngine ? call(*g_pEngine) : failure;
    }
    catch (const std::bad_alloc&)
    {
        return failure;
    }
}

// The same for a body that has no failure of its own.
template<class Call>
AKRESULT Change(Call call)
{
    return WithEngine(AK_Fail,
                      [&](Engine& engine)
                      {
                          call(engine);
                          return AK_Success;
                      });
}

// ---- Choices.cpp. The object is null for a dialogue event.
Chosen Choose(Engine& engine, AkUniqueID target, const GameObject* object,
              std::span<const AkUniqueID> arguments = {});
void FollowState(Engine& engine, AkUniqueID group, AkUniqueID state);

// ---- Events.cpp
Playing* AddPlaying(Engine& engine, AkUniqueID event, AkGameObjectID object, std::uint32_t flags,
                    AkCallbackFunc callback, void* cookie); // null for an unknown object
void StartVoice(Engine& engine, Playing& playing, const Chosen& chosen, AkTimeMs fadeIn);

// ---- Sequences.cpp
void UpdateSequence(Engine& engine, Playing& playing);

// ---- Mixing.cpp. Returns how hard the pads are to rumble, from 0 to 1.
float UpdateVoices(Engine& engine);
}
