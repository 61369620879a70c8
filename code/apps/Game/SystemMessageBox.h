#pragma once

#include <cstdint>

struct CeScreen;

// A message that its owner fills in and polls. Texts are ids.
struct SystemMessageBox
{
    const char* m_pHeader;
    const char* m_pMessage;
    const char* m_pAnswer1; // null: none
    const char* m_pAnswer2;
    std::int32_t m_priority;

    CeScreen* m_pScreen;
    bool m_isUp;
    std::int32_t m_answer; // 1 or 2 once answered

    void Show();
    void ShowAndTrack();
};

class MessageBoxes
{
public:
    static void Init();
};
