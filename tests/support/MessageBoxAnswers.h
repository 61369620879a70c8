#pragma once

#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>
#include <windows.h>

// Answers the message boxes of this thread in turn and keeps what they said. A box without an answer left is
// cancelled, or closed with its only button.
class MessageBoxAnswers
{
public:
    explicit MessageBoxAnswers(std::vector<int> answers = {}) : m_answers(std::move(answers))
    {
        s_pCurrent = this;
        m_hook = SetWindowsHookExW(WH_CBT, Hook, nullptr, GetCurrentThreadId());
    }

    ~MessageBoxAnswers()
    {
        UnhookWindowsHookEx(m_hook);
        EXPECT_TRUE(m_answers.empty()) << "fewer message boxes than answers";
    }

    std::vector<std::wstring> m_texts;
    std::vector<std::wstring> m_captions;
    std::vector<HWND> m_owners;

private:
    // The timer runs out in the box's own message loop, when it has its texts.
    static LRESULT CALLBACK Hook(int code, WPARAM wParam, LPARAM lParam)
    {
        const HWND box = reinterpret_cast<HWND>(wParam);
        wchar_t name[16];
        if (code == HCBT_CREATEWND && GetClassNameW(box, name, ARRAYSIZE(name)) &&
            wcscmp(name, L"#32770") == 0 &&
            !(reinterpret_cast<const CBT_CREATEWNDW*>(lParam)->lpcs->style & WS_CHILD))
            SetTimer(box, 1, 0, Answer);
        return CallNextHookEx(nullptr, code, wParam, lParam);
    }

    static void CALLBACK Answer(HWND box, UINT, UINT_PTR timer, DWORD)
    {
        KillTimer(box, timer);
        wchar_t text[1024] = L"";
        GetDlgItemTextW(box, 0xFFFF, text, ARRAYSIZE(text));
        s_pCurrent->m_texts.emplace_back(text);
        GetWindowTextW(box, text, ARRAYSIZE(text));
        s_pCurrent->m_captions.emplace_back(text);
        s_pCurrent->m_owners.push_back(GetWindow(box, GW_OWNER));

        std::vector<int>& answers = s_pCurrent->m_answers;
        int answer = GetDlgItem(box, IDCANCEL) ? IDCANCEL : IDOK;
        if (!answers.empty())
        {
            answer = answers.front();
            answers.erase(answers.begin());
        }
        SendMessageW(box, WM_COMMAND, answer, 0);
    }

    static inline MessageBoxAnswers* s_pCurrent;

    std::vector<int> m_answers;
    HHOOK m_hook;
};
