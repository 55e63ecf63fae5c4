// One pass of a mirror's blur.

float4x4 wvp : WorldViewProjection;

samplerRECT inputTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; WrapS = ClampToEdge; WrapT = ClampToEdge; };
float4 windowSize = {1, 1, 0, 0};
float effectSize < float UIMin = 0; float UIMax = 10; > = 1;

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

float4 SmoothPS(pixelIN IN, uniform samplerRECT iPicture, uniform float4 iWindow, uniform float iSize) : COLOR
{
    float reach = iSize * iWindow.y / 1000.0, total = 0.0;
    float4 sum = float4(0.0, 0.0, 0.0, 0.0);
    if (reach > 2.0) {
        // On a spiral that is turned at each pixel: at wide steps a grid would show the picture many times.
        float turn = 6.2831853 * frac(52.9829 * frac(0.06711 * IN.Pixel.x + 0.005837 * IN.Pixel.y));
        float2 way = float2(cos(turn), sin(turn));
        for (int i = 0; i < 32; i++) {
            float radius = sqrt((i + 0.5) / 32.0), weight = 1.0 - 0.8 * radius;
            sum += weight * texRECT(iPicture, IN.Pixel.xy + 2.5 * radius * reach * way);
            total += weight;
            way = float2(-0.7373688 * way.x - 0.6754903 * way.y, 0.6754903 * way.x - 0.7373688 * way.y); // by 137.5 degrees
        }
    } else {
        // Below a pixel the neighbours count less. Half of one is the least: it softens the steps of borders.
        float width = 3.0 * clamp(reach, 0.5, 1.0), stride = max(reach, 1.0);
        for (int y = -2; y <= 2; y++)
            for (int x = -2; x <= 2; x++) {
                float weight = max(width - abs(float(x)), 0.0) * max(width - abs(float(y)), 0.0);
                sum += weight * texRECT(iPicture, IN.Pixel.xy + float2(x, y) * stride);
                total += weight;
            }
    }
    return sum / total;
}

technique Smooth
{
    pass p0
    {
        VertexProgram = compile vp40 ViewVS(wvp);
        FragmentProgram = compile fp40 SmoothPS(inputTexture, windowSize, effectSize);
    }
}
