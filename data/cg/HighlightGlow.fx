// The halo round what is highlighted grows by one step.

float4x4 wvp : WorldViewProjection;

samplerRECT inputTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; WrapS = ClampToEdge; WrapT = ClampToEdge; };
float4 windowSize = {1, 1, 0, 0};
float4 haloColor = {1, 0.5, 0, 1};
float haloSize < float UIMin = 0; float UIMax = 50; > = 4;

struct vertexIN
{
    float4 Position : POSITION;
};

struct vertexOUT
{
    float4 ScreenPosition : POSITION;
};

struct pixelIN
{
    float4 Pixel : WPOS;
};

vertexOUT ViewVS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    return OUT;
}

// The map: red where nothing is highlighted, green how much it faces the eye; blue is the halo.
float4 HaloPS(pixelIN IN, uniform samplerRECT iMap, uniform float iSize) : COLOR
{
    float4 here = texRECT(iMap, IN.Pixel.xy);
    float sum = 0.0;
    for (int i = 0; i < 16; i++) {
        float angle = 0.3926991 * i, radius = iSize * (0.5 + 0.5 * (i % 2));
        float4 there = texRECT(iMap, IN.Pixel.xy + float2(cos(angle), sin(angle)) * radius);
        sum += max(1.0 - there.r, there.b);
    }
    return float4(here.rg, max(here.b, here.r * sum / 16.0), 1.0);
}

technique Halo
{
    pass p0
    {
        DepthTestEnable = false;
        DepthMask = false;
        VertexProgram = compile vp40 ViewVS(wvp);
        FragmentProgram = compile fp40 HaloPS(inputTexture, haloSize);
    }
}
