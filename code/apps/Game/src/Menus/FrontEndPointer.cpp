#include "Game/FrontEndPointer.h"

#include "GameSys/Input.h"
#include "MenuTools.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <utility>

namespace
{
// From 0 to 1, over the window.
struct Place
{
    float x;
    float y;

    bool operator==(const Place&) const = default;
};

bool s_isAllowed;
CeScreen* s_pScreen;
Place s_lastPlace = { -1000, -1000 };

bool IsWanted()
{
    // Any pause has the menus' context, also the one after a defeat, where there is nothing to point at.
    if (!s_isAllowed || Input::GetContext() != INPUT_CONTEXT_MENU || !CeFrontEndMgr::FindTopInputScreen())
        return false;
    // Elsewhere only its buttons make the mouse the device in use; here nobody would click without a pointer.
    if (Input::GetActionAxis(ACTION_MENU_MOUSE_X) != 0 || Input::GetActionAxis(ACTION_MENU_MOUSE_Y) != 0)
        Input::SetLastDevice(InputDevice::KeyboardAndMouse);
    return Input::GetLastDevice() == InputDevice::KeyboardAndMouse;
}

Place GetCursorPlace()
{
    RECT client = {};
    GetClientRect(Gfx::GetWindow(), &client);
    const POINT cursor = Input::GetCursorPosition();
    const auto getShare = [](LONG position, LONG size)
    { return std::clamp(static_cast<float>(position) / static_cast<float>(std::max(size, 1L)), 0.0f, 1.0f); };
    return { getShare(cursor.x, client.right), getShare(cursor.y, client.bottom) };
}
}

void FrontEndPointer::Allow(bool allowed)
{
    s_isAllowed = allowed;
}

void FrontEndPointer::Update()
{
    const bool clicked = Input::IsActionPressed(ACTION_MENU_CLICK);
    if (!IsWanted())
        return CeFrontEndMgr::CloseScreen(std::exchange(s_pScreen, nullptr));
    if (!s_pScreen)
        s_pScreen = DisplayNamedScreen("FE_POINTER_SCN", PRIORITY_TOPMOST);
    if (!s_pScreen || !Input::IsMouseAvailable())
        return;

    const Place place = GetCursorPlace();
    const bool moved = std::exchange(s_lastPlace, place) != place;
    const float y = 16.0f / 9 / Gfx::GetAspectRatio() * (place.y - 0.5f) + 0.5f; // screens are made for 16:9
    CeFrontEndMgr::PointerHitTest(place.x, y, clicked, moved);
    CeFrontEndMgr::SetScreenFloat(s_pScreen, "PosX", place.x - 0.5f);
    CeFrontEndMgr::SetScreenFloat(s_pScreen, "PosY", y - 0.5f);
}

void FrontEndPointer::Forget()
{
    s_pScreen = nullptr;
}
