// The two images between the lights' own pass and the materials. Each material first draws its normals into
// "g_t_NxyzE"; from these the lights are added up in "g_t_LAB", which the materials then read. Both have
// eight bits a component. With the depth goes what the projection made of it, z / w, in red.

// The surface's normal in the world, and how sharp its highlights are, from 0 to 1.
float4 PackNormal(float3 normal, float sharpness)
{
    return float4(normal * 0.5 + 0.5, sharpness);
}

float3 UnpackNormal(float4 packed)
{
    return normalize(packed.xyz * 2 - 1);
}

float GetHighlightExponent(float sharpness)
{
    return exp2(1 + sharpness * 9);
}

// The light that falls on the surface, and the brightness of its highlights: up to twice white.
float4 PackLight(float3 diffuse, float highlight)
{
    return float4(diffuse, highlight) * 0.5;
}

float3 UnpackDiffuse(float4 packed)
{
    return packed.rgb * 2;
}

// Highlights have the colour of the light.
float3 UnpackHighlight(float4 packed)
{
    return packed.rgb * (2 * packed.a / max(max(packed.r, packed.g), max(packed.b, 0.004)));
}
