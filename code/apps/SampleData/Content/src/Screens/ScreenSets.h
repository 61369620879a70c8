#pragma once

class FrontEndPackage;
class PackWriter;
class Page;

// The parts of AddFrontEnd.
void AddMainMenus(FrontEndPackage& package);
void AddExtras(FrontEndPackage& package);
void AddChallengePages(FrontEndPackage& package);
void AddOptionPages(FrontEndPackage& package);
void AddPausePages(FrontEndPackage& package);
void AddSystemScreens(FrontEndPackage& package);
void AddOverlays(FrontEndPackage& package);
void AddStoryMovies(FrontEndPackage& package);
void AddTexts(PackWriter& pack);

// What each key or button does in play, with room for one row below.
Page MakeControlsPage(FrontEndPackage& package, const char* name);
