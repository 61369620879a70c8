#pragma once

class PackWriter;

// The sample locations, each with its mission.
void AddHall(PackWriter& pack);
void AddCourtyard(PackWriter& pack);
