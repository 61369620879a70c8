/*
 * Turns a character's head towards a target by driving three animation parameters: left-right,
 * up-down and the weight of the tracking layer. SetTarget() or SetDirection() only stores the
 * wanted turn; Update() limits it, smooths all three values and hands them to the animation, so it
 * has to run regularly, also after deactivation, for the head to return.
 */
#include "GameUtils/LookAtCtrl.h"

#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float Centre = 0.5f;
constexpr float FurthestTurn = 0.25f; // from the centre

void Drive(SmoothedValue* value, float target, AnimObj* animation, int param)
{
    // The current value is clamped as well, so it is back in range before the smoothing starts
    // from it.
    value->m_target = std::clamp(target, value->m_min, value->m_max);
    value->m_current = std::clamp(value->m_current, value->m_min, value->m_max);
    value->Update(g_gameClock.m_scaledStepSeconds);
    if (animation)
        animation->SetParamValue(param, value->m_current);
}
}

void LookAtCtrl::Init(AnimObj* animation, const char* layer)
{
    *this = { animation };
    if (!animation)
        return;
    m_layer = animation->GetLayerIndex(layer);
    m_weightParam = animation->GetParamIndex("HeadTrackingLayerWeight");
    m_leftRightParam = animation->GetParamIndex("HeadTrk_LeftRight");
    m_upDownParam = animation->GetParamIndex("HeadTrk_UpDown");
}

void LookAtCtrl::SetActive(bool active)
{
    constexpr float BlendMilliseconds = 200;
    // Requested only on the change from inactive to active, so repeated calls don't restart the
    // state.
    if (active && !m_active && m_pAnimObj && m_layer >= 0)
        m_pAnimObj->RequestState(m_layer, "HeadTracking", BlendMilliseconds, 0);
    m_active = active;
}

void LookAtCtrl::SetTarget(const Vec3& target, const Vec3& origin)
{
    SetDirection((target - origin).Normalized());
}

void LookAtCtrl::SetDirection(const Vec3& direction)
{
    m_direction = direction;
    if (!m_pAnimObj)
        return;
    // The animation's matrix faces backwards, and may be scaled.
    const Matrix44& world = m_pAnimObj->m_worldMatrix;
    const float right = world.GetRow(0).Normalized().Dot(direction);
    const float ahead = -world.GetRow(2).Normalized().Dot(direction);
    // Half a turn spans 1, with 0.5 straight ahead: a target 45 degrees to the right gives 0.25.
    m_desiredLeftRight = Centre - std::atan2(right, ahead) * RadiansToDegrees / 180;
    // Maps the dot product from -1..1 to 0..1, so a level direction gives 0.5 and straight up
    // gives 1.
    m_desiredUpDown = (world.GetRow(1).Normalized().Dot(direction) + 1) / 2;
}

LookAtState LookAtCtrl::Update()
{
    // Back to degrees from the centre; only the sideways turn is tested against the limit.
    const bool isBeyondLimit = std::fabs(m_desiredLeftRight - Centre) * 180 > m_angleLimit;
    const LookAtState state = !m_active        ? LookAtState::Ahead
                              : !isBeyondLimit ? LookAtState::Looking
                              : m_hold         ? LookAtState::Held
                                               : LookAtState::Ahead;
    const bool turns = state != LookAtState::Ahead;
    // A target past the limit is either held at the furthest turn or given up, in which case the
    // head goes back to the centre while the weight fades to 0.
    const auto limit = [turns](float desired)
    { return turns ? std::clamp(desired, Centre - FurthestTurn, Centre + FurthestTurn) : Centre; };
    Drive(&m_leftRight, limit(m_desiredLeftRight), m_pAnimObj, m_leftRightParam);
    Drive(&m_upDown, limit(m_desiredUpDown), m_pAnimObj, m_upDownParam);
    Drive(&m_weight, turns ? 1 : 0, m_pAnimObj, m_weightParam);
    return state;
}
