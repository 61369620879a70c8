/*
 * Plays one sound through a miniaudio node whose samples the voice supplies itself, decoded from a
 * bank in memory or taken from a stream. Update enters the mixer as soon as the format is known,
 * applies the mix, starts or stops the node and ends the voice once it has faded, run out or
 * failed. Between updates the mixer calls Read through the data source, and Read leaves its frame
 * count, peak and end flag for the next Update. Positions and markers are counted from m_start
 * plus the frames read since, which is why Seek resets them together.
 */
#include "Voice.h"

#include "SoundEngine/Worker.h"

#include <algorithm>
#include <cmath>

using namespace AK::Internal;

namespace
{
constexpr float FullVolumeDistance = 1;
constexpr float MostCents = 2400;
}

Voice::Voice(ma_engine& mixer, InBank<BankSound> sound, std::shared_ptr<Stream> stream, AkTimeMs fadeIn)
    : m_mixer(mixer), m_sound(std::move(sound)), m_markers(m_sound.m_pBank->GetMarkers(*m_sound)),
      m_pStream(std::move(stream)), m_fadeIn(fadeIn)
{
    if (!m_pStream)
        m_isOver = !m_wave.Open(m_sound.m_pBank->GetWave(*m_sound), m_sound->m_flags & SOUND_LOOPS);
}

Voice::~Voice()
{
    // m_node is initialised by EnterMixer, which a voice that ended early may never have reached.
    if (m_isInMixer)
        ma_sound_uninit(&m_node);
}

bool Voice::EnterMixer()
{
    // Static because the data source keeps a pointer to this table for as long as it lives.
    static const ma_data_source_vtable functions = {
        .onRead =
            [](ma_data_source* source, void* samples, ma_uint64 frameCount, ma_uint64* countOut)
        {
            *countOut = static_cast<Source*>(source)->m_pVoice->Read(static_cast<std::int16_t*>(samples),
                                                                     static_cast<std::uint32_t>(frameCount));
            // Zero frames tell the mixer that the sound has ended, so Read must fill up with
            // silence while a stream is merely late.
            return *countOut > 0 ? MA_SUCCESS : MA_AT_END;
        },
        .onGetDataFormat =
            [](ma_data_source* source, ma_format* format, ma_uint32* channels, ma_uint32* rate,
               ma_channel* map, std::size_t mapSize)
        {
            const WaveFormat& wave = static_cast<Source*>(source)->m_pVoice->m_format;
            *format = ma_format_s16;
            *channels = wave.m_channels;
            *rate = wave.m_rate;
            ma_channel_map_init_standard(ma_standard_channel_map_default, map, mapSize, wave.m_channels);
            return MA_SUCCESS;
        },
    };

    m_format = m_pStream ? m_pStream->GetFormat() : m_wave.GetFormat();
    ma_data_source_config settings = ma_data_source_config_init();
    settings.vtable = &functions;
    ma_data_source_init(&settings, &m_source.m_base);
    // The init below already asks for the data format, which goes through m_pVoice to m_format, so
    // both must be set before it.
    m_source.m_pVoice = this;
    if (ma_sound_init_from_data_source(&m_mixer, &m_source, 0, nullptr, &m_node) != MA_SUCCESS)
        return false;

    m_isInMixer = true;
    ma_sound_set_attenuation_model(&m_node, ma_attenuation_model_linear);
    ma_sound_set_min_distance(&m_node, FullVolumeDistance);
    ma_sound_set_doppler_factor(&m_node, 0);
    if (m_fadeIn > 0)
        ma_sound_set_fade_in_milliseconds(&m_node, 0, 1, m_fadeIn);
    return true;
}

void Voice::Update(const VoiceMix& mix)
{
    // A paused voice is silent already, so a fade that meets a pause counts as finished.
    const bool hasFaded =
        IsStopping() && (mix.m_isPaused || ma_engine_get_time_in_pcm_frames(&m_mixer) >= m_stopTime);
    if (m_isOver || m_hasRunOut || hasFaded || (m_pStream && m_pStream->GetState() == Stream::State::Failed))
        return End();
    if (!m_isInMixer)
    {
        if (m_pStream && m_pStream->GetState() == Stream::State::Opening)
            return;
        if (!EnterMixer())
            return End();
    }
    // Markers before the start are passed unreported. From 500 ms at 48000 Hz, frame 24000, a
    // marker at 12000 is skipped and one at 24000 is kept.
    for (; m_skipsMarkers && GetMarkerFrame() < m_format.ToFrames(m_start); ++m_markersPassed)
    {
    }
    m_skipsMarkers = false;

    // If the mixer has not run since the last update, the old peak stands, unless the voice is
    // paused, when it falls to 0.
    if (m_peak >= 0 || mix.m_isPaused)
        m_lastPeak = static_cast<float>(std::max(m_peak, 0)) / 32768;
    m_peak = -1;

    ma_sound_set_volume(&m_node, mix.m_volume);
    // 1200 cents double the pitch, so the clamp keeps the factor between 0.25 and 4: 1200 gives 2,
    // and 5000 is cut to 2400 and gives 4.
    ma_sound_set_pitch(&m_node, std::exp2(std::clamp(mix.m_cents, -MostCents, MostCents) / 1200));
    Place(mix);
    // Equal flags mean the node is in the wrong state: running though paused, or still though not
    // paused. It is touched on a change and not otherwise.
    if (m_isRunning == mix.m_isPaused)
    {
        m_isRunning = !mix.m_isPaused;
        m_isRunning ? ma_sound_start(&m_node) : ma_sound_stop(&m_node);
    }
}

