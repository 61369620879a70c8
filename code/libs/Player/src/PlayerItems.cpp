/*
 * Puts finds into the inventory, applies their effects and carries some of them through the save.
 * Player::AddInventoryItem is the way in: it stores the item, then looks up its named data to show
 * a notice, use a potion or teach a spell. Thrown potions are used up later, in OnSpellCast.
 * SetTimedMode starts and ends the timed mode, while UpdateTimedMode moves it on as the game clock
 * runs. WriteCollection and ReadCollection share numbered variables in the global chunk, so their
 * names must stay in step.
 */
#include "Player/src/PlayerItems.h"

#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/src/Hero.h"
#include "Player/src/ItemNotice.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace
{
constexpr int ExperiencePerFind = 25;
constexpr float TimedModeSeconds = 20;
constexpr float TimedModeStartSeconds = 1;

bool IsKeptInSave(int type)
{
    // Both the writing and the reading of the save rely on this range, so a type moved across its
    // ends changes what is kept.
    return type >= ITEM_SYMBOL && type <= ITEM_BROADCAST;
}

bool IsThrownPotion(SpellType type)
{
    return type >= SPELL_VOLATILE_FLASK && type <= SPELL_STRANGULO_GAS;
}

// No button drinks one, so it acts at once.
void UsePotion(Player& hero, const NamedData& info)
{
    const char* const kind = info.GetText("EntityType");
    // A thrown potion does nothing yet but teach its spell. A healing one stops at the maximum, so
    // 80 and 50 of 100 give 100, and it does not revive him at 0.
    if (const SpellType type = SpellTypeByName(kind); IsThrownPotion(type))
        PlayerCasting::Learn(hero, kind);
    else if (info.StringEquals("EntityType", "FortunFortunel"))
        hero.SetTimedMode(true);
    else if (hero.m_health > 0)
        hero.m_health = std::min(hero.m_health + info.GetFloat("Value"), hero.m_maximumHealth);
}

void LearnSpell(Player& hero, const NamedData& info)
{
    PlayerCasting::Learn(hero, info.GetText("Spell"));
    PlayerMgr::AnnounceUnlockedSpell(info.GetText("PickupStr"));
}

int FindVariable(const char* name, int item)
{
    char fullName[32];
    // The longest name, ItemCount with a ten-digit number, takes 21 bytes with its terminator.
    snprintf(fullName, sizeof fullName, "%s_%d", name, item);
    return PersistentDataMgr::GetGlobalChunk()->AddS32(fullName);
}
}

void Player::AddInventoryItem(int count, int type, const NameKey& name)
{
    m_pInventory->AddItem(type, NameHash(name.GetText()), count);
    InventoryMgr::UpdateCollectionCounts(type);
    if (IsKeptInSave(type))
        m_experience += ExperiencePerFind;

    const NamedData* const info = LevelMgr::FindActiveNamedData(name);
    // Without a record the item is still owned, but it shows no notice and has no effect.
    if (!info)
        return;
    ShowItemNotice(type, *info);
    if (type == ITEM_POTION)
        UsePotion(*this, *info);
    else if (type == ITEM_SPELL_INSTRUCTIONS)
        LearnSpell(*this, *info);
}

// Several info records may describe potions of one kind.
void PlayerItems::OnSpellCast(Hero& hero, SpellType type)
{
    if (!IsThrownPotion(type))
        return;
    int stock = 0;
    for (const NamedData* info : LevelMgr::GetActiveNamedData())
    {
        InventoryItem* const item = hero.m_pInventory->FindItem(ITEM_POTION, info->GetText("Name"));
        if (!item || item->m_count <= 0 || SpellTypeByName(info->GetText("EntityType")) != type)
            continue;
        // The stock is summed as it was before the cast. Counts of 1 and 2 give 3, the first drops
        // to 0 and the spell stays; a single 1 gives 1, and the spell goes with it.
        const bool isFirst = stock == 0;
        stock += item->m_count;
        if (isFirst)
            --item->m_count;
    }
    if (stock <= 1)
        hero.m_loadout.RemoveSpell(type);
}

