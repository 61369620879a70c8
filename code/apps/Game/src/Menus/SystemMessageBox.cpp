/*
 * Puts messages on front-end screens and keeps the open ones in a stack, of which the top one is
 * seen. ShowAndTrack displays a box and pushes it. When its screen fires an event, OnEvent pops
 * it, stores the answer and shows the box beneath again. Whoever asked polls m_isUp and then reads
 * m_answer.
 */
#include "Game/SystemMessageBox.h"

#include "Base/Log.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr int MaxBoxes = 8;

SystemMessageBox* s_boxes[MaxBoxes]; // the last one is seen
int s_count;

bool TakesNoInput(const SystemMessageBox& box)
{
    // As first answer, this word is a marker and no text: it picks a screen of its own, and
    // WriteTexts leaves Answer1 alone.
    return box.m_pAnswer1 && strcmp(box.m_pAnswer1, "NOINPUT") == 0;
}

const char* GetScreenName(const SystemMessageBox& box)
{
    if (!box.m_pAnswer1)
        return "SystemMessageScreen";
    if (TakesNoInput(box))
        return "MSGBOXSCN_NOINPUT";
    return box.m_pAnswer2 ? "MSGBOX_SCN_2" : "MSGBOXSCN_SINGLEINPUT";
}

void WriteTexts(const SystemMessageBox& box)
{
    const auto write = [&](const char* variable, const char* text)
    { CeFrontEndMgr::SetScreenString(box.m_pScreen, variable, text, true); };
    // Without a message the header moves down into Desc and Head stays blank.
    const bool hasMessage = box.m_pMessage && *box.m_pMessage;
    write("Head", hasMessage ? box.m_pHeader : "");
    write("Desc", hasMessage ? box.m_pMessage : box.m_pHeader);
    if (box.m_pAnswer1 && !TakesNoInput(box))
        write("Answer1", box.m_pAnswer1);
    if (box.m_pAnswer2)
        write("Answer2", box.m_pAnswer2);
    write("Message", hasMessage ? box.m_pMessage : "");
    write("Message2", "");
}
}

void SystemMessageBox::Show()
{
    m_answer = 0;
    m_pAnswerText = nullptr;
    m_pScreen = CeFrontEndMgr::FindScreen(GetScreenName(*this));
    WriteTexts(*this);
    m_isUp = CeFrontEndMgr::DisplayScreen(m_pScreen, m_priority);
}

void SystemMessageBox::ShowAndTrack()
{
    // A box that is shown again moves to the top; were it listed twice, one answer would leave a
    // stale entry behind.
    s_count = static_cast<int>(std::remove(s_boxes, s_boxes + s_count, this) - s_boxes);
    if (s_count == MaxBoxes)
    {
        m_isUp = false;
        return LogHook("The message %s is not shown: %d boxes are open\n", m_pHeader, MaxBoxes);
    }
    Show();
    if (m_isUp)
        s_boxes[s_count++] = this;
}

void SystemMessageBox::OnEvent(const char* answer, CeScreen* screen)
{
    // Only the screen of the top box may answer.
    if (s_count == 0 || s_boxes[s_count - 1]->m_pScreen != screen)
        return;
    SystemMessageBox& box = *s_boxes[--s_count];
    box.m_isUp = false;
    box.m_pAnswerText = answer;
    if (answer && strcmp(answer, "Yes") == 0)
        box.m_answer = 1;
    else if (answer && strcmp(answer, "No") == 0)
        box.m_answer = 2;
    if (s_count > 0)
        s_boxes[s_count - 1]->Show();
}

void MessageBoxes::Init()
{
    s_count = 0;
    for (const char* event : { "MessageBox", "MessageBoxScreen2", "MessageBoxScreen3" })
        GameEventManager::Register(event, SystemMessageBox::OnEvent);
}

void MessageBoxes::Reset()
{
    // Those who wait on m_isUp go on, with m_answer still 0.
    while (s_count > 0)
        s_boxes[--s_count]->m_isUp = false;
}
