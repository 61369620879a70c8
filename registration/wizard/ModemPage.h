#pragma once

#include "registration/controls/GVRegPage.h"

// MODEMPAGE: asks for what a registration by modem needs.
class ModemPage : public GVRegPage
{
public:
    using GVRegPage::GVRegPage;

    // The numbers to dial: from the first location of the page's list, and from all others.
    void SetNumbers(const std::wstring& first, const std::wstring& second);

    // Shows, hides and fills the controls as the choices on the page want it.
    void Update();

    void Notify(GVWind& sender, int code, LPARAM argument) override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void UpdateNumber();
    void UpdateModem(bool isChosen);

    std::wstring m_first;
    std::wstring m_second;
};
