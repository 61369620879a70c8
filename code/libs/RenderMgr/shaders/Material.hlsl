// The shaders of the materials: for each technique of the view modes (RenderTechniques.cpp) that a material
// answers to, one pixel shader, and the vertex shaders of rigid and of skinned meshes, which go with all of them.
#include "RenderMgr/shaders/Scene.hlsli"
#include "gfx/shaders/VertexNormal.hlsli"

float4x4 o_worldViewProj;
float4 o_world[3];
float4 g_mtxPalette[192]; // three columns for each bone

struct MaterialOut
{
    float4 position : POSITION;
    float4 uv : TEXCOORD0; // two pairs
    float3 normal : TEXCOORD1;
    float3 world : TEXCOORD2;
    float2 depth : TEXCOORD3;
    float4 colour : COLOR0;
};

struct MaterialIn
{
    float4 uv : TEXCOORD0;
    float3 normal : TEXCOORD1;
    float3 world : TEXCOORD2;
    float2 depth : TEXCOORD3;
    float4 colour : COLOR0;
};

float3 Move(float4 position, float4 columns[3])
{
    return float3(dot(position, columns[0]), dot(position, columns[1]), dot(position, columns[2]));
}

MaterialOut Place(float3 position, float3 normal, float2 uv0, float2 uv1, float4 colour)
{
    MaterialOut result;
    result.position = mul(float4(position, 1), o_worldViewProj);
    result.uv = float4(uv0, uv1);
    result.normal = Move(float4(normal, 0), o_world);
    result.world = Move(float4(position, 1), o_world);
    result.depth = result.position.zw;
    result.colour = colour;
    return result;
}

MaterialOut MaterialVS(float4 position : POSITION, float4 normal : NORMAL, float2 uv0 : TEXCOORD0,
                       float2 uv1 : TEXCOORD1, float4 colour : COLOR0)
{
    return Place(position.xyz, UnpackVertexNormal(normal), uv0, uv1, colour);
}

MaterialOut PlaceSkinned(float3 position, float3 normal, float2 uv0, float2 uv1, float4 weights, float4 bones,
                         float4 colour)
{
    float3 moved = 0;
    float3 turned = 0;
    for (int i = 0; i < 4; ++i)
    {
        int first = (int)bones[i] * 3;
        float4 columns[3] = { g_mtxPalette[first], g_mtxPalette[first + 1], g_mtxPalette[first + 2] };
        moved += weights[i] * Move(float4(position, 1), columns);
        turned += weights[i] * Move(float4(normal, 0), columns);
    }
    return Place(moved, turned, uv0, uv1, colour);
}

MaterialOut SkinnedMaterialVS(float4 position : POSITION, float4 normal : NORMAL, float2 uv0 : TEXCOORD0,
                              float2 uv1 : TEXCOORD1, float4 weights : BLENDWEIGHT, float4 bones : BLENDINDICES,
                              float4 colour : COLOR0)
{
    return PlaceSkinned(position.xyz, UnpackVertexNormal(normal), uv0, uv1, weights, bones, colour);
}

// Loose cloth ripples in a draught, as far as the first of its second coordinates allows.
bool g_clothFlap;
float g_time;

float3 Flap(float3 position, float3 normal, float reach)
{
    float ripple = sin(dot(position, float3(17, 11, 13)) + 6 * g_time) + sin(dot(position, float3(-9, 19, 7)) + 9 * g_time);
    return position + normal * (g_clothFlap ? 0.5 * reach * ripple : 0);
}

MaterialOut FlappingVS(float4 position : POSITION, float4 normal : NORMAL, float2 uv0 : TEXCOORD0,
                       float2 uv1 : TEXCOORD1, float4 colour : COLOR0)
{
    float3 outwards = UnpackVertexNormal(normal);
    return Place(Flap(position.xyz, outwards, uv1.x), outwards, uv0, uv1, colour);
}

MaterialOut SkinnedFlappingVS(float4 position : POSITION, float4 normal : NORMAL, float2 uv0 : TEXCOORD0,
                              float2 uv1 : TEXCOORD1, float4 weights : BLENDWEIGHT, float4 bones : BLENDINDICES,
                              float4 colour : COLOR0)
{
    float3 outwards = UnpackVertexNormal(normal);
    return PlaceSkinned(Flap(position.xyz, outwards, uv1.x), outwards, uv0, uv1, weights, bones, colour);
}

sampler2D t_colour;

