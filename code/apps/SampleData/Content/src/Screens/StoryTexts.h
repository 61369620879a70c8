#pragma once

#include "SampleData/Formats/FontData.h"

#include <vector>

// What the scripts of the other chapters say.
std::vector<StringData> GetStoryTexts();
