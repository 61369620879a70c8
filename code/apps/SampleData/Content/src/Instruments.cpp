/*
 * Synthesises sounds as buffers of samples, from single notes to speech-like murmurs and looping
 * backgrounds. Sources such as partials, sweeps and noise pass through filters and envelopes, and
 * MixInto lays the results over one another at given times. The buffers are passed by value and
 * moved along, so a step can work in place without touching the caller's copy. Background sounds
 * end in Looped or are tuned to whole cycles, so that their end meets their beginning.
 */
#include "SampleData/Content/Instruments.h"

#include "Base/Math.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace
{
constexpr float Rate = Samples::UsualRate;
constexpr float UsualPeak = 0.4f;

std::size_t ToCount(float seconds)
{
    // Rounds to the nearest sample. The time must not be negative, as the result is unsigned.
    return static_cast<std::size_t>(std::lround(seconds * Rate));
}

// Multiplies by shape(t), t from 0 to 1. Shapes change slowly, so it is asked only now and then.
template<class Shape>
Samples Shaped(Samples samples, Shape shape)
{
    constexpr std::size_t Stride = 32;
    const std::size_t count = samples.m_values.size();
    for (std::size_t start = 0; start < count; start += Stride)
    {
        const std::size_t end = std::min(start + Stride, count);
        // Gain runs in a straight line between the shape's values at both ends of a block, and
        // starts afresh in the next, so rounding does not pile up. With 100 samples the blocks
        // begin at 0, 32, 64 and 96, and the last spreads its step over 4 samples.
        float gain = shape(static_cast<float>(start) / count);
        const float step = (shape(static_cast<float>(end) / count) - gain) / (end - start);
        for (float *value = &samples.m_values[start], *last = value + (end - start); value != last;
             gain += step)
            *value++ *= gain;
    }
    return samples;
}

Samples Swelling(Samples samples)
{
    // The squared sine is 0 at both ends and 1 in the middle, and sets in and ends without a kink.
    return Shaped(std::move(samples), [](float t) { return std::sin(Pi * t) * std::sin(Pi * t); });
}

// Rises within a few milliseconds and dies away to nothing.
Samples Struck(Samples samples, float steepness = 2)
{
    // The attack as a share of the whole: 4 ms of a sound of 0.12 s is about 0.033. A higher
    // steepness dies sooner: halfway through, 2 leaves a quarter and 3 an eighth.
    const float attack = 0.004f / samples.GetSeconds();
    return Shaped(std::move(samples),
                  [=](float t) { return std::min(t / attack, 1.0f) * std::pow(1 - t, steepness); });
}

Samples Normalised(Samples samples, float peak = UsualPeak)
{
    // Starts above zero so that silence does not divide by zero; it stays silent.
    float highest = 1e-6f;
    for (const float value : samples.m_values)
        highest = std::max(highest, std::abs(value));
    return std::move(samples) * (peak / highest);
}

struct Partial
{
    float m_multiple;
    float m_gain;
    float m_decay; // so many times its level falls by e during the sound
};

Samples Partials(float hertz, float seconds, std::initializer_list<Partial> partials)
{
    Samples sum = Silence(seconds);
    for (const Partial& partial : partials)
    {
        // Partials close to half the sample rate or above it would fold back as false, lower
        // tones.
        if (hertz * partial.m_multiple > Rate * 0.45f)
            continue;
        // A dying sine, by its recurrence.
        const double turn = 2 * std::numbers::pi * hertz * partial.m_multiple / Rate;
        // The factor from one sample to the next: after seconds * Rate of them the level has
        // fallen by e to the power of m_decay, so a decay of 2 ends at about 0.135. Doubles keep
        // the error small, since each value is made from the two before it.
        const double kept = std::exp(-partial.m_decay / (seconds * Rate));
        const double a = 2 * kept * std::cos(turn), b = kept * kept;
        double before = 0, now = partial.m_gain * std::sin(turn);
        for (float& value : sum.m_values)
        {
            value += static_cast<float>(before);
            const double next = a * now - b * before;
            before = now;
            now = next;
        }
    }
    return sum;
}

// What lies round pitch(t), t from 0 to 1; the more so, the sharper.
template<class GetPitch>
Samples BandPassed(Samples samples, float sharpness, GetPitch pitch)
{
    float low = 0, band = 0, tuning = 0;
    const std::size_t count = samples.m_values.size();
    for (std::size_t i = 0; i < count; ++i)
    {
        // A state variable filter, in which 1 / sharpness is the damping. The pitch is capped at a
        // seventh of the sample rate because the filter becomes unstable not far above that.
        // Tuning is renewed at every 32nd sample, the first included, to save sines.
        if (i % 32 == 0)
            tuning = 2 * std::sin(Pi * std::min(pitch(static_cast<float>(i) / count), Rate / 7) / Rate);
        low += tuning * band;
        band += tuning * (samples.m_values[i] - low - band / sharpness);
        samples.m_values[i] = band;
    }
    return samples;
}

Samples BandPassed(Samples samples, float sharpness, float hertz)
{
    return BandPassed(std::move(samples), sharpness, [=](float) { return hertz; });
}

// Short sounds at random moments, of make(chance), chance from 0 to 1.
template<class Make>
Samples Scattered(float seconds, int count, Make make)
{
    // Seeded with the count, so the same call gives the same sound again.
    std::minstd_rand random(count);
    const auto chance = [&] { return static_cast<float>(random() % 1000) / 1000; };
    Samples mix;
    for (int i = 0; i < count; ++i)
    {
        // Time and gain are drawn in statements of their own, which fixes the order of the draws;
        // as arguments of one call their order would be open.
        const float time = chance() * seconds;
        const float gain = chance();
        // Squaring makes quiet sounds more frequent than loud ones: 0.5 becomes 0.25.
        MixInto(mix, time, make(chance()), gain * gain);
    }
    return Looped(mix, seconds);
}

Samples Syllable(float hertz, char vowel)
{
    constexpr float Seconds = 0.2f;
    constexpr std::string_view Vowels = "aeiouy";
    constexpr float Formants[][2] = { { 750, 1200 }, { 500, 1800 }, { 320, 2200 },
                                      { 480, 850 },  { 340, 750 },  { 400, 1700 } };

    Samples buzz = Silence(Seconds);
    float phase = 0;
    for (std::size_t i = 0; i < buzz.m_values.size(); ++i)
    {
        phase += hertz / Rate;
        // The phase drops by 1 when it gets there, which makes a sawtooth from -0.5 to 0.5, rich
        // in overtones for the two filters to choose from.
        phase -= phase >= 1;
        buzz.m_values[i] = phase - 0.5f;
    }
    // Rows of Formants follow the letters of Vowels. The letter must be one of those six in lower
    // case, as Murmur makes sure, or the index lies outside the table.
    const float* const formants = Formants[Vowels.find(vowel)];
    const Samples mouth = BandPassed(buzz, 4, formants[0]) + BandPassed(buzz, 6, formants[1]) * 0.3f;
    return Swelling(Normalised(mouth, 0.2f) + Tone(hertz, Seconds, 0.2f));
}
}

