// Normals in the eye's frame, for effects that work on pictures.

float4x4 wvp : WorldViewProjection;
float4x4 world : World;
float4x4 view : View;

struct vertexIN
{
    float4 Position : POSITION;
    float3 Normal : NORMAL;
};

struct vertexOUT
{
    float4 ScreenPosition : POSITION;
    float3 Normal : TEXCOORD0;
};

struct pixelIN
{
    float3 Normal : TEXCOORD0;
};

vertexOUT NormalVS(vertexIN IN, uniform float4x4 iWhole, uniform float4x4 iWorld, uniform float4x4 iView)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    OUT.Normal = mul(iView, mul(iWorld, float4(IN.Normal, 0.0))).xyz;
    return OUT;
}

float4 NormalPS(pixelIN IN) : COLOR
{
    float3 normal = normalize(IN.Normal);
    return float4((normal.z < 0.0 ? -normal : normal) * 0.5 + 0.5, 1.0);
}

technique Normals
{
    pass p0
    {
        BlendEnable = false;
        VertexProgram = compile vp40 NormalVS(wvp, world, view);
        FragmentProgram = compile fp40 NormalPS();
    }
}
