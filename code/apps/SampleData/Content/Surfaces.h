#pragma once

#include "SampleData/Formats/MeshData.h"

#include <cstdint>
#include <string>

class PackWriter;

// What things are made of, for the materials of meshes. Each pack needs its own, once.
//
// "tiles", "bricks", "planks", "stone", "cobbles" and "slates" have a relief, "metal" mirrors the sky,
// "cloth", "skin" and "banner" are plain, "glow" needs no light, "bars" can be seen through, and "water" goes
// with its mesh's flags.
void AddSurfaces(PackWriter& pack);
MaterialData MakeMaterial(const std::string& surface);

// For painting.
float GetNoise(int x, int y);                                      // from 0 to 1, the same in every build
std::uint32_t MakeTexel(const Vec3& colour, float brightness = 1); // opaque; what lies beyond 0 to 1 is cut
