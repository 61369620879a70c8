#pragma once

#include "Base/PooledList.h"
#include "Player/Player.h"

#include <cstdint>

struct PlayerMgrNode
{
    GDBHandle* m_pHandle;
    Player* m_pPlayer;
    std::int32_t m_number; // 0 or 1
};

// What the camera and the effects take for the place of the player: a linked player's, or a matrix of its
// own.
struct PlayerContext
{
    Player* m_pPlayer; // null: none
    std::int32_t m_override;
    Matrix44 m_matrix;
};

// The players of the game: the hero, and a second character in some missions. Main thread only.
class PlayerMgr
{
public:
    static void Init();
    static void Shutdown();
    static bool IsActive();

    static PooledList<PlayerMgrNode>& GetPlayers();
    // False, and no handle, when there is none of that kind.
    static bool GetCurrentPlayer(GDBHandle* out, PlayerKind kind = PLAYER_ON_FOOT);
    static Player* GetCurrentPlayer(); // null when there is none on foot

    static PlayerContext& GetContext();

    // Holds the game's menus back while a busy player finishes.
    static bool& HoldFlag();
    // Set when a spell was unlocked; the game shows it and clears the word.
    static bool& SpellUnlocked();
    static const char* GetUnlockedSpellText(); // the text id of its name

    // The effects that show the player where to go.
    static void AddObjectiveMarker(const GDBHandle& effect);
    static void RemoveObjectiveMarker(const GDBHandle& effect);

    static void OnLiveEdit(NamedData* node);
    static void CloseCoverIcon();
    // The mission or challenge starts again in a moment: no more orders, and the side car stops.
    static void HoldForRestart();
};
