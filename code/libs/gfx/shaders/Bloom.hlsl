#include "gfx/shaders/VertexOut.hlsli"

float4 g_pixelOffset; // of the image that is read: 1 / width, 1 / height, width, height
sampler2D t_downsampleSrc;

// Four samples, each between four pixels.
float4 DownsamplePS(VertexOut input) : COLOR0
{
    float2 offset = g_pixelOffset.xy;
    return (tex2D(t_downsampleSrc, input.uv + offset) + tex2D(t_downsampleSrc, input.uv - offset)
        + tex2D(t_downsampleSrc, input.uv + offset * float2(1, -1))
        + tex2D(t_downsampleSrc, input.uv + offset * float2(-1, 1))) * 0.25;
}

float4 g_bloomParams; // threshold, power, scale
sampler2D t_bloomSrc;

// Leaves what is brighter than the threshold, in its own colour.
float4 BrightPassPS(VertexOut input) : COLOR0
{
    float3 colour = tex2D(t_bloomSrc, input.uv).rgb;
    float brightness = max(colour.r, max(colour.g, colour.b));
    float above = saturate((brightness - g_bloomParams.x) / max(1 - g_bloomParams.x, 0.001));
    return float4(colour * (pow(above, g_bloomParams.y) * g_bloomParams.z), 1);
}

float4 g_bloomMipTint[3];
float4 g_tintBrightness; // w: added to everything
sampler2D t_fullscreen;
sampler2D t_mip1;
sampler2D t_mip2;
sampler2D t_mip3;

float4 BloomCompositePS(VertexOut input) : COLOR0
{
    float4 colour = tex2D(t_fullscreen, input.uv);
    float3 glow = tex2D(t_mip1, input.uv).rgb * g_bloomMipTint[0].rgb + tex2D(t_mip2, input.uv).rgb * g_bloomMipTint[1].rgb
        + tex2D(t_mip3, input.uv).rgb * g_bloomMipTint[2].rgb;
    // Bright parts take less of it, so that they keep their shapes.
    colour.rgb += saturate(glow) * (1 - colour.rgb);
    return float4(colour.rgb + g_tintBrightness.w, colour.a);
}
