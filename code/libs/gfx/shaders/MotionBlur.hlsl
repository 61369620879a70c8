#include "gfx/shaders/VertexOut.hlsli"

row_major float4x4 g_InverseViewProjMtx;
row_major float4x4 g_PreviousViewProjMtx;
float4 g_MotionBlurParams; // x: the strength
sampler2D t_fullscreen;
sampler2D t_fullscreenDepth;

float4 MotionBlurPS(VertexOut input) : COLOR0
{
    float4 place = float4(input.uv * float2(2, -2) + float2(-1, 1), tex2D(t_fullscreenDepth, input.uv).r, 1);
    float4 world = mul(place, g_InverseViewProjMtx);
    float4 before = mul(world / world.w, g_PreviousViewProjMtx);
    float2 movement = (place.xy - before.xy / max(before.w, 0.001)) * float2(0.5, -0.5) * g_MotionBlurParams.x;
    // A jump of the camera is no movement to be smeared over the whole screen.
    movement *= min(1, 0.05 / max(length(movement), 0.001));
    float4 sum = 0;
    for (int i = 0; i < 8; ++i)
        sum += tex2D(t_fullscreen, input.uv - movement * (i / 7.0));
    return sum / 8;
}
