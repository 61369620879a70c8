/*
 * Samples wrinkle records from a table laid out frame by frame, looping at 30 frames a second. A
 * sample's weight is its first value plus the bone's pitch factor, if it has an output.
 */
#include "AnimMgr/WrinkleAnim.h"

#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/src/Resources/PackReferences.h"

#include <algorithm>

float WrinkleSample::GetWeight() const
{
    const float pitch = m_pOutput ? m_pOutput->GetBonePitchFactor(m_pAnim->m_bone) : 0;
    return std::clamp(m_value[0] + pitch, -1.0f, 1.0f);
}

bool WrinkleAnim::IsWhole() const
{
    return PackReferences::IsArray(m_pRecords, std::int64_t(m_frameCount) * std::max(m_recordsPerFrame, 0));
}

void WrinkleAnim::SampleAtTime(WrinkleSample* sample, std::uint64_t milliseconds)
{
    constexpr int FramesPerSecond = 30;
    const WrinkleAnim& anim = *sample->m_pAnim;
    // 1500 ms is frame 45, which wraps to 5 in an animation of 40 frames.
    if (anim.m_frameCount > 0)
        anim.CopyFrame(&sample->m_value,
                       static_cast<std::uint32_t>(milliseconds * FramesPerSecond / 1000) % anim.m_frameCount);
}

void WrinkleAnim::CopyFrame(WrinkleRecord* out, std::uint32_t frame) const
{
    if (frame < m_frameCount && m_recordsPerFrame >= 1)
        *out = m_pRecords[frame * m_recordsPerFrame];
}
