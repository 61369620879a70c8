#pragma once

// Whether the player is online, which the ranking screens want to know. He never is.
class OnlineFlow
{
public:
    static void Init();
    static void Shutdown();
    static void Update();

    static void GoOffline();
    static void RefreshOnlineState();
    static bool IsResolved();
};
