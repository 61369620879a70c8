#pragma once

#include "BossFlitstride.h"
#include "Physics/Intersect.h"

#include <optional>

// He vanishes, and an effect travels to the destination, in an arc or along his spline, where he lands.
class BehaviourBossFlitstrideArc : public BossFlitstride
{
public:
    enum Kind
    {
        WHOLE,
        ONLY_EFFECT, // which takes m_travelSeconds; the boss stays where he is
    };

    void Init(BossContext* context) override;
    void Enter() override;
    bool Update(BossPhase phase) override;

    Vec3 m_destination = {};
    Kind m_kind;
    float m_travelSeconds = 0;
    float m_speed;
    float m_maxHeight;
    float m_scatter;                  // how far it may swerve, as a share of the distance
    std::optional<OrientedBox> m_box; // which it does not leave if that can be helped
    bool m_followsSpline;
    float m_splineLength; // set it for the former
    Vec3 m_startTangent;
    Vec3 m_endTangent;
    const char* m_pTakeOffAnimation;
    float m_takeOffAnimationSpeed;
    const char* m_pLandingAnimation; // null: he is done as soon as he has landed

private:
    void ChooseApex();
    Vec3 GetPlace(float share) const; // 0 to 1
    Vec3 GetSplinePlace(float share) const;
    void Travel(float share);
    void TakeOff();
    bool UpdateWhole();

    Vec3 m_start = {};
    Vec3 m_apex = {};
    Vec3 m_apexTangent = {};
    float m_length = 0;
    float m_time = 0;
    float m_flightSeconds = 0;
    bool m_hasVanished = false;
    bool m_isLandingShown = false;
    bool m_hasLanded = false;
};
