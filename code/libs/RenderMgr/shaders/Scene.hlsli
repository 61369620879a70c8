// What every material is told of the scene, and how light falls on it. The parameters come from the render
// settings with every frame (RenderTechniques.cpp), the rest from the render parameters.
#include "gfx/shaders/LightBuffers.hlsli"
#include "RenderMgr/shaders/Shadow.hlsli"

float4 g_keyLightDir; // towards the light
float4 g_keyLightColour;
float4 g_AmbientColour;
float4 g_IBLColour;
float4 g_rimKonst; // exponent, strength
float4 g_rimLightColour;
float4 g_fogKonst; // where it begins, where it is full, exponent, how much it covers at most
float4 g_fogColour;
float4 o_viewInverse[3];
float g_TonemapScalar = 1;

// The location's two lights. They are among the others where the lights have a pass of their own.
float4 g_Light1Pos;
float g_Light1Range;
float4 g_Light1Colour;
float4 g_Light2Pos;
float g_Light2Range;
float4 g_Light2Colour;

// The light that was gathered for every pixel of the screen.
sampler2D g_t_LAB;
float2 g_texelSizeUV;

struct Surface
{
    float3 position;
    float3 normal;
    float3 colour;
    float alpha;
    float specular;
    float sharpness; // of its highlights, from 0 to 1
    float ambient; // how much of the light from all around reaches it
    float keyLight; // the same of the key light, as far as it never changes
};

float3 GetCamera()
{
    return float3(o_viewInverse[0].w, o_viewInverse[1].w, o_viewInverse[2].w);
}

float GetHighlight(Surface surface, float3 toLight)
{
    float3 halfway = normalize(toLight + normalize(GetCamera() - surface.position));
    return surface.specular * pow(saturate(dot(surface.normal, halfway)), GetHighlightExponent(surface.sharpness));
}

float3 GetKeyLight(Surface surface)
{
    float facing = saturate(dot(surface.normal, g_keyLightDir.xyz));
    float3 reflected = surface.colour * facing + GetHighlight(surface, g_keyLightDir.xyz) * (facing > 0);
    return g_keyLightColour.rgb * (surface.keyLight * GetShadow(surface.position)) * reflected;
}

float3 GetAmbientLight(Surface surface)
{
    // The sky gives more than the ground.
    float3 light = g_AmbientColour.rgb + g_IBLColour.rgb * (0.3 + 0.15 * surface.normal.y);
    return light * surface.ambient * surface.colour;
}

float3 GetRimLight(Surface surface)
{
    float edge = 1 - saturate(dot(surface.normal, normalize(GetCamera() - surface.position)));
    return g_rimLightColour.rgb * g_rimKonst.y * pow(edge, max(g_rimKonst.x, 1)) * surface.ambient;
}

float3 GetLocationLight(Surface surface, float3 position, float range, float3 colour)
{
    float3 offset = position - surface.position;
    float distance = length(offset);
    float reach = saturate(1 - distance / max(range, 0.001));
    return colour * surface.colour * reach * reach * saturate(dot(surface.normal, offset) / max(distance, 0.001));
}

float3 GetLocationLights(Surface surface)
{
    return GetLocationLight(surface, g_Light1Pos.xyz, g_Light1Range, g_Light1Colour.rgb)
        + GetLocationLight(surface, g_Light2Pos.xyz, g_Light2Range, g_Light2Colour.rgb);
}

float3 GetGatheredLight(Surface surface, float4 pixel)
{
    float4 light = tex2D(g_t_LAB, pixel.xy * g_texelSizeUV);
    return UnpackDiffuse(light) * surface.colour + UnpackHighlight(light) * surface.specular;
}

float3 AddFog(float3 colour, float3 position)
{
    float range = max(g_fogKonst.y - g_fogKonst.x, 0.001);
    float depth = saturate((distance(position, GetCamera()) - g_fogKonst.x) / range);
    return lerp(colour, g_fogColour.rgb, saturate(pow(depth, max(g_fogKonst.z, 0.001)) * g_fogKonst.w));
}

float4 FinishColour(Surface surface, float3 light)
{
    return float4(AddFog(light * g_TonemapScalar, surface.position), surface.alpha);
}
