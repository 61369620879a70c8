// A highlight that runs over a whole object, drawn on top of it.
#include "gfx/shaders/VertexNormal.hlsli"

float4x4 o_worldViewProj;
float4 g_WorldView[3]; // by columns

struct SheenOut
{
    float4 position : POSITION;
    float3 normal : TEXCOORD0; // in view space
};

SheenOut SheenVS(float4 position : POSITION, float4 normal : NORMAL)
{
    SheenOut result;
    result.position = mul(position, o_worldViewProj);
    float3 unpacked = UnpackVertexNormal(normal);
    result.normal = float3(dot(unpacked, g_WorldView[0].xyz), dot(unpacked, g_WorldView[1].xyz), dot(unpacked, g_WorldView[2].xyz));
    return result;
}

float4 g_SheenParams; // where it comes from, to the right and upwards; how narrow it is; how much of it is seen
float4 g_SheenColour;

float4 SheenPS(SheenOut input) : COLOR0
{
    float3 source = normalize(float3(normalize(g_SheenParams.xy), -1));
    float amount = pow(saturate(dot(normalize(input.normal), source)), g_SheenParams.z) * g_SheenParams.w;
    return float4(g_SheenColour.rgb, g_SheenColour.a * amount);
}
