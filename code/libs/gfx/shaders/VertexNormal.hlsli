// Vertex formats have their normal as floats, of length 1, or as bytes around 127.5, which as numbers are more
// than 90 long whichever way they point.
float3 UnpackVertexNormal(float4 normal)
{
    return dot(normal.xyz, normal.xyz) > 100 ? normal.xyz / 127.5 - 1 : normal.xyz;
}
