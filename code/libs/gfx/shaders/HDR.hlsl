#include "gfx/shaders/VertexOut.hlsli"

float g_LumMin;
float g_LumMax;
sampler2D g_Tex;

// The alpha test keeps the pixels whose luminance lies in the range.
float4 LuminanceRangePS(VertexOut input) : COLOR0
{
    float luminance = dot(tex2D(g_Tex, input.uv).rgb, float3(0.299, 0.587, 0.114));
    return luminance >= g_LumMin && luminance <= g_LumMax ? 1 : 0;
}
