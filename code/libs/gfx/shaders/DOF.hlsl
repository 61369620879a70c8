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

static const float2 Disc[20] = {
    float2(0.16, 0.00), float2(-0.20, 0.18), float2(0.03, -0.35), float2(0.25, 0.33), float2(-0.47, -0.08),
    float2(0.44, -0.28), float2(-0.15, 0.55), float2(-0.28, -0.54), float2(0.61, 0.22), float2(-0.64, 0.26),
    float2(0.31, -0.66), float2(0.23, 0.72), float2(-0.68, -0.40), float2(0.80, -0.18), float2(-0.49, 0.70),
    float2(-0.11, -0.87), float2(0.69, 0.59), float2(-0.93, 0.04), float2(0.68, -0.68), float2(-0.05, 0.99)
};

float4 DOFPS(VertexOut input) : COLOR0
{
    float blur = GetBlur(input.uv);
    // 12 pixels at a height of 720.
    float2 radius = g_pixelOffset.xy * (g_pixelOffset.w / 60 * blur);
    float4 sum = float4(tex2D(t_fullscreen, input.uv).rgb, 1);
    for (int i = 0; i < 20; ++i)
    {
        float2 uv = input.uv + Disc[i] * radius;
        // What is sharp does not spread into the blur beside it.
        float weight = saturate(GetBlur(uv) / max(blur, 0.001));
        sum += float4(tex2D(t_fullscreen, uv).rgb, 1) * weight;
    }
    return float4(sum.rgb / sum.a, 1);
}
