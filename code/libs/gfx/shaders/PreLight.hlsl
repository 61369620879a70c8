#include "gfx/shaders/LightBuffers.hlsli"

float4 o_cameraMat[3];    // the camera's matrix, by columns
float4 o_projConstants;   // a depth times x plus y is 1 / distance; half the near plane's size; see ReadSurface
float4 o_lightColour;
float4 o_lightDir;
float4 o_lightInfo0;
float4 o_lightInfo1;
float4 o_lightInfo2;
float4 g_texelSizeUV;
sampler2D g_t_Zbuffer;
sampler2D t_NxyzE;

struct Surface
{
    float3 position;
    float3 normal;
    float3 toCamera;
    float exponent;
};

Surface ReadSurface(float2 pixel)
{
    float2 uv = pixel * g_texelSizeUV.xy;
    float distance = 1 / (tex2D(g_t_Zbuffer, uv).r * o_projConstants.x + o_projConstants.y);
    float2 onNearPlane = (uv * float2(2, -2) + float2(-1, 1)) * o_projConstants.zw;
    float4 inView = float4(onNearPlane * o_projConstants.y * distance, distance, 1);
    float4 packed = tex2D(t_NxyzE, uv);

    Surface surface;
    surface.position = float3(dot(inView, o_cameraMat[0]), dot(inView, o_cameraMat[1]), dot(inView, o_cameraMat[2]));
    surface.normal = UnpackNormal(packed);
    surface.toCamera = normalize(float3(o_cameraMat[0].w, o_cameraMat[1].w, o_cameraMat[2].w) - surface.position);
    surface.exponent = GetHighlightExponent(packed.w);
    return surface;
}

float4 Light(Surface surface, float3 toLight, float attenuation)
{
    float diffuse = saturate(dot(surface.normal, toLight)) * attenuation;
    float3 halfway = normalize(toLight + surface.toCamera);
    float highlight = pow(saturate(dot(surface.normal, halfway)), surface.exponent) * diffuse;
    float brightness = max(o_lightColour.r, max(o_lightColour.g, o_lightColour.b));
    return PackLight(o_lightColour.rgb * diffuse, brightness * highlight);
}

// Full up to the inner radius, nothing from the outer one on; all squared.
float Attenuate(float3 toLight, float outer, float inner)
{
    return saturate((outer - dot(toLight, toLight)) / max(outer - inner, 0.0001));
}

float4 DirectionalLightPS(float2 pixel : VPOS) : COLOR0
{
    return Light(ReadSurface(pixel), -o_lightDir.xyz, 1);
}

float4 PointLightPS(float2 pixel : VPOS) : COLOR0
{
    Surface surface = ReadSurface(pixel);
    float3 toLight = o_lightInfo0.xyz - surface.position;
    return Light(surface, normalize(toLight), Attenuate(toLight, o_lightInfo0.w, o_lightInfo1.x));
}

float4 SpotLightPS(float2 pixel : VPOS) : COLOR0
{
    Surface surface = ReadSurface(pixel);
    float3 toLight = o_lightInfo0.xyz - surface.position;
    float3 direction = normalize(toLight);
    float inner = o_lightInfo2.x;
    float outer = o_lightInfo2.y;
    float cone = saturate((dot(-direction, o_lightInfo1.xyz) - outer) / max(inner - outer, 0.0001));
    return Light(surface, direction, Attenuate(toLight, o_lightInfo0.w, o_lightInfo1.w) * cone);
}

float4 StripLightPS(float2 pixel : VPOS) : COLOR0
{
    Surface surface = ReadSurface(pixel);
    // From the nearest point of the strip.
    float along = clamp(dot(surface.position - o_lightInfo0.xyz, o_lightInfo1.xyz), 0, o_lightInfo1.w);
    float3 toLight = o_lightInfo0.xyz + o_lightInfo1.xyz * along - surface.position;
    return Light(surface, normalize(toLight), Attenuate(toLight, o_lightInfo0.w, o_lightInfo2.x));
}
