// Copies of the scene's image and of its depth, for RenderMgrDS.
#include "gfx/shaders/VertexOut.hlsli"

sampler2D g_MSAATex;
sampler2D g_MSAADepthTex;
sampler2D g_FullsizeDepthTex;

struct ColourAndDepth
{
    float4 colour : COLOR0;
    float depth : DEPTH;
};

float4 ResolveColourPS(VertexOut input) : COLOR0
{
    return tex2D(g_MSAATex, input.uv);
}

ColourAndDepth ResolvePS(VertexOut input)
{
    ColourAndDepth result;
    result.colour = tex2D(g_MSAATex, input.uv);
    result.depth = tex2D(g_MSAADepthTex, input.uv).r;
    return result;
}

// Into the depth buffer, under a black image.
ColourAndDepth ParticleDepthPS(VertexOut input)
{
    ColourAndDepth result;
    result.colour = float4(0, 0, 0, 1);
    result.depth = tex2D(g_FullsizeDepthTex, input.uv).r;
    return result;
}

// Into a texture.
float4 ParticleDepthTexturePS(VertexOut input) : COLOR0
{
    return float4(tex2D(g_FullsizeDepthTex, input.uv).r, 0, 0, 1);
}
