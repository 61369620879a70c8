#pragma once

class LevelData;
class PackWriter;

// The face of the game, in English, for the pack that stays loaded: screens, pictures, fonts and texts. A new
// screen is a few lines in src/Screens (see Page.h there); a new text is a row in src/Screens/Texts.cpp.
void AddFrontEnd(PackWriter& pack);

// What the menus read of the missions and of the things to find.
void AddMenuRecords(LevelData& globals);
