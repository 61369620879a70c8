/*
 * Picks a hint and puts it on the screen in place of the other texts. ShowDeathHint goes through
 * the registered missions, takes a hint from the mission's own list or else from the general
 * table, and shows the first it gets. Both sources are read through shuffled index arrays with a
 * running cursor, so hints do not repeat until a round is through. ShuffleGeneralHints has to run
 * first, since an unshuffled order holds only zeros and would give the first general hint every
 * time.
 */
#include "GameAudio/Subtitles.h"
#include "GameUtils/OnScreenText.h"
#include "MissionLocal.h"
#include "MissionMgr/Mission.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellSelect.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace
{
struct GeneralHint
{
    const char* m_pTextId;
    SpellType m_spell = SPELL_NONE; // that the hero must know
};

constexpr GeneralHint GeneralHints[] = {
    { "CHP_0_QVT_EDAMP" },
    { "CHP_0_QVT_CPDS", SPELL_AEGISCA },
    { "CHP_0_QVT_TCRS" },
    { "CHP_0_QVT_CFCWS" },
    { "CHP_0_QVT_WOAT" },
    { "CHP_0_QVT_LONS" },
    { "CHP_0_QVT_YTMA" },
    { "CHP_0_QVT_DESB", SPELL_AEGISCA },
    { "CHP_0_QVT_PCBW", SPELL_AEGISCA },
    { "CHP_0_QVT_IFEIC", SPELL_AEGISCA },
    { "CHP_0_QVT_THIC" },
    { "CHP_0_QVT_SSTLR" },
    { "CHP_0_QVT_CCAI" },
    { "CHP_0_QVT_UETOS", SPELL_DISARMIS },
};
constexpr std::size_t GeneralCount = std::size(GeneralHints);
constexpr std::size_t MaxMissionHints = 10;

int s_generalOrder[GeneralCount];
std::size_t s_generalCursor;

// Of the mission's list that was asked for last.
struct
{
    // The list is known by the hash of its first text and its length; a cleared state has length
    // 0, which no list in use has, so the next one is shuffled anew.
    std::int32_t m_firstHash;
    std::size_t m_count;
    int m_order[MaxMissionHints];
    std::size_t m_cursor;
    bool m_generalTurn;
} s_list;

void ShuffleIndices(std::span<int> order)
{
    std::iota(order.begin(), order.end(), 0);
    if (order.size() >= 2)
        for (int& index : order)
            std::swap(index, order[rand() % order.size()]);
}

// Each of them once, then in turn with the general ones. Null when it is not their turn.
const char* TakeMissionHint(const MissionCallbacks& mission)
{
    if (!mission.m_pfnGetHintTexts)
        return nullptr;
    const std::span<const char* const> texts = mission.m_pfnGetHintTexts(mission.m_pOwner);
    const std::size_t count = std::min(texts.size(), MaxMissionHints);
    if (count == 0)
        return nullptr;
    if (const std::int32_t hash = NameHash(texts[0]); hash != s_list.m_firstHash || count != s_list.m_count)
    {
        s_list = { hash, count, {}, 0, false };
        ShuffleIndices({ s_list.m_order, count });
    }
    // With 3 texts, calls 1 to 3 use them up, call 4 flips the turn and returns null, call 5 flips
    // it back and takes the text at 3 % 3 = 0 of the order, and so on by turns.
    if (s_list.m_cursor >= count)
        s_list.m_generalTurn = !s_list.m_generalTurn;
    return s_list.m_generalTurn ? nullptr : texts[s_list.m_order[s_list.m_cursor++ % count]];
}

const char* TakeGeneralHint()
{
    const Player* player = PlayerMgr::GetCurrentPlayer();
    // The cursor also moves past hints whose spell is unknown; one full round is the limit.
    for (std::size_t tries = 0; player && tries < GeneralCount; ++tries)
    {
        const GeneralHint& hint = GeneralHints[s_generalOrder[s_generalCursor++ % GeneralCount]];
        if (hint.m_spell == SPELL_NONE || player->KnowsSpell(hint.m_spell))
            return hint.m_pTextId;
    }
    return nullptr;
}

void ShowHint(const char* textId)
{
    OnScreenText::HideAll();
    if (Subtitles::IsShown())
        Subtitles::Hide();
    SpellSelect::CloseScreen();
    OnScreenText::ShowObjective(OnScreenText::DEATH_TIP, textId, 0);
    CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen("StingIconScreen"));
}
}

void MissionMgr::ShuffleGeneralHints()
{
    s_list = {};
    s_generalCursor = 0;
    ShuffleIndices(s_generalOrder);
}

bool MissionMgr::ShowDeathHint()
{
    for (const RegisteredMission& mission : GetRegisteredMissions())
    {
        const char* hint = TakeMissionHint(*mission.m_pCallbacks);
        // The general hints are reached only through a registered mission, so without one nothing
        // is shown.
        if (!hint)
            hint = TakeGeneralHint();
        if (hint)
        {
            ShowHint(hint);
            return true;
        }
    }
    return false;
}
