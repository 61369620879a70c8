/*
 * Turns a reaction and the direction to the target into a state and parameters of the animation.
 * Others write the reaction when he is hit or dies; Update returns a finished flinch to Idle,
 * eases the aim and sends both on. The two end marks are raised by animation events, and the one
 * for death is what the dead state waits for.
 */
#include "Npc/GrimcloakFlying.h"

#include "AnimMgr/AnimObj.h"

#include <algorithm>
#include <cmath>
#include <iterator>

void GrimcloakFlyingAnim::Init(AnimObj* animation)
{
    m_pAnimObj = animation;
    m_deathEnded = !animation; // nobody else would end it
    if (!animation)
        return;
    animation->ForceState(-1, "Idle");
    // The animation keeps writing through these addresses, so this object must stay where it is in
    // memory.
    animation->ListenTo("GetHit_End", &m_hitEnded);
    animation->ListenTo("Death_End", &m_deathEnded);
}

void GrimcloakFlyingAnim::Update(const Matrix44& transform, const Vec3& targetDirection)
{
    constexpr const char* Names[] = { "Idle",         "HitReactFront", "HitReactLeft",
                                      "HitReactBack", "HitReactRight", "DeathFront",
                                      "DeathBack",    "DeathLeft",     "DeathRight" };
    static_assert(std::size(Names) == ReactionCount);
    constexpr float BlendMilliseconds = 200;
    // The mark is used up in any case, but a death, from DeathFront on, never goes back to Idle.
    if (std::exchange(m_hitEnded, false) && m_reaction < DeathFront)
        m_reaction = Idle;
    if (!m_pAnimObj)
        return;
    UpdateAim(transform, targetDirection);
    m_pAnimObj->RequestState(-1, Names[m_reaction], BlendMilliseconds, 0);
    const auto write = [this](const char* name, float value)
    { m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex(name), value); };
    if (m_reaction < DeathFront)
        write("Banking", 0.5f);
    write("MainLayerWeight", 1);
    write("AimDir_LR", m_aimLeftRight);
    write("AimDir_DU", m_aimDownUp);
    // He never poses his arm.
    write("ArmPoseLayerWeight", 0);
    write("ArmPoseAddLayerWeight", 0);
    if (const int layer = m_pAnimObj->GetLayerIndex("GrimcloakFlyingArmPoseAddMoveTree"); layer >= 0)
        m_pAnimObj->ForceState(layer, "Idle");
}

void GrimcloakFlyingAnim::UpdateAim(const Matrix44& transform, const Vec3& targetDirection)
{
    constexpr float Ease = 0.3f;        // of what is left, in each frame
    constexpr float AcrossBack = 0.85f; // he does not swing his arm round behind him
    constexpr float Steepest = 0.70710678f;
    const Vec3 right = transform.GetRow(0);
    const Vec3 forward = transform.GetRow(2);

    const Vec3 level =
        (forward * targetDirection.Dot(forward) + right * targetDirection.Dot(right)).Normalized();
    // Ahead gives 0.5, right 0.75, left 0.25, and behind nears 1 or 0 depending on the side.
    const float side = (std::clamp(-forward.Dot(level), -1.0f, 1.0f) + 1) / 4;
    const float leftRight = right.Dot(level) > 0 ? 0.5f + side : 0.5f - side;
    // When the target crosses behind him, the value leaps, say from 0.95 to 0.05. That is 0.9, so
    // he keeps the old side until the target has come further round, to above 0.1.
    if (std::abs(leftRight - m_wantedLeftRight) < AcrossBack)
        m_wantedLeftRight = leftRight;
    m_aimLeftRight += (m_wantedLeftRight - m_aimLeftRight) * Ease;

    // The limit is the sine of 45 degrees: level gives 0.5, and 45 degrees up or more gives 1.
    const float height = std::clamp(targetDirection.Dot(transform.GetRow(1)), -Steepest, Steepest);
    m_aimDownUp += ((height / Steepest + 1) / 2 - m_aimDownUp) * Ease;
}
