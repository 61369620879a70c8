#pragma once

#include "BossBattles/src/BossMode.h"

// He hovers: a location moves by one of four rules, and he bobs about it and follows it gently.
class BehaviourFloatToLocation : public BossBehaviour
{
public:
    enum Mode
    {
        STAY,
        TO_POINT,
        TO_AND_FRO, // along the spline
        IN_SIGHT,   // to where on the spline he sees his target
        EASE_ALONG, // the spline, to the target fraction
    };

    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override;
    bool Update(BossPhase phase) override;

    void StartFromBossPosition();
    void SetTauntAnimation();
    void StartSplineBackAndForth(const EntityRef<BezierSpline>& spline);
    void StartFollowTarget(const EntityRef<BezierSpline>& spline);
    void SnapToSpline(const Vec3& point); // to the place on it that is nearest

    Mode m_mode;
    Vec3 m_location = {}; // where he was when it began, unless it is set
    bool m_hasLocation;
    bool m_finishesAtEnd; // but for IN_SIGHT, which ends without a target
    float m_stepLimit;    // of his own, in a frame
    Vec3 m_bobAmplitudes;
    BossLayerId m_layer = BOSS_LAYER_MOTION;
    const char* m_pAnimation; // null: that of before goes on

    // TO_POINT
    Vec3 m_destination = {};
    float m_speed;
    float m_keepAwayDistance; // from the target; 0: none

    // The others
    EntityRef<BezierSpline> m_spline;
    float m_fraction = 0;
    float m_targetFraction = 0;
    float m_splineSeconds = 0; // for the whole of it
    float m_direction = 1;     // of TO_AND_FRO: 1, -1 or 0

    Vec3 m_smoothedStep = {}; // of his latest steps

private:
    const BezierSpline& GetSpline() const;
    bool MoveLocation();
    bool MoveToPoint();
    bool MoveToAndFro();
    bool MoveIntoSight();
    bool EaseAlong();
    void Bob();

    Vec3 m_bobPhases = {}; // degrees
    float m_searchOffset = 0;
};
