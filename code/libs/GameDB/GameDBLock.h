#pragma once

// Keeps other threads from adding and removing resources for a scope, so that GameDB::GetEntries can be
// walked during a load. Its holder may call the database. Nothing while there is no database.
class GameDBLock
{
public:
    GameDBLock();
    ~GameDBLock();
    GameDBLock(const GameDBLock&) = delete;
    GameDBLock& operator=(const GameDBLock&) = delete;
};
