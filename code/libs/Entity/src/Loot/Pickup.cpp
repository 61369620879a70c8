/*
 * Runs an item that lies in the level, from its set-up out of a node to its collection and
 * removal. Create finds out what the item is and builds its model, body, sound and glow. Update
 * then collects automatic pickups, brings regrown ones back, moves the item and ends it, while
 * those taken by hand reach Collect through the interaction offer. Two flags link these paths:
 * m_finished asks Update to remove the entity, and m_regrowing keeps it alive but hidden. m_matrix
 * is the pose that Move writes and that model, body and glow follow.
 */
#include "Entity/Pickup.h"

#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "InteractionMgr/InteractionMgr.h"
#include "ItemSounds.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Physics/PhysObj.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "ceFrontEnd/BmpFontMgr.h"

#include <utility>

namespace
{
// Degrees added at each Update, not per second: at 2 a full turn takes 180 updates.
constexpr float FocusedSpinSpeed = 2;
constexpr float NoticeSeconds = 4;
constexpr float BodyMass = 0.1f;
constexpr float LaunchSpeed = 200; // at most
constexpr float LaunchAngle = 60;

// By the info record's "EntityType": the potions that are thrown, then those that are drunk.
constexpr struct
{
    const char* m_pPotion;
    std::uint32_t m_tint;
} GlowTints[] = {
    { "VolatileFlask", 0xFF2C64E2 },  { "Pixletbane", 0xFFC1C147 },      { "GloomDust", 0xFF6E1EFF },
    { "StranguloGas", 0xFF7BB75E },   { "Guisebrew", 0xFFB432B4 },       { "ElixirOfLife", 0xFFBB4343 },
    { "FortunFortunel", 0xFFCFA047 }, { "FireProtection", 0xFF47CFC7 },  { "VigourTonic", 0xFFBB4343 },
    { "MightDraught", 0xFFBB4343 },   { "BalmrootEssence", 0xFFBB4343 },
};

constexpr struct
{
    InventoryItemType m_type;
    const char* m_pToken; // stands for the item's name in the text
    const char* m_pTextId;
} Notices[] = {
    { ITEM_CHARACTER, "[CHAR_NAME]", "ACM_NCHARF_CM" },
    { ITEM_MUSIC_TRACK, "[TRAC_NAME]", "COL_MEM_NMF" },
    { ITEM_CHALLENGE, "[CHAL_NAME]", "ACM_NCHALF_CM" },
};

// The owner pointer of the callbacks here is the Pickup itself, as Create and Offer hand it over;
// nothing checks the type at run time.
Pickup& AsPickup(void* owner)
{
    return *static_cast<Pickup*>(owner);
}

int ReadItemType(const NamedData& record)
{
    return InventoryMgr::GetItemTypeByName(record.GetStringOrNull("PickupType"));
}

// ---- Set-up

void ReadInfo(Pickup& pickup, const NamedData& info)
{
    pickup.m_value = info.GetFloat("Value");
    pickup.m_itemType = ReadItemType(info);
    pickup.m_pPickupString = info.GetText("PickupStr");
    pickup.m_regrowTime = info.GetFloatDefault("RegrowTime", Pickup::Never);
    pickup.m_regrowDistance = info.GetFloatDefault("RegrowDistance", Pickup::Never);
}

void DrawReward(Pickup& pickup, const NamedData& node, const NamedData& inventory)
{
    // The lists serve this one draw: they are set up, filled from the inventory record, drawn from
    // and freed again, in that order.
    InventoryMgr::InitItemLists();
    InventoryMgr::GatherPickups(inventory);
    InventoryMgr::PickRandomItem(&pickup.m_infoName, &pickup.m_itemType);
    InventoryMgr::FreeItemLists();

    const float lifeTime = node.GetFloatDefault("LifeTime", Pickup::Never);
    // A negative lifetime, such as the default, leaves the expiry time as it was, and a story item
    // ignores its lifetime. With 30 read at time 100, the pickup ends once UnscaledNow passes 130.
    if (lifeTime >= 0 && pickup.m_itemType != ITEM_STORY)
        pickup.m_expiryTime = UnscaledNow() + lifeTime;
}

// Returns the name of its mesh.
const char* ReadItem(Pickup& pickup, const NamedData& node)
{
    // There are two ways to an item: a filled "Pickup" names its info record, while an empty one
    // with the inventory type draws a reward. A named item without an active record keeps the
    // collectable type and the node's own mesh.
    const char* mesh = node.GetText("RenderMesh");
    const char* const infoName = node.GetText("Pickup");
    pickup.m_infoName = infoName;
    pickup.m_count = node.GetFloatDefault("Count", 1);
    pickup.m_itemType = ITEM_COLLECTABLE;

    if (const NamedData* const info = *infoName ? LevelMgr::FindActiveNamedData(infoName) : nullptr)
    {
        ReadInfo(pickup, *info);
        if (node.StringEquals("UseModelFromInfoNode", "True"))
            mesh = info->GetText("RenderMesh");
    }
    else if (!*infoName && ReadItemType(node) == ITEM_INVENTORY)
    {
        if (const NamedData* const inventory = LevelMgr::FindActiveNamedData(node.GetText("InventoryName")))
        {
            mesh = inventory->GetText("RenderMesh");
            DrawReward(pickup, node, *inventory);
        }
    }
    // By now the node or the draw must have given a name, since later lookups of the info record
    // go by it.
    if (!*pickup.m_infoName.GetText() || pickup.m_infoName == "None")
        FATAL("Found pickup %s of Pickup type None", pickup.m_name.GetText());
    return mesh;
}

void ReadRegrowth(Pickup& pickup, const NamedData& node)
{
    // The values from the info record serve as defaults, so the node overrides just what it names.
    // One of the two may be Never, but with both the item could not come back.
    pickup.m_regrowTime = node.GetFloatDefault("RegrowTimeOverride", pickup.m_regrowTime);
    pickup.m_regrowDistance = node.GetFloatDefault("RegrowDistanceOverride", pickup.m_regrowDistance);
    if (pickup.m_regrowTime == Pickup::Never && pickup.m_regrowDistance == Pickup::Never)
        FATAL("Cannot set the distance and time to be -1. Name (%s).", pickup.m_name.GetText());
}

void CreateModel(Pickup& pickup, const char* mesh, int cell)
{
    // Created at the identity, so that the box read from it lies in the item's own axes. The body
    // later gets this unturned box together with the turned pose.
    pickup.m_pModel = CreateEntityModel(mesh, MatrixIdentity);
    pickup.m_bodyHalfExtents = pickup.m_pModel->m_box[0].m_half; // before it is turned
    pickup.m_pModel->SetTransform(pickup.m_matrix);
    EnterModel(*pickup.m_pModel, cell);
}

// Runs after CreateModel, which supplies the half extents.
void CreateBody(Pickup& pickup, int cell)
{
    BVHObj* const body = pickup.m_pBody = PhysicsMgr::CreateBVHObj(pickup.m_name.GetText(), false);
    body->m_collisionMask = COLLISION_NO_AIM;
    body->m_owner = pickup.m_handle;
    body->SetMass(BodyMass);
    body->SetTransform(pickup.m_matrix);
    body->SetShape(PRIM_BOX, &pickup.m_bodyHalfExtents.x);
    SpPortalMgr::AddObject(&body->m_handle, cell, pickup.m_matrix);
}

void CreateGlow(Pickup& pickup, const NamedData& node)
{
    // A node without the key, or with "None", still glows, in the standard effect.
    const NameKey named = node.GetText("GlowEffect", "None");
    GDBHandle glow;
    CreateEntityFromNode(LevelMgr::FindActiveNamedData(named == "None" ? "VFX_Pickup_Glow" : named),
                         pickup.m_matrix, &glow);
    pickup.m_glow = glow;

    const NamedData* const info = LevelMgr::FindActiveNamedData(pickup.m_infoName);
    for (const auto& row : GlowTints)
        if (info && info->StringEquals("EntityType", row.m_pPotion))
            pickup.m_glowTint = row.m_tint;
}

void CreateSoundObject(Pickup& pickup, const NamedData& node)
{
    pickup.m_soundEvent = AudioManager::GetIDFromString(node.GetText("OnPickupAudioEvent"));
    // Without an event there is no sound object, and Terminate tests the same field before it
    // unregisters one. Collect then falls back on the sound of the item's type.
    if (!pickup.m_soundEvent)
        return;
    AK::SoundEngine::RegisterGameObj(pickup.m_handle.m_id, "Pickup");
    AudioManager::SetPosition(pickup.m_matrix.GetRow(2), pickup.m_position, pickup.m_handle.m_id);
}

void Offer(Pickup& pickup)
{
    const NamedData* const info = LevelMgr::FindActiveNamedData(pickup.m_infoName);
    // The null default tells a record without a prompt from one that has its own; the former gets
    // the plain collect offer.
    const char* const prompt = info ? info->GetText("PickupStr", nullptr) : nullptr;
    // The offer points into the pickup, so Terminate must withdraw it before the memory is freed.
    pickup.m_offer = {
        .m_type = prompt ? IT_CUSTOM : IT_COLLECT,
        .m_pOwner = &pickup,
        .m_pPosition = &pickup.m_position,
        .m_radius = pickup.m_proximity,
        .m_pCustomPrompt = prompt,
        .m_pfnOnFocus = [](void* owner) { AsPickup(owner).m_spinSpeed = FocusedSpinSpeed; },
        .m_pfnOnUnfocus = [](void* owner) { AsPickup(owner).m_spinSpeed = 0; },
        .m_pfnOnActivate = [](void* owner) { AsPickup(owner).Collect(); },
    };
    InteractionMgr::Register(&pickup.m_handle, &pickup.m_offer);
}

// ---- Collecting

// The settings count it then, and it lies nowhere any more.
bool IsFoundOnce(const Pickup& pickup)
{
    return *pickup.m_pPickupString && !InventoryMgr::IsUsedUp(pickup.m_itemType);
}

// Switches together what makes the item present: the body's queries, the model and the offer. The
// entity itself stays, so that Update can go on checking whether it is due.
void SetRegrowing(Pickup& pickup, bool regrowing)
{
    pickup.m_regrowing = regrowing;
    pickup.m_pBody->m_queryEnabled = !regrowing;
    if (pickup.m_pModel)
        pickup.m_pModel->m_visible = !regrowing;
    if (regrowing)
        InteractionMgr::Unregister(&pickup.m_handle);
    else
        Offer(pickup);
}

void TellTheLevel(const Pickup& pickup)
{
    if (pickup.m_createOnPickup != "None")
        CreateEntityList(pickup.m_createOnPickup);
    PersistentDataMgr::IncrementVariable(pickup.m_pLinkedData);
}

void GiveTo(Player& player, const Pickup& pickup)
{
    // Comes after Collect has marked the item as found, so that the mark is there when the
    // settings are saved.
    g_gameSettings.ApplyAndSave();
    for (const auto& notice : Notices)
        if (notice.m_type == pickup.m_itemType)
        {
            BmpFontMgr::SetToken(notice.m_pToken, pickup.m_pPickupString, true);
            MissionMgr::ShowPickupText(notice.m_pTextId, NoticeSeconds);
        }
    InventoryMgr::UpdateCollectionCounts(pickup.m_itemType);
    if (player.m_timedMode.m_state == TIMED_MODE_ON)
        player.SetTimedMode(false);
    // The count is a float and loses its fraction here: 2.9 gives 2 items.
    player.AddInventoryItem(static_cast<int>(pickup.m_count), pickup.m_itemType, pickup.m_infoName);
}

void Refuse(Pickup& pickup)
{
    // An automatic pickup is refused in every frame that he stands on it, and a notice that starts anew as
    // often never fades in.
    const bool isNew = !std::exchange(pickup.m_refused, pickup.m_autoPickup);
    // For an automatic pickup the exchange yields false once and then true until MeetPlayer clears
    // the flag, so the sound plays once per visit, while the text may return after it has gone.
    // One taken by hand stores false, so every attempt counts as new.
    if (isNew || !OnScreenText::IsShown(OnScreenText::PLACE))
        MissionMgr::ShowPickupText("GSBP_INV_FULL", NoticeSeconds);
    if (isNew)
        AudioManager::PostEventByName("Play_ItemInvFull");
}

// ---- The frame

void MeetPlayer(Pickup& pickup, const Vec3& player)
{
    const float distance = Distance(pickup.m_position, player);
    if (pickup.m_autoPickup && distance < pickup.m_proximity)
        pickup.Collect();
    else
        pickup.m_refused = false;

    if (!pickup.m_regrowing)
        return;
    // Either condition is enough, and a negative value switches its condition off. With a time of
    // 60 and a collection at 100 the item is due from 160, or sooner if the player is far enough
    // away.
    const bool isDue =
        (pickup.m_regrowTime >= 0 && UnscaledNow() >= pickup.m_collectedAt + pickup.m_regrowTime) ||
        (pickup.m_regrowDistance >= 0 && distance >= pickup.m_regrowDistance);
    // A due item waits until the player cannot see the place, so that it does not appear before
    // his eyes. Without a camera matrix it waits too.
    if (isDue && CameraMgr::GetActiveCameraMatrix() && !IsPointInPlayerView(pickup.m_position))
        SetRegrowing(pickup, false);
}

void Fly(Pickup& pickup)
{
    // Landing takes both tests, below the target and falling. From height 0 to a target at 2, the
    // item at 0.5 is still rising and flies on; at 1.9 on its way down it is set exactly on the
    // target.
    const float heightBefore = pickup.m_position.y;
    pickup.m_position = pickup.m_arc.Advance(g_gameClock.m_scaledStepSeconds);
    // One that is thrown up to a higher place begins below it.
    if (pickup.m_position.y < pickup.m_launchTarget.y && pickup.m_position.y < heightBefore)
    {
        pickup.m_position = pickup.m_launchTarget;
        pickup.m_launching = false;
    }
}

void Move(Pickup& pickup)
{
    // An item at rest keeps its last pose. Losing the focus sets the speed to 0, so it stops at
    // the angle it has reached.
    if (!pickup.m_launching && pickup.m_spinSpeed == 0)
        return;
    if (pickup.m_launching)
        Fly(pickup);
    if (pickup.m_spinSpeed != 0)
    {
        pickup.m_spinAngle += pickup.m_spinSpeed;
        MatrixSetRotationY(&pickup.m_matrix, pickup.m_spinAngle * DegreesToRadians);
    }
    // Written after the rotation, so that the matrix ends up with the current position whether the
    // item flew, turned or did both.
    pickup.m_matrix.SetTranslation(pickup.m_position);
    if (pickup.m_pModel)
        pickup.m_pModel->SetTransform(pickup.m_matrix);
}

void Update(void* owner)
{
    Pickup& pickup = AsPickup(owner);
    // An activation or Create may have finished the pickup already, and then it skips its frame.
    // The test below also catches what MeetPlayer or the expiry finished in this one.
    if (!pickup.m_finished)
    {
        if (const Player* const player = PlayerMgr::GetFirstPlayer())
            MeetPlayer(pickup, player->m_worldMatrix.GetTranslation());
        Move(pickup);
        if (pickup.m_expiryTime >= 0 && UnscaledNow() > pickup.m_expiryTime)
            pickup.m_finished = true;
        SpPortalMgr::UpdateObject(&pickup.m_handle, pickup.m_matrix);
        if (GameEffect* const glow = pickup.m_glow.Get())
            glow->SetTint(pickup.m_glowTint);
    }
    if (pickup.m_finished)
        GameDB::Terminate(&pickup.m_handle);
}

void PostPhysicsUpdate(void* owner)
{
    const Pickup& pickup = AsPickup(owner);
    // Body and glow take the pose here, after the physics, while the model got it in Move.
    pickup.m_pBody->MoveTo(pickup.m_matrix);
    if (GameEffect* const glow = pickup.m_glow.Get())
        glow->SetTransform(pickup.m_matrix);
}

void Terminate(void* owner)
{
    Pickup& pickup = AsPickup(owner);
    InteractionMgr::Unregister(&pickup.m_handle);
    if (pickup.m_pModel)
        pickup.m_pModel->Release();
    StopGameEffect(pickup.m_glow.GetHandle());
    PhysicsMgr::DestroyBVHObj(pickup.m_pBody);
    if (pickup.m_soundEvent)
        AK::SoundEngine::UnregisterGameObj(pickup.m_handle.m_id);
    FreeEntity(&pickup);
}
}

