#pragma once

#include <span>

struct Spawner2Wave
{
    bool m_stopSpawning = false;

    bool AreAllMembersHealthZero() const; // false until it is fully spawned
};

// Sends soldiers in waves.
struct Spawner2
{
    static constexpr int Kind = 78;

    std::span<Spawner2Wave> m_waves;
    Spawner2Wave* m_pCurrentWave = nullptr;
    bool m_stopAfterWave = false;
    bool m_finished = false;

    bool IsFinished() const;
};
