/*
 * Takes the front end's location from entry to exit. ShowLocation clears old requests, asks for
 * the location if need be, then sets up entities, effects and music; UpdateMainMenu does one
 * update; LeaveLocation unloads the location and then the music bank that ShowLocation loaded.
 */
#include "Game/FrontEnd.h"

#include "Entity/EntityMgr.h"
#include "Game/FrontEndPointer.h"
#include "Game/Game.h"
#include "Game/KeyBindings.h"
#include "Game/Language.h"
#include "Game/TextMenus.h"
#include "GameAudio/FEMusic.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"

#include <cstdio>
#include <cstring>

FrontEndFlow g_frontEndFlow;

void FrontEnd::RegisterMenus()
{
    g_frontEndFlow = {};
}

void FrontEnd::ShowLocation()
{
    g_frontEndFlow.m_leave = g_frontEndFlow.m_quit = false;
    g_missionRequests.m_endOfGame = false;
    char name[64];
    // The language is part of the name, so after a change of language the comparison below fails
    // and the other location is requested.
    snprintf(name, sizeof name, "frontend~frontendlocation_%s", GetCurrentLanguage());
    if (strcmp(LevelMgr::GetLocationName(), name) != 0)
        GameLoad::RequestFrontEndLocation(name);
    VideoPlayerAudioTable::Load(LevelMgr::FindActiveNamedData("CutsceneAudioLookup"));
    EntityMgr::Init();
    LevelMgr::CreateFrontEndEffects();
    FrontEndPointer::Forget();
    FEMusic::LoadBank();
}

void FrontEnd::UpdateMainMenu()
{
    KeyBindings::Update();
    FEMusic::Start();
    VideoPlayer::Update(false);
    TextMenus::UpdateMainMenu();
}

void FrontEnd::LeaveLocation()
{
    LevelMgr::UnloadFrontEndLocation();
    GameLoad::CheckLocationHeaps();
    FEMusic::UnloadBank();
}

void FrontEnd::SetReturnScreen(const char*, bool) {}