bool Pickup::Create(const NamedData* node, GDBHandle* out)
{
    Pickup& pickup = *AllocEntity<Pickup>("Entity:Pickup");
    // Set first, as the fatal messages of ReadItem and ReadRegrowth print it.
    pickup.m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntityByName(pickup.m_name, Kind, Terminate, &pickup.m_handle, &pickup);
    const char* const mesh = ReadItem(pickup, *node);
    if (pickup.m_itemType == ITEM_FARMABLE)
        ReadRegrowth(pickup, *node);

    pickup.m_matrix = ReadPlacement(*node);
    pickup.m_position = pickup.m_matrix.GetTranslation();
    const int cell =
        node->Has("Cell") ? ReadCell(*node, pickup.m_matrix) : SpPortalMgr::GetCellOfPoint(pickup.m_position);
    if (*mesh)
        CreateModel(pickup, mesh, cell);
    CreateBody(pickup, cell);
    pickup.m_callbacks = { .m_pfnUpdate = Update, .m_pfnPostPhysicsUpdate = PostPhysicsUpdate };
    FinishEntity(&pickup, out); // before its glow, which then plays in the tint of the same frame

    pickup.m_autoPickup = node->GetFloat("Autopickup") != 0;
    // Must be known before Offer, which puts it into the offer as the radius.
    pickup.m_proximity = node->GetFloat("Proximity");
    if (!pickup.m_autoPickup)
        Offer(pickup);
    pickup.m_pLinkedData = node->GetText("LinkedData");
    pickup.m_createOnPickup = node->GetText("CreateOnPickup", "None");
    CreateSoundObject(pickup, *node);
    CreateGlow(pickup, *node);
    // An item that the settings already count is still built whole and then removed by its first
    // Update.
    pickup.m_finished = IsFoundOnce(pickup) && g_gameSettings.IsPickupFound(pickup.m_pPickupString);
    return true;
}

