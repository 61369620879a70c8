/*
 * Puts effects on the conjured snake's neck, tail and eyes, then keeps them placed and pulsing.
 * InitGlows must run first, because it fills m_glows and m_glowBones and stores the conjurer's
 * name. FindConjurer turns that name into the handle which PlaceGlows checks before it moves the
 * neck and tail effects.
 */
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Sessith.h"
#include "Vfx/VfxEffectHandle.h"

#include <cmath>
#include <utility>

// What the snake that the Gloomshard conjures has besides: effects along its neck, at its tail and its eyes.

void Sessith::InitGlows(const NamedData& node)
{
    constexpr struct
    {
        const char* m_pBone;
        const char* m_pEffect;
        const char* m_pDefault;
    } Rows[] = { { "NeckUpperName", "NeckUpperEffect", "VFX_GloomshardSnake_Neck" },
                 { "NeckMiddleName", "NeckMiddleEffect", "VFX_GloomshardSnake_Neck" },
                 { "NeckLowerName", "NeckLowerEffect", "VFX_GloomshardSnake_Neck" },
                 { "NeckBaseName", "NeckBaseEffect", "VFX_GloomshardSnake_Neck" },
                 { "TailName", "TailEffect", "VFX_GloomshardSnake_Tail1" } };
    // Rows are indexed by glow number, so a new glow needs its row at the same position; the eyes
    // come after them and need no bone.
    static_assert(std::size(Rows) == GLOW_EYES);

    const auto start = [this](int glow, const char* effect)
    {
        m_glows[glow].InitFromNode(m_worldMatrix, LevelMgr::FindActiveNamedData(effect));
        m_glows[glow].Start();
        if (m_glows[glow].m_pEffect)
            m_glows[glow].m_pEffect->m_flags |= VFX_WATCH_END; // for when it dies
    };
    for (int i = 0; i < GLOW_EYES; ++i)
    {
        m_glowBones[i] = m_pAnimObj ? m_pAnimObj->GetBoneIndex(node.GetText(Rows[i].m_pBone)) : -1;
        start(i, node.GetText(Rows[i].m_pEffect, Rows[i].m_pDefault));
        m_glows[i].KeepUpWithCamera();
    }
    start(GLOW_EYES, "VFX_GloomshardSnake_Eyes");
    m_conjurerName = node.GetStringOrNull("GloomshardNPC");
    m_pDeathEffect = LevelMgr::FindActiveNamedData(node.GetText("DeathEffect", "FX_IgnivexGloomshardImpact"));
}

void Sessith::FindConjurer()
{
    // The exchange empties the name, so the lookup is made once for each name, whether or not it
    // succeeds.
    if (const NameKey name = std::exchange(m_conjurerName, {}); !name.IsNone())
        FindEntityHandle(&m_conjurer, name.GetText());
}

// Each along the neck to the next. They stay behind when their conjurer has gone.
void Sessith::PlaceGlows()
{
    m_glows[GLOW_EYES].SetTransform(m_headMatrix);
    if (!TargetMgr::FindTarget(&m_conjurer))
        return;
    const auto getPlace = [this](int glow) { return GetBoneMatrix(m_glowBones[glow]).GetTranslation(); };
    for (int glow = GLOW_NECK_UPPER; glow <= GLOW_NECK_BASE; ++glow)
    {
        const Vec3 place = getPlace(glow);
        // The lowest neck glow has no next bone and points to the snake's own position. Two bones
        // at one place give a zero vector, which has no direction, so forward is used.
        const Vec3 way = (glow == GLOW_NECK_BASE ? GetPosition() : getPlace(glow + 1)) - place;
        m_glows[glow].SetTransform(MakeFrame(way.IsZero() ? GetForward() : way.Normalized(), place));
    }
    m_glows[GLOW_TAIL].SetTransform(MakeFrame(-GetForward(), getPlace(GLOW_TAIL)));
}

void Sessith::PulseGlows()
{
    // The phase advances a quarter turn a second, so one pulse lasts four seconds. Wrapping keeps
    // it small enough for float precision.
    m_pulsePhase = std::fmod(m_pulsePhase + g_gameClock.m_scaledStepSeconds * Pi / 2, 2 * Pi);
    // Sine is mapped from -1..1 to 0..1: phase 0 gives 0.5, Pi / 2 gives 1. The eyes are left out
    // and don't pulse.
    for (int glow = GLOW_NECK_UPPER; glow <= GLOW_TAIL; ++glow)
        m_glows[glow].SetBlend((std::sin(m_pulsePhase) + 1) / 2);
}
