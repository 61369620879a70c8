#pragma once

#include "SampleData/Formats/EffectData.h"

// A white texture, as dense as the function says for x and y from -1 to 1.
void AddShape(PackWriter& pack, const char* name, int size, float (*density)(float x, float y));

// Layers that many effects have. They stay behind in the world, and lack only their births and lives.
EffectData::Layer& AddSmoke(EffectData& effect, std::uint32_t colour);
EffectData::Layer& AddSparks(EffectData& effect);
EffectData::Layer& AddFire(EffectData& effect);

// A band of the effect's tint behind something that flies, which narrows to nothing in its life.
EffectData::Layer& AddTrail(EffectData& effect, float width, float life);
