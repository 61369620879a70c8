#pragma once

#include "BossFlitstride.h"
#include "Region/BaseRegion.h"

// He vanishes, and an effect roams through a region for a while before it flies to the destination, where he
// appears.
class BehaviourBossFlitstrideFly : public BossFlitstride
{
public:
    enum FinishMode
    {
        AFTER_IN_SECONDS,
        ON_EVENT, // "FlitstrideFinished" of his animation
        AT_ONCE,
    };

    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override;
    bool Update(BossPhase phase) override;

    // What they do not name stays as it is, but for the region.
    void ReadSettings(const BossSettings& settings);
    // At any time: if he has landed already, he flies once more.
    void SetDestination(const Vec3& destination);

    FinishMode m_finishMode;
    const char* m_pVanishAnimation;
    const char* m_pAppearAnimation;

private:
    enum
    {
        Idle,
        TakingOff,
        Vanishing,
        Roaming,
        Approaching,
        Landing,
        Landed,
    };

    void EnterState();
    void Fly(); // a step on the curve
    void StartLeg(const Vec3& end);
    void StartRoaming();
    Vec3 GetRandomPlace() const; // in the region; without one, where he flies

    EntityRef<BaseRegion> m_region;
    float m_outSeconds = 0;     // until the effect of the take-off
    float m_outWaitSeconds = 0; // from there until he has vanished
    float m_roamSeconds = 0;
    float m_inSeconds = 0; // from the effect of the landing until he appears, and from there to the end
    float m_speed = 0;     // curves a second

    Vec3 m_destination = {};
    Vec3 m_place = {}; // of the effect
    CubicCurve m_curve = {};
    float m_u = 0;
    float m_deadline = 0;
};
