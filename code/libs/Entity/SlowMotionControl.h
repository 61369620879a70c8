#pragma once

#include "Entity/LookControl.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedData.h"

struct Vignette;

// Slows the game's clock while it is active, with grain, blur and a vignette. SlowMotionControlMgr steps it.
// Its times are unscaled seconds.
struct SlowMotionControl : LookControl
{
    static constexpr int Kind = KIND_SLOW_MOTION_CONTROL;

    NameKey m_vignetteName;
    EntityRef<Vignette> m_vignette;

    float m_oneShotDuration; // 0: until it is deactivated
    float m_timeFactor;
    float m_timeIn;
    float m_timeOut;
    float m_filmGrainAmount; // 0 leaves the grain alone
    float m_blurAmount;
    std::int32_t m_priority;
    bool m_fadeVignette;
    bool m_animateVignetteRadii;
    bool m_enableMotionBlur;
    bool m_drivenDirectly; // by a movie, which writes the next
    float m_directScale = 1;

    float m_startTime;
    State m_steppedState = State::Off; // in the last step

    static bool Create(const NamedData* node, GDBHandle* out);

    // For the manager.
    void Step();
    void RequestTimeScale(float blendTime) const;
};
