// The shaders of the particles' materials. How a particle joins the scene is the material's blend state:
// those that add light must say so in t_particle, because fog takes from them and does not colour them.
#include "RenderMgr/shaders/Scene.hlsli"

float4x4 o_worldViewProj;
float4 o_world[3];
float4 o_projConstants; // the reciprocal of a distance is its depth times x, plus y

// How much of all particles is to be seen; 1 when g_t_Zbuffer holds the scene's depth; 1 when they are in the
// world, with its fog.
float4 g_pfxDraw;
sampler2D g_t_Zbuffer;
sampler2D g_t_Cbuffer; // the scene's image, for those that distort it

sampler2D t_colour;
// Over which distance it fades into what is behind it; 1 when it adds light; how far it moves the image, or a
// decal reaches off its surface; 1 when it lies over the scene, whatever its distance.
float4 t_particle = { 0.25, 0, 0.05, 0 };

struct ParticleOut
{
    float4 position : POSITION;
    float4 colour : COLOR0;
    float4 uv : TEXCOORD0; // in this frame of the flipbook, and in the next
    float4 values : TEXCOORD1; // how far it is towards the next frame; its brightness
    float4 clip : TEXCOORD2;
    float3 world : TEXCOORD3;
    float3 normal : TEXCOORD4;
};

struct ParticleIn
{
    float4 colour : COLOR0;
    float4 uv : TEXCOORD0;
    float4 values : TEXCOORD1;
    float4 clip : TEXCOORD2;
    float3 world : TEXCOORD3;
    float3 normal : TEXCOORD4;
};

float3 ToWorld(float4 v)
{
    return float3(dot(v, o_world[0]), dot(v, o_world[1]), dot(v, o_world[2]));
}

ParticleOut PlaceParticle(float3 position, float3 normal, float4 colour, float4 uv, float2 values)
{
    ParticleOut result;
    result.position = mul(float4(position, 1), o_worldViewProj);
    result.colour = float4(colour.rgb, colour.a * g_pfxDraw.x);
    result.uv = uv;
    result.values = float4(values.x, 1 + values.y, 0, 0);
    result.clip = result.position;
    result.world = ToWorld(float4(position, 1));
    result.normal = ToWorld(float4(normal, 0));
    return result;
}

ParticleOut ParticleVS(float4 position : POSITION, float4 colour : COLOR0, float4 uv : TEXCOORD0,
                       float2 values : TEXCOORD1)
{
    return PlaceParticle(position.xyz, 0, colour, uv, values);
}

ParticleOut LitParticleVS(float4 position : POSITION, float3 normal : NORMAL, float4 colour : COLOR0,
                          float4 uv : TEXCOORD0, float2 values : TEXCOORD1)
{
    return PlaceParticle(position.xyz, normal, colour, uv, values);
}

// A little nearer than the surface that it lies on.
ParticleOut DecalVS(float4 position : POSITION, float4 colour : COLOR0, float4 uv : TEXCOORD0,
                    float2 values : TEXCOORD1)
{
    ParticleOut result = PlaceParticle(position.xyz, 0, colour, uv, values);
    result.position.z -= 0.005 * (result.position.w - result.position.z);
    return result;
}

float2 GetScreenPlace(ParticleIn input)
{
    return input.clip.xy / input.clip.w * float2(0.5, -0.5) + 0.5 + 0.5 * g_texelSizeUV;
}

// From the particle to the scene behind it, at a place of the screen.
float GetRoomBehind(ParticleIn input, float2 place)
{
    float nearness = tex2D(g_t_Zbuffer, place).r * o_projConstants.x + o_projConstants.y;
    return 1 / max(nearness, 0.00001) - input.clip.w;
}

// No hard line where it cuts into the scene.
float GetSoftEdge(ParticleIn input)
{
    float edge = saturate(GetRoomBehind(input, GetScreenPlace(input)) / max(t_particle.x, 0.0001));
    return g_pfxDraw.y > t_particle.w ? edge : 1;
}

float4 GetPicture(ParticleIn input)
{
    return tex2D(t_colour, input.uv.xy) * input.colour;
}

float4 GetBlendedPicture(ParticleIn input)
{
    return lerp(tex2D(t_colour, input.uv.xy), tex2D(t_colour, input.uv.zw), input.values.x) * input.colour;
}

float4 FinishParticle(ParticleIn input, float4 picture, float edge)
{
    float3 colour = picture.rgb * input.values.y * g_TonemapScalar;
    float3 fogged = AddFog(colour, input.world) - AddFog(0, input.world) * t_particle.y;
    return float4(lerp(colour, fogged, g_pfxDraw.z * (1 - t_particle.w)), picture.a * edge);
}

// Smoke and dust let much of the key light through.
float4 Light(ParticleIn input, float4 picture)
{
    float3 normal = normalize(input.normal);
    float3 light = g_AmbientColour.rgb + g_IBLColour.rgb * (0.3 + 0.15 * normal.y)
        + g_keyLightColour.rgb * (0.5 + 0.5 * dot(normal, g_keyLightDir.xyz));
    return float4(picture.rgb * light, picture.a);
}

float4 ParticlePS(ParticleIn input) : COLOR0
{
    return FinishParticle(input, GetPicture(input), GetSoftEdge(input));
}

float4 ParticleBlendPS(ParticleIn input) : COLOR0
{
    return FinishParticle(input, GetBlendedPicture(input), GetSoftEdge(input));
}

float4 LitParticlePS(ParticleIn input) : COLOR0
{
    return FinishParticle(input, Light(input, GetPicture(input)), GetSoftEdge(input));
}

float4 LitParticleBlendPS(ParticleIn input) : COLOR0
{
    return FinishParticle(input, Light(input, GetBlendedPicture(input)), GetSoftEdge(input));
}

// The other way round: it ends where no surface lies under it.
float4 DecalPS(ParticleIn input) : COLOR0
{
    float reach = t_particle.z * input.clip.w; // a pixel covers more of a surface that is far away
    float edge = saturate(2 - GetRoomBehind(input, GetScreenPlace(input)) / reach);
    return FinishParticle(input, GetPicture(input), g_pfxDraw.y > 0 ? edge : 1);
}

// Red and green, around a half, tell where the image is taken from; never from what stands before it.
float4 WarpPS(ParticleIn input) : COLOR0
{
    float4 picture = tex2D(t_colour, input.uv.xy);
    float strength = picture.a * input.colour.a * GetSoftEdge(input);
    float2 place = GetScreenPlace(input);
    float2 moved = place + (picture.xy * 2 - 1) * (strength * t_particle.z / max(input.clip.w * 0.25, 1));
    float3 scene = tex2D(g_t_Cbuffer, GetRoomBehind(input, moved) > 0 ? moved : place).rgb;
    return float4(scene * input.colour.rgb, saturate(strength * 8));
}
