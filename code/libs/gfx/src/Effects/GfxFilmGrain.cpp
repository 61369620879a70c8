/*
 * Lays grain over the image in one pass, with a number that changes on each drawn frame; when
 * disabled, the input comes back and the number stands still.
 */
#include "gfx/GfxFilmGrain.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/FilmGrain.h"

static GfxShader* s_shader;
static std::int32_t s_params;
static GfxSamplerEntry s_fullscreen;

// Every frame has its own grain.
constexpr float FirstGrain = 132;
constexpr float LastGrain = 196;
static float s_grain = FirstGrain;

void GfxFilmGrain::Init()
{
    s_shader = GfxShader::Create(Shaders::FilmGrainPS, GFX_SHADER_PIXEL);
    s_params = Gfx::RegisterShaderConst("g_FilmGrainParams", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullscreen, "t_fullscreen");
}

void GfxFilmGrain::Term()
{
    GfxShader::Destroy(s_shader);
}

GfxTexture* GfxFilmGrain::Render(const GfxFilmGrainState& state, GfxTexture* input, std::int32_t output)
{
    if (!state.m_enabled)
        return input;
    Gfx::SetConst(s_params, Vec4{ s_grain, state.m_strength, 8, 4 });
    // Runs 132, 133 and so on to 196, then starts over: 65 values. Whole numbers this small are
    // exact in a float, so the equality holds.
    s_grain = s_grain == LastGrain ? FirstGrain : s_grain + 1;
    GfxPostProcess::SetTexture(&s_fullscreen, input);
    return GfxPostProcess::DrawPass(s_shader, output);
}
