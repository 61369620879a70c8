#pragma once

class PackWriter;

// A location with one of each thing that the renderer treats in a way of its own: every kind of light, water,
// a mirror, bars, effects and a skinned figure at (0, 0, -5).
void AddHall(PackWriter& pack);
