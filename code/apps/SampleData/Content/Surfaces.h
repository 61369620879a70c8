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
float GetNoise(int x, int y);                    // from 0 to 1, the same in every build
float GetClouds(float x, float y, int seed = 0); // from 0 to 1; they repeat after 2 in both directions
std::uint32_t MakeTexel(const Vec3& colour, float brightness = 1); // opaque; what lies beyond 0 to 1 is cut

// A texture of that colour, and "<name>_relief" beside it. The height is 1, and less in joints, which have a
// colour of their own.
inline constexpr int ReliefSize = 128;
using HeightFunction = float (*)(int x, int y);
void AddRelief(PackWriter& pack, const std::string& name, HeightFunction height, const Vec3& colour,
               const Vec3& joint);
