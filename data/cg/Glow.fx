// One pass of the glow: what is bright spreads.

float4x4 wvp : WorldViewProjection;

samplerRECT inputTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; WrapS = ClampToEdge; WrapT = ClampToEdge; };
float4 windowSize = {1, 1, 0, 0};
float4 part = {0, 0, 65536, 65536}; // of the picture, left, bottom, right, top: no glow of others reaches into it
float effectSize < float UIMin = 0; float UIMax = 100; > = 10;
float effectStrenght < float UIMin = 0; float UIMax = 10; > = 1;
float kept = 0.65; // of what glows, in its own place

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

float4 GlowPS(pixelIN IN, uniform samplerRECT iPicture, uniform float4 iWindow, uniform float4 iPart,
              uniform float iSize, uniform float iStrength, uniform float iKept) : COLOR
{
    float2 first = iPart.xy + 0.5, last = iPart.zw - 0.5, beside = IN.Pixel.xy - clamp(IN.Pixel.xy, first, last);
    if (dot(beside, beside) > 0.0)
        return texRECT(iPicture, IN.Pixel.xy);
    // On a spiral that is turned at each pixel: what is grainy after one pass the next one smooths.
    float turn = 6.2831853 * frac(52.9829 * frac(0.06711 * IN.Pixel.x + 0.005837 * IN.Pixel.y));
    float2 way = float2(cos(turn), sin(turn));
    float reach = max(iSize * iWindow.y / 300.0, 1.0);
    float3 sum = float3(0.0, 0.0, 0.0);
    float total = 0.0;
    for (int i = 0; i < 32; i++) {
        float radius = sqrt((i + 0.5) / 32.0), weight = exp(-2.0 * radius * radius);
        float4 there = texRECT(iPicture, clamp(IN.Pixel.xy + radius * reach * way, first, last));
        sum += weight * min(2.0 * there.a, 1.0) * there.rgb;
        total += weight;
        way = float2(-0.7373688 * way.x - 0.6754903 * way.y, 0.6754903 * way.x - 0.7373688 * way.y); // by 137.5 degrees
    }
    // What glows stays brighter than what it shines on, but spreads only once: else the last pass would make all grainy again.
    // So alpha is 1 before the first pass. Then it is half the share that spread to the pixel, and 0.5 where nothing else is.
    float4 here = texRECT(iPicture, IN.Pixel.xy);
    float3 spread = sum / total, own = abs(here.a - 0.5) < 0.004 ? float3(0.0, 0.0, 0.0) : iKept * here.rgb;
    float most = max(spread.r, max(spread.g, spread.b)), mostOwn = max(own.r, max(own.g, own.b));
    float share = most < mostOwn ? min(0.5 * most / mostOwn, 0.494) : 0.5;
    // Half a step of noise, or the next pass shows bands in dark skies.
    float noise = frac(52.9829 * frac(0.005837 * IN.Pixel.x + 0.06711 * IN.Pixel.y)) - 0.5;
    return float4(iStrength * max(spread, own) + noise / 255.0, share);
}

technique Glow
{
    pass p0
    {
        DepthTestEnable = false;
        DepthMask = false;
        VertexProgram = compile vp40 ViewVS(wvp);
        FragmentProgram = compile fp40 GlowPS(inputTexture, windowSize, part, effectSize, effectStrenght, kept);
    }
}
