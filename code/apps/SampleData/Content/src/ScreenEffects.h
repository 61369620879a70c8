#pragma once

class LevelData;
class PackWriter;

// The effects that the game keeps before the camera, under the names by which it looks for them.

void AddReticules(PackWriter& pack, LevelData& level);     // and the mark of the lock-on
void AddDamageEffects(PackWriter& pack, LevelData& level); // the red border, and the pointer to an attacker
