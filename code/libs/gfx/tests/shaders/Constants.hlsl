// For the tests of how constants and textures reach a shader.
#include "gfx/shaders/VertexOut.hlsli"

float4 g_testColour = { 0, 1, 0, 1 };
float r_cullMode = 1.5;

VertexOut ConstantVS(float4 position : POSITION)
{
    return MakeVertexOut(position, g_testColour, 0);
}

// Red as the vertex shader knows it, green as this one does.
float4 ConstantPS(VertexOut input) : COLOR0
{
    return float4(input.colour.r, g_testColour.g, 0, r_cullMode);
}

sampler2D t_testFirst;
sampler2D t_testSecond;

float4 TexturesPS(VertexOut input) : COLOR0
{
    return tex2D(t_testFirst, 0) + tex2D(t_testSecond, 0);
}
