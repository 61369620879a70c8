#pragma once

#include <string>

class PackWriter;

// The layer set "soldier/layers", and all that it plays; once in a pack.
void AddSoldierMoves(PackWriter& pack, const std::string& skeleton);
