// The surface of water: goes with the vertex shaders of the materials.
#include "RenderMgr/shaders/Scene.hlsli"

float g_time;
sampler2D g_t_reflection;
sampler2D g_t_refraction;
sampler2D t_normal; // ripples, which move over each other
float4 t_ripples = { 0.25, 0.04, 0.02, 0 }; // size, speed, distortion
float4 t_waterColour = { 0.6, 0.8, 0.8, 0.3 }; // of what lies below, and how much of it is lost

float3 GetRipples(float3 position)
{
    float2 uv = position.xz * t_ripples.x;
    float move = g_time * t_ripples.y;
    float3 first = tex2D(t_normal, uv + float2(move, move * 0.7)).xyz;
    float3 second = tex2D(t_normal, uv.yx * 1.7 - float2(move * 0.8, move)).xyz;
    return normalize(first + second - 1).xzy;
}

float4 WaterPS(float3 world : TEXCOORD2, float4 pixel : VPOS) : COLOR0
{
    float3 normal = GetRipples(world);
    float3 toCamera = normalize(GetCamera() - world);
    float2 uv = pixel.xy * g_texelSizeUV + normal.xz * t_ripples.z;
    float3 below = lerp(tex2D(g_t_refraction, uv).rgb, t_waterColour.rgb * g_IBLColour.rgb * 0.2, t_waterColour.a)
        * t_waterColour.rgb;
    // Both maps have been exposed already.
    float mirrored = 0.04 + 0.96 * pow(1 - saturate(dot(normal, toCamera)), 5);
    float3 colour = lerp(below, tex2D(g_t_reflection, uv).rgb, mirrored);
    float3 halfway = normalize(g_keyLightDir.xyz + toCamera);
    float3 glitter = g_keyLightColour.rgb * (pow(saturate(dot(normal, halfway)), 200) * GetShadow(world));
    return float4(AddFog(colour + glitter * g_TonemapScalar, world), 1);
}

float4 WaterNormalPS(float3 world : TEXCOORD2) : COLOR0
{
    return PackNormal(GetRipples(world), 1);
}
