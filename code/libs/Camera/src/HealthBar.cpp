/*
 * Shows a character's health on a front-end screen that Init finds by name. SetValue only stores
 * the numbers and starts a flash; Update, run for both bars by UpdateHealthBars, opens or closes
 * the screen as visibility changes and sends it the fill and tint. m_shown remembers whether the
 * screen is open, so that it is opened and closed once each time. Without a screen, Update does
 * nothing.
 */
#include "Camera/HealthBar.h"

#include "Camera/CameraMgr.h"
#include "Camera/src/Aiming.h"
#include "Camera/src/CameraMath.h"
#include "GameSys/GameTimer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr Vec3 LowHealthColour = { 153, 39, 43 };
constexpr Vec3 FlashColour = { 255, 0, 0 };
constexpr float FlashShare = 0.81f;
constexpr float FlashSeconds = 0.2f;
constexpr float FullHealthOnScreen = 3;

// In a screen's tint, red is the lowest byte and 128 leaves a channel as it is.
std::int32_t ToTint(const Vec3& colour)
{
    const auto half = [](float channel) { return static_cast<std::uint32_t>(channel / 2) & 0x7F; };
    // LowHealthColour, 153, 39, 43, becomes 0xFF15134C.
    return 0xFF000000 | half(colour.z) << 16 | half(colour.y) << 8 | half(colour.x);
}
}

// Everything but the colour goes back to its default.
void HealthBar::Init(const char* screenName)
{
    *this = { .m_colour = m_colour, .m_pScreen = CeFrontEndMgr::FindScreen(screenName) };
    SetName("Boss Health");
}

void HealthBar::SetName(const char* textId)
{
    if (m_pScreen)
        CeFrontEndMgr::SetScreenString(m_pScreen, "Name", textId, true);
}

void HealthBar::SetValue(float value, float maximum)
{
    value = std::max(std::min(value, maximum), 0.0f);
    // A gain flashes just as a loss does.
    if (value != m_value)
        m_flash = 1;
    m_value = value;
    m_maximum = maximum;
}

void HealthBar::Update()
{
    if (!m_pScreen)
        return;
    if (!m_visible)
        return Close();
    if (!std::exchange(m_shown, true))
    {
        CeFrontEndMgr::DisplayScreen(m_pScreen, 0);
        // Values set while the bar was hidden must not make it flash as it appears.
        m_flash = 0;
    }
    if (m_maximum == 0)
        FATAL("We have a starting health of zero for a health bar, divide by zero!");

    const float share = std::clamp(m_value / m_maximum, 0.0f, 1.0f);
    Vec3 colour = share > 0.5f ? m_colour : LowHealthColour;
    if (m_flash > 0)
    {
        // The flash keeps its full strength until the time runs out: steps of 0.05 seconds make it
        // last four frames.
        m_flash = std::max(m_flash - g_gameClock.m_scaledStepSeconds / FlashSeconds, 0.0f);
        Approach(&colour, FlashColour, FlashShare);
    }
    CeFrontEndMgr::SetScreenFloat(m_pScreen, "Health", share * FullHealthOnScreen);
    CeFrontEndMgr::SetScreenInt(m_pScreen, "Tint", ToTint(colour));
}

void HealthBar::Close()
{
    if (std::exchange(m_shown, false))
        CeFrontEndMgr::CloseScreen(m_pScreen);
}

void UpdateHealthBars()
{
    for (const HealthBarSlot slot : { HEALTH_BAR_BOSS, HEALTH_BAR_FRIEND })
        CameraMgr::GetHealthBar(slot).Update();
}
