#include "gfx/shaders/VertexOut.hlsli"

VertexOut FontVS(float4 position : POSITION, float4 colour : COLOR0, float2 uv : TEXCOORD0)
{
    return MakeVertexOut(position, colour, uv);
}

sampler2D g_FontTex;

float4 FontPS(VertexOut input) : COLOR0
{
    return tex2D(g_FontTex, input.uv) * input.colour;
}
