// What every vertex shader of a plain drawing passes on, so that each goes with each pixel shader.
struct VertexOut
{
    float4 position : POSITION;
    float4 colour : COLOR0;
    float2 uv : TEXCOORD0;
};

VertexOut MakeVertexOut(float4 position, float4 colour, float2 uv)
{
    VertexOut result;
    result.position = position;
    result.colour = colour;
    result.uv = uv;
    return result;
}
