#pragma once

struct CeScreen;

// Shows the characters whose cards the player has found, one after the other on a turn-table: ten friends and
// ten foes. A black screen hides each change.
class CharacterViewer
{
public:
    static void Open(CeScreen* screen);
    static void SetSide(bool allies);
    static void SwitchSides();
    static void OnBlackOut(); // the screen is black now
    static void GoBack();
    static void Leave(); // and return to the front end
};
