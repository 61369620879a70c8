/*
 * Runs timed sheen effects on objects, held in a fixed table inside the screen state. Registering
 * gives a handle to a slot, Start stamps it with the game clock, and Update turns the time passed
 * into a pulse and a fade until the duration is over. Drawing goes between BeginDraw and EndDraw,
 * with SetShaderParams called for each object. A colour of 0 marks a free slot, so clearing the
 * state also frees the whole table.
 */
#include "gfx/GfxSheen.h"

#include "Base/Log.h"
#include "GameSys/GameTimer.h"
#include "gfx/Gfx.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/Sheen.h"

#include <algorithm>
#include <cmath>

namespace
{
GfxPass s_pass;
GfxTechnique s_technique;
GfxShaderSet s_shaderSet;
GfxStateScope s_states;
std::int32_t s_params;
std::int32_t s_colour;
std::int32_t s_worldView;

GfxSheenState& GetState()
{
    return Gfx::GetScreenState().m_sheen;
}

bool CheckHandle(GfxSheenHandle handle)
{
    // The -1 that a failed registration returns ends up here too, so callers may pass it on: it is
    // logged and ignored.
    const bool valid = handle >= 0 && handle < GfxSheenState::MaxObjects;
    if (!valid)
        LogHook("s32SheenHandle out of range.");
    return valid;
}
}

void GfxSheen::Init()
{
    GfxShader::CreateFromBytecode(Shaders::SheenVS, &s_pass.m_vertex, GFX_SHADER_VERTEX);
    GfxShader::CreateFromBytecode(Shaders::SheenPS, &s_pass.m_pixel, GFX_SHADER_PIXEL);
    s_technique = { 1, &s_pass, -1, Gfx::GetTechniqueId("Main") };
    s_shaderSet.m_techniqueCount = 1;
    s_shaderSet.m_pTechniques = &s_technique;
    s_params = Gfx::RegisterShaderConst("g_SheenParams", GFX_PARAM_FLOAT, 4);
    s_colour = Gfx::RegisterShaderConst("g_SheenColour", GFX_PARAM_FLOAT, 4);
    s_worldView = Gfx::RegisterShaderConst("g_WorldView", GFX_PARAM_FLOAT, 12);
    UnregisterAll();
}

void GfxSheen::Term()
{
    s_pass.m_vertex.Term();
    s_pass.m_pixel.Term();
    UnregisterAll();
}

GfxSheenHandle GfxSheen::RegisterSheenObject(std::uint32_t colour, float duration, float strength, int mode)
{
    // Colour 0 would leave the slot looking free, and Update divides by the duration.
    if (colour == 0 || duration == 0 || strength <= 0)
        return -1;
    auto& objects = GetState().m_objects;
    const auto object = std::find_if(objects.begin(), objects.end(),
                                     [](const GfxSheenObject& object) { return object.m_colour == 0; });
    if (object == objects.end())
    {
        LogHook("RegisterSheenObject full.");
        return -1;
    }
    *object = { 0, duration, 0, 0, strength, colour, mode };
    return static_cast<GfxSheenHandle>(object - objects.begin());
}

void GfxSheen::UnregisterAll()
{
    GetState() = {};
}

void GfxSheen::Start(GfxSheenHandle handle)
{
    // A sheen that is already running is left alone, so calling this every frame does not hold it
    // at its beginning.
    if (!CheckHandle(handle) || IsActive(handle) || GetState().m_objects[handle].m_colour == 0)
        return;
    GetState().m_active.set(handle);
    GetState().m_objects[handle].m_startTime = g_gameClock.m_totalSeconds;
}

void GfxSheen::Stop(GfxSheenHandle handle)
{
    if (!CheckHandle(handle))
        return;
    GetState().m_active.reset(handle);
    GetState().m_objects[handle].m_startTime = 0;
}

bool GfxSheen::IsActive(GfxSheenHandle handle)
{
    // The range check must come first, as it keeps a bad handle from reaching the bit test.
    return CheckHandle(handle) && GetState().m_active.test(handle);
}

void GfxSheen::Update()
{
    for (int i = 0; i < GfxSheenState::MaxObjects; ++i)
    {
        if (!GetState().m_active.test(i))
            continue;
        GfxSheenObject& object = GetState().m_objects[i];
        const float passed = (g_gameClock.m_totalSeconds - object.m_startTime) / object.m_duration;
        if (passed >= 1)
        {
            Stop(i);
            continue;
        }
        // Rises from 0 to 0.5 at half time and falls back. A quarter of the way through, the pulse
        // is 0.5 and the fade has just reached 1; at 0.9 the pulse is 0.2 and the fade 0.4.
        const float toNearerEnd = std::min(passed, 1 - passed);
        object.m_pulse = 2 * toNearerEnd;
        object.m_fade = std::min(4 * toNearerEnd, 1.0f);
    }
}

void GfxSheen::BeginDraw()
{
    // These states stay in force after the method returns, until EndDraw ends them, so the two
    // calls have to be paired.
    s_states.Begin({ { r_depthWriteEnable, 0 },
                     { r_cullMode, GFX_CULL_CCW },
                     { r_alphaTestEnable, 0 },
                     { r_alphaBlendEnable, 1 },
                     { r_separateAlphaBlendEnable, 0 },
                     { r_blendSrcColor, GFX_BLEND_SRCALPHA },
                     { r_blendDstColor, GFX_BLEND_INVSRCALPHA } });
    Gfx::SetShaderOverride({ &s_shaderSet, s_technique.m_name });
}

void GfxSheen::EndDraw()
{
    Gfx::SetShaderOverride({});
    s_states.End();
}

// Reads the state passed in and not the shared one, so the caller decides which snapshot is drawn.
void GfxSheen::SetShaderParams(const GfxSheenState& state, GfxSheenHandle handle, const Matrix44& world)
{
    if (!CheckHandle(handle))
        return;
    const GfxSheenObject& object = state.m_objects[handle];
    Matrix44 worldView = world * Gfx::GetContext().m_view;
    // The constant takes 12 floats. Once transposed, these are the first three columns of the
    // matrix, and the fourth is left out.
    MatrixTranspose(&worldView, worldView);
    Gfx::SetConst(s_worldView, &worldView);
    // The pulse goes up to 1 and back to 0, so the angle makes one full turn and then unwinds.
    const float angle = object.m_pulse * 2 * Pi;
    const bool turns = object.m_mode == 1;
    Gfx::SetConst(s_params, Vec4{ turns ? std::sin(angle) : -10, turns ? std::cos(angle) : 0,
                                  object.m_strength, object.m_fade });
    // The colour is packed with alpha in the top byte: 0x80FF4020 sends red FF, green 40, blue 20
    // and alpha 80, each scaled to a unit float.
    const auto getByte = [&](int shift)
    { return Gfx::ByteToUnit(static_cast<std::uint8_t>(object.m_colour >> shift)); };
    Gfx::SetConst(s_colour, Vec4{ getByte(16), getByte(8), getByte(0), getByte(24) });
}
