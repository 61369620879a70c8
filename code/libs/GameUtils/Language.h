#pragma once

// The game's languages, by code ("eng_gb"). A code is known by its address: pass on those that the functions
// here return.

// What the installer chose; English without it.
const char* GetGameLocale();

// Makes a language current whose front-end data is there: the wanted one, or else the first of the others.
// False, and nothing changed, when there is none at all.
bool SelectLanguage(const char* code);
const char* GetCurrentLanguage(); // null when no language has data
bool HasFrontEndLocation(const char* code);

// The game's name for the window and the save folder; null for a code from elsewhere.
const wchar_t* GetLocalizedTitle(const char* code);
