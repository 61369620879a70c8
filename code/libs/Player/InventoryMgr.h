#pragma once

#include "Base/PooledList.h"

#include <cstdint>

struct NameKey;
struct NamedData;

// The index in g_inventoryItemNames.
enum InventoryItemType : std::int32_t
{
    ITEM_NONE = -1,
    ITEM_CHARACTER = 0,
    ITEM_MUSIC_TRACK,
    ITEM_CHALLENGE,
    ITEM_SYMBOL,
    ITEM_MAGAZINE,
    ITEM_NEWSPAPER,
    ITEM_BROADCAST,
    ITEM_STORY,
    ITEM_COLLECTABLE,
    ITEM_FARMABLE,
    ITEM_POTION,
    ITEM_INVENTORY,
    ITEM_POTION_RECIPE,
    ITEM_SPELL_INSTRUCTIONS,
    ITEM_TYPE_COUNT,
};

struct InventoryItem
{
    std::int32_t m_type;
    std::int32_t m_nameHash; // of its info record
    std::int32_t m_count;
};

struct Inventory
{
    PooledList<InventoryItem> m_lstItems;

    InventoryItem* FindItem(int type, const NameKey& name); // null when there is none
    void AddItem(int type, std::int32_t nameHash, int count);
};

// What the players carry. Main thread, or the loading thread while a location is loaded.
class InventoryMgr
{
public:
    static void Init(); // at start-up
    static void Shutdown();

    static Inventory* GetPlayerInventory(); // it outlives a player who is replaced
    // Adds what the settings count as found, in this game or an earlier one: it lies nowhere any more.
    static void RestoreFinds();
    // Potions and herbs, which lie there again after each load.
    static bool IsUsedUp(int type);

    static int GetItemTypeByName(const NameKey& name); // -1 for an unknown one
    static int GetItemCount(int type, const NameKey& name, const Inventory* inventory); // 0 for null

    // Drawing a reward: call these four in their order. The node's "Pickup" array names info records, each of
    // which is as likely as any other. False, and the outputs untouched, when none was gathered.
    static void InitItemLists();
    static void GatherPickups(const NamedData& node);
    static bool PickRandomItem(NameKey* name, int* type);
    static void FreeItemLists();

    // Counts anew how many characters, music tracks or challenges were found; nothing for other types.
    static void UpdateCollectionCounts(int type);
    static int GetCollectionCount(int type);
};
