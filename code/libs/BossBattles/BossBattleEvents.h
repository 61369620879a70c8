#pragma once

#include "ceFrontEnd/GameEventManager.h"

#include <span>

// The game events that steer boss fights.
class BossBattleEvents
{
public:
    static std::span<const MissionEventEntry> GetTable();
};
