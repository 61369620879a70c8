#pragma once

struct SpellLoadout;

// How the player chooses among his spells, and the two screens that show the choice. Without those screens in
// the data he chooses all the same. Main thread only.
class SpellSelect
{
public:
    static void Update(SpellLoadout* loadout); // reads the input, in each frame in which he may cast

    static void ShowScreen(const SpellLoadout* loadout);  // for a moment
    static void ExpireScreen();                           // in each frame of the game
    static void CloseRadialScreen(SpellLoadout* loadout); // selects its choice; nothing unless it is open
    static void CloseScreen();                            // both, without selecting
};
