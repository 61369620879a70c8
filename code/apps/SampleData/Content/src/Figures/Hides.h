#pragma once

#include "SampleData/Formats/MeshData.h"

#include <string>

// What creatures are covered with, by the names that Sculpture has. The pack gets its textures and shaders
// once, and must have the surfaces.
MaterialData MakeHide(PackWriter& pack, const std::string& hide);
