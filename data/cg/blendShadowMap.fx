// The shadow of one light, laid over the picture.

float4x4 wvp : WorldViewProjection;

samplerRECT inputTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; WrapS = ClampToEdge; WrapT = ClampToEdge; };
float4 shadowColor = {0, 0, 0, 0.6};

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

// The map: how much of the light is held back.
float4 ShadowPS(pixelIN IN, uniform samplerRECT iMap, uniform float4 iColor) : COLOR
{
    return float4(iColor.rgb, iColor.a * texRECT(iMap, IN.Pixel.xy).r);
}

technique Shadow
{
    pass p0
    {
        DepthTestEnable = false;
        DepthMask = false;
        BlendEnable = true;
        BlendFunc = int2(SrcAlpha, OneMinusSrcAlpha);
        VertexProgram = compile vp40 ViewVS(wvp);
        FragmentProgram = compile fp40 ShadowPS(inputTexture, shadowColor);
    }
}
