// What each frame makes of the voices: their volumes, places and markers, and the meters.
#include "Engine.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace AK::Internal;

namespace
{
// At full occlusion 1 - 0.75 * 1 leaves a quarter of the volume.
constexpr float MostOcclusion = 0.75f;
constexpr float MeterFloor = -48; // dB

// An object's own value hides the engine-wide one. Null means that neither is set, or that the
// parameter is 0.
const float* FindParameter(const Engine& engine, const GameObject& object, AkUniqueID parameter)
{
    if (parameter == 0)
        return nullptr;
    const float* const own = FindIn(object.m_parameters, parameter);
    return own ? own : FindIn(engine.m_parameters, parameter);
}

float GetFactor(const Engine& engine, const GameObject& object, const BankVolume& volume)
{
    const float* const value = FindParameter(engine, object, volume.m_parameter);
    return value ? std::clamp(*value / volume.m_full, 0.0f, 1.0f) : 1;
}

// Comparing squares gives the same order as distances, without the root. The result points into
// the object's own positions, and is null when it has none.
const AkVector* FindNearestPosition(const GameObject& object, const AkVector& listener)
{
    const auto distanceSquared = [&](const AkVector& position)
    {
        const AkVector way = { position.X - listener.X, position.Y - listener.Y, position.Z - listener.Z };
        return way.X * way.X + way.Y * way.Y + way.Z * way.Z;
    };
    return object.m_positions.empty() ? nullptr
                                      : &*std::ranges::min_element(object.m_positions, {}, distanceSquared);
}

// Returns how hard it makes the pads rumble.
float UpdateVoice(const Engine& engine, Voice& voice, const GameObject& object)
{
    const BankSound& sound = *voice.GetSound();
    VoiceMix mix = { .m_volume = sound.m_gain * GetFactor(engine, object, sound.m_volume) *
                                 (1 - MostOcclusion * object.m_occlusion) };
    bool isMotion = false;
    // The factors of the bus and its parents multiply, one muted bus makes the product 0, and one
    // paused or motion bus is enough to set its flag.
    engine.ForBusAndParents(sound.m_bus,
                            [&](const Bus& bus)
                            {
                                mix.m_volume *=
                                    bus.m_isMuted ? 0 : GetFactor(engine, object, bus.m_record.m_volume);
                                mix.m_isPaused |= bus.m_isPaused;
                                isMotion |= bus.m_record.m_isMotion != 0;
                            });
    if (const float* const cents = FindParameter(engine, object, sound.m_pitchParameter))
        mix.m_cents = *cents;
    if (sound.m_range > 0)
    {
        mix.m_pPosition = FindNearestPosition(object, engine.m_listenerPosition);
        mix.m_range = sound.m_range * object.m_rangeScale;
    }

    // A motion sound is taken out of the audible mix before Update, and its volume drives the
    // motors instead.
    const float motion = isMotion ? std::exchange(mix.m_volume, 0) : 0;
    voice.Update(mix);
    return motion * voice.GetPeak();
}

// Runs until no passed marker is left. A marker gives one notice for each of the two types whose
// flag is set, so possibly two. The bank goes along because the label is read from it at delivery.
void NoteMarkers(Engine& engine, PlayingVoice& playing)
{
    Voice& voice = playing.m_voice;
    for (; const BankMarker* const marker = voice.GetPassedMarker(); voice.GoToNextMarker())
        for (const AkCallbackType type : { AK_Marker, AK_MusicSyncUserCue })
            if (playing.m_playing.m_flags & type)
                engine.m_eventNotices.push_back(
                    { playing.m_playing.m_id, type, { voice.GetSound().m_pBank, marker } });
}

bool IsMeter(const Bus& bus, AkUniqueID parameter)
{
    // Without the test for 0, a query for 0 would match buses whose m_meterParameter is 0.
    return parameter != 0 && bus.m_record.m_meterParameter == parameter;
}

// Before the buses' volumes: a mouth moves even when the player has turned the speech down.
float GetMeterPeak(const Engine& engine, AkUniqueID parameter, AkGameObjectID object)
{
    float peak = 0;
    for (const PlayingVoice& playing : engine.m_voices)
    {
        if (playing.m_playing.m_pObject->m_id != object)
            continue;
        const BankSound& sound = *playing.m_voice.GetSound();
        engine.ForBusAndParents(sound.m_bus,
                                [&](const Bus& bus)
                                {
                                    if (IsMeter(bus, parameter))
                                        peak = std::max(peak, playing.m_voice.GetPeak() * sound.m_gain);
                                });
    }
    return peak;
}
}

// Markers are noted before a finished voice is erased, so those passed in its last frame still
// count. Returns the strongest rumble, not the sum.
float AK::Internal::UpdateVoices(Engine& engine)
{
    float rumble = 0;
    for (auto voice = engine.m_voices.begin(); voice != engine.m_voices.end();)
    {
        Playing& playing = voice->m_playing;
        rumble = std::max(rumble, UpdateVoice(engine, voice->m_voice, *playing.m_pObject));
        NoteMarkers(engine, *voice);
        if (!voice->m_voice.IsOver())
        {
            ++voice;
            continue;
        }
        if (voice->m_isFirst)
            playing.m_position = std::max(playing.m_position, voice->m_voice.GetPosition());
        // EndPlayingIds and UpdateSequence wait for this count to reach 0.
        --playing.m_voiceCount;
        voice = engine.m_voices.erase(voice);
    }
    return rumble;
}

AKRESULT AK::SoundEngine::Query::GetRTPCValue(AkUniqueID parameter, AkGameObjectID object, float& value,
                                              RTPCValue_type& type)
{
    // Stays so when no bus meters the parameter; value is then left untouched, so a caller must
    // look at type.
    type = RTPCValue_Unavailable;
    return Change(
        [&](Engine& engine)
        {
            if (std::ranges::none_of(engine.m_buses,
                                     [&](const auto& bus) { return IsMeter(bus.second, parameter); }))
                return;
            const float peak = GetMeterPeak(engine, parameter, object);
            // A peak of 0.5 gives about -6 dB; 0.001 would be -60 and is raised to -48. Silence
            // skips the logarithm of 0.
            value = peak > 0 ? std::clamp(20 * std::log10(peak), MeterFloor, 0.0f) : MeterFloor;
            type = RTPCValue_GameObject;
        });
}
