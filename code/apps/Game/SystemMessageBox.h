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
    const char* m_pAnswerText;

    void Show(); // it stays down when the data has no screen for it
    // Also waits for the answer, over the boxes that are up; it must last until then. A ninth stays down.
    void ShowAndTrack();

    static void OnEvent(const char* answer, CeScreen* screen);
};

class MessageBoxes
{
public:
    static void Init();
    static void Reset(); // their screens went with the others: all are down, without an answer
};
