#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct VfxEffectHandle;

// A placed effect with its sound.
struct GameEffect
{
    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    VfxEffectHandle* m_pEffect; // null when its definition is missing
    Vec3 m_scale;
    std::uint32_t m_state; // bit 0 playing, bit 1 started

    bool Start(); // false without an effect
    void Stop(bool holdOff);
    bool IsPlaying() const;
    void SetTransform(const Matrix44& matrix); // turned half round: effects face the other way
    void ApplyScale();
};
