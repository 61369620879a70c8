// The sprites and texts of the front end.
#include "gfx/shaders/VertexOut.hlsli"

float4x4 o_worldViewProj;

VertexOut FrontEndVS(float4 position : POSITION, float4 colour : COLOR0, float2 uv : TEXCOORD0)
{
    return MakeVertexOut(mul(position, o_worldViewProj), colour, uv);
}

sampler2D t_colour;
float4 g_videobrightness; // added; in the fourth component

// A colour byte of 127 leaves the texture as it is, so that colours can also brighten it.
float4 FrontEndPS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(t_colour, input.uv) * input.colour;
    return float4(colour.rgb * (255.0 / 127.0) + g_videobrightness.w, colour.a);
}
