/*
 * Gives the menus their shared helpers: they look up screens and movies by name for CeFrontEndMgr,
 * run the command that matches an event's word, and cut fields out of event text.
 */
#include "MenuTools.h"

#include "Base/Log.h"
#include "GameSys/GameTimer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeScreen.h"
#include "gfx/GfxLUT.h"

#include <cstdio>
#include <cstring>

CeScreen* DisplayNamedScreen(const char* name, int priority, bool alternativeIntro)
{
    CeScreen* const screen = CeFrontEndMgr::FindScreen(name);
    CeFrontEndMgr::DisplayScreen(screen, priority, alternativeIntro);
    return screen;
}

void CloseNamedScreen(const char* name)
{
    CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(name));
}

void PlayNamedMovie(const char* name, CeScreen* owner)
{
    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie(name), CE_PLAY_ONCE, 0, false, owner);
}

void PlayMovieOfScreen(CeScreen* screen, const char* suffix)
{
    if (!screen)
        return;
    char name[256];
    // A screen named "X" with the suffix "_BCKMOV" plays the movie "X_BCKMOV".
    snprintf(name, sizeof name, "%s%s", screen->GetName(), suffix);
    PlayNamedMovie(name, screen);
}

void BlendMenuLook(float target)
{
    GfxLUT::SetBlendTarget(target, g_realTimeClock.m_totalSeconds);
}

bool RunMenuCommand(std::span<const MenuCommand> commands, const char* name, CeScreen* screen)
{
    for (const MenuCommand& command : commands)
        if (name && strcmp(name, command.m_pName) == 0)
        {
            command.m_pfnRun(screen);
            return true;
        }
    return false;
}

const char* GetTextAfter(const char* prefix, const char* text)
{
    const std::size_t length = strlen(prefix);
    return text && strncmp(text, prefix, length) == 0 ? text + length : nullptr;
}

void TakeField(const char** text, std::span<char> out)
{
    const int length = static_cast<int>(strcspn(*text, ";"));
    // Strictly less, to leave room for the terminator: an array of 64 takes at most 63 characters.
    const bool fits = length < std::ssize(out);
    if (!fits)
        LogHook("The name \"%.*s\" is too long\n", length, *text);
    // With "a;b" the field is "a" and the text moves on to "b". The last field has no semicolon,
    // so the text then stops at its terminator and a further call yields an empty field.
    snprintf(out.data(), out.size(), "%.*s", fits ? length : 0, *text);
    *text += length + ((*text)[length] == ';');
}
