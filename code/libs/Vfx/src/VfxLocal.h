#pragma once

#include "Pfx/Pfx.h"
#include "Vfx/VfxEffectHandle.h"
#include "Vfx/VfxMgr.h"

struct PfxVBEffect;

// The parts of the effect manager.

namespace VfxCommands
{
void Init();
void Term();
void ProcessCommands();
// Follows its bone and answers its owner's requests.
void UpdateEffectHandle(VfxEffectHandle* handle, const PfxClocks& time);
}

namespace VfxLists
{
void Init();
void Term();
// Files an effect's draws. The index tells the effects of a frame apart.
void Add(const VfxEffectHandle& handle, int effectIndex, int resolutionMode);
}

// The callbacks of the particle system.
namespace VfxLights
{
void* CreateEffectLight(const PfxLightDefinition& source, MemHeapId heap);
void DestroyEffectLight(void* handle, const PfxLightDefinition& source);
void UpdateEffectLight(void* handle, void* owner, const PfxLightDefinition& source,
                       const PfxLightParams* params);
}