Surface GetPlainSurface(MaterialIn input)
{
    float4 colour = tex2D(t_colour, input.uv.xy) * input.colour;
    Surface result;
    result.position = input.world;
    result.normal = normalize(input.normal);
    result.colour = colour.rgb;
    result.alpha = colour.a;
    result.specular = 0;
    result.sharpness = 0;
    result.ambient = 1;
    result.keyLight = 1;
    return result;
}

float4 PlainPS(MaterialIn input) : COLOR0
{
    Surface surface = GetPlainSurface(input);
    return FinishColour(surface, GetAmbientLight(surface) + GetKeyLight(surface) + GetLocationLights(surface)
        + GetRimLight(surface));
}

float4 PlainLabPS(MaterialIn input, float4 pixel : VPOS) : COLOR0
{
    Surface surface = GetPlainSurface(input);
    return FinishColour(surface, GetAmbientLight(surface) + GetKeyLight(surface)
        + GetGatheredLight(surface, pixel) + GetRimLight(surface));
}

// Skin is darker in its wrinkles. Each channel of these textures holds some, and has a weight of its own: one
// from the model's wrinkle animation, eight from its face.
sampler2D t_wrinkles;
sampler2D t_wrinkles0;
sampler2D t_wrinkles1;
float4 g_WrinkleWeights;
float4 g_WrinkleWeights0;
float4 g_WrinkleWeights1;

MaterialIn Wrinkle(MaterialIn input)
{
    float depth = tex2D(t_wrinkles, input.uv.xy).r * g_WrinkleWeights.x
        + dot(tex2D(t_wrinkles0, input.uv.xy), g_WrinkleWeights0)
        + dot(tex2D(t_wrinkles1, input.uv.xy), g_WrinkleWeights1);
    input.colour.rgb *= 1 - saturate(depth) * float3(0.35, 0.45, 0.45);
    return input;
}

float4 WrinkledPS(MaterialIn input) : COLOR0
{
    return PlainPS(Wrinkle(input));
}

float4 WrinkledLabPS(MaterialIn input, float4 pixel : VPOS) : COLOR0
{
    return PlainLabPS(Wrinkle(input), pixel);
}

// As it is, without any light: for the sky and for what glows.
float4 UnlitPS(MaterialIn input) : COLOR0
{
    float4 colour = tex2D(t_colour, input.uv.xy) * input.colour;
    return float4(colour.rgb * g_TonemapScalar, colour.a);
}

// Detailed materials add a relief, fine structure, highlights, reflections and baked light.
sampler2D t_normal;
sampler2D t_specular; // strength, reflection, sharpness, clarity
sampler2D t_detail; // grey changes nothing
sampler2D t_baked; // by the second coordinates: how much light from all around, and of the key light, arrives
samplerCUBE t_environment;
float4 t_detailScale = { 8, 8, 0, 0 };
float g_envScale;

float g_NormalReflect = 1; // -1 while the scene is drawn as a mirror shows it

// The normal of the relief, without stored tangents: the texture's directions follow from its coordinates.
float3 GetReliefNormal(MaterialIn input)
{
    float3 normal = normalize(input.normal);
    float3 acrossX = cross(ddy(input.world), normal);
    float3 acrossY = cross(normal, ddx(input.world));
    float2 stepX = ddx(input.uv.xy);
    float2 stepY = ddy(input.uv.xy);
    float3 tangent = acrossX * stepX.x + acrossY * stepY.x;
    float3 binormal = acrossX * stepX.y + acrossY * stepY.y;
    float scale = rsqrt(max(max(dot(tangent, tangent), dot(binormal, binormal)), 1e-12));
    float3 relief = tex2D(t_normal, input.uv.xy).xyz * 2 - 1;
    return normalize((tangent * relief.x + binormal * relief.y) * (scale * g_NormalReflect) + normal * relief.z);
}

Surface GetDetailedSurface(MaterialIn input)
{
    Surface result = GetPlainSurface(input);
    float4 specular = tex2D(t_specular, input.uv.xy);
    float2 baked = tex2D(t_baked, input.uv.zw).rg;
    result.normal = GetReliefNormal(input);
    result.colour *= tex2D(t_detail, input.uv.xy * t_detailScale.xy).rgb * 2;
    result.specular = specular.r;
    result.sharpness = specular.b;
    result.ambient = baked.r;
    result.keyLight = baked.g;
    return result;
}

float GetFresnel(Surface surface)
{
    float facing = saturate(dot(surface.normal, normalize(GetCamera() - surface.position)));
    return 0.1 + 0.9 * pow(1 - facing, 5);
}

