#include "gfx/shaders/VertexOut.hlsli"

float4 g_perspParams;   // of the projection: turns a depth back into a distance
float4 g_DOFBlurParams; // the amount, the distance in focus, how far from it the blur begins and is full
float4 g_LUTParams2;    // x: the blur of the whole image
float4 g_pixelOffset;
sampler2D t_fullscreen;
sampler2D t_fullscreenDepth;

float GetBlur(float2 uv)
{
    float distance = g_perspParams.y / (tex2D(t_fullscreenDepth, uv).r - g_perspParams.x);
    float outOfFocus = abs(distance - g_DOFBlurParams.y) - g_DOFBlurParams.z;
    float blur = saturate(outOfFocus / max(g_DOFBlurParams.w - g_DOFBlurParams.z, 0.001));
    return max(saturate(blur * g_DOFBlurParams.x), g_LUTParams2.x);
}

static const float2 Disc[12] = {
    float2(0.28, 0.05), float2(-0.18, 0.22), float2(-0.05, -0.29), float2(0.49, 0.45), float2(-0.17, 0.64),
    float2(-0.63, 0.21), float2(-0.51, -0.42), float2(0.11, -0.66), float2(0.62, -0.25), float2(0.83, 0.55),
    float2(-0.79, 0.61), float2(0.42, -0.9)
};

float4 DOFPS(VertexOut input) : COLOR0
{
    float blur = GetBlur(input.uv);
    // 12 pixels at a height of 720.
    float2 radius = g_pixelOffset.xy * (g_pixelOffset.w / 60 * blur);
    float4 sum = float4(tex2D(t_fullscreen, input.uv).rgb, 1);
    for (int i = 0; i < 12; ++i)
    {
        float2 uv = input.uv + Disc[i] * radius;
        // What is sharp does not spread into the blur beside it.
        float weight = saturate(GetBlur(uv) / max(blur, 0.001));
        sum += float4(tex2D(t_fullscreen, uv).rgb, 1) * weight;
    }
    return float4(sum.rgb / sum.a, 1);
}
