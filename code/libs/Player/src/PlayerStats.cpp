/*
 * Keeps the running counts of play in one record in memory, and prints them on screen when the
 * debug switch is on. The record starts empty or is taken from g_gameSettings, is changed in place
 * by the counting methods and by whoever holds the reference from Get, and goes back to the
 * settings with WriteToSaveData. Completing a chapter writes it back at once, whereas defeats and
 * awards wait for the next write.
 */
#include "Player/PlayerStats.h"

#include "Base/CommsMessageData.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/StaticTables.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/InventoryMgr.h"
#include "Spells/SpellType.h"
#include "gfx/GfxFont.h"

#include <iterator>

namespace
{
constexpr int AchievementCount = 64;

PlayerStatsData s_stats;
// One bit for each id. LoadFromSettings leaves it as it is, and only Reset clears it.
std::uint64_t s_achievements; // of this run
bool s_drawDebug;

bool IsAchievement(int id)
{
    return id >= 0 && id < AchievementCount;
}
}

PlayerStatsData& PlayerStats::Get()
{
    return s_stats;
}

void PlayerStats::Reset()
{
    s_stats = {};
    s_achievements = 0;
    MessageHandlerTable::Register(TweakBool, &s_drawDebug);
}

void PlayerStats::LoadFromSettings()
{
    // Replaces the whole record, so counts that were not written back before are lost.
    s_stats = g_gameSettings.m_stats;
}

void PlayerStats::WriteToSaveData()
{
    g_gameSettings.m_stats = s_stats;
}

bool PlayerStats::MarkChapterComplete(int chapter, int difficulty)
{
    // One low bit for each chapter: three chapters would give (1 << 3) - 1 = 7. The sum fits 32
    // bits for up to 30 chapters.
    constexpr std::int32_t AllChapters = (1 << MissionMgr::ChapterCount) - 1;
    if (chapter < 0 || chapter >= MissionMgr::ChapterCount || difficulty < 0 ||
        difficulty >= std::ssize(s_stats.m_chapters))
        return false;
    std::int32_t& chapters = s_stats.m_chapters[difficulty];
    // Completing the same chapter again changes nothing.
    chapters |= 1 << chapter;
    WriteToSaveData();
    SaveMgr::CopySettings();
    return (chapters & AllChapters) == AllChapters;
}

// The save file has room for the first 32 only.
void PlayerStats::AwardAchievement(int id)
{
    if (!IsAchievement(id))
        return;
    const std::uint64_t bit = std::uint64_t(1) << id;
    s_achievements |= bit;
    // The cast keeps the low half: id 31 sets the sign bit, while id 32 and above add nothing here
    // and live in s_achievements alone.
    s_stats.m_awards |= static_cast<std::int32_t>(bit);
}

bool PlayerStats::HasAchievement(int id)
{
    // Without the cast to unsigned, a set bit 31 would be extended upwards, and ids 32 to 63 would
    // all seem awarded.
    return IsAchievement(id) && ((s_achievements | static_cast<std::uint32_t>(s_stats.m_awards)) >> id & 1);
}

void PlayerStats::CountDefeat(const GDBHandle* other, int spell, std::uint32_t flags)
{
    // A defeat without a handle or without an entry still counts; only a known small spider does
    // not.
    if (const GDBEntry* entry = other ? GameDB::GetEntry(other) : nullptr;
        entry && entry->m_subtype == NPC_SMALL_SPIDER)
        return;
    // All wanted bits must be set, so a blind shot counts both as from cover and as blind fire.
    const auto has = [flags](std::uint32_t wanted) { return (flags & wanted) == wanted; };
    ++s_stats.m_defeated;
    // A spell outside the table still counts in the total, which can then exceed the sum over the
    // spells.
    if (spell >= 0 && spell < std::ssize(s_stats.m_defeatedBySpell))
        ++s_stats.m_defeatedBySpell[spell];
    s_stats.m_defeatedFromCover += has(DEFEAT_FROM_COVER);
    s_stats.m_defeatedByBlindFire += has(DEFEAT_FROM_COVER | DEFEAT_BLIND_FIRE);
    s_stats.m_defeatedByRicochet += has(DEFEAT_RICOCHET);
    if (has(DEFEAT_SEVERAL_SPELLS))
    {
        ++s_stats.m_defeatedBySeveralSpells;
        MissionMgr::CountSpellEvent(SPELL_EVENT_COMBO, spell);
    }
    if (has(DEFEAT_BEFORE_CAST))
    {
        ++s_stats.m_defeatedBeforeCast;
        MissionMgr::CountSpellEvent(SPELL_EVENT_QUICK_STUN, spell);
    }
}

void PlayerStats::DrawDebug()
{
    if (!s_drawDebug)
        return;
    GfxFont::SetCursor(0, 60);
    GfxFont::SetColour(255, 255, 255, 255);
    const auto print = [](const char* name, int value) { GfxFont::Printf("%s: %d\n", name, value); };
    print("Defeated", s_stats.m_defeated);
    for (int spell = 0; spell < std::ssize(s_stats.m_defeatedBySpell); ++spell)
        GfxFont::Printf("  by %s: %d\n", g_spellNames[spell].GetText(), s_stats.m_defeatedBySpell[spell]);
    print("  from cover", s_stats.m_defeatedFromCover);
    print("  by blind fire", s_stats.m_defeatedByBlindFire);
    print("  by a ricochet", s_stats.m_defeatedByRicochet);
    print("  by several spells", s_stats.m_defeatedBySeveralSpells);
    print("  before their cast", s_stats.m_defeatedBeforeCast);
    print("Spells deflected", s_stats.m_deflected);
    print("Shields dispelled", s_stats.m_shieldsDispelled);
    print("Braziers exploded", s_stats.m_braziersExploded);
    print("Deaths", s_stats.m_deaths);
    GfxFont::Printf("Dashed: %.1f m\n", s_stats.m_dashDistance);
    for (const int type : { ITEM_CHARACTER, ITEM_MUSIC_TRACK, ITEM_CHALLENGE })
        print(g_inventoryItemNames[type].GetText(), InventoryMgr::GetCollectionCount(type));
}
