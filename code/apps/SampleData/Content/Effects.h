#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

class PackWriter;

// The effects of the sample game, with their shaders and textures. Each pack needs its own, and the
// surfaces (Surfaces.h).
//
// Without end: "torch", "bonfire", "smoke", "bolt" (move it: it draws a trail), "shield" and "flare"; bolt
// and shield take the effect's tint. Once: "sparks", "dust", "collapse" (of a wall along x), "blast" and
// "scorch", a mark that lies across its y axis.
//
// For effects of one's own there are the textures "fx_glow", "fx_spark", "fx_band" (soft along its length),
// "fx_ring", "fx_puffs" (a flipbook of 2 x 2), "fx_veins", "fx_soot" and "fx_ripple" (which warps).
void AddEffects(PackWriter& pack);

// Level data that describes an effect, for whoever names it. It is off until it is started.
LevelData::Node& DefineEffect(LevelData& level, const std::string& name, const std::string& effect,
                              bool playsOnce = false, std::uint32_t tint = 0xFFFFFFFF);
// An effect that plays there from the start.
LevelData::Node& PlaceEffect(LevelData& level, const std::string& name, const std::string& effect,
                             const Vec3& position, std::uint32_t tint = 0xFFFFFFFF);

// A burning torch on a pole, which stands on its position.
void AddTorch(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position);

// What spells, footsteps and props raise from "COL_Stone", "COL_Wood" and "COL_Metal".
void AddImpactTable(PackWriter& pack, LevelData& level);
