#pragma once

#include "registration/controls/GVRegPage.h"
#include "registration/controls/ScriptDefaults.h"

#include <gtest/gtest.h>

// A wizard window with one page, for controls that are made of lines of a page script.
class TestPage : public testing::Test
{
protected:
    TestPage() : m_page(*Make<GVRegPage>(L"PAGE 0 0 580 480 0 Title", m_wizard)) {}
    ~TestPage() override { g_scriptDefaults = {}; }

    // What follows the keyword.
    template<class Control, class... More>
    Control* Make(const std::wstring& line, GVWind& parent, const More&... more)
    {
        GVStrStream stream(line);
        return new Control(stream, parent, more...);
    }

    static void Click(const GVWind& control) { SendMessageW(control.GetHandle(), BM_CLICK, 0, 0); }

    static void Type(const GVWind& control, const std::wstring& text)
    {
        for (const wchar_t c : text)
            SendMessageW(control.GetHandle(), WM_CHAR, c, 1);
    }

    class Wizard : public Dialog, public GVWind
    {
    public:
        Wizard()
        {
            Create(DialogTemplate(L"Wizard", 300, 200), nullptr);
            SetWindow(*this);
            ShowWindow(Handle(), SW_SHOWNOACTIVATE); // other tests need the foreground
        }

        void Notify(GVWind& sender, int code, LPARAM) override
        {
            m_log += sender.GetTag().Text() + L' ' + std::to_wstring(code) + L' ';
        }

        std::wstring m_log; // who told what
    };

    // The log since the last call.
    std::wstring TakeLog() { return std::exchange(m_wizard.m_log, {}); }

    Wizard m_wizard;
    GVRegPage& m_page;
};
