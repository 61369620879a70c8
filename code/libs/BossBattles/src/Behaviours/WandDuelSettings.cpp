/*
 * Fills the duel's settings from a flat list of named values, whose order alone tells which level
 * and round a value belongs to. Two tables map names to float fields, and the remaining names are
 * handled one by one in Read. "LoseTimeline" closes a round, so the other values of a round must
 * stand before it.
 */
#include "WandDuelSettings.h"

#include <algorithm>
#include <string_view>

namespace
{
template<class Owner>
struct FloatKey
{
    std::string_view m_name;
    float Owner::*m_pField;
};

constexpr FloatKey<WandDuelSettings> GeneralKeys[] = {
    { "BallTravelDistance", &WandDuelSettings::m_travel },
    { "BallMaxRadius", &WandDuelSettings::m_discRadius },
    { "WinRadiusTime", &WandDuelSettings::m_winSeconds },
    { "NearFOV", &WandDuelSettings::m_nearFov },
    { "FarFOV", &WandDuelSettings::m_farFov },
};
constexpr FloatKey<WandDuelRound> RoundKeys[] = {
    { "MaxAldrenSpeed", &WandDuelRound::m_heroSpeed },
    { "AldrenAcceleration", &WandDuelRound::m_heroAcceleration },
    { "MaxAldrenSpeedInner", &WandDuelRound::m_heroInnerSpeed },
    { "AldrenAccelerationInner", &WandDuelRound::m_heroInnerAcceleration },
    { "MaxMalgSpeed", &WandDuelRound::m_bossSpeed },
    { "MalgAcceleration", &WandDuelRound::m_bossAcceleration },
    { "MaxMalgSpeedInner", &WandDuelRound::m_bossInnerSpeed },
    { "MalyAccelerationInner", &WandDuelRound::m_bossInnerAcceleration },
    { "TimeToGainOnDestroyMissile", &WandDuelRound::m_secondsPerMissile },
    { "TimeLostPerMissileHit", &WandDuelRound::m_secondsPerHit },
    { "TimeBetweenMissileUse", &WandDuelRound::m_volleyInterval },
};

template<class Owner, std::size_t Count>
bool ReadFloat(const FloatKey<Owner> (&keys)[Count], std::string_view name, const NamedDataElement& element,
               Owner* out)
{
    // Names are compared exactly, capitals included. The caller learns from false that it has to
    // try the next table.
    const auto found = std::ranges::find(keys, name, &FloatKey<Owner>::m_name);
    if (found == std::end(keys))
        return false;
    out->*found->m_pField = element.GetFloat();
    return true;
}

void CheckRounds(int count)
{
    if (count > WandDuelLevel::MaxRounds)
        FATAL("Maximum rounds is %d. Please fix Liveform data!", WandDuelLevel::MaxRounds);
}
}

void WandDuelSettings::Read(const BossSettings& settings)
{
    *this = {};
    int level = 0;
    int round = 0;
    for (const NamedDataElement& element : settings.m_elements)
    {
        const std::string_view name = settings.GetName(element);
        const auto number = static_cast<std::int32_t>(element.m_value);
        WandDuelLevel& block = m_levels[level];
        WandDuelRound& current = block.m_rounds[round];
        if (ReadFloat(GeneralKeys, name, element, this) || ReadFloat(RoundKeys, name, element, &current))
            continue;
        // A name that matches none of these is passed over.
        if (name == "WinningRadius")
            block.m_winningRadius = element.GetFloat();
        else if (name == "RoundsToWin")
            CheckRounds(block.m_roundsToWin = number);
        else if (name == "DamagerPerMissile")
            current.m_missileDamage = number;
        else if (name == "MissilesToUse")
        {
            current.m_missiles = number;
            if (number > WandDuelRound::MaxMissiles)
                FATAL("Maximum missiles that can be fired is %d. Please fix Liveform data!",
                      WandDuelRound::MaxMissiles);
        }
        else if (name == "WinTimeline")
            current.m_pWinMovie = settings.GetText(element);
        else if (name == "LoseTimeline")
        {
            current.m_pLoseMovie = settings.GetText(element);
            // With two rounds to win, the first "LoseTimeline" leads to round 1, and the second
            // makes it 2, which sets it back to 0 in the next level. "RoundsToWin" must therefore
            // come before the last round of its level ends.
            if (++round == block.m_roundsToWin)
            {
                round = 0;
                // The last level is full, and the references above would lie beyond the array for
                // another element. Whatever follows in the list is not read, general values
                // included.
                if (++level == Levels)
                    return;
            }
            else if (round == WandDuelLevel::MaxRounds)
                CheckRounds(round + 1); // the level has no end
        }
    }
}
