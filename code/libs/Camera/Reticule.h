#pragma once

#include "Base/Math.h"
#include "GameDB/EntityRef.h"

#include <cstdint>

struct GameEffect;

enum ReticuleState : std::int32_t
{
    RETICULE_TORPEX, // these five have the dot in their middle
    RETICULE_IGNIVEX,
    RETICULE_DISARMIS,
    RETICULE_BURSTIO,
    RETICULE_SAXIFEX,
    RETICULE_TARDIVIA,
    RETICULE_RELOAD,
    RETICULE_DOT,
    RETICULE_OFF_SCREEN,
    RETICULE_FORCED_WALK,
    RETICULE_HIDDEN,
};

// How the reticule is to look in one frame.
struct ReticuleLook
{
    std::uint32_t m_colour; // 0xRRGGBB
    float m_blend;          // of the effect: the spread, the reload or a count
    float m_smoothing;      // the share of the way to that blend which a frame goes
    float m_alphaAtFullBlend;
    float m_alphaLimit; // and the alpha at blend 0; both up to 255
};

// The mark that the hero aims with: for each state an effect that the location has under a fixed name, such
// as "FX_Reticule_Torpex". One that is missing shows nothing.
struct Reticule
{
    EntityRef<GameEffect> m_effects[RETICULE_HIDDEN + 1];
    ReticuleState m_state = RETICULE_HIDDEN;
    float m_blend = 0; // below 0: it takes the next one at once
    float m_fade = 0;  // 1 when a state begins, and falling
    float m_dotAlpha = 0;
    bool m_dotHidden = false;
    std::uint32_t m_colour = 0xFFFFFF;

    void Create();
    void Destroy();
    void SetState(ReticuleState state);
    // The effects are placed relative to the eye, so that their particles keep up with it.
    void UpdateEffects(const Matrix44& transform, const Vec3& eye, const ReticuleLook& look);
};
