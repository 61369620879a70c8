/*
 * Keeps the list of players and the state that belongs to no single one of them: the shared
 * context, the objective markers, the hold flag and the announcement of an unlocked spell. Init
 * must run before players are added, and Shutdown empties the list and the context. Adding or
 * removing a player goes through OnPlayersChanged, which renumbers the list and points the context
 * at its first player. The first in the list is the one that the lookups without a handle work on.
 */
#include "Player/PlayerMgr.h"

#include "Base/Utils.h"
#include "GameDB/EntityRef.h"
#include "Player/src/PlayerDash.h"

#include <algorithm>

namespace
{
constexpr int MaxObjectiveMarkers = 20;

PooledList<PlayerMgrNode> s_players;
PlayerContext s_context;
GDBHandle s_objectiveMarkers[MaxObjectiveMarkers];
bool s_active;
bool s_hold;
bool s_spellUnlocked;
char s_unlockedSpellText[64];

void OnPlayersChanged()
{
    int number = 0;
    // Numbers follow the list order from 0, so they close up when a player leaves and must not be
    // kept as lasting names.
    for (PlayerMgrNode& node : s_players)
        node.m_number = number++;
    s_context.m_pPlayer = PlayerMgr::GetFirstPlayer();
}

GDBHandle* FindMarkerSlot(std::uint32_t id)
{
    // Searching for NoId finds the first free slot, as an empty handle marks one.
    GDBHandle* const slot = std::ranges::find(s_objectiveMarkers, id, &GDBHandle::m_id);
    return slot == std::end(s_objectiveMarkers) ? nullptr : slot;
}
}

void PlayerMgr::Init()
{
    s_players.Init("PlayerMgr:m_lstPlayers", HEAP_MISSION, 2);
    std::ranges::fill(s_objectiveMarkers, GDBHandle());
    s_active = true;
    s_hold = s_spellUnlocked = false;
    MarkerGuidance = true;
    Player::Invincible = false;
    Player::BodyHeightOffset = 0.5f;
    Player::FollowsGround = true;
    PlayerDash::Init();
}

void PlayerMgr::Shutdown()
{
    PlayerDash::Shutdown();
    s_players.Reset();
    s_context = {};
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

void PlayerMgr::AddPlayer(Player* player)
{
    // The node points at the handle inside the player, so a player has to be removed before he is
    // destroyed.
    s_players.PushBack({ &player->m_handle, player, 0 });
    OnPlayersChanged();
}

void PlayerMgr::RemovePlayer(const GDBHandle& handle)
{
    for (PlayerMgrNode& node : s_players)
        if (node.m_pHandle->m_id == handle.m_id)
            s_players.Remove(&node);
    OnPlayersChanged();
}

Player* PlayerMgr::GetFirstPlayer()
{
    return s_players.IsEmpty() ? nullptr : s_players.GetFirst()->m_pPlayer;
}

Player* PlayerMgr::GetCurrentPlayer()
{
    Player* const player = GetFirstPlayer();
    return player && player->m_kind == PLAYER_ON_FOOT ? player : nullptr;
}

bool PlayerMgr::GetCurrentPlayer(GDBHandle* out, PlayerKind kind)
{
    const Player* const player = GetFirstPlayer();
    // The handle is written in either case, and is empty when the first player is of another kind.
    const bool found = player && player->m_kind == kind;
    *out = found ? player->m_handle : GDBHandle();
    return found;
}

Player* PlayerMgr::FindPlayer(const GDBHandle& handle)
{
    return EntityRef<Player>(handle).Get();
}

PlayerContext& PlayerMgr::GetContext()
{
    return s_context;
}

bool& PlayerMgr::HoldFlag()
{
    return s_hold;
}

bool& PlayerMgr::SpellUnlocked()
{
    return s_spellUnlocked;
}

void PlayerMgr::AnnounceUnlockedSpell(const char* textId)
{
    CopyText(s_unlockedSpellText, textId);
    s_spellUnlocked = true;
}

const char* PlayerMgr::GetUnlockedSpellText()
{
    return s_unlockedSpellText;
}

void PlayerMgr::AddObjectiveMarker(const GDBHandle& effect)
{
    // A marker that is already listed, or a 21st one, is dropped without notice.
    if (GDBHandle* slot = FindMarkerSlot(GDBHandle::NoId); slot && !FindMarkerSlot(effect.m_id))
        *slot = effect;
}

void PlayerMgr::RemoveObjectiveMarker(const GDBHandle& effect)
{
    if (GDBHandle* slot = FindMarkerSlot(effect.m_id))
        *slot = {};
}

std::span<const GDBHandle> PlayerMgr::GetObjectiveMarkers()
{
    // The span covers all 20 slots, with empty handles among them, since removal leaves a gap.
    return s_objectiveMarkers;
}

void PlayerMgr::OnLiveEdit(NamedData* node)
{
    for (const PlayerMgrNode& player : s_players)
        if (const PlayerCallbackRecord& callbacks = player.m_pPlayer->m_callbacks; callbacks.m_pfnLiveEdit)
            callbacks.m_pfnLiveEdit(callbacks.m_pOwner, node);
}

void PlayerMgr::HoldForRestart()
{
    if (Player* player = GetFirstPlayer())
    {
        // PlayerOrders takes no orders while this is set, so he does not pick up speed again from
        // the stick.
        player->m_restarting = true;
        player->m_speed = 0;
    }
}
