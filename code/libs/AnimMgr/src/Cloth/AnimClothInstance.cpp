// When a cloth steps, and how it meets the pose. ClothSimulation.cpp has the step.
#include "AnimMgr/AnimClothInstance.h"

#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <utility>

// Serves both as the number of steps allowed after the clock last advanced and as the length of
// Settle.
constexpr int StepsToRest = 10;

void AnimClothInstance::Init(AnimOutput* pose, const AnimCloth* cloth, const Skeleton* skeleton)
{
    *this = {};
    m_pCloth = cloth;
    m_pSkeleton = skeleton;
    m_pPose = pose;
    m_pParticles = AnimAlloc<AnimClothParticleInstance>("AnimClothInstance:ParticleInstances",
                                                        cloth->m_particleCount, AnimMgr::PoseHeap);
    // The particles get their positions from the pose at the first Step, not here.
    m_resetPending = true;
    m_referenceFrame = m_previousReferenceFrame = MatrixIdentity;
}

void AnimClothInstance::Term()
{
    AnimFree(m_pParticles, AnimMgr::PoseHeap);
}

// Needs a freshly animated pose on each call: the simulation reads its targets from the bones, and
// WriteBack then overwrites them.
void AnimClothInstance::Step(std::int64_t milliseconds)
{
    if (m_resetPending)
        Reset();
    // Each advance of the clock refills the count, and each call takes one step. When the clock
    // stops, nine more calls simulate and the cloth then holds still.
    if (std::exchange(m_time, milliseconds) < milliseconds)
        m_stepsLeft = StepsToRest;
    if (m_stepsLeft > 0)
    {
        Simulate();
        --m_stepsLeft;
    }
    if (std::exchange(m_settleRequested, false))
        m_settleFrames = 2;
    // A settle request restarts the cloth from the pose in two successive calls, discarding the
    // step just made.
    if (m_settleFrames > 0)
    {
        Reset();
        Settle();
        --m_settleFrames;
    }
    WriteBack();
}

// Gives the animation's position only until WriteBack replaces the bone translations.
Vec3 AnimClothInstance::GetAnimatedPosition(int particle) const
{
    return m_pPose->GetWorldMatrices()[m_pCloth->m_pParticles[particle].m_bone].GetTranslation();
}

void AnimClothInstance::Reset()
{
    for (std::uint32_t i = 0; i < m_pCloth->m_particleCount; ++i)
        m_pParticles[i].m_position = m_pParticles[i].m_previousPosition = GetAnimatedPosition(i);
    UpdateReferenceFrame();
    m_previousReferenceFrame = m_referenceFrame;
    m_resetPending = false;
}

void AnimClothInstance::Settle()
{
    // The first step pushes the particles out of the shapes; that must give them no speed.
    Simulate();
    for (AnimClothParticleInstance& particle : std::span(m_pParticles, m_pCloth->m_particleCount))
        particle.m_previousPosition = particle.m_position;
    for (int step = 1; step < StepsToRest; ++step)
        Simulate();
}

void AnimClothInstance::UpdateReferenceFrame()
{
    const Matrix44& root = m_pPose->GetWorldMatrices()[0];
    // Removing the bind pose leaves only how far the root has turned from it; the translation is
    // then set to the root's own.
    m_referenceFrame = m_pSkeleton->m_pBones[0].m_inverseBind * root;
    m_referenceFrame.SetTranslation(root.GetTranslation());
}

// Turns each link's parent bone from the animated direction to the simulated one, then moves the
// bones to their particles.
void AnimClothInstance::WriteBack()
{
    const std::span<const AnimClothParticle> particles = m_pCloth->GetParticles();
    Matrix44* const bones = m_pPose->GetWorldMatrices();
    for (const AnimClothLink& link : m_pCloth->GetLinks())
    {
        Matrix44 turn;
        if (!PoseMath::GetTurn(&turn, GetAnimatedPosition(link.m_child) - GetAnimatedPosition(link.m_parent),
                               m_pParticles[link.m_child].m_position -
                                   m_pParticles[link.m_parent].m_position))
            continue;
        // Copies the rotation alone. The translations must stay animated until the last loop,
        // since later links still measure their animated direction from them.
        const auto turnBone = [&](int bone) { MatrixCopyRotation(bones[bone] * turn, &bones[bone]); };
        turnBone(particles[link.m_parent].m_bone);
        // The end of a chain has no link of its own to turn it.
        if (const int child = particles[link.m_child].m_bone; m_pSkeleton->m_pBones[child].m_firstChild == -1)
            turnBone(child);
    }
    for (std::size_t i = 0; i < particles.size(); ++i)
        bones[particles[i].m_bone].SetTranslation(m_pParticles[i].m_position);
}
