/*
 * Turns one strength into motor speeds for the pads a host has added. Setters change the shared
 * strength, enable flag or pad flags under one mutex and then call DriveMotors, which works out
 * each pad's speed anew and sends the ones that differ. A pad turns only when it was added, rumble
 * is enabled and the strength is above 0.
 */
#include "Rumble.h"

#include "Base/Windows.h"
#include "SoundEngine/SoundEngine.h"

#include <algorithm>
#include <mutex>
#include <xinput.h>

namespace
{
struct Pad
{
    bool m_rumbles;
    WORD m_speed; // as it was last told
};

std::mutex s_mutex;
Pad s_pads[XUSER_MAX_COUNT];
bool s_isEnabled;
float s_strength;

// Only changes are sent: the call is slow, above all for a pad that is not there.
void DriveMotors()
{
    for (DWORD player = 0; player < XUSER_MAX_COUNT; ++player)
    {
        Pad& pad = s_pads[player];
        // The strength is clamped to 0 to 1, so the product fits a WORD: 0.5 gives 32767 and 1
        // gives 65535. Both motors get the same speed.
        const WORD speed = pad.m_rumbles && s_isEnabled ? static_cast<WORD>(s_strength * 0xFFFF) : 0;
        if (speed == pad.m_speed)
            continue;
        pad.m_speed = speed;
        XINPUT_VIBRATION vibration = { speed, speed };
        XInputSetState(player, &vibration);
    }
}

bool SetPadRumbles(std::uint8_t player, std::uint32_t company, std::uint32_t device, bool rumbles)
{
    if (player >= XUSER_MAX_COUNT || company != 0 || device != AK::MotionEngine::RumbleDevice)
        return false;
    const std::lock_guard lock(s_mutex);
    s_pads[player].m_rumbles = rumbles;
    DriveMotors();
    return true;
}
}

void AK::Internal::SetRumble(float strength)
{
    const std::lock_guard lock(s_mutex);
    s_strength = std::clamp(strength, 0.0f, 1.0f);
    DriveMotors();
}

void AK::Internal::EnableRumble(bool enabled)
{
    const std::lock_guard lock(s_mutex);
    s_isEnabled = enabled;
    DriveMotors();
}

void AK::Internal::ResetRumble()
{
    const std::lock_guard lock(s_mutex);
    s_isEnabled = false;
    s_strength = 0;
    // The flags go first; DriveMotors then finds speed 0 for each pad and sends it to those last
    // told otherwise.
    for (Pad& pad : s_pads)
        pad.m_rumbles = false;
    DriveMotors();
}

void AK::MotionEngine::RegisterMotionDevice(std::uint32_t, std::uint32_t) {}

AKRESULT AK::MotionEngine::AddPlayerMotionDevice(std::uint8_t player, std::uint32_t company,
                                                 std::uint32_t device)
{
    return SetPadRumbles(player, company, device, true) ? AK_Success : AK_InvalidParameter;
}

void AK::MotionEngine::RemovePlayerMotionDevice(std::uint8_t player, std::uint32_t company,
                                                std::uint32_t device)
{
    SetPadRumbles(player, company, device, false);
}
