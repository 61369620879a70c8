#pragma once

#include <cstdint>

struct Player;

// While a cinematic camera has the view, the player takes no orders and the sound has another mix.
class CinematicMode
{
public:
    // Both end the program without a player on foot.
    void Begin();
    void End();
    void Abort(); // ends it with or without one
    bool IsOn() const { return m_on; }

private:
    bool m_on = false;
    std::uint32_t m_savedSoundEvent = 0;
};

void SetCinematicLock(Player& player, bool locked);
