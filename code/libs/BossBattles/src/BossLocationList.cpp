/*
 * Turns a mode's flat list of settings into places for quick-time events, and the results of those
 * events into damage. Read fills the list, and FindFree picks a place in the hero's region. Once
 * events are decided, TakeOutcome notes the damage and names the movie to play; Deal sends that
 * damage later, when the caller decides.
 */
#include "BossLocationList.h"

#include "BossBattles/BossEntity.h"
#include "BossBattles/QTEManager.h"
#include "Entity/Locator.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Spells/HitMessage.h"

#include <cstring>

namespace
{
constexpr std::size_t LocationElements = 4;
constexpr std::size_t OutcomeElements = 5;

// Tests the index first, so Read may ask about an element past the end.
bool IsNamed(const BossSettings& settings, std::size_t index, const char* name)
{
    return index < settings.m_elements.size() &&
           strcmp(settings.GetName(settings.m_elements[index]), name) == 0;
}

QTEOutcome ReadOutcome(const BossSettings& settings)
{
    const auto getText = [&](std::size_t index) { return settings.GetText(settings.m_elements[index]); };
    const auto getMovie = [&](std::size_t index)
    {
        // A missing text and the word "None" both mean that there is no movie.
        const char* const text = getText(index);
        return text && strcmp(text, "None") != 0 ? text : nullptr;
    };
    const auto getInt = [&](std::size_t index)
    { return static_cast<std::int32_t>(settings.m_elements[index].m_value); };
    return { getText(0), getMovie(1), getInt(2), getMovie(3), getInt(4) };
}

void SendDamage(const GDBHandle& victim, std::int32_t damage, TargetCategory side)
{
    HitMessage hit;
    hit.m_bodyDamage = static_cast<float>(damage);
    hit.m_senderSide = side;
    hit.m_spellType = SPELL_NON_INTERACTIVE;
    EventSys::Send(&victim, &hit);
}
}

void BossLocationList::Read(const BossSettings& settings)
{
    // Empties the list first, so pointers from an earlier FindFree must not be used after a new
    // Read.
    m_lstLocations.RemoveAll();
    for (std::size_t i = 0; i + LocationElements <= settings.m_elements.size(); ++i)
    {
        if (!IsNamed(settings, i, "BossLocation"))
            continue;
        const auto getText = [&](std::size_t offset)
        { return settings.GetText(settings.m_elements[i + offset]); };
        BossLocation& location = *m_lstLocations.PushBack({});
        const char* const place = getText(0);
        if (const Locator* const locator = place ? EntityRef<Locator>::Find(place).Get() : nullptr)
            location.m_position = locator->m_worldMatrix.GetTranslation();
        // These are the pointers that GetText returns; the texts are not copied here.
        location.m_pRegion = getText(1);
        location.m_pText = getText(2);
        location.m_pMovie = getText(3);

        std::size_t next = i + LocationElements;
        // An outcome cut off by the end of the settings is not read. Those beyond MaxOutcomes are
        // stepped over but not stored, so the next location is still found.
        for (; IsNamed(settings, next, "QTEResult") && next + OutcomeElements <= settings.m_elements.size();
             next += OutcomeElements)
            if (location.m_outcomeCount < BossLocation::MaxOutcomes)
                location.m_outcomes[location.m_outcomeCount++] = ReadOutcome(settings.From(next));
        // One less, because the loop adds one. A location at 0 with one outcome covers 0 to 8:
        // next is 9, i becomes 8, and the search goes on at 9.
        i = next - 1;
    }
}

// Does not mark the place as used: until the caller sets m_isUsed, the same one is returned again.
BossLocation* BossLocationList::FindFree()
{
    for (BossLocation& location : m_lstLocations)
        if (!location.m_isUsed && RegionMgr::IsInRegion(location.m_pRegion))
            return &location;
    return nullptr;
}

const char* QTEDamage::TakeOutcome(const BossLocation& location)
{
    // A decided event without a movie leaves its damage noted and the search goes on; the first
    // with a movie ends it. If one is won for 50 without a movie and the next failed for 20 with
    // one, both hurts are noted and the fail movie is returned. Amounts replace earlier ones and
    // do not add up, and null does not mean that nothing was noted.
    for (const QTEOutcome& outcome : std::span(location.m_outcomes, location.m_outcomeCount))
    {
        const QTEState* const event = QTEManager::FindByName(outcome.m_pEvent ? outcome.m_pEvent : "");
        const QTEResult result = event ? event->m_result : QTEResult::None;
        if (result == QTEResult::Success)
            m_boss = outcome.m_bossDamage;
        else if (result == QTEResult::Failed)
            m_player = outcome.m_playerDamage;
        else
            continue;
        if (const char* const movie =
                result == QTEResult::Success ? outcome.m_pWinMovie : outcome.m_pFailMovie)
            return movie;
    }
    return nullptr;
}

// Each hurt is sent in the name of the other side, and an amount of 0 sends nothing. Both are
// cleared at the end, so a second call does no harm.
void QTEDamage::Deal(const BossEntity& boss)
{
    if (m_boss != 0)
        SendDamage(boss.m_handle, m_boss, TargetCategory::Good);
    if (const Player* const player = PlayerMgr::GetCurrentPlayer(); player && m_player != 0)
        SendDamage(player->m_handle, m_player, TargetCategory::Evil);
    *this = {};
}
