#pragma once

class LevelData;
class PackWriter;

// The spells of the sample game: the descriptors of the hero ("Torpex_Aldren") and of all others who cast,
// with what they look and sound like. Once for each location; AddPlayer does it.
void AddSpells(PackWriter& pack, LevelData& level);