float Pitch(std::string_view note)
{
    constexpr std::string_view Octave = "C.D.EF.G.A.B";
    // A letter's place in Octave is its distance from C in semitones. "A4" gives 9 - 9 = 0 and so
    // 440 Hz; "C#5" gives 0 + 1 + 12 - 9 = 4, about 554 Hz. The note needs at least two
    // characters, and its octave is the last one.
    const int accidental = note[1] == '#' ? 1 : note[1] == 'b' ? -1 : 0;
    const int fromA4 = static_cast<int>(Octave.find(note[0])) + accidental + 12 * (note.back() - '4') - 9;
    return 440 * std::exp2(fromA4 / 12.0f);
}

void MixInto(Samples& mix, float atSeconds, const Samples& samples, float gain)
{
    const std::size_t start = ToCount(atSeconds);
    // The mix grows if needed but is not cut short, and a gap before the start is filled with
    // silence.
    mix.m_values.resize(std::max(mix.m_values.size(), start + samples.m_values.size()));
    float* out = mix.m_values.data() + start;
    for (const float value : samples.m_values)
        *out++ += value * gain;
}

Samples operator+(Samples a, const Samples& b)
{
    MixInto(a, 0, b);
    return a;
}

Samples operator*(Samples samples, float gain)
{
    for (float& value : samples.m_values)
        value *= gain;
    return samples;
}

