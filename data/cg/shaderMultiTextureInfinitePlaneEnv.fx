// A ground of two images. A map tells where the second one shows; alpha is how much of the mirror does.

float4x4 wvp : WorldViewProjection;

float4 mirrorCoef = {0, 1, 1, 0};      // of the mirror, and how much of that each image leaves
sampler2D textureMap;
float4 projectionDataMap = {1, 0, 0, 0};      // cosine and sine of its turn by its scale, and its place
sampler2D texture1;
float4 projectionDataTexture1 = {1, 0, 0, 0};
sampler2D texture2;
float4 projectionDataTexture2 = {1, 0, 0, 0};

struct vertexIN
{
    float4 Position : POSITION;
};

struct vertexOUT
{
    float4 ScreenPosition : POSITION;
    float2 Place : TEXCOORD0;
};

struct pixelIN
{
    float2 Place : TEXCOORD0;
};

vertexOUT GroundVS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    OUT.Place = IN.Position.xy;
    return OUT;
}

float2 Project(float2 place, float4 by)
{
    return float2(dot(by.xy, place), by.x * place.y - by.y * place.x) + by.zw;
}

float4 GroundPS(pixelIN IN, uniform float4 iMirror, uniform sampler2D iMap, uniform float4 iMapBy,
                uniform sampler2D iFirst, uniform float4 iFirstBy, uniform sampler2D iSecond, uniform float4 iSecondBy) : COLOR
{
    float share = tex2D(iMap, Project(IN.Place, iMapBy)).r;
    float3 first = tex2D(iFirst, Project(IN.Place, iFirstBy)).rgb;
    float3 second = tex2D(iSecond, Project(IN.Place, iSecondBy)).rgb;
    return float4(lerp(first, second, share), iMirror.x * lerp(iMirror.y, iMirror.z, share));
}

technique Ground
{
    pass p0
    {
        VertexProgram = compile vp40 GroundVS(wvp);
        FragmentProgram = compile fp40 GroundPS(mirrorCoef, textureMap, projectionDataMap, texture1, projectionDataTexture1,
                                                texture2, projectionDataTexture2);
    }
}