void Pickup::Collect()
{
    if (m_regrowing || m_finished)
        return;
    // An inventory item has no finder: it cannot be refused and nothing is handed over here, but
    // the level is told and the sound plays.
    Player* const finder = m_itemType == ITEM_INVENTORY ? nullptr : PlayerMgr::GetCurrentPlayer();
    // The mark is made only for a player and an item that is found once, and false then means a
    // refusal. In the other cases there is room without asking.
    const bool hasRoom = !finder || !IsFoundOnce(*this) || g_gameSettings.MarkPickupFound(m_pPickupString);

    // A farmable item is not finished but hides until it has regrown. Another one that is refused
    // stays where it is, ready for the next try.
    if (m_itemType == ITEM_FARMABLE)
    {
        m_collectedAt = UnscaledNow();
        SetRegrowing(*this, true);
    }
    else
        m_finished = hasRoom;
    if (m_finished || m_regrowing)
        TellTheLevel(*this);
    if (!hasRoom)
        return Refuse(*this);

    if (finder)
        GiveTo(*finder, *this);
    if (m_soundEvent)
        AK::SoundEngine::PostEvent(m_soundEvent, AudioManager::GetGlobalObject());
    else
        PlayItemSound(m_itemType);
}

// Only sets up the flight; Move carries it out from the next Update on. A call during a flight
// starts a new one from the given point.
void Pickup::Launch(const Vec3& from, const Vec3& target)
{
    m_launchTarget = target; // first: it may be our own position
    m_position = from;
    m_launching = true;
    m_arc.Init(m_launchTarget, m_position, LaunchSpeed, LaunchAngle);
}
