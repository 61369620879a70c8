#pragma once

#include "AnimMgr/AnimCloth.h"

#include <cstdint>

struct AnimOutput;
struct Skeleton;

struct AnimClothParticleInstance
{
    Vec3 m_position;
    Vec3 m_previousPosition;
    std::int32_t m_contact = -1; // the shape that held it last, or -1
};

// The cloth that one animation object wears. Main thread only.
class AnimClothInstance
{
public:
    // The cloth must fit the pose and the skeleton.
    void Init(AnimOutput* pose, const AnimCloth* cloth, const Skeleton* skeleton);
    void Term();

    // One step, however much time has passed; ten more when none passes any more. It reads and changes the
    // pose's matrices, which must be in world space meanwhile.
    void Step(std::int64_t milliseconds);

    // The next step starts at the animated places.
    void RequestReset() { m_resetPending = true; }
    // The same for two frames, with time to come to rest: after a jump to another place.
    void RequestSettle() { m_settleRequested = true; }

    const AnimCloth& GetCloth() const { return *m_pCloth; }
    AnimOutput& GetPose() const { return *m_pPose; }

private:
    Vec3 GetAnimatedPosition(int particle) const;
    bool IsPinned(int particle) const { return m_pCloth->m_pParticles[particle].IsPinned(); }
    void Reset();
    void Settle();
    void UpdateReferenceFrame();
    void WriteBack();

    void Simulate();
    void FollowReference();
    void CarryParticles();
    void Integrate(float seconds);
    Vec3 WindForce(int particle) const;
    void PullToBones();
    void SolveConstraints();
    void SolveDistance(const AnimClothDistance& constraint);
    void SolveAngle(const AnimClothAngle& constraint);
    void Collide();
    void CollidePlane(const AnimClothShape& shape, int shapeIndex);
    void CollideRound(const AnimClothShape& shape, int shapeIndex); // an ellipsoid or a cylinder

    const AnimCloth* m_pCloth;
    const Skeleton* m_pSkeleton;
    AnimOutput* m_pPose;
    std::int64_t m_time;
    AnimClothParticleInstance* m_pParticles;
    bool m_resetPending;
    bool m_settleRequested;
    std::int32_t m_settleFrames;
    std::int32_t m_stepsLeft;
    Vec3 m_worldGravity;
    Vec3 m_worldWind;
    Matrix44 m_referenceFrame; // the wearer's root
    Matrix44 m_previousReferenceFrame;
};
