#pragma once

#include "AnimMgr/SmoothedValue.h"
#include "Base/Math.h"

struct AnimObj;

enum class LookAtState : std::int32_t
{
    Held, // the target is beyond the limit, and the head stays turned as far as it goes
    Looking,
    Ahead,
};

// Turns a character's head towards a point, through three parameters of its move trees. Without an animation,
// or without those parameters, nothing is seen of it. Main thread.
struct LookAtCtrl
{
    AnimObj* m_pAnimObj = nullptr;
    bool m_active = false;
    bool m_hold = false;
    Vec3 m_direction = {};
    SmoothedValue m_weight = { 0, 1, 0, 0, 0.2f, 0.2f, 0 };
    SmoothedValue m_leftRight = { 0, 1, 0.5f, 0.5f, 1, 1, 0 }; // 0.5 is straight ahead, as in the next
    SmoothedValue m_upDown = { 0, 1, 0.5f, 0.5f, 1, 1, 0 };
    float m_desiredLeftRight = 0.5f;
    float m_desiredUpDown = 0.5f;
    float m_angleLimit = 90; // degrees, to either side
    std::int32_t m_layer = -1;
    std::int32_t m_weightParam = -1;
    std::int32_t m_leftRightParam = -1;
    std::int32_t m_upDownParam = -1;

    void Init(AnimObj* animation, const char* layer);
    void SetActive(bool active); // and brings its layer into the state "HeadTracking"
    void SetTarget(const Vec3& target, const Vec3& origin);
    void SetDirection(const Vec3& direction); // of length 1
    LookAtState Update();                     // once in a frame
};
