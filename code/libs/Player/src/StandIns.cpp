// Bodies for what others call already, until the player is here. There is one, who only stands there.
#include "Player/InventoryMgr.h"
#include "Player/Player.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerSideCar.h"
#include "Player/PlayerStats.h"

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Base/Names.h"
#include "Entity/EntityRecord.h"
#include "Game/StaticTables.h"
#include "GameUtils/LegIK.h"
#include "RenderMgr/RenderMgrModel.h"

#include <algorithm>
#include <iterator>

namespace
{
// Create appends to it and TerminatePlayer takes out again. Each node points at the handle inside
// the player, so it must not outlive him.
PooledList<PlayerMgrNode> s_players;
PlayerContext s_context;
bool s_active;
bool s_hold;
bool s_spellUnlocked;
PlayerStatsData s_stats;
}

namespace
{
using VisiblePlayer = Player;
}

// Undoes Create. It is handed to AddEntity there, and gets the player as untyped data.
static void TerminatePlayer(void* data)
{
    VisiblePlayer* player = static_cast<VisiblePlayer*>(data);
    player->m_pModel->Release();
    player->m_pAnimObj->Release();
    for (PlayerMgrNode& node : s_players)
        if (node.m_pPlayer == player)
            s_players.Remove(&node);
    // The handle lies inside the player, so both managers have to be done with it before his
    // memory is freed.
    EntityMgr::Delete(&player->m_handle);
    GameDB::Remove(&player->m_handle);
    MemMgr::Free(player, HEAP_MISSION);
}

// Needs the model and the animation object in place already. The mesh name serves as the key for
// the skeleton, the cloth and the wrinkles alike.
static void Animate(VisiblePlayer* player, const char* mesh)
{
    AnimObj& object = *player->m_pAnimObj;
    GDBHandle skeleton;
    GameDB::Find(RESTYPE_SKEL, mesh, &skeleton);
    object.BindAnimCtrl("person/idle", static_cast<Skeleton*>(GameDB::GetData(&skeleton)), true);
    object.BindCloth(mesh, nullptr);
    object.BindFacs("person/face_add");
    object.PlayFacsAnim("person/blink", true, 1);
    // Starts the animation object where the model stands, so that both agree from the beginning.
    object.SetWorldMatrix(player->m_pModel->m_world);
    player->m_pModel->SetWrinkleAnim(mesh);
    AnimMgr::SetDescribedObject(&object);
}

bool Player::Create(const NamedData* node, GDBHandle* out)
{
    VisiblePlayer* player = AllocEntity<VisiblePlayer>("Entity:Player");
    player->m_callbacks.m_pOwner = player;
    player->m_worldMatrix = ReadPlacement(*node);
    player->m_pAnimObj = AnimMgr::CreateAnimObj("Player");
    player->m_pModel = CreateEntityModel(*node, GetPoseFrame(player->m_worldMatrix));
    // Has to come before Animate, which works on both objects through the player.
    player->m_pModel->m_pAnimObj = player->m_pAnimObj;
    Animate(player, node->GetText("RenderMesh"));
    player->m_health = player->m_maximumHealth = 100;
    // Comes before the steps that use m_handle: the entity manager, the list node and the copy for
    // the caller.
    EntityFactory::AddEntity(node, player, &player->m_handle, PLAYER_ON_FOOT, TerminatePlayer);
    EntityMgr::Add(&player->m_handle, &player->m_entityCallbacks);
    // The last value is the count before the insertion, so the first player gets 0 and a second
    // one 1.
    s_players.PushBack({ &player->m_handle, player, s_players.GetCount() });
    // The caller may pass null if he has no use for the handle.
    if (out)
        *out = player->m_handle;
    return true;
}

bool Player::KnowsSpell(int spellType) const
{
    return m_loadout.HasSpell(static_cast<SpellType>(spellType));
}

void PlayerMgr::Init()
{
    // Must run before the first Create, which pushes into this list.
    s_players.Init("PlayerMgr:m_lstPlayers", HEAP_MISSION, 2);
    s_active = true;
}
void PlayerMgr::Shutdown()
{
    s_players.Reset();
    // From here on GetCurrentPlayer gives null, whatever the list holds.
    s_active = false;
}
bool PlayerMgr::IsActive()
{
    return s_active;
}
PooledList<PlayerMgrNode>& PlayerMgr::GetPlayers()
{
    return s_players;
}
// Only the kind on foot can be found. For others, or without a player, the result is false and an
// empty handle is written; out itself must not be null.
bool PlayerMgr::GetCurrentPlayer(GDBHandle* out, PlayerKind kind)
{
    const Player* player = kind == PLAYER_ON_FOOT ? GetCurrentPlayer() : nullptr;
    *out = player ? player->m_handle : GDBHandle();
    return player != nullptr;
}
Player* PlayerMgr::GetCurrentPlayer()
{
    // New players go to the end, so the first is the one who has been there longest.
    return s_active && !s_players.IsEmpty() ? s_players.GetFirst()->m_pPlayer : nullptr;
}
Player* PlayerMgr::GetFirstPlayer()
{
    return GetCurrentPlayer();
}
PlayerContext& PlayerMgr::GetContext()
{
    return s_context;
}
// Gives out the flag itself, so callers both read and set it through the reference.
bool& PlayerMgr::HoldFlag()
{
    return s_hold;
}
bool& PlayerMgr::SpellUnlocked()
{
    return s_spellUnlocked;
}
// An empty text and not null, so callers can print it without a check.
const char* PlayerMgr::GetUnlockedSpellText()
{
    return "";
}
void PlayerMgr::AddObjectiveMarker(const GDBHandle&) {}
void PlayerMgr::RemoveObjectiveMarker(const GDBHandle&) {}
void PlayerMgr::OnLiveEdit(NamedData*) {}
void PlayerMgr::CloseCoverIcon() {}
void PlayerMgr::HoldForRestart() {}

PlayerStatsData& PlayerStats::Get()
{
    return s_stats;
}
void PlayerStats::Reset()
{
    s_stats = {};
}
void PlayerStats::LoadFromSettings() {}
void PlayerStats::WriteToSaveData() {}
bool PlayerStats::MarkChapterComplete(int, int)
{
    // Tells the caller that chapters remain, whichever one was finished.
    return false;
}

void PlayerFlitstride::Update() {}

void InventoryMgr::Init() {}
void InventoryMgr::Shutdown() {}
// Searches from the front and gives the index of the first match, which is the item type: the
// third name gives 2. An unknown name gives -1, so check before using it as an index.
int InventoryMgr::GetItemTypeByName(const NameKey& name)
{
    const auto found = std::find(std::begin(g_inventoryItemNames), std::end(g_inventoryItemNames), name);
    return found == std::end(g_inventoryItemNames) ? -1 : static_cast<int>(found - g_inventoryItemNames);
}

void Player::ApplyFrontEndLink(bool, const Matrix44&, AnimPoseOverride*) {}
void PlayerSideCar::ApplyFrontEndLink(Player*, const Matrix44&, AnimPoseOverride*) {}
