#include "gfx/shaders/VertexOut.hlsli"

float4 g_pixelOffset;
float4 g_LUTParams;  // y: how grey, from 0 to 2; z: the share of the second table; w: the strength of both
float4 g_LUTParams2; // the menus' look, slope and offset of its edge, added brightness
sampler2D t_fullscreen;
sampler3D g_t_LUT0;
sampler3D g_t_LUT1;

float4 LUTPS(VertexOut input) : COLOR0
{
    float3 colour = tex2D(t_fullscreen, input.uv).rgb;

    // The tables have 32 steps: black and white lie in the middle of the outer ones.
    float3 place = saturate(colour) * (31.0 / 32) + 0.5 / 32;
    float3 graded = lerp(tex3D(g_t_LUT0, place).rgb, tex3D(g_t_LUT1, place).rgb, g_LUTParams.z);
    colour = lerp(colour, graded, g_LUTParams.w);

    // Behind menus the image loses its colours towards the border.
    float2 fromCentre = (input.uv - 0.5) * float2(g_pixelOffset.z * g_pixelOffset.y, 1);
    float border = saturate(length(fromCentre) * g_LUTParams2.y + g_LUTParams2.z) * g_LUTParams2.x;
    float grey = dot(colour, float3(0.299, 0.587, 0.114));
    colour = lerp(colour, grey, saturate(max(border, g_LUTParams.y * 0.5)));
    return float4(colour + g_LUTParams2.w, 1);
}
