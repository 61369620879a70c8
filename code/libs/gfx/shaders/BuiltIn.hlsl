// The shaders that several effects share (GfxBuiltInShaders in gfx/GfxShader.h).
#include "gfx/shaders/VertexOut.hlsli"

float4x4 o_worldViewProj;
float4x4 g_WorldViewProj;
float4 g_Clr;

VertexOut ObjectVS(float4 position : POSITION, float4 colour : COLOR0, float2 uv : TEXCOORD0)
{
    return MakeVertexOut(mul(position, o_worldViewProj), colour, uv);
}

VertexOut ObjectTextureVS(float4 position : POSITION, float2 uv : TEXCOORD0)
{
    return MakeVertexOut(mul(position, o_worldViewProj), 1, uv);
}

VertexOut PlainColourVS(float4 position : POSITION)
{
    return MakeVertexOut(mul(position, g_WorldViewProj), g_Clr, 0);
}

VertexOut VertexColourVS(float4 position : POSITION, float4 colour : COLOR0)
{
    return MakeVertexOut(mul(position, g_WorldViewProj), colour, 0);
}

VertexOut ScreenVS(float4 position : POSITION, float4 colour : COLOR0, float2 uv : TEXCOORD0)
{
    return MakeVertexOut(position, colour, uv);
}

sampler2D g_Texture;
sampler2D g_Tex;
sampler2D t_colour;
float4 g_videobrightness; // added; in the fourth component

float4 ColourPS(VertexOut input) : COLOR0
{
    return input.colour;
}

float4 TexturePS(VertexOut input) : COLOR0
{
    return tex2D(g_Texture, input.uv) * input.colour;
}

float4 TexPS(VertexOut input) : COLOR0
{
    return tex2D(g_Tex, input.uv);
}

float4 TexBrightnessPS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(g_Tex, input.uv);
    return float4(colour.rgb + g_videobrightness.w, colour.a);
}

float4 MaterialColourPS(VertexOut input) : COLOR0
{
    return tex2D(t_colour, input.uv) * input.colour;
}

float4 DepthStencilOnlyPS(VertexOut input) : COLOR0
{
    return 0;
}

// Video pictures come as planes of luminance and of the two colour differences, in the range of television:
// luminance from 16 to 235, the differences around 128.
sampler2D g_TexY;
sampler2D g_TexU;
sampler2D g_TexV;
float4 ColorBias = { -0.0627451, -0.5019608, -0.5019608, 0 };

float4 VideoPS(VertexOut input) : COLOR0
{
    float3 yuv = float3(tex2D(g_TexY, input.uv).r, tex2D(g_TexU, input.uv).r, tex2D(g_TexV, input.uv).r);
    yuv += ColorBias.xyz;
    float3 rgb = 1.1643836 * yuv.x
        + float3(1.5960268 * yuv.z, -0.3917623 * yuv.y - 0.8129676 * yuv.z, 2.0172321 * yuv.y);
    return float4(saturate(rgb) + g_videobrightness.w, 1);
}
