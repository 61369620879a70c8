#pragma once

#include "SampleData/Content/Person.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

// Someone to be played: the figure, the node that makes it once it is given a "Creation", and, once in a
// pack, the move trees and effects that all heroes share. The pack must have the surfaces.
LevelData::Node& DefineHero(PackWriter& pack, LevelData& level, const std::string& name,
                            const PersonLook& look = {});
