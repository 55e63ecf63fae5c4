// Outline, halo and shine of what is highlighted, over the picture.

float4x4 wvp : WorldViewProjection;

samplerRECT inputTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; WrapS = ClampToEdge; WrapT = ClampToEdge; };
float4 outlineColor = {1, 0.5, 0, 1};
float4 haloColor = {1, 0.5, 0, 1};
float haloIntensity < float UIMin = 0; float UIMax = 1; > = 0.5;
float haloSize < float UIMin = 0; float UIMax = 50; > = 4;
float4 scanEffectColor = {1, 0.5, 0, 1};
float scanEffectIntensity < float UIMin = 0; float UIMax = 1; > = 0.5;
float pixelScale = 1; // how many pixels of the picture stand for one of a screen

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

// The map: red where nothing is highlighted, green how much it faces the eye, blue the halo of earlier passes.
float IsThere(samplerRECT iMap, float2 iAt)
{
    return 1.0 - step(0.5, texRECT(iMap, iAt).r);
}

float4 Over(float4 iUpper, float4 iLower)
{
    float alpha = iUpper.a + iLower.a * (1.0 - iUpper.a);
    return float4((iUpper.rgb * iUpper.a + iLower.rgb * iLower.a * (1.0 - iUpper.a)) / max(alpha, 0.0001), alpha);
}

float4 HighlightPS(pixelIN IN, uniform samplerRECT iMap, uniform float4 iOutline, uniform float4 iHalo,
                   uniform float iHaloIntensity, uniform float iHaloSize, uniform float4 iScan,
                   uniform float iScanIntensity, uniform float iPixelScale) : COLOR
{
    float4 here = texRECT(iMap, IN.Pixel.xy);
    float inside = IsThere(iMap, IN.Pixel.xy), around = 0.0, halo = 0.0, total = 0.0;
    for (int i = 0; i < 8; i++) {
        float angle = 0.7853982 * i;
        float2 way = max(iPixelScale, 1.0) * float2(cos(angle), sin(angle));
        around += IsThere(iMap, IN.Pixel.xy + way) + IsThere(iMap, IN.Pixel.xy + 2.0 * way);
    }
    float share = around / 16.0;

    float turn = 6.2831853 * frac(52.9829 * frac(0.06711 * IN.Pixel.x + 0.005837 * IN.Pixel.y));
    float2 aside = float2(cos(turn), sin(turn));
    for (int k = 0; k < 32; k++) {
        float radius = sqrt((k + 0.5) / 32.0), weight = 1.0 - radius;
        halo += weight * IsThere(iMap, IN.Pixel.xy + 2.5 * radius * iHaloSize * iPixelScale * aside);
        total += weight;
        aside = float2(-0.7373688 * aside.x - 0.6754903 * aside.y, 0.6754903 * aside.x - 0.7373688 * aside.y); // by 137.5 degrees
    }
    float turned = (1.0 - here.g) * (1.0 - here.g);
    float4 scan = float4(iScan.rgb, inside * iScanIntensity * (0.15 + 0.85 * turned));
    float4 glow = float4(iHalo.rgb, (1.0 - inside) * iHaloIntensity * saturate(max(halo / total, here.b)));
    float4 line = float4(iOutline.rgb, iOutline.a * 4.0 * share * (1.0 - share));
    return Over(line, Over(scan, glow));
}

technique Highlight
{
    pass p0
    {
        DepthTestEnable = false;
        DepthMask = false;
        BlendEnable = true;
        BlendFunc = int2(SrcAlpha, OneMinusSrcAlpha);
        VertexProgram = compile vp40 ViewVS(wvp);
        FragmentProgram = compile fp40 HighlightPS(inputTexture, outlineColor, haloColor, haloIntensity, haloSize, scanEffectColor, scanEffectIntensity, pixelScale);
    }
}
