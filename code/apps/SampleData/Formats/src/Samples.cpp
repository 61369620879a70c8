/*
 * Makes simple sounds as float samples and converts them to a mono 16-bit WAVE file in memory.
 * Silence fixes the number of samples, Sweep and Noise fill them in, and Tone is a sweep that
 * stays on one pitch.
 */
#include "SampleData/Formats/Samples.h"

#include "SampleData/Formats/DataBlock.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace
{
struct WaveHeader
{
    char m_riff[4] = { 'R', 'I', 'F', 'F' };
    std::uint32_t m_riffSize;
    char m_wave[8] = { 'W', 'A', 'V', 'E', 'f', 'm', 't', ' ' };
    std::uint32_t m_formatSize = 16;
    std::uint16_t m_encoding = 1; // plain samples
    std::uint16_t m_channels = 1;
    std::uint32_t m_rate;
    std::uint32_t m_bytesPerSecond;
    std::uint16_t m_bytesPerFrame = 2;
    std::uint16_t m_bits = 16;
    char m_data[4] = { 'd', 'a', 't', 'a' };
    std::uint32_t m_dataSize;
};
// Padding between the fields would break the file, since the header is written as it lies in
// memory.
static_assert(sizeof(WaveHeader) == 44);
}

std::vector<std::byte> Samples::ToWave() const
{
    std::vector<std::int16_t> words(m_values.size());
    // Louder values are clipped at 32767 or -32767; unclamped they would not fit the 16-bit type.
    std::ranges::transform(m_values, words.begin(),
                           [](float value)
                           { return static_cast<std::int16_t>(std::clamp(value, -1.0f, 1.0f) * 32767); });

    const auto size = static_cast<std::uint32_t>(words.size() * sizeof(std::int16_t));
    const auto rate = static_cast<std::uint32_t>(m_rate);
    DataBlock file;
    const Place<WaveHeader> header = file.Add<WaveHeader>();
    // The outer size leaves out its own tag and itself, eight bytes, so it is the data plus 44 - 8
    // = 36.
    file[header] = {
        .m_riffSize = size + 36, .m_rate = rate, .m_bytesPerSecond = 2 * rate, .m_dataSize = size
    };
    file.AddCopy(words);
    return file.GetBytes();
}

Samples Silence(float seconds)
{
    // Rounds to the nearest whole sample. `seconds` must not be negative, since the count is
    // unsigned.
    return { std::vector<float>(static_cast<std::size_t>(std::lround(seconds * Samples::UsualRate))) };
}

Samples Sweep(float fromHertz, float toHertz, float seconds, float amplitude)
{
    Samples sweep = Silence(seconds);
    for (std::size_t i = 0; i < sweep.m_values.size(); ++i)
    {
        const double time = static_cast<double>(i) / sweep.m_rate;
        // Waves passed so far, which is the pitch summed over time: from 100 to 200 Hz in one
        // second, 62.5 have passed at the half and 150 at the end.
        const double waves = time * (fromHertz + (toHertz - fromHertz) * time / seconds / 2);
        // Only the fraction of a wave goes into the sine, so float precision does not fade as the
        // sound gets longer.
        sweep.m_values[i] =
            amplitude * std::sin(static_cast<float>(2 * std::numbers::pi * (waves - std::floor(waves))));
    }
    return sweep;
}

Samples Tone(float hertz, float seconds, float amplitude)
{
    return Sweep(hertz, hertz, seconds, amplitude);
}

Samples Noise(float seconds, float amplitude, std::uint32_t seed)
{
    Samples noise = Silence(seconds);
    // The same seed gives the same noise. This generator turns seed 0 into 1, so those two sound
    // alike.
    std::minstd_rand random(seed);
    for (float& value : noise.m_values)
        value = amplitude * (static_cast<float>(random()) / static_cast<float>(random.max()) * 2 - 1);
    return noise;
}
