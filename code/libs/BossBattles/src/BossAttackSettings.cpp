/*
 * Reads the limits of an attack, or of a chance to hit the boss, and draws the actual end time and
 * count from them. Reading replaces the whole record, so Start has to follow it and be called
 * again for each new draw.
 */
#include "BossAttackSettings.h"

#include "BossBattles/EnumTable.h"
#include "GameSys/GameTimer.h"

namespace
{
constexpr EnumTable::Entry Movements[] = {
    { "None", static_cast<int>(BossAttackMovement::None) },
    { "SideStep", static_cast<int>(BossAttackMovement::SideStep) },
    { "RunningForward", static_cast<int>(BossAttackMovement::RunningForward) },
    { "RunningBackward", static_cast<int>(BossAttackMovement::RunningBackward) },
    { "Strafe", static_cast<int>(BossAttackMovement::Strafe) },
    { "Random", static_cast<int>(BossAttackMovement::Random) },
};

float ReadFloat(const BossSettings& settings, const char* key)
{
    const NamedDataElement* const element = settings.Find(key);
    return element ? element->GetFloat() : 0;
}

std::int32_t ReadInt(const BossSettings& settings, const char* key)
{
    const NamedDataElement* const element = settings.Find(key);
    return element ? static_cast<std::int32_t>(element->m_value) : 0;
}
}

void BossAttackSettings::ReadAttack(const BossSettings& settings)
{
    *this = { ReadFloat(settings, "MinAttackDuration"), ReadFloat(settings, "MaxAttackDuration"),
              ReadInt(settings, "MinNumberOfShots"), ReadInt(settings, "MaxNumberOfShots") };
    // The record above already holds None as its movement, which stays when the key is absent or
    // its text is not in the table. "Random" is stored as such and not resolved here.
    if (const NamedDataElement* const movement = settings.Find("Movement"))
        if (const int value = EnumTable{ Movements }.Find(settings.GetText(*movement)); value >= 0)
            m_movement = static_cast<BossAttackMovement>(value);
}

void BossAttackSettings::ReadDuration(const BossSettings& settings)
{
    *this = { ReadFloat(settings, "MinDuration"), ReadFloat(settings, "MaxDuration"),
              ReadInt(settings, "MinNumberOfHits"), ReadInt(settings, "MaxNumberOfHits") };
}

void BossAttackSettings::Start()
{
    // The end is a point in time and not a duration: at 100 seconds on the clock, limits of 2 and
    // 4 give an end between 102 and 104.
    m_endTime = g_gameClock.m_scaledTotalSeconds + RandFloat(m_minSeconds, m_maxSeconds);
    m_countToDo = RandIntBetween(m_minCount, m_maxCount);
    m_countDone = 0;
}
