/*
 * Plays a looping animation of twelve floats per frame at 30 frames per second, and turns the
 * first float plus a bone's pitch into a weight.
 */
#include "AnimMgr/WrinkleAnim.h"

#include "AnimMgr/AnimOutput.h"

#include <algorithm>
#include <iterator>

float WrinkleSample::GetWeight() const
{
    const float pitch = m_pOutput ? m_pOutput->GetBonePitchFactor(m_pAnim->m_bone) : 0;
    return std::clamp(m_value[0] + pitch, -1.0f, 1.0f);
}

void WrinkleAnim::SampleAtTime(WrinkleSample* sample, std::uint64_t milliseconds)
{
    constexpr int FramesPerSecond = 30;
    const WrinkleAnim& anim = *sample->m_pAnim;
    // The test also keeps the remainder from dividing by zero. At 1500 ms the frame is 45, which
    // with 20 frames wraps to 5.
    if (anim.m_frameCount > 0)
        anim.CopyFrame(sample->m_value,
                       static_cast<std::uint32_t>(milliseconds * FramesPerSecond / 1000) % anim.m_frameCount);
}

void WrinkleAnim::CopyFrame(float (&out)[12], std::uint32_t frame) const
{
    // A frame that cannot be read leaves the old values in place. Only the first record of a frame
    // is copied.
    if (frame < m_frameCount && m_recordsPerFrame >= 1 && m_pRecords)
        std::copy_n(m_pRecords + frame * m_recordsPerFrame * std::size(out), std::size(out), out);
}
