#pragma once

#include "Bank.h"
#include "Stream.h"
#include "Wave.h"

namespace AK::Internal
{
// How a voice is to sound until the next frame.
struct VoiceMix
{
    float m_volume;
    float m_cents;
    bool m_isPaused;
    const AkVector* m_pPosition; // null: it has no place
    float m_range;
};

// One sound in the mixer, from a bank or a stream. Only under the engine's lock.
class Voice
{
public:
    // A streamed sound comes with its stream. One that cannot be played is over at once.
    Voice(ma_engine& mixer, InBank<BankSound> sound, std::shared_ptr<Stream> stream, AkTimeMs fadeIn);
    Voice(const Voice&) = delete;
    Voice& operator=(const Voice&) = delete;
    ~Voice();

    const InBank<BankSound>& GetSound() const { return m_sound; }

    void Update(const VoiceMix& mix); // the first one starts it
    void Stop(AkTimeMs fade);         // at once when it is paused or has not been heard yet
    void Seek(AkTimeMs position, std::shared_ptr<Stream> streamFromThere);

    bool IsStopping() const { return m_stopTime != 0; }
    bool IsOver() const { return m_isOver; }
    bool IsAdvancing() const { return m_isRunning && m_hasSounded; }
    AkTimeMs GetPosition(AkTimeMs ahead = 0) const; // counts on through a loop's rounds
    float GetPeak() const { return m_lastPeak; }    // of its own samples between the last updates, 0 to 1

    // The next marker, once the voice has passed it; else null.
    const BankMarker* GetPassedMarker() const;
    void GoToNextMarker();

private:
    struct Source
    {
        ma_data_source_base m_base;
        Voice* m_pVoice;
    };

    bool EnterMixer();
    void End();
    void Place(const VoiceMix& mix);
    std::uint32_t Read(std::int16_t* samples, std::uint32_t frameCount);
    std::uint32_t ReadStream(std::int16_t* samples, std::uint32_t frameCount, bool& isStarved);
    std::uint64_t GetFrame() const { return m_format.ToFrames(m_start) + m_framesRead; }
    std::uint64_t GetMarkerFrame() const;

    ma_engine& m_mixer;
    InBank<BankSound> m_sound;
    std::span<const BankMarker> m_markers;
    std::shared_ptr<Stream> m_pStream;
    Wave m_wave; // of a sound in a bank
    WaveFormat m_format = {};
    Source m_source;
    ma_sound m_node;

    AkTimeMs m_fadeIn;
    AkTimeMs m_start = 0; // of the last seek
    std::uint64_t m_framesRead = 0;
    std::uint64_t m_markersPassed = 0; // in all rounds
    std::uint64_t m_stopTime = 0;      // on the mixer's clock; 0 while it does not fade out
    int m_peak = -1;                   // -1: nothing was mixed since the last update
    float m_lastPeak = 0;

    bool m_isInMixer = false;
    bool m_isRunning = false;
    bool m_hasSounded = false;
    bool m_hasRunOut = false;
    bool m_isOver = false;
    bool m_skipsMarkers = false; // those before m_start, once the format is known
};

// The mixer's z points the other way.
inline ma_vec3f ToMixerSpace(const AkVector& v)
{
    return { v.X, v.Y, -v.Z };
}
}
