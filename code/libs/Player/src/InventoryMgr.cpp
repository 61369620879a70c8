/*
 * Keeps what the players carry as a list with one entry for each pair of type and name hash, and
 * draws random rewards. The settings remember finds by the "PickupStr" of an info record;
 * RestoreFinds and UpdateCollectionCounts walk the active level data to read them back, so a find
 * whose record is not active goes unseen. A reward passes through s_gathered, which is usable
 * between InitItemLists and FreeItemLists. Drawing one adds nothing to an inventory: the caller
 * gets a name and a type.
 */
#include "Player/InventoryMgr.h"

#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/StaticTables.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/src/ItemNotice.h"

#include <algorithm>
#include <iterator>

namespace
{
// The collections are the types 0 to 2, so a type serves directly as the index of its count. This
// holds only while they stay first in the enum.
constexpr int CollectionCount = ITEM_CHALLENGE + 1;

Inventory s_playerInventory;
// One list for each type, with the type as its index.
PooledList<NameKey> s_gathered[ITEM_TYPE_COUNT];
int s_collectionCounts[CollectionCount];

InventoryItem* FindByHash(Inventory& inventory, int type, std::int32_t nameHash)
{
    for (InventoryItem& item : inventory.m_lstItems)
        if (item.m_type == type && item.m_nameHash == nameHash)
            return &item;
    return nullptr;
}

int GetItemType(const NamedData& info)
{
    return InventoryMgr::GetItemTypeByName(info.GetText("PickupType"));
}

bool IsCollection(int type)
{
    return type >= 0 && type < CollectionCount;
}

// Calls visit(info, type) for each item of the level data that the settings count as found.
template<class Visit>
void ForEachFind(Visit visit)
{
    // The type handed to visit can be ITEM_NONE, when the record's "PickupType" is unknown; each
    // visitor has to cope with that.
    for (const NamedData* info : LevelMgr::GetActiveNamedData())
        if (info->Has("PickupStr") && g_gameSettings.IsPickupFound(info->GetText("PickupStr")))
            visit(*info, GetItemType(*info));
}
}

void ShowItemNotice(int type, const NamedData& info)
{
    constexpr float Seconds = 4;
    // The range test relies on magazine, newspaper and broadcast being neighbours in the enum.
    if (const char* text = info.GetText("PickupStr");
        *text && type >= ITEM_MAGAZINE && type <= ITEM_BROADCAST)
        MissionMgr::ShowPickupText(text, Seconds);
}

InventoryItem* Inventory::FindItem(int type, const NameKey& name)
{
    return FindByHash(*this, type, NameHash(name.GetText()));
}

void Inventory::AddItem(int type, std::int32_t nameHash, int count)
{
    if (InventoryItem* item = FindByHash(*this, type, nameHash))
        item->m_count += count;
    else
        m_lstItems.PushBack({ type, nameHash, count });
}

void InventoryMgr::Init()
{
    s_playerInventory.m_lstItems.Init("InventoryMgr:Instances", HEAP_MAIN, 64);
    std::ranges::fill(s_collectionCounts, 0);
}

void InventoryMgr::Shutdown()
{
    s_playerInventory.m_lstItems.Reset();
}

Inventory* InventoryMgr::GetPlayerInventory()
{
    return &s_playerInventory;
}

void InventoryMgr::RestoreFinds()
{
    ForEachFind(
        [](const NamedData& info, int type)
        {
            const char* const name = info.GetText("Name");
            // The count test makes repeated calls harmless: an item that he already has is not
            // added a second time.
            if (type != ITEM_NONE && !IsUsedUp(type) && GetItemCount(type, name, &s_playerInventory) == 0)
                s_playerInventory.AddItem(type, NameHash(name), 1);
        });
}

bool InventoryMgr::IsUsedUp(int type)
{
    return type == ITEM_POTION || type == ITEM_FARMABLE;
}

int InventoryMgr::GetItemTypeByName(const NameKey& name)
{
    static_assert(std::size(g_inventoryItemNames) == ITEM_TYPE_COUNT);
    const auto found = std::ranges::find(g_inventoryItemNames, name);
    return found == std::end(g_inventoryItemNames) ? ITEM_NONE
                                                   : static_cast<int>(found - g_inventoryItemNames);
}

int InventoryMgr::GetItemCount(int type, const NameKey& name, const Inventory* inventory)
{
    // The cast is needed because FindItem is not const; the item is only read here.
    const InventoryItem* item = inventory ? const_cast<Inventory*>(inventory)->FindItem(type, name) : nullptr;
    return item ? item->m_count : 0;
}

void InventoryMgr::InitItemLists()
{
    for (PooledList<NameKey>& names : s_gathered)
        names.Init("Inventory:Items_LST", HEAP_MISSION, 16);
}

void InventoryMgr::GatherPickups(const NamedData& node)
{
    const int count = CountItems(node, "Pickup");
    for (int i = 0; i < count; ++i)
    {
        const NameKey name = node.GetText(NameKey::MakeIndexed("Pickup", i));
        const NamedData* const info = LevelMgr::FindActiveNamedData(name);
        const int type = info ? GetItemType(*info) : ITEM_NONE;
        // ITEM_NONE is -1 and would index s_gathered before its start.
        if (type == ITEM_NONE)
            continue;
        s_gathered[type].PushBack(name);
        ShowItemNotice(type, *info);
    }
}

bool InventoryMgr::PickRandomItem(NameKey* name, int* type)
{
    int count = 0;
    for (const PooledList<NameKey>& names : s_gathered)
        count += names.GetCount();
    if (count == 0)
        return false;

    // The number counts through all lists as if they were one. With lists of 2 and 3 names and a 3
    // drawn, the first list uses up two steps and the second name of the second list is taken.
    // After that the number is negative, so nothing later matches.
    int drawn = RandIntBetween(0, count - 1);
    for (int list = 0; list < ITEM_TYPE_COUNT; ++list)
        for (const NameKey& gathered : s_gathered[list])
            if (drawn-- == 0)
            {
                *name = gathered;
                *type = list;
            }
    return true;
}

void InventoryMgr::FreeItemLists()
{
    for (PooledList<NameKey>& names : s_gathered)
        names.Reset();
}

void InventoryMgr::UpdateCollectionCounts(int type)
{
    if (!IsCollection(type))
        return;
    s_collectionCounts[type] = 0;
    // A find of unknown type is -1 and never equals a collection's type, so it is not counted.
    ForEachFind([=](const NamedData&, int found) { s_collectionCounts[type] += found == type; });
}

int InventoryMgr::GetCollectionCount(int type)
{
    return IsCollection(type) ? s_collectionCounts[type] : 0;
}
