/*
 * Runs a chest that takes two activations: the first opens the lid and starts the effect, the
 * second gives the item and withdraws the offer. Create builds the lid first, since the effect is
 * placed by it, then reads the content and registers the offer with InteractionMgr. The offer's
 * type doubles as the chest's own state, with IT_NONE for one that is done with. Chests with a
 * saved kind of item also register a callback that works out their state again from the inventory.
 */
#include "Entity/Chest.h"

#include "Entity/AnimPhysObj.h"
#include "Entity/EntityRecord.h"
#include "InteractionMgr/InteractionMgr.h"
#include "ItemSounds.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"

namespace
{
constexpr float Reach = 2;
constexpr char OpenPrompt[] = "GSBP_p_OPN_chest";

Chest& AsChest(void* owner)
{
    return *static_cast<Chest*>(owner);
}

// A range test, so it depends on the order of the item types in their enum.
bool IsSaved(const Chest& chest)
{
    return chest.m_itemType >= ITEM_SYMBOL && chest.m_itemType <= ITEM_BROADCAST;
}

void CreateLid(Chest& chest, const NamedData& node)
{
    GDBHandle handle;
    AnimPhysObj::Create(&node, &handle);
    chest.m_lid = handle;
    chest.m_position = chest.m_lid.Get()->m_position;
}

void CreateEffect(Chest& chest, const NamedData& node)
{
    const NamedData* const definition = LevelMgr::FindActiveNamedData(node.GetText("ChestEffect"));
    if (!definition)
        return;
    Vec3 offset = {};
    node.GetVector("ChestEffectOffset", &offset);
    Matrix44 placement = chest.m_lid.Get()->m_worldMatrix;
    // The offset is added along the world axes, so it does not turn with the lid.
    placement.SetTranslation(placement.GetTranslation() + offset);
    chest.m_effectDefinition.Init(definition);
    chest.m_effect.Init(placement, &chest.m_effectDefinition);
    chest.m_effect.Stop(true);
}

void ReadContent(Chest& chest, const NamedData& node)
{
    chest.m_pickupName = node.GetText("Pickup");
    // A fraction is cut off, so 2.9 gives 2; without the key the count is 1.
    chest.m_count = static_cast<int>(node.GetFloatDefault("PickupCount", 1));
    if (const NamedData* const info = LevelMgr::FindActiveNamedData(chest.m_pickupName))
        chest.m_itemType = InventoryMgr::GetItemTypeByName(info->GetStringOrNull("PickupType"));
}

void Open(Chest& chest)
{
    chest.m_opened = true;
    if (AnimPhysObj* const lid = chest.m_lid.Get())
        lid->RequestOpen(true);
}

void GiveItem(const Chest& chest)
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player || !LevelMgr::FindActiveNamedData(chest.m_pickupName))
        return;
    player->AddInventoryItem(chest.m_count, chest.m_itemType, chest.m_pickupName);
    PlayItemSound(chest.m_itemType);
}

void Retire(Chest& chest)
{
    // The offer stays registered and only stops taking focus, so RestoreState can bring it back by
    // setting the type.
    chest.m_offer.m_type = IT_NONE;
    chest.m_effect.Stop(true);
}

void Terminate(void* owner)
{
    Chest& chest = AsChest(owner);
    if (IsSaved(chest))
        MissionMgr::RemoveSaveCallback(&chest.m_saveCallbacks);
    if (chest.m_lid.Get())
        GameDB::Terminate(&chest.m_lid.GetHandle());
    chest.m_effect.Term();
    // The offer and its position lie inside the chest, so it must be unregistered before the
    // memory goes.
    InteractionMgr::Unregister(&chest.m_handle);
    FreeEntity(&chest);
}
}

bool Chest::Create(const NamedData* node, GDBHandle* out)
{
    Chest& chest = *AllocEntity<Chest>("Entity:Chest");
    EntityFactory::AddEntity(node, &chest, &chest.m_handle, Kind, Terminate);
    CreateLid(chest, *node);
    CreateEffect(chest, *node);
    ReadContent(chest, *node);

    chest.m_offer = {
        .m_type = IT_CUSTOM,
        .m_pOwner = &chest,
        .m_pPosition = &chest.m_position,
        .m_radius = Reach,
        .m_pCustomPrompt = OpenPrompt,
        .m_pfnOnActivate = [](void* owner) { AsChest(owner).OnActivate(); },
        .m_pfnCanFocus = [](void* owner) { return AsChest(owner).m_offer.m_type != IT_NONE; },
    };
    InteractionMgr::Register(&chest.m_handle, &chest.m_offer);
    // Needs the item type, so ReadContent must have run.
    if (IsSaved(chest))
    {
        chest.m_saveCallbacks.m_pOwner = &chest;
        chest.m_saveCallbacks.m_pfnRestore = [](void* owner) { AsChest(owner).RestoreState(); };
        MissionMgr::AddSaveCallback(&chest.m_saveCallbacks);
    }
    return FinishEntity(&chest, out);
}

void Chest::OnActivate()
{
    if (m_offer.m_type == IT_NONE)
        return;
    if (m_opened)
    {
        GiveItem(*this);
        Retire(*this);
    }
    else
    {
        Open(*this);
        const NamedData* const info = LevelMgr::FindActiveNamedData(m_pickupName);
        m_offer.m_pCustomPrompt = info ? info->GetText("PickupStr") : "";
        m_effect.Start();
    }
    InteractionMgr::UnfocusCurrent();
}

void Chest::RestoreState()
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    // Only the inventory tells whether the chest was emptied. One that was opened but not emptied
    // counts as closed again.
    if (player && InventoryMgr::GetItemCount(m_itemType, m_pickupName, player->m_pInventory) > 0)
    {
        Open(*this);
        Retire(*this);
        return;
    }
    m_opened = false;
    m_offer.m_type = IT_CUSTOM;
    m_offer.m_pCustomPrompt = OpenPrompt;
}
