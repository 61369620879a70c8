#include "gfx/shaders/VertexOut.hlsli"

sampler2D g_LensFlareTex;

// Added to the image as it is.
float4 LensFlarePS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(g_LensFlareTex, input.uv) * input.colour;
    return float4(colour.rgb * colour.a, 0);
}
