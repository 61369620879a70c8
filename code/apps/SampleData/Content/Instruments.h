#pragma once

#include "SampleData/Formats/Samples.h"

#include <string_view>

// What the sample game's sounds are made of. Each instrument begins and ends softly and is about as loud as
// the others, so that any sum of a few is bearable:
//
//     Thud(70) + After(0.1f, Chime(Pitch("E5"))) * 0.5f

float Pitch(std::string_view note); // in hertz, of "A4", "C#5" or "Bb3"

Samples operator+(Samples a, const Samples& b); // together
Samples operator*(Samples samples, float gain);
Samples After(float seconds, const Samples& samples);
Samples Echoed(Samples samples, float tailSeconds = 0.6f);
// Of that length, without a seam: what lies beyond its end sounds into its beginning.
Samples Looped(const Samples& samples, float seconds);
// The mix grows as needed.
void MixInto(Samples& mix, float atSeconds, const Samples& samples, float gain = 1);

// ---- With a pitch
Samples Chime(float hertz, float seconds = 1);   // a small bell
Samples Pluck(float hertz, float seconds = 1);   // a harp's string
Samples Pad(float hertz, float seconds);         // swells and fades, like a bowed string far away
Samples Tick(float hertz);                       // a wooden tap, for menus
Samples Thud(float hertz, float seconds = 0.3f); // a blow, a landing, a door; 50 to 150 hertz
Samples Zap(float fromHertz, float toHertz, float seconds = 0.35f);
// Notes in turn, such as "C5 E5 G5"; "-" is a rest.
Samples Melody(std::string_view notes, float secondsEach, Samples (*instrument)(float, float) = Chime,
               float ringSeconds = 1);

// ---- Noises, round a pitch
Samples Whoosh(float fromHertz, float toHertz, float seconds = 0.4f);       // something flies past
Samples Rustle(float hertz, float seconds = 0.15f, std::uint32_t seed = 1); // a scuff, a splash, a break
Samples Blast(float seconds = 1);
Samples Murmur(float hertz, std::string_view text); // speech without words, a syllable for each of the text's

// ---- Loops
Samples Hum(float hertz, float seconds = 2);
Samples Wind(float hertz, float seconds = 16);
Samples Trickle(float seconds = 6);
Samples Crackle(float seconds = 4);
