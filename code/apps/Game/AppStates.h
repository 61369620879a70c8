#pragma once

// The chain of states that leads from start-up through the front end into the game and back.
namespace AppStates
{
void LoadAudioData(); // the first
bool IsInMainMenu();  // and no message lies over it

// The pad that the player plays with: -1 until there is one.
int GetActivePad();
// Pushed when the main menu comes back: pad 0 is the active one again.
void ResetActivePad();
}