float3 GetReflection(MaterialIn input, Surface surface)
{
    float4 specular = tex2D(t_specular, input.uv.xy);
    float3 direction = reflect(surface.position - GetCamera(), surface.normal);
    // What is less clear shows a smaller image.
    float3 image = texCUBElod(t_environment, float4(direction, (1 - specular.a) * 6)).rgb;
    return image * specular.g * GetFresnel(surface) * g_envScale * g_IBLColour.rgb;
}

float3 GetOwnLight(MaterialIn input, Surface surface)
{
    return GetAmbientLight(surface) + GetKeyLight(surface) + GetRimLight(surface) + GetReflection(input, surface);
}

float4 DetailedPS(MaterialIn input) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    return FinishColour(surface, GetOwnLight(input, surface) + GetLocationLights(surface));
}

float4 DetailedLabPS(MaterialIn input, float4 pixel : VPOS) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    return FinishColour(surface, GetOwnLight(input, surface) + GetGatheredLight(surface, pixel));
}

// The depth passes: as the depth buffer has it.
float4 DepthPS(MaterialIn input) : COLOR0
{
    return float4(input.depth.x / input.depth.y, 0, 0, tex2D(t_colour, input.uv.xy).a * input.colour.a);
}

// The normals that the lights are gathered by.
float4 PackNormal(Surface surface)
{
    return PackNormal(surface.normal, surface.sharpness);
}

float4 PlainNormalPS(MaterialIn input) : COLOR0
{
    return PackNormal(GetPlainSurface(input));
}

float4 PlainNormalClippedPS(MaterialIn input) : COLOR0
{
    Surface surface = GetPlainSurface(input);
    clip(surface.alpha - 0.5);
    return PackNormal(surface);
}

float4 DetailedNormalPS(MaterialIn input) : COLOR0
{
    return PackNormal(GetDetailedSurface(input));
}

float4 DetailedNormalClippedPS(MaterialIn input) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    clip(surface.alpha - 0.5);
    return PackNormal(surface);
}

float4 NormalBlendPS(MaterialIn input) : COLOR0
{
    Surface surface = GetPlainSurface(input);
    return float4(PackNormal(surface).xyz, surface.alpha);
}

// The debug views.
float4 ColourTexPS(MaterialIn input) : COLOR0
{
    return tex2D(t_colour, input.uv.xy);
}

float4 VertexColourPS(MaterialIn input) : COLOR0
{
    return input.colour;
}

float4 WorldSpaceNormalPS(MaterialIn input) : COLOR0
{
    return float4(GetReliefNormal(input) * 0.5 + 0.5, 1);
}

float4 SpecAndReflMaskTexPS(MaterialIn input) : COLOR0
{
    return float4(tex2D(t_specular, input.uv.xy).rg, 0, 1);
}

float4 SpecExpReflClarityTexPS(MaterialIn input) : COLOR0
{
    return float4(tex2D(t_specular, input.uv.xy).ba, 0, 1);
}

float4 DetailTexPS(MaterialIn input) : COLOR0
{
    return tex2D(t_detail, input.uv.xy * t_detailScale.xy);
}

float4 AmbientOcclusionTexPS(MaterialIn input) : COLOR0
{
    return float4(tex2D(t_baked, input.uv.zw).rrr, 1);
}

float4 BakedShadowTexPS(MaterialIn input) : COLOR0
{
    return float4(tex2D(t_baked, input.uv.zw).ggg, 1);
}

float4 StaticLightingPS(MaterialIn input) : COLOR0
{
    return float4(GetAmbientLight(GetDetailedSurface(input)), 1);
}

float4 RimPS(MaterialIn input) : COLOR0
{
    return float4(GetRimLight(GetDetailedSurface(input)), 1);
}

float4 SpecAndReflFresnelPS(MaterialIn input) : COLOR0
{
    return float4(GetFresnel(GetDetailedSurface(input)).xxx, 1);
}

float4 SpecAndReflPS(MaterialIn input) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    return float4(GetReflection(input, surface) + GetHighlight(surface, g_keyLightDir.xyz) * g_keyLightColour.rgb, 1);
}

float4 NDotLDiffuseLightingPS(MaterialIn input) : COLOR0
{
    return float4(saturate(dot(GetDetailedSurface(input).normal, g_keyLightDir.xyz)).xxx, 1);
}

float4 AllLightingPS(MaterialIn input) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    surface.colour = 0.5;
    return float4(GetOwnLight(input, surface) + GetLocationLights(surface), 1);
}

float4 AllLightingLabPS(MaterialIn input, float4 pixel : VPOS) : COLOR0
{
    Surface surface = GetDetailedSurface(input);
    surface.colour = 0.5;
    return float4(GetOwnLight(input, surface) + GetGatheredLight(surface, pixel), 1);
}
