#pragma once

// Whoever wants the game to stand still asks here by name, and the game clock is held until the last name is
// taken back. Main thread only.
class PauseRequests
{
public:
    static void Init();
    static void Reset();

    // Names are kept by address.
    static void Add(const char* name);
    // Without any request left the clock runs again, also after a name that was never added.
    static void Remove(const char* name);
    static bool IsPaused();
};