void Player::SetTimedMode(bool on)
{
    const Hero& hero = Hero::Of(this);
    // The old mode is cleared first, so a second potion starts again with the full 20 seconds and
    // an effect of its own.
    const PlayerTimedMode before = std::exchange(m_timedMode, {});
    KillEntityByHandle(before.m_effect);
    if (on)
    {
        m_timedMode = { TIMED_MODE_STARTING, g_gameClock.m_scaledTotalSeconds + TimedModeSeconds,
                        hero.CreateEffect(m_pNode->GetText("TimedModeEffect"), true) };
        hero.PostSound("Play_TimedMode_On");
        return;
    }
    // A mode that ends while still starting gets the sound but no end effect; one that was off
    // gets neither.
    if (before.m_state == TIMED_MODE_ON)
        hero.CreateEffect(m_pNode->GetText("TimedModeEndEffect"), true);
    if (before.m_state != TIMED_MODE_OFF)
        hero.PostSound("Play_TimedMode_Off");
}

void PlayerItems::UpdateTimedMode(Hero& hero)
{
    PlayerTimedMode& mode = hero.m_timedMode;
    if (mode.m_state == TIMED_MODE_OFF)
        return;
    SetGameEffectTransform(mode.m_effect, hero.m_worldMatrix);
    // The first second counts as starting: the mode is on once 19 of its 20 seconds are left.
    const float left = mode.m_endTime - g_gameClock.m_scaledTotalSeconds;
    if (left <= 0)
        hero.SetTimedMode(false);
    else if (left <= TimedModeSeconds - TimedModeStartSeconds)
        mode.m_state = TIMED_MODE_ON;
}

void PlayerItems::WriteCollection(const Hero& hero)
{
    PersistentDataChunk& chunk = *PersistentDataMgr::GetGlobalChunk();
    // Numbers the kept items alone, so the slots have no gaps. Slots left over from a longer list
    // lie beyond NumItems and are not read back.
    int count = 0;
    for (const InventoryItem& item : hero.m_pInventory->m_lstItems)
    {
        if (!IsKeptInSave(item.m_type))
            continue;
        chunk.SetS32(FindVariable("ItemName", count), item.m_nameHash);
        chunk.SetS32(FindVariable("ItemType", count), item.m_type);
        chunk.SetS32(FindVariable("ItemCount", count), item.m_count);
        ++count;
    }
    chunk.SetS32(chunk.AddS32("NumItems"), count);
}

void PlayerItems::ReadCollection(Hero& hero)
{
    PersistentDataChunk& chunk = *PersistentDataMgr::GetGlobalChunk();
    const auto read = [&](int variable)
    {
        std::int32_t value = 0;
        chunk.GetS32(variable, &value);
        return value;
    };
    // The loop below fills the inventory directly, not through AddInventoryItem, which would grant
    // the experience and show the notices again.
    hero.m_pInventory->m_lstItems.RemoveAll();
    const int count = read(chunk.AddS32("NumItems"));
    for (int i = 0; i < count; ++i)
    {
        const int type = read(FindVariable("ItemType", i));
        if (!IsKeptInSave(type))
            break; // the count is damaged
        hero.m_pInventory->AddItem(type, read(FindVariable("ItemName", i)),
                                   read(FindVariable("ItemCount", i)));
    }
    InventoryMgr::RestoreFinds();
    // Spells are learned again from the instructions he holds, so this has to follow the loading
    // of the items.
    for (const NamedData* info : LevelMgr::GetActiveNamedData())
        if (hero.m_pInventory->FindItem(ITEM_SPELL_INSTRUCTIONS, info->GetText("Name")))
            PlayerCasting::Learn(hero, info->GetText("Spell"));
}
