// The key light's shadows, from the map and the values of RenderMgrShadow.
float4x4 g_view; // of the camera that the cascades are fitted to
float4x4 g_shadowView; // the light's
float4x4 g_shadowProj0; // of the cascades, the nearest first; they lie side by side in the map
float4x4 g_shadowProj1;
float4x4 g_shadowProj2;
float4x4 g_shadowProj3;
float4 g_shadowCascadeXScale; // 0 for a cascade that is not there
float4 g_shadowCascadeXOffset;
float4 g_smSize; // width, height, and what is 1 divided by them
float2 g_shadowFilterSize; // more softness, in texels
float4 o_shadowFade; // where the shadows begin to end, and 1 / the distance that they take for it
sampler2D g_t_shadowSampler;
sampler2D g_t_shadowNoise;

// How much of the key light reaches a point in the world.
float GetShadow(float3 position)
{
    float4 inLight = mul(float4(position, 1), g_shadowView);
    float3 places[4] = { mul(inLight, g_shadowProj0).xyz, mul(inLight, g_shadowProj1).xyz,
                         mul(inLight, g_shadowProj2).xyz, mul(inLight, g_shadowProj3).xyz };
    float3 place = 0;
    float scale = 0;
    float offset = 0;
    for (int i = 3; i >= 0; --i)
    {
        // The margin keeps the taps within the cascade's own column.
        float2 edge = abs(places[i].xy) + 0.01;
        if (g_shadowCascadeXScale[i] > 0 && max(max(edge.x, edge.y), places[i].z) < 1)
        {
            place = places[i];
            scale = g_shadowCascadeXScale[i];
            offset = g_shadowCascadeXOffset[i];
        }
    }
    float2 uv = float2(place.x * scale + offset, 0.5 - 0.5 * place.y);

    // Four taps on a circle, which the noise turns: grains instead of steps.
    float2 turn = normalize(tex2D(g_t_shadowNoise, inLight.xy * 13).rg - 0.4995);
    float2 tap = turn * (1 + g_shadowFilterSize) * g_smSize.zw;
    float2 across = float2(-tap.y, tap.x);
    float4 depths = float4(tex2D(g_t_shadowSampler, uv + tap).r, tex2D(g_t_shadowSampler, uv - tap).r,
                           tex2D(g_t_shadowSampler, uv + across).r, tex2D(g_t_shadowSampler, uv - across).r);
    float light = dot(depths >= place.z, 0.25);

    float distance = mul(float4(position, 1), g_view).z;
    float fade = scale > 0 ? saturate((distance - o_shadowFade.x) * o_shadowFade.y) : 1;
    return lerp(light, 1, fade);
}
