#include "gfx/shaders/VertexOut.hlsli"

float2 g_GaussianUVOffset; // from one pixel to the next
float4 g_GaussianWeights0; // of the pixel itself, then of the pairs beside it
float4 g_GaussianWeights1;
sampler2D t_gaussianSrc;
sampler2D t_gaussianSrcLinear;

// Two neighbours at once, on both sides: the sample lies between them.
float4 SamplePairs(float2 uv, float distance)
{
    float2 offset = g_GaussianUVOffset * distance;
    return tex2D(t_gaussianSrcLinear, uv + offset) + tex2D(t_gaussianSrcLinear, uv - offset);
}

float4 GaussianBlurPS(VertexOut input) : COLOR0
{
    float4 sum = tex2D(t_gaussianSrc, input.uv) * g_GaussianWeights0.x;
    sum += SamplePairs(input.uv, 1.5) * g_GaussianWeights0.y;
    sum += SamplePairs(input.uv, 3.5) * g_GaussianWeights0.z;
    sum += SamplePairs(input.uv, 5.5) * g_GaussianWeights0.w;
    sum += SamplePairs(input.uv, 7.5) * g_GaussianWeights1.x;
    sum += SamplePairs(input.uv, 9.5) * g_GaussianWeights1.y;
    sum += SamplePairs(input.uv, 11.5) * g_GaussianWeights1.z;
    return sum;
}
