#pragma once

#include <cstdint>
#include <span>

// Minutes, seconds and hundredths, such as "01:05.30", with the decimal mark of the game's language.
void FormatRaceTime(std::span<char> out, std::int64_t milliseconds);