Samples After(float seconds, const Samples& samples)
{
    Samples later;
    MixInto(later, seconds, samples);
    return later;
}

Samples Echoed(Samples samples, float tailSeconds)
{
    // The echoes are taken from this copy; otherwise later ones would repeat earlier ones too, and
    // MixInto would read what it is writing.
    const Samples dry = samples;
    float gain = 0.3f;
    for (const float share : { 0.19f, 0.43f, 0.71f, 1.0f })
    {
        MixInto(samples, share * tailSeconds, dry, gain);
        gain *= 0.55f;
    }
    return samples;
}

Samples Looped(const Samples& samples, float seconds)
{
    Samples loop = Silence(seconds);
    // Whatever runs past the end is added from the start again: 5 s folded into 3 s lays the last
    // 2 s over the first 2. The loop must have room for at least one sample.
    for (std::size_t i = 0, at = 0; i < samples.m_values.size();
         ++i, at = at + 1 == loop.m_values.size() ? 0 : at + 1)
        loop.m_values[at] += samples.m_values[i];
    return loop;
}

Samples Chime(float hertz, float seconds)
{
    return Struck(Partials(hertz, seconds, { { 1, 0.28f, 2 }, { 2, 0.07f, 5 }, { 4.2f, 0.03f, 12 } }), 1);
}

Samples Pluck(float hertz, float seconds)
{
    return Struck(Partials(hertz, seconds, { { 1, 0.26f, 2.5f }, { 2, 0.1f, 5 }, { 3, 0.04f, 9 } }), 1);
}

Samples Pad(float hertz, float seconds)
{
    // 2.003 is slightly off the octave, so the two waves drift against each other, at 200 Hz by
    // 0.6 cycles a second.
    return Swelling(Partials(hertz, seconds, { { 1, 0.28f, 0 }, { 2.003f, 0.08f, 0 } }));
}

Samples Tick(float hertz)
{
    return Struck(Partials(hertz, 0.12f, { { 1, 0.3f, 2 }, { 2.76f, 0.05f, 8 } }));
}

Samples Thud(float hertz, float seconds)
{
    return Struck(Sweep(hertz * 1.4f, hertz * 0.7f, seconds, UsualPeak), 3) +
           Rustle(hertz * 5, seconds / 3) * 0.4f;
}

Samples Zap(float fromHertz, float toHertz, float seconds)
{
    return Struck(Sweep(fromHertz, toHertz, seconds, 0.22f) +
                  Sweep(fromHertz * 1.5f, toHertz * 1.5f, seconds, 0.08f));
}

Samples Melody(std::string_view notes, float secondsEach, Samples (*instrument)(float, float),
               float ringSeconds)
{
    Samples melody;
    for (float time = 0; !notes.empty(); time += secondsEach)
    {
        // Notes are parted by single spaces, and "-" is a rest that still takes its time: "A4 -
        // C5" at 0.5 s each sounds at 0 and 1 s. A double space would hand Pitch an empty note.
        const std::string_view note = notes.substr(0, notes.find(' '));
        notes.remove_prefix(std::min(note.size() + 1, notes.size()));
        if (note != "-")
            MixInto(melody, time, instrument(Pitch(note), ringSeconds), 0.7f);
    }
    return melody;
}

Samples Whoosh(float fromHertz, float toHertz, float seconds)
{
    // Glides by equal ratios, so 200 to 800 Hz passes 400 halfway. Both pitches must be above
    // zero.
    const auto pitch = [=](float t) { return fromHertz * std::pow(toHertz / fromHertz, t); };
    return Normalised(Swelling(BandPassed(Noise(seconds), 3, pitch)));
}

