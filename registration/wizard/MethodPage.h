#pragma once

#include "registration/controls/GVRegPage.h"

// METHODPAGE: asks how to register.
class MethodPage : public GVRegPage
{
public:
    using GVRegPage::GVRegPage;

    // An address to register on the web; up to five, further ones are ignored.
    bool AddProgram(const std::wstring& address); // false: there are five already

    // ";RPC", ";WEB", ";EMR", ";MDR", ";FMR" or ";BRR".
    const std::wstring& GetMethodCode() const { return m_method; }

    // Takes over the user's choice in the group "-RMT".
    void UpdateMethod();

    void Notify(GVWind& sender, int code, LPARAM argument) override;

private:
    void RunProgram();

    std::vector<std::wstring> m_programs;
    std::wstring m_method = L";WEB";
};
