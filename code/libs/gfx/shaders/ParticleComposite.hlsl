#include "gfx/shaders/VertexOut.hlsli"

float4 g_pixelOffset; // 1 / width, 1 / height of the scene, then the size of the particles' image
sampler2D g_ParticleTex;
sampler2D g_FullDepth;
sampler2D g_SmallDepth;

// Between the four nearest pixels of the particles, but those at another depth than the scene's count little:
// so particles end where the things before them do.
float4 ParticleCompositePS(VertexOut input) : COLOR0
{
    float depth = tex2D(g_FullDepth, input.uv).r;
    float2 place = input.uv * g_pixelOffset.zw - 0.5;
    float2 corner = floor(place);
    float2 share = place - corner;
    float4 sum = 0;
    float total = 0;
    for (int i = 0; i < 4; ++i)
    {
        float2 step = float2(i % 2, i / 2);
        float2 uv = (corner + step + 0.5) / g_pixelOffset.zw;
        float2 near = lerp(1 - share, share, step);
        // 1 - depth is about the reciprocal of the distance.
        float difference = abs(tex2D(g_SmallDepth, uv).r - depth) / max(1 - depth, 0.0001);
        float weight = (near.x * near.y + 0.0001) / (difference + 0.01);
        sum += tex2D(g_ParticleTex, uv) * weight;
        total += weight;
    }
    return sum / total;
}
