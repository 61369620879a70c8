/*
 * Reads each listed render state through Gfx before overwriting it, and the destructor writes the
 * saved values back.
 */
#pragma once

#include "gfx/GfxContext.h"

#include <array>
#include <cstddef>
#include <cstdint>

struct GfxStateValue
{
    GfxRenderState m_state;
    std::uint32_t m_value;
};

// Sets render states for a scope, which ends with the values from before:
//
//     GfxStateScope states({ { r_depthTestEnable, 0 }, { r_alphaBlendEnable, 1 } });
template<std::size_t Count>
class GfxStateScope
{
public:
    // Count is deduced from the braced list, so two entries make m_former hold exactly two.
    explicit GfxStateScope(const GfxStateValue (&states)[Count])
    {
        for (std::size_t i = 0; i < Count; ++i)
        {
            // Must come before SetState, which would overwrite the value to be saved.
            m_former[i] = { states[i].m_state, Gfx::GetState(states[i].m_state) };
            Gfx::SetState(states[i].m_value, states[i].m_state);
        }
    }
    ~GfxStateScope()
    {
        for (const GfxStateValue& former : m_former)
            Gfx::SetState(former.m_value, former.m_state);
    }
    // A copy's destructor would restore the states a second time.
    GfxStateScope(const GfxStateScope&) = delete;
    GfxStateScope& operator=(const GfxStateScope&) = delete;

private:
    std::array<GfxStateValue, Count> m_former;
};
