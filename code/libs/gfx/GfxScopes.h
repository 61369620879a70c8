#pragma once

#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"

#include <cstdint>
#include <d3d9.h>
#include <initializer_list>

struct GfxStateValue
{
    GfxRenderState m_state;
    std::uint32_t m_value;
};

// Sets render states for a scope, which ends with the values from before:
//
//     GfxStateScope states({ { r_depthTestEnable, 0 }, { r_alphaBlendEnable, 1 } });
//
// A scope that is no block has a Begin and an End.
class GfxStateScope
{
public:
    GfxStateScope() = default;
    explicit GfxStateScope(std::initializer_list<GfxStateValue> states) { Begin(states); }
    ~GfxStateScope() { End(); }
    GfxStateScope(const GfxStateScope&) = delete;
    GfxStateScope& operator=(const GfxStateScope&) = delete;

    void Begin(std::initializer_list<GfxStateValue> states)
    {
        if (m_count + states.size() > MaxStates)
            FATAL("GFX:More than %d render states in a scope", MaxStates);
        for (const GfxStateValue& state : states)
        {
            m_former[m_count++] = { state.m_state, Gfx::GetState(state.m_state) };
            Gfx::SetState(state.m_value, state.m_state);
        }
    }
    void End()
    {
        while (m_count > 0)
        {
            const GfxStateValue& former = m_former[--m_count];
            Gfx::SetState(former.m_value, former.m_state);
        }
    }

private:
    static constexpr int MaxStates = 16;

    GfxStateValue m_former[MaxStates];
    int m_count = 0;
};

// Marks what is drawn in the scope for graphics debuggers.
class GfxPerfScope
{
public:
    explicit GfxPerfScope(const char* name) { Gfx::BeginPerfEvent("%s", name); }
    ~GfxPerfScope() { D3DPERF_EndEvent(); }
    GfxPerfScope(const GfxPerfScope&) = delete;
    GfxPerfScope& operator=(const GfxPerfScope&) = delete;
};
