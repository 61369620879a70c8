/*
 * Formats a race time as minutes, seconds and hundredths, with the current language's decimal
 * mark.
 */
#include "GameUtils/RaceTime.h"

#include "GameUtils/Language.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

static char GetDecimalMark()
{
    const char* const language = GetCurrentLanguage();
    for (const char* code : { "ger_de", "pol_pl", "ita_it" })
        if (language && strcmp(language, code) == 0)
            return ',';
    return '.';
}

void FormatRaceTime(std::span<char> out, std::int64_t milliseconds)
{
    // Dividing first keeps llabs() within range even for the lowest value. -83456 becomes 8345,
    // printed as -01:23.45 where the mark is a point.
    const std::int64_t hundredths = std::llabs(milliseconds / 10);
    snprintf(out.data(), out.size(), "%s%02d:%02d%c%02d", milliseconds < 0 ? "-" : "",
             static_cast<int>(hundredths / 6000), static_cast<int>(hundredths / 100 % 60), GetDecimalMark(),
             static_cast<int>(hundredths % 100));
}
