#pragma once

#include "BossBattles/src/BossMode.h"

// Something follows a spline, as fast as it may, and stops while his target is near: the boss himself, or an
// effect of his mode's. It finishes at the spline's end.
class BehaviourBossFollowSpline : public BossBehaviour
{
public:
    void Init(BossContext* context) override;
    void Enter() override; // a spline must be set
    void Exit() override;
    bool Update(BossPhase phase) override;

    // At any time: it goes on from the nearest place there.
    void SetSpline(const EntityRef<BezierSpline>& spline);
    const EntityRef<BezierSpline>& GetSpline() const { return m_spline; }

    float m_maxSpeed;
    float m_acceleration;
    float m_stopDistance;    // from the target; below 0 that is to be so far ahead, along the spline
    float m_leadDistance;    // it is never further behind the target, along the spline
    bool m_facesAlongSpline; // else the target
    bool m_flies;            // by his animation
    bool m_measuresAlongSpline;
    bool m_movesBoss;
    bool m_drivesBoss; // his animation and where he faces

    // What it makes of them.
    Vec3 m_position = {};
    Vec3 m_tangent = {};
    Vec3 m_facing = {};
    float m_speed = 0;
    float m_u = -1; // on the spline; -1 before the first step
    float m_targetDistance = 0;

private:
    enum
    {
        Idle,
        Following,
        Stopped,
        Done,
    };

    void Advance();
    void PlaceOnSpline(const BezierSpline& spline, float u);
    bool IsTargetClose(const Vec3& aimPoint);
    void Glide();
    void Run();
    void Halt();

    EntityRef<BezierSpline> m_spline;
    Vec3 m_splinePoint = {}; // which the position glides to
    float m_targetU = -1;
    bool m_glides = false;
};
