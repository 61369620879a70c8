#pragma once

struct SpellLoadout;

// The hero's choice of a spell, by keys, wheel and pad.
class SpellSelect
{
public:
    static void Update(SpellLoadout* loadout);
};
