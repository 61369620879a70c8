#pragma once

#include <span>

struct CeScreen;

// What the menus share. Screens and movies that the data lacks are passed over.

enum ScreenPriority
{
    PRIORITY_MENU = 0,
    PRIORITY_NAME_ENTRY = 10,
    PRIORITY_PAGE = 102,
    PRIORITY_TOPMOST = 1000,
};

CeScreen* DisplayNamedScreen(const char* name, int priority, bool alternativeIntro = false); // may be null
void CloseNamedScreen(const char* name);
void PlayNamedMovie(const char* name, CeScreen* owner = nullptr); // once
// The movie that is named after its screen.
void PlayMovieOfScreen(CeScreen* screen, const char* suffix);

// How far the world behind a menu is blurred and graded, from 0 to 1. It gets there in real time.
void BlendMenuLook(float target);

// A word that screens send as the data of an event.
struct MenuCommand
{
    const char* m_pName;
    void (*m_pfnRun)(CeScreen* screen);
};
// False for null and for an unknown name. Case counts.
bool RunMenuCommand(std::span<const MenuCommand> commands, const char* name, CeScreen* screen);

// What follows the prefix; null when the text is null or begins otherwise.
const char* GetTextAfter(const char* prefix, const char* text);
// Copies what stands before the next semicolon, and moves the text past that. A field that does not fit is
// logged, and comes out empty like a missing one.
void TakeField(const char** text, std::span<char> out);
