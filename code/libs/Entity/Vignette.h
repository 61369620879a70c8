#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"
#include "gfx/GfxLensVignetteEffect.h"

// Owns the shape and colour of the renderer's tinted border, which a slow motion lets grow. It leaves the
// border switched off: render parameters and movies switch it on.
struct Vignette
{
    static constexpr int Kind = KIND_VIGNETTE;

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    GfxLensVignetteSettings m_full; // at an amount of 1

    // The slow motion writes these.
    bool m_fade;         // the amount scales the alpha
    bool m_animateRadii; // and brings the radii in from 1
    float m_amount;

    bool m_on;
    float m_lastAmount;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* vignette);

    void Switch(bool on);
};
