#include "registration/controls/GVControl.h"

#include <cwchar>
#include <utility>

int GVControl::SetState(int state)
{
    Broadcast(Notification::StateChanged, state);
    return std::exchange(m_state, state);
}

void GVControl::SetStateFromText(const std::wstring& text)
{
    SetState(static_cast<int>(std::wcstol(text.c_str(), nullptr, 10)));
}

void GVControl::SetTextAndRedraw(const std::wstring& text)
{
    if (GetFlags() & IsStateControl)
        SetState(text.starts_with(L'1') || text.starts_with(L'T'));
    else
        GVWind::SetTextAndRedraw(text);
}

std::wstring GVControl::GetValue() const
{
    const bool isOff = (GetFlags() & IsStateControl) && m_state == 0;
    return isOff ? std::wstring() : GVWind::GetValue();
}

GVWind::ValueAndAlt GVControl::GetValueAndAlt()
{
    const bool isOff = (GetFlags() & IsStateControl) && m_state == 0;
    return isOff ? ValueAndAlt() : GVWind::GetValueAndAlt();
}
