#include "gfx/shaders/VertexOut.hlsli"

sampler2D g_VignetteTex;

// The blending multiplies the image by the colour and adds what the alpha leaves of it.
float4 LensVignettePS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(g_VignetteTex, input.uv) * input.colour;
    return float4(colour.rgb * colour.a, colour.a);
}
