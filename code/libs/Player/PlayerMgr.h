#pragma once

#include "Base/PooledList.h"
#include "Player/Player.h"

#include <cstdint>
#include <span>

struct PlayerMgrNode
{
    GDBHandle* m_pHandle;
    Player* m_pPlayer;
    std::int32_t m_number; // 0 or 1; only player 0 is active
};

// What the effects take for the place of the player: a linked player's, or a matrix of its own.
struct PlayerContext
{
    Player* m_pPlayer; // null: none
    std::int32_t m_override;
    Matrix44 m_matrix;
};

// The players of the game: the hero, and a second character in some missions. Main thread, or the loading
// thread while a location is loaded. Outside a mission there are none.
class PlayerMgr
{
public:
    // Whether the look button turns the view to the objective markers.
    static inline bool MarkerGuidance = true;

    static void Init(); // before a mission registers: restores the switches that missions set
    static void Shutdown();
    static bool IsActive();

    static PooledList<PlayerMgrNode>& GetPlayers(); // in the order of their creation
    static void AddPlayer(Player* player);
    static void RemovePlayer(const GDBHandle& handle); // from the list only; nothing when absent

    // The first player, if he is of that kind; else false, and no handle.
    static bool GetCurrentPlayer(GDBHandle* out, PlayerKind kind = PLAYER_ON_FOOT);
    static Player* GetCurrentPlayer();                  // null unless the first one is on foot
    static Player* GetFirstPlayer();                    // of either kind
    static Player* FindPlayer(const GDBHandle& handle); // null for anything else

    static PlayerContext& GetContext(); // linked to the first player

    // Holds the game's menus back while a busy player finishes.
    static bool& HoldFlag();
    // Set when a spell was unlocked; the game shows it and clears the word.
    static bool& SpellUnlocked();
    static void AnnounceUnlockedSpell(const char* textId); // of its name; it is copied
    static const char* GetUnlockedSpellText();

    // The effects that show the player where to go. One too many is ignored.
    static void AddObjectiveMarker(const GDBHandle& effect);
    static void RemoveObjectiveMarker(const GDBHandle& effect);
    static std::span<const GDBHandle> GetObjectiveMarkers(); // a free slot holds no handle

    static void OnLiveEdit(NamedData* node);
    static void CloseCoverIcon();
    // The mission or challenge starts again in a moment: no more orders, and the side car stops.
    static void HoldForRestart();
};
