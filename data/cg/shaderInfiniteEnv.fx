// A sky from the horizon's colour to its own, which changes smoothly with the angle above the horizon. Below it all has the horizon's.

float4x4 wvp : WorldViewProjection;

float3 Ground = {0, 0, -1};            // down
float4 ColSky = {0, 0, 1, 1};
float4 ColSkyMin = {0.8, 0.8, 1, 1};
float SkyLineRatio < float UIMin = 1; float UIMax = 100; > = 1; // how many times the change fits between horizon and zenith
float SkyIntensity < float UIMin = 0; float UIMax = 2; > = 1;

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
    float4 Pixel : WPOS;
};

vertexOUT SkyVS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    OUT.Way = IN.Position.xyz;
    return OUT;
}

float4 SkyPS(pixelIN IN, uniform float3 iGround, uniform float4 iSky, uniform float4 iHorizon, uniform float iRatio,
             uniform float iIntensity) : COLOR
{
    float height = asin(clamp(-dot(normalize(IN.Way), normalize(iGround)), -1.0, 1.0)) / 1.5707963;
    float share = saturate(height * iRatio);
    share = share * share * (3.0 - 2.0 * share);
    float4 colour = lerp(iHorizon, iSky, share);
    // Half a step of noise, or dark colours show bands.
    float noise = frac(52.9829 * frac(0.06711 * IN.Pixel.x + 0.005837 * IN.Pixel.y)) - 0.5;
    return float4(colour.rgb * iIntensity + noise / 255.0, colour.a);
}

technique Sky
{
    pass p0
    {
        VertexProgram = compile vp40 SkyVS(wvp);
        FragmentProgram = compile fp40 SkyPS(Ground, ColSky, ColSkyMin, SkyLineRatio, SkyIntensity);
    }
}
