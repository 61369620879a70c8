#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// A sound in mono, from -1 to 1.
struct Samples
{
    static constexpr int UsualRate = 22050;

    std::vector<float> m_values;
    int m_rate = UsualRate;

    float GetSeconds() const { return static_cast<float>(m_values.size()) / m_rate; }
    std::vector<std::byte> ToWave() const; // a WAV file of 16 bits
};

// Plain ones, for tests. A tone of a whole number of waves loops without a click.
Samples Tone(float hertz, float seconds, float amplitude = 0.5f);
Samples Sweep(float fromHertz, float toHertz, float seconds, float amplitude = 0.5f);
Samples Noise(float seconds, float amplitude = 0.5f, std::uint32_t seed = 1);
Samples Silence(float seconds);
