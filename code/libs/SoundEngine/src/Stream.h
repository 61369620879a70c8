#pragma once

#include "File.h"
#include "SoundEngine/BankFormat.h"
#include "Wave.h"

#include <atomic>

namespace AK::Internal
{
// A sound on its way from its file to the mixer, through a ring of one second. The worker fills it without a
// lock, while its voice takes from it.
class Stream
{
public:
    enum class State
    {
        Opening,
        Flowing,
        Complete, // all that will ever come is in the ring
        Failed,   // before anything came
    };

    Stream(const BankSound& sound, AkTimeMs start);
    ~Stream();

    void Fill(); // the worker's

    State GetState() const { return m_state; }
    // These two once it flows or is complete. Take gives what is there.
    const WaveFormat& GetFormat() const { return m_wave.GetFormat(); }
    std::uint32_t Take(std::int16_t* samples, std::uint32_t frameCount);

private:
    bool Open();
    bool FillRing(); // false at the end
    std::size_t ReadBytes(std::byte* out, std::size_t count);
    bool SeekBytes(std::int64_t offset, ma_seek_origin origin);

    const AkUniqueID m_sound;
    const std::uint32_t m_flags;
    const AkTimeMs m_start;
    std::atomic<State> m_state = State::Opening;

    File m_file;
    std::uint32_t m_filePosition = 0;
    Vector<std::byte> m_granule;
    std::uint32_t m_granuleStart = 0;
    std::uint32_t m_granuleSize = 0;

    Wave m_wave;
    ma_pcm_rb m_ring;
    bool m_hasRing = false;
};
}
