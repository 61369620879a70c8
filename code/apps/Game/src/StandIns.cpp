// Bodies for what others call already, until the front end is here.
#include "Game/AutosaveScreen.h"
#include "Game/FrontEndPointer.h"
#include "Game/Jukebox.h"
#include "Game/KeyBindings.h"
#include "Game/MissionLogScreen.h"
#include "Game/NewsScreen.h"
#include "Game/SystemMessageBox.h"

void FrontEndPointer::Update() {}
void FrontEndPointer::Forget() {}
void KeyBindings::OnEvent(const char*, CeScreen*) {}
void KeyBindings::Update() {}

void AutosaveScreen::Start(float) {}
void AutosaveScreen::Show() {}
void AutosaveScreen::Hide() {}
// With this answer RunMainLoopFrame does not come to call Hide.
bool AutosaveScreen::IsOver(float)
{
    return false;
}

// The box is up without a screen: m_pScreen is left as it was. TextMenus::UpdateMessageBox draws
// boxes that have none and writes their answer.
void SystemMessageBox::Show()
{
    m_isUp = true;
    m_answer = 0;
}
void SystemMessageBox::ShowAndTrack()
{
    // No stack is kept here, so a second box does not cover the first; each is up until it is
    // answered.
    Show();
}
void MessageBoxes::Init() {}

void MissionLogScreen::Open() {}
void MissionLogScreen::Close() {}
MissionLogScreen::Result MissionLogScreen::GetResult()
{
    // Whoever waits for a choice is told at once that there is none.
    return CANCELLED;
}
int MissionLogScreen::GetChosenMission()
{
    return 0;
}

void Jukebox::CollectTracks() {}
bool Jukebox::IsCollected(int)
{
    return false;
}
void Jukebox::SetOpen(bool) {}
void Jukebox::PlayTrack(int) {}
void Jukebox::ResumeFrontEndMusic() {}

void NewsScreen::Open(bool) {}
void NewsScreen::Update() {}
void NewsScreen::Close() {}
void RadioScreen::Open() {}
void RadioScreen::Update() {}
void RadioScreen::Close() {}
