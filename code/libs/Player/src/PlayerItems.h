#pragma once

#include "Spells/SpellType.h"

struct Hero;

// What the things that the hero has picked up do for him.
namespace PlayerItems
{
void OnSpellCast(Hero& hero, SpellType type); // a thrown potion is used up
void UpdateTimedMode(Hero& hero);

// The symbols, papers and broadcasts that he has found, among the variables of the save file.
void WriteCollection(const Hero& hero);
void ReadCollection(Hero& hero);
}
