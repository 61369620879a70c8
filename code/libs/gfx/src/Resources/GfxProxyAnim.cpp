/*
 * Plays an animation on a skeleton in an endless loop, driven by a clock in microseconds. Init
 * allocates the control and the output, Advance turns a time into a phase and builds the matrices
 * from it, and Term gives both back. A set m_pCtrl marks the pair as present; without an animation
 * or a skeleton it stays null and Advance does nothing.
 */
#include "gfx/GfxProxyAnim.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"

#include <cstdlib>

void GfxProxyAnim::Init(MemHeapId heap)
{
    m_heap = heap;
    if (m_pCtrl || !m_pAnim || !m_pSkeleton)
        return;
    m_pCtrl = static_cast<AnimCtrl*>(MemMgr::Alloc(16, sizeof(AnimCtrl), "GfxProxyAnim:AnimCtrl", heap));
    m_pOutput =
        static_cast<AnimOutput*>(MemMgr::Alloc(16, sizeof(AnimOutput), "GfxProxyAnim:AnimOutput", heap));
    *m_pCtrl = {};
    m_pCtrl->Init(m_pAnim, 0, m_pSkeleton);
    m_pOutput->Init(true, heap, m_pSkeleton->m_boneCount, m_pSkeleton, -1);
    // Starts between 0 and 0.999 of a round, so that objects on the same clock need not move in
    // step.
    m_phaseOffset = rand() % 1000 * 0.001f;
}

void GfxProxyAnim::Term()
{
    if (!m_pCtrl)
        return;
    MemMgr::Free(m_pCtrl, m_heap);
    m_pOutput->Term();
    MemMgr::Free(m_pOutput, m_heap);
    m_pCtrl = nullptr;
    m_pOutput = nullptr;
}

void GfxProxyAnim::Advance(std::int64_t microseconds)
{
    if (!m_pCtrl || m_pCtrl->m_endFrame <= 0 || !(m_pAnim->m_framesPerSecond > 0))
        return;
    const double duration = 1000000.0 / m_pAnim->m_framesPerSecond * m_pCtrl->m_endFrame;
    // The whole rounds are left out before the phase loses its precision.
    const double rounds = microseconds / duration + m_phaseOffset;
    // Only the fraction counts: 2.5 rounds plus an offset of 0.25 give 2.75, thus phase 0.75.
    m_pCtrl->SetPhase(static_cast<float>(rounds - static_cast<std::int64_t>(rounds)), 2, false);
    m_pOutput->ResetPose();
    m_pOutput->BlendAnim(*m_pCtrl, 1);
    m_pOutput->BuildWorldMatrices(0, MatrixIdentity, 0);
}
