// Bodies for what others call already, until the player is here. There is one, who only stands there.
#include "Player/InventoryMgr.h"
#include "Player/Player.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"

#include "Base/Names.h"

namespace
{
PooledList<PlayerMgrNode> s_players;
PlayerContext s_context;
bool s_active;
bool s_hold;
bool s_spellUnlocked;
PlayerStatsData s_stats;
}

bool Player::KnowsSpell(int spellType) const
{
    for (int i = 0; i < m_knownSpellCount; ++i)
        if (m_knownSpells[i] == spellType)
            return true;
    return false;
}

void PlayerMgr::Init()
{
    s_players.Init("PlayerMgr:m_lstPlayers", HEAP_MISSION, 2);
    s_active = true;
}
void PlayerMgr::Shutdown()
{
    s_players.Reset();
    s_active = false;
}
void PlayerMgr::RegisterDebugSwitches() {}
bool PlayerMgr::IsActive()
{
    return s_active;
}
PooledList<PlayerMgrNode>& PlayerMgr::GetPlayers()
{
    return s_players;
}
bool PlayerMgr::GetCurrentPlayer(GDBHandle* out, PlayerKind kind)
{
    const Player* player = kind == PLAYER_ON_FOOT ? GetCurrentPlayer() : nullptr;
    *out = player ? player->m_handle : GDBHandle();
    return player != nullptr;
}
Player* PlayerMgr::GetCurrentPlayer()
{
    return s_active && !s_players.IsEmpty() ? s_players.GetFirst()->m_pPlayer : nullptr;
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
void PlayerMgr::OnLiveEdit(NamedData*) {}
void PlayerMgr::CloseCoverIcon() {}

PlayerStatsData& PlayerStats::Get()
{
    return s_stats;
}
void PlayerStats::RegisterDebugSwitches() {}
void PlayerStats::Reset()
{
    s_stats = {};
}
void PlayerStats::LoadFromSettings() {}
void PlayerStats::WriteToSaveData() {}
bool PlayerStats::MarkChapterComplete(int, int)
{
    return false;
}
bool PlayerStats::IsDebugDrawOn()
{
    return false;
}
void PlayerStats::DrawDebug() {}

void PlayerFlitstride::Update() {}

void InventoryMgr::Init() {}
void InventoryMgr::Shutdown() {}
int InventoryMgr::GetItemTypeByName(const NameKey&)
{
    return -1;
}
