#pragma once

#include <string>

class PackWriter;

// The layer set "villain/layers", and all that it plays: every state that a mode of a boss asks for. Once in
// a pack.
void AddVillainMoves(PackWriter& pack, const std::string& skeleton);
