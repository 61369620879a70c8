// Bodies for what others call already, until the settings, menus and messages are here.
#include "Game/AutosaveScreen.h"
#include "Game/FrontEndGameBindings.h"
#include "Game/FrontEndPointer.h"
#include "Game/Game.h"
#include "Game/GameMenus.h"
#include "Game/GameSettings.h"
#include "Game/KeyBindings.h"
#include "Game/MissionLogScreen.h"
#include "Game/NewsScreen.h"
#include "Game/SystemMessageBox.h"

#include <cstring>

void GameMenus::OnPauseMenu(const char* data, CeScreen*)
{
    if (strcmp(data, "Resume") == 0)
        Game::SetState(GAME_PLAYING);
    else if (strcmp(data, "ChangeSpeakerMode") == 0)
        g_gameSettings.m_speakerMode = (g_gameSettings.m_speakerMode + 1) % 3;
    else if (strcmp(data, "SaveGameSetting") == 0)
        g_gameSettings.ApplyAndSave();
    else if (strcmp(data, "Quit") == 0)
        Game::ReturnToFrontEnd();
}
void GameMenus::OnGameMenu(const char*, CeScreen*) {}
void GameMenus::OnContinueLastSave(const char*, CeScreen*) {}

void FrontEndGameBindings::RegisterCommands() {}
void FrontEndPointer::Update() {}
void FrontEndPointer::Forget() {}
void KeyBindings::OnEvent(const char*, CeScreen*) {}
void KeyBindings::Update() {}

void AutosaveScreen::Start(float) {}
void AutosaveScreen::Show() {}
void AutosaveScreen::Hide() {}
bool AutosaveScreen::IsOver(float)
{
    return false;
}

void SystemMessageBox::Show()
{
    m_isUp = true;
    m_answer = 0;
}
void SystemMessageBox::ShowAndTrack()
{
    Show();
}
void MessageBoxes::Init() {}

void MissionLogScreen::Open() {}
void MissionLogScreen::Close() {}
MissionLogScreen::Result MissionLogScreen::GetResult()
{
    return CANCELLED;
}
int MissionLogScreen::GetChosenMission()
{
    return 0;
}

void NewsScreen::Open(bool) {}
void NewsScreen::Update() {}
void NewsScreen::Close() {}
void RadioScreen::Open() {}
void RadioScreen::Update() {}
void RadioScreen::Close() {}
