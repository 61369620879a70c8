/*
 * Draws the aiming reticule as one game effect for each state, with a dot beside some of them.
 * Create finds the effects, SetState swaps the one that plays and restarts its fade, and
 * UpdateEffects then places, blends and tints it. The fade, blend and dot opacity carry over from
 * frame to frame.
 */
#include "Camera/Reticule.h"

#include "Camera/src/CameraMath.h"
#include "Entity/GameEffect.h"
#include "Vfx/VfxMgr.h"

#include <algorithm>
#include <iterator>

namespace
{
// Indexed by ReticuleState, so the order must match; the assertion below checks only the number.
constexpr const char* EffectNames[] = {
    "FX_Reticule_Torpex",    "FX_Reticule_Ignivex",     "FX_Reticule_Disarmis", "FX_Reticule_Burstio",
    "FX_Reticule_Saxifex",   "FX_Reticule_Tardivia",    "FX_Reticule_Reload",   "FX_Reticule_Dot",
    "FX_Reticule_OffScreen", "FX_Reticule_Forced_Walk",
};
static_assert(std::size(EffectNames) == RETICULE_HIDDEN);

constexpr float FadeKept = 0.3f; // in a frame
// The dot shows while the spread is all but the least.
constexpr float DotShowsBelow = 0.04f;
constexpr float DotHidesAbove = 0.07f;
constexpr float DotFadeShare = 0.3f;

void Show(const EntityRef<GameEffect>& reference, bool show)
{
    GameEffect* const effect = reference.Get();
    if (effect && show)
    {
        effect->KeepUpWithCamera();
        effect->Start();
    }
    else if (effect)
        effect->Recreate();
}

void Draw(GameEffect& effect, const Matrix44& transform, const Vec3& eye, float blend, float alpha,
          std::uint32_t colour)
{
    if (effect.m_pEffect)
        VfxMgr::SetEffectTarget(effect.m_pEffect, eye);
    effect.SetTransform(transform);
    effect.SetBlend(blend);
    effect.SetTint(static_cast<std::uint32_t>(std::clamp(alpha, 0.0f, 255.0f)) << 24 | colour);
}
}

void Reticule::Create()
{
    *this = {};
    for (int state = 0; state < RETICULE_HIDDEN; ++state)
        m_effects[state] = EntityRef<GameEffect>::Find(EffectNames[state]);
}

void Reticule::Destroy()
{
    // The effects are stopped first, as the reset drops the references to them.
    for (const EntityRef<GameEffect>& effect : m_effects)
        Show(effect, false);
    *this = {};
}

void Reticule::SetState(ReticuleState state)
{
    // Callers may set the same state every frame without restarting the fade.
    if (state == m_state)
        return;
    Show(m_effects[m_state], false);
    Show(m_effects[state], true);
    Show(m_effects[RETICULE_DOT], state < RETICULE_TARDIVIA);
    m_state = state;
    m_fade = 1;
    // Below zero means no blend yet, so the first update takes the new one whole.
    m_blend = -1;
}

void Reticule::UpdateEffects(const Matrix44& transform, const Vec3& eye, const ReticuleLook& look)
{
    m_colour = look.m_colour;
    m_fade *= FadeKept;
    Approach(&m_blend, look.m_blend, m_blend < 0 ? 1 : look.m_smoothing);
    if (GameEffect* effect = m_effects[m_state].Get())
    {
        const float alpha = look.m_alphaLimit + (look.m_alphaAtFullBlend - look.m_alphaLimit) * m_blend;
        // The fade keeps 0.3 of itself each frame, so a new reticule is held to 0.7 of the limit
        // at first, then to 0.91.
        Draw(*effect, transform, eye, m_blend, std::min(alpha, (1 - m_fade) * look.m_alphaLimit), m_colour);
    }

    GameEffect* const dot = m_effects[RETICULE_DOT].Get();
    if (!dot)
    {
        m_dotAlpha = 0;
        return;
    }
    // Two thresholds stop flicker: at a blend of 0.05 a visible dot stays and a hidden one stays
    // hidden.
    m_dotHidden = m_dotHidden ? m_blend >= DotShowsBelow : m_blend > DotHidesAbove;
    Approach(&m_dotAlpha, m_dotHidden ? 0.0f : 1.0f, DotFadeShare);
    Draw(*dot, transform, eye, 0, m_dotAlpha * look.m_alphaLimit, m_colour);
}
