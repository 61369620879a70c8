#include "gfx/shaders/VertexOut.hlsli"

float4 g_FilmGrainParams; // the frame's value, the strength, grains across the screen for each of the value, softness
sampler2D t_fullscreen;

float4 FilmGrainPS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(t_fullscreen, input.uv);
    float2 grain = floor(input.uv * g_FilmGrainParams.x * g_FilmGrainParams.z);
    float3 noise = frac(float3(grain.xyx + g_FilmGrainParams.x) * 0.1031);
    noise += dot(noise, noise.yzx + 33.33);
    float amount = (frac((noise.x + noise.y) * noise.z) - 0.5) * g_FilmGrainParams.y / g_FilmGrainParams.w;
    return float4(colour.rgb + amount, colour.a);
}