Samples Rustle(float hertz, float seconds, std::uint32_t seed)
{
    return Normalised(Struck(BandPassed(Noise(seconds, 0.5f, seed), 1.5f, hertz), 3));
}

Samples Blast(float seconds)
{
    const auto pitch = [](float t) { return 80 + 900 * (1 - t) * (1 - t) * (1 - t); };
    return Normalised(Struck(BandPassed(Noise(seconds), 1, pitch), 3)) + Thud(55, seconds * 0.6f);
}

// The voice sinks towards the end of a sentence, and rises for a question.
Samples Murmur(float hertz, std::string_view text)
{
    const auto isVowel = [](char letter)
    { return std::string_view("aeiouy").find(letter) != std::string_view::npos; };
    Samples speech;
    float time = 0;
    char before = ' ';
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        const char letter = static_cast<char>(tolower(text[i]));
        // A run of vowels makes one syllable, so "queen" is sung once.
        if (isVowel(letter) && !isVowel(before))
        {
            const float progress = static_cast<float>(i) / text.size();
            // The cube holds the bend back until late: 0.0125 halfway, close to 0.1 at the end.
            // The term with i % 3 below adds a wobble of 2 percent either way.
            const float bend = (text.back() == '?' ? 0.1f : -0.1f) * progress * progress * progress;
            MixInto(speech, time,
                    Syllable(hertz * (1 + bend + 0.02f * (static_cast<int>(i % 3) - 1)), letter));
            // Less than the 0.2 s of a syllable, so neighbours run into each other.
            time += 0.16f;
        }
        time += letter == ' ' ? 0.05f : letter == ',' || letter == '.' ? 0.2f : 0;
        before = letter;
    }
    return speech + Silence(time + 0.5f); // time to read its subtitle to the end
}

Samples Hum(float hertz, float seconds)
{
    // 50.3 Hz over 2 s would be 100.6 cycles; rounded to 101 it becomes 50.5 Hz. The third partial
    // makes just one cycle more than the second in that time, so their beat closes with the loop
    // as well.
    const float whole = std::round(hertz * seconds) / seconds; // so that it loops
    return Partials(whole, seconds,
                    { { 1, 0.2f, 0 }, { 2, 0.05f, 0 }, { 2 + 1 / (whole * seconds), 0.04f, 0 } });
}

Samples Wind(float hertz, float seconds)
{
    constexpr float Overlap = 2;
    const float total = seconds + Overlap;
    const auto gust = [=](float t)
    {
        // Scaled so that the gusts repeat after seconds, not after total. The tail that Looped
        // folds back then has the same pitch as the beginning it falls on.
        const float turn = 2 * Pi * t * total / seconds;
        return 1 + 0.25f * std::sin(2 * turn) + 0.15f * std::sin(3 * turn + 1);
    };
    const auto pitch = [=](float t) { return hertz * gust(t); };
    // Two noises add up by their power.
    const auto level = [=](float t) {
        // Fades in and out over the overlap. Midway both noises have a gain of 0.707, whose
        // squares add up to 1, so the seam keeps its loudness.
        return gust(t) * std::sqrt(std::min({ t * total, (1 - t) * total, Overlap }) / Overlap);
    };
    const Samples air = BandPassed(BandPassed(Noise(total), 1.5f, pitch), 1, pitch);
    return Normalised(Looped(Shaped(air, level), seconds));
}

Samples Trickle(float seconds)
{
    const auto drop = [](float chance) { return Zap(500 + 900 * chance, 800 + 1400 * chance, 0.06f); };
    return Scattered(seconds, static_cast<int>(seconds * 30), drop) * 0.6f + Wind(1100, seconds) * 0.15f;
}

Samples Crackle(float seconds)
{
    const auto spark = [](float chance) { return Rustle(900 + 2000 * chance, 0.025f); };
    return Scattered(seconds, static_cast<int>(seconds * 12), spark) * 0.6f + Wind(140, seconds) * 0.4f;
}
