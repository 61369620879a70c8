/*
 * Gathers stereo samples from SoundWorker and measures them. Pull appends the next stretch of the
 * mix, Between and Last copy pieces into new recordings, and the other methods compute levels from
 * the samples as they are.
 */
#pragma once

#include "SoundEngine/Worker.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

// A piece of the sound engine's mix. Levels are amplitudes: a tone at full scale has 1.
struct Recording
{
    enum Side
    {
        Left,
        Right,
    };

    std::vector<float> m_samples; // left and right in turn

    void Pull(int milliseconds)
    {
        const std::uint32_t frames = SoundWorker::SampleRate / 1000 * milliseconds;
        m_samples.resize(m_samples.size() + 2 * frames);
        // With no frames the index would lie past the last sample.
        if (frames > 0)
            SoundWorker::Mix(&m_samples[m_samples.size() - 2 * frames], frames);
    }

    float GetSeconds() const { return static_cast<float>(m_samples.size() / 2) / SoundWorker::SampleRate; }

    Recording Between(float from, float to) const
    {
        const auto at = [&](float seconds)
        {
            const auto frame =
                static_cast<std::size_t>(std::lround(std::max(seconds, 0.0f) * SoundWorker::SampleRate));
            // Times outside the recording are moved to its ends, so Between(-1, 2) on one second
            // gives all of it. The first time must not be later than the second.
            return m_samples.begin() + std::min(2 * frame, m_samples.size());
        };
        return { { at(from), at(to) } };
    }
    // The second past the end is cut off again; it keeps rounding from losing the last frame.
    Recording Last(float seconds) const { return Between(GetSeconds() - seconds, GetSeconds() + 1); }

    float GetPeak() const
    {
        float peak = 0;
        for (const float sample : m_samples)
            peak = std::max(peak, std::abs(sample));
        return peak;
    }

    // Of one pitch, on average. In a tenth of a second, pitches 30 Hz apart are told apart.
    float GetLevel(float hertz, Side side) const
    {
        const std::size_t frames = m_samples.size() / 2;
        const auto turn = [](double share) { return std::polar(1.0, 2 * std::numbers::pi * share); };
        const std::complex<double> step = turn(double(hertz) / SoundWorker::SampleRate);
        const std::complex<double> windowStep = turn(1.0 / std::max<std::size_t>(frames, 1));
        std::complex<double> sum = 0, phase = 1, window = 1;
        // Turns the pitch down to zero frequency and sums. The weight 1 - cos rises from 0 to 2
        // and falls back, which keeps other pitches from leaking in.
        for (std::size_t i = 0; i < frames; ++i, phase *= step, window *= windowStep)
            sum += phase * (m_samples[2 * i + side] * (1 - window.real()));
        // A tone of amplitude 1 sums to about half the number of frames, so doubling gives 1.
        return frames ? static_cast<float>(2 * std::abs(sum) / frames) : 0;
    }
    float GetLevel(float hertz) const { return std::max(GetLevel(hertz, Left), GetLevel(hertz, Right)); }
    bool Has(float hertz) const { return GetLevel(hertz) > 0.01f; }
};
