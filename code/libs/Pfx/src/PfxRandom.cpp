/*
 * Steps one static state as a linear congruential generator and scales its upper 16 bits into
 * ranges of numbers or vectors.
 */
#include "Pfx/src/PfxLocal.h"

static std::uint32_t s_state;

std::uint32_t Pfx::Rand16()
{
    s_state = s_state * 214013 + 2531011;
    return s_state >> 16;
}

float Pfx::Draw(const PfxRange<float>& range)
{
    return range.m_min + (range.m_max - range.m_min) * (static_cast<int>(Rand16()) * (1.0f / 65536));
}

Vec3 Pfx::Draw(const PfxRange<Vec4>& range)
{
    // Separate statements fix the order of the draws: z, y, x.
    const float z = Draw(PfxRange{ range.m_min.z, range.m_max.z });
    const float y = Draw(PfxRange{ range.m_min.y, range.m_max.y });
    const float x = Draw(PfxRange{ range.m_min.x, range.m_max.x });
    return { x, y, z };
}

std::uint32_t Pfx::Draw(const PfxRange<std::uint32_t>& range)
{
    // A maximum below the minimum would wrap to thousands of millions.
    const std::uint64_t choices = std::max(range.m_max, range.m_min) - range.m_min + 1ull;
    // With 6 choices, 65535 * 6 >> 16 is 5, so the maximum can come up.
    return range.m_min + static_cast<std::uint32_t>(Rand16() * choices >> 16);
}