void Voice::Place(const VoiceMix& mix)
{
    ma_sound_set_spatialization_enabled(&m_node, mix.m_pPosition != nullptr);
    if (!mix.m_pPosition)
        return;
    const ma_vec3f position = ToMixerSpace(*mix.m_pPosition);
    ma_sound_set_position(&m_node, position.x, position.y, position.z);
    // With no room to fall in, the mixer would not let it fall at all.
    ma_sound_set_max_distance(&m_node, std::max(mix.m_range, FullVolumeDistance * 1.01f));
}

void Voice::End()
{
    if (m_isRunning)
        ma_sound_stop(&m_node);
    m_isRunning = false;
    m_isOver = true;
    m_lastPeak = 0;
}

void Voice::Stop(AkTimeMs fade)
{
    if (fade <= 0 || !IsAdvancing())
        return End();
    const std::uint64_t frames = std::uint64_t(fade) * SoundWorker::SampleRate / 1000;
    const std::uint64_t stopTime = ma_engine_get_time_in_pcm_frames(&m_mixer) + frames;
    // A new request can shorten a running fade but not lengthen it: with 200 ms left, a fade of
    // 500 is ignored and one of 100 takes over.
    if (IsStopping() && m_stopTime <= stopTime)
        return;
    m_stopTime = stopTime;
    ma_sound_set_fade_in_pcm_frames(&m_node, -1, 0, frames); // from where it is
}

void Voice::Seek(AkTimeMs position, std::shared_ptr<Stream> streamFromThere)
{
    if (m_isOver || m_hasRunOut)
        return;
    // The new stream was made to start at the position, so nothing is sought here; a sound in a
    // bank seeks in its own decoder.
    if (m_pStream)
        m_pStream = std::move(streamFromThere);
    else if (!m_wave.Seek(m_wave.GetFormat().ToFrames(position)))
        return End();
    m_start = position;
    m_framesRead = 0;
    m_markersPassed = 0;
    m_skipsMarkers = true;
}

std::uint32_t Voice::ReadStream(std::int16_t* samples, std::uint32_t frameCount, bool& isStarved)
{
    // Asked before the ring is: its last frames arrive before the news that they are the last.
    const Stream::State state = m_pStream->GetState();
    // True means that more may come, not that the ring is empty; Read then pads whatever is
    // missing. If the channels differ after a seek, the voice is thus silent while the stream
    // flows and runs out once it is complete.
    isStarved = state == Stream::State::Opening || state == Stream::State::Flowing;
    const bool hasRing = state == Stream::State::Flowing || state == Stream::State::Complete;
    // After a seek the file was opened anew, and need not be the same.
    if (!hasRing || m_pStream->GetFormat().m_channels != m_format.m_channels)
        return 0;
    return m_pStream->Take(samples, frameCount);
}

std::uint32_t Voice::Read(std::int16_t* samples, std::uint32_t frameCount)
{
    bool isStarved = false;
    const std::uint32_t read =
        m_pStream ? ReadStream(samples, frameCount, isStarved) : m_wave.Read(samples, frameCount);
    m_framesRead += read;
    m_hasSounded |= read > 0;

    // Gathers over several reads until Update takes it. The max turns -1 into 0, since mixed
    // silence is still a measurement. A sample of -32768 becomes 32768 as an int, which Update
    // scales to exactly 1.
    int peak = std::max(m_peak, 0);
    for (const std::int16_t sample : std::span(samples, read * m_format.m_channels))
        peak = std::max(peak, std::abs(sample));
    m_peak = peak;

    if (isStarved) // silence, and the position holds
    {
        std::fill(samples + read * m_format.m_channels, samples + frameCount * m_format.m_channels, 0);
        return frameCount;
    }
    // A short read is not yet the end; the next one, which gives nothing, is.
    m_hasRunOut = read == 0;
    return read;
}

AkTimeMs Voice::GetPosition(AkTimeMs ahead) const
{
    if (!m_isInMixer || m_framesRead == 0)
        return m_start;
    const auto toMilliseconds = [&](std::uint64_t frames) { return frames * 1000 / m_format.m_rate; };
    // A loop counts on up to what AkTimeMs can take here, while other sounds stop at their length:
    // 1500 ms of start, 400 read and 200 ahead give 2000 in a sound of two seconds.
    const std::uint64_t last =
        m_sound->m_flags & SOUND_LOOPS ? INT32_MAX : toMilliseconds(m_format.m_frameCount);
    return static_cast<AkTimeMs>(std::min(m_start + toMilliseconds(m_framesRead) + ahead, last));
}

std::uint64_t Voice::GetMarkerFrame() const
{
    constexpr std::uint64_t Never = UINT64_MAX;
    if (m_markers.empty())
        return Never;
    // The count of passed markers holds both the round and the index: with 3 markers and 7 passed,
    // the next is index 1 in round 2, two whole lengths further on.
    const std::uint64_t round = m_markersPassed / m_markers.size();
    if (round > 0 && !(m_sound->m_flags & SOUND_LOOPS))
        return Never;
    const std::uint64_t frame = m_format.ToFrames(m_markers[m_markersPassed % m_markers.size()].m_position);
    // A marker placed past the end is pulled back to the last frame, so that it is still passed in
    // its own round.
    return round * m_format.m_frameCount + std::min(frame, m_format.m_frameCount - 1);
}

const BankMarker* Voice::GetPassedMarker() const
{
    // The frame count is one past the last frame read, so a marker at frame 0 is passed once a
    // single frame was read.
    if (!m_isInMixer || m_skipsMarkers || GetMarkerFrame() >= GetFrame())
        return nullptr;
    return &m_markers[m_markersPassed % m_markers.size()];
}

void Voice::GoToNextMarker()
{
    // Until this is called GetPassedMarker keeps returning the same marker, so a caller alternates
    // the two until it gets null.
    ++m_markersPassed;
}
