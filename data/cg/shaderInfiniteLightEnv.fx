// A sun with its halo.

float4x4 wvp : WorldViewProjection;

float3 Ground = {0, 0, 1};             // up
float3 SolDir = {0, 0, -1};            // the way of its light
float4 SolSize = {0.9, 0.99, 0, 0};    // cosines of halo and sun
float4 ColSol = {1, 1, 0.9, 1};
float4 ColHalo = {1, 0.9, 0.6, 0.5};

struct vertexIN
{
    float4 Position : POSITION;
};

struct vertexOUT
{
    float4 ScreenPosition : POSITION;
    float3 Way : TEXCOORD0;
};

struct pixelIN
{
    float3 Way : TEXCOORD0;
};

vertexOUT SunVS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    OUT.Way = IN.Position.xyz;
    return OUT;
}

float4 SunPS(pixelIN IN, uniform float3 iGround, uniform float3 iLight, uniform float4 iSize, uniform float4 iSun,
             uniform float4 iHalo) : COLOR
{
    float3 way = normalize(IN.Way);
    float near = -dot(way, normalize(iLight));
    float halo = 1.0 - sqrt(saturate((iSize.y - near) / max(iSize.y - iSize.x, 0.00001))); // evenly with the angle
    float sun = smoothstep(iSize.y - 0.0002, iSize.y + 0.0002, near);
    float4 colour = lerp(float4(iHalo.rgb, iHalo.a * halo * halo), iSun, sun);
    return colour;
}

technique Sun
{
    pass p0
    {
        BlendEnable = true;
        BlendFunc = int2(SrcAlpha, OneMinusSrcAlpha);
        VertexProgram = compile vp40 SunVS(wvp);
        FragmentProgram = compile fp40 SunPS(Ground, SolDir, SolSize, ColSol, ColHalo);
    }
}
