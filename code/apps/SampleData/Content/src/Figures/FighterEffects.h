#pragma once

class LevelData;
class PackWriter;

// What soldiers and bosses look up by name in a location when they dash, warn and are cursed; once in a pack.
void AddFighterEffects(PackWriter& pack, LevelData& level);
