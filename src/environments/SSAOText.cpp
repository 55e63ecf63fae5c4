/*
 * Writes the text of the effect that draws one step of the ambient shade, and a name under which
 * it can be kept. Make turns the settings into defines, and puts after them the common part, the
 * program of the step and a technique. Values that change while drawing, such as radius, colour
 * and contrast, are parameters and not part of the text. Between steps a map carries the shade in
 * red, how far it can be trusted in green, and in blue how much the surface goes on above and
 * below.
 */
#include "environments/SSAOText.h"

namespace QRTInternal {

namespace {

// The common part of the texts. Maps are read without filtering, since a mean of two depths at an
// edge would be a height where nothing is. Heights run along the eye's z, so a greater one is
// nearer to the eye, and 0 is kept for empty pixels. In a parallel view depth is linear: transpo
// {-100, -1} turns 0.5 into -51. In perspective it is a hyperbola, hence the division.
const char* const Start = R"(
float4x4 wvp : WorldViewProjection;
float4x4 proj : PROJECTION;

samplerRECT zMapTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; };
samplerRECT normalAlphaMapTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; };
samplerRECT ssaoTexture = sampler_state { MinFilter = Nearest; MagFilter = Nearest; };
float4 radius = {1, 1, 0.2, 0.01};
float4 color = {0, 0, 0, 1};
float4 transpo = {1, 1, 0, 0};
float4 windowSize = {1, 1, 0, 0}; // and where the view begins
float4 ratio = {1, 1, 0, 0};
float attenuation = 0.1;
float contrast = 1;
float slotAngle = 0;
float edgeDetectionStrength = 1;

struct vertexIN { float4 Position : POSITION; };
struct vertexOUT { float4 ScreenPosition : POSITION; };
struct pixelIN { float4 Pixel : WPOS; };

vertexOUT ViewVS(vertexIN IN, uniform float4x4 iWhole)
{
    vertexOUT OUT;
    OUT.ScreenPosition = mul(iWhole, IN.Position);
    return OUT;
}

// Along the eye's z; 0: nothing is there.
float GetHeightAt(float z)
{
    if (z >= 1.0 || z <= 0.0) // the ground goes on before the eye sees anything
        return 0.0;
#ifdef PERSPECTIVE
    return transpo.y / (z - transpo.x);
#else
    return transpo.x * z + transpo.y;
#endif
}

float GetHeight(float2 iPixel)
{
    return GetHeightAt(texRECT(zMapTexture, iPixel).x);
}

float3 GetRoundedNormal(float2 iPixel) // nearly of length 1
{
    return texRECT(normalAlphaMapTexture, iPixel).xyz * 2.0 - 1.0;
}

float3 GetNormal(float2 iPixel)
{
    return normalize(GetRoundedNormal(iPixel));
}
)";

// Tries DIRECTIONS points round the place of a pixel. They are spread over a sphere by the golden
// angle, turned by noise, and flipped to the side of the normal. A point counts as shaded if the
// picture holds something nearer to the eye there. The share falls with the distance in radii:
// with an attenuation of 0.1 it is 1 / 1.1 at one radius. Below 0.25, from about 5.5 radii on, the
// occluder counts more and more as a veil. If half of the directions are known, trust is 0.5 to
// the fourth power, 0.0625.
const char* const Shade = R"(
float3 GetPlace(float2 iPixel, float iHeight)
{
    float2 at = (iPixel - windowSize.zw) / windowSize.xy * 2.0 - 1.0;
    float w = proj[2][3] * iHeight + proj[3][3];
    return float3((at.x * w - proj[2][0] * iHeight - proj[3][0]) / proj[0][0],
                  (at.y * w - proj[2][1] * iHeight - proj[3][1]) / proj[1][1], iHeight);
}

float2 GetPixel(float3 iPlace)
{
    float4 place = mul(proj, float4(iPlace, 1.0));
    return (place.xy / place.w * 0.5 + 0.5) * windowSize.xy + windowSize.zw;
}

float GetNoise(float2 iSeed)
{
    return frac(sin(dot(iSeed, float2(12.9898, 78.233))) * 43758.5453);
}

float4 ShadePS(pixelIN IN) : COLOR
{
    float height = GetHeight(IN.Pixel.xy);
    if (height == 0.0)
        return float4(0.0, 0.0, 0.0, NOTHING);
    float3 here = GetPlace(IN.Pixel.xy, height), normal = GetNormal(IN.Pixel.xy);

    float reach = radius.x;
#ifdef ADAPTS
    // Neither a speck nor a cloud, as shares of half the width of the view, of which a tile shows a part
    float seen = abs(GetPixel(here + float3(reach, 0.0, 0.0)).x - IN.Pixel.x) / (0.5 * windowSize.x);
    reach *= clamp(seen, radius.w, radius.z) / max(seen, 0.000001);
#endif
    float2 seed = IN.Pixel.xy - windowSize.zw; // tiles have the same grain
    float3 turn = normalize(float3(GetNoise(seed), GetNoise(seed.yx + 7.0), GetNoise(seed + 31.0)) * 2.0 - 1.0);
    float2 start = max(windowSize.zw, 0.0) + 0.5;
    float2 end = min(windowSize.zw + windowSize.xy, float2(textureSize(zMapTexture, 0))) - 0.5;
    float shade = 0.0, nearShade = 0.0, known = DIRECTIONS;
    for (int i = 0; i < DIRECTIONS; i++) {
        float z = 1.0 - (2.0 * i + 1.0) / DIRECTIONS, angle = 2.3999632 * i, side = sqrt(1.0 - z * z);
        float3 way = reflect(float3(side * cos(angle), side * sin(angle), z), turn);
        way *= sign(dot(way, normal)) * reach * SHARE;
        float3 there = here + way;
        float2 pixel = floor(GetPixel(there)) + 0.5; // where the height was taken: a plane stays one
        pixel = clamp(pixel, start, end); // the rim goes on beside the picture
        float front = GetHeight(pixel);
        if (front == 0.0 || front <= there.z)
            continue;
        float apart = (front - here.z) / reach;
        float share = 1.0 / (attenuation * apart * apart + 1.0);
        float veiled = saturate(1.0 - 4.0 * share);
        known -= veiled;
#ifdef SLOT
        float3 towards = GetPlace(pixel, front) - here; // may be none
        if (dot(normal, towards) <= slotAngle * length(towards))
            continue;
#endif
        shade += share;
        nearShade += share * (1.0 - veiled);
    }
    // What stands far before a place hides some of its surroundings. Those that are seen speak for them, and where these
    // are few the smoothing trusts what lies beside.
    shade = contrast * max(shade / DIRECTIONS, nearShade / max(known, 1.0));
    float trust = max(pow(known / DIRECTIONS, 4.0), 0.01);
    shade *= texRECT(normalAlphaMapTexture, IN.Pixel.xy).a;

    // How much the surface goes on above and below
    float2 up = float2(0.0, 1.0);
    float above = GetHeight(IN.Pixel.xy + up) - height, below = GetHeight(IN.Pixel.xy - up) - height;
    float apart = max(abs(above), abs(below));
    bool isBorder = apart * radius.y > 0.02 && abs(above + below) > 0.5 * apart;
    float inner = isBorder ? 0.2 : max(dot(GetNormal(IN.Pixel.xy + up), GetNormal(IN.Pixel.xy - up)), 0.2);
    return RESULT;
}
)";

// Smooths along one line, LEVEL pixels to each side, and runs once across and once upwards. Each
// neighbour counts by its likeness in height and normal and by its trust, so doubtful shade gives
// way to what lies beside it. With an edge strength of 5 and a full ratio, a step of 0.2 radii
// halves the weight. The pixel itself starts the sums with 0.25, so `weights` can't be 0, while
// `total` could be nearly so and has a lower limit. WAY.y is 1 only in the upward run, which alone
// dampens by `inner`.
const char* const Smooth = R"(
float4 SmoothPS(pixelIN IN) : COLOR
{
    float height = GetHeight(IN.Pixel.xy);
    if (height == 0.0)
        return float4(0.0, 0.0, 0.0, NOTHING);
    float3 normal = GetNormal(IN.Pixel.xy);
    float3 own = texRECT(ssaoTexture, IN.Pixel.xy).xyz;
    float weights = 0.25, total = weights * own.y, shade = total * own.x, inner = weights * own.z;
    for (int side = -1; side <= 1; side += 2) {
        // The weight never grows, so that an edge ends the smoothing. Faces of a pixel or two, which come and go along
        // their line, hardly do, and are as dark as what lies beside them: else there were stripes. Nor do edges where the
        // shade is not to be trusted.
        float weight = 1.0, passage = 1.0;
        for (int i = 1; i <= LEVEL; i++) {
            float2 pixel = IN.Pixel.xy + WAY * float(i * side);
            float apart = abs(GetHeight(pixel) - height) * radius.y;
            float near = lerp(1.0, 1.0 / (1.0 + apart * edgeDetectionStrength), ratio.x);
            float like = near * lerp(1.0, saturate(dot(GetRoundedNormal(pixel), normal)), ratio.y);
            float share = weight * like + (i <= 2 ? 0.5 * near : 0.0);
            float3 other = texRECT(ssaoTexture, pixel).xyz;
            weights += share;
            inner += share * other.z;
            // Along a border that hardly rises the last row before it comes and goes. It does so bit by bit with `inner`,
            // which is smoothed across by now: else the shade had steps.
            share *= lerp(1.0, other.z, WAY.y);
            total += share * other.y;
            shade += share * other.y * other.x;
            passage = max(like, 0.75 * passage);
            weight *= lerp(1.0, passage, own.y);
        }
    }
    shade /= max(total, 0.0001);
    float trust = total / weights;
    inner /= weights;
    return RESULT;
}
)";

// Reads red alone, so a map of one channel is enough. It has no trust or inner, and thus needs the
// RESULT of a last step.
const char* const Show = R"(
float4 ShowPS(pixelIN IN) : COLOR
{
    float shade = texRECT(ssaoTexture, IN.Pixel.xy).x;
    return RESULT;
}
)";

// Follows Smooth in the text, as it calls SmoothPS. Example: a pixel has depth 0.5 and its
// neighbour 0.6, so both passes put out 0.55. Samples at 0.6 pass LEqual in the first pass, which
// takes the shade from the neighbour; samples at 0.5 pass Greater in the second, which keeps the
// pixel's own. A pixel that is no border puts out 0, which passes the first test and fails the
// second, so it is drawn once.
const char* const Sides = R"(
struct pixelOUT { float4 Shade : COLOR; float Depth : DEPTH; };

// Some samples of a pixel at a border show what lies beside it, and have the shade of that. The depth parts them: first come
// the farther ones and all other pixels, then the nearer ones.
pixelOUT SidePS(pixelIN IN, uniform bool iIsNearer)
{
    float here = texRECT(zMapTexture, IN.Pixel.xy).x;
    float2 before = float2(texRECT(zMapTexture, IN.Pixel.xy - float2(1.0, 0.0)).x, texRECT(zMapTexture, IN.Pixel.xy - float2(0.0, 1.0)).x) - here;
    float2 after = float2(texRECT(zMapTexture, IN.Pixel.xy + float2(1.0, 0.0)).x, texRECT(zMapTexture, IN.Pixel.xy + float2(0.0, 1.0)).x) - here;
    float2 bend = abs(before + after); // none on a plane
    float2 way = bend.x > bend.y ? float2(1.0, 0.0) : float2(0.0, 1.0);
    float former = dot(way, before), next = dot(way, after), apart = abs(next) > abs(former) ? next : former;
    float2 beside = IN.Pixel.xy + (apart == next ? way : -way);
    bool isBorder = max(bend.x, bend.y) > 0.5 * abs(apart) && abs(GetHeightAt(here + apart) - GetHeightAt(here)) * radius.y > 0.02;
    float beyond = texRECT(zMapTexture, beside * 2.0 - IN.Pixel.xy).x - here - apart;
    isBorder = isBorder && abs(apart - beyond) > 0.5 * abs(apart); // else it only is the bend where a steep face begins
    float2 inwards = (beside - IN.Pixel.xy) * (apart < 0.0 ? 1.0 : -1.0);
    if (isBorder && iIsNearer == (apart < 0.0))
        IN.Pixel.xy = beside;
    // Smoothed across, and a little inwards, which is enough for parts of pixels
    float shade = 0.0;
    for (int i = 0; i < 3; i++)
        shade += texRECT(ssaoTexture, IN.Pixel.xy + float(i) * inwards).x / 3.0;
    pixelOUT OUT;
    OUT.Shade = iIsNearer ? RESULT : SmoothPS(IN);
    OUT.Depth = isBorder ? here + 0.5 * apart : 0.0;
    return OUT;
}
)";

std::string GetPass(const std::string& depthTest, const std::string& pixels)
{
    // The same blending serves maps and picture: an alpha of 1 replaces what was there, while a
    // last step mixes by the strength of the shade. The depths are not written, since the second
    // pass still has to test against the same ones.
    return "pass { " + depthTest +
           "DepthMask = false; BlendEnable = true; BlendFunc = int2(SrcAlpha, OneMinusSrcAlpha); "
           "VertexProgram = compile vp40 ViewVS(wvp); FragmentProgram = compile fp40 " +
           pixels + "; } ";
}

std::string GetTechnique(const std::string& pixels, bool isOnSides)
{
    // The two tests are opposites and both passes put out the same depth, so a sample gets its
    // shade from one of them and is never darkened twice.
    const std::string passes = !isOnSides
                                   ? GetPass("DepthTestEnable = false; ", pixels + "()")
                                   : GetPass("DepthTestEnable = true; DepthFunc = LEqual; ", "SidePS(false)") +
                                         GetPass("DepthTestEnable = true; DepthFunc = Greater; ", "SidePS(true)");
    return (isOnSides ? Sides : "") + ("technique Shade { " + passes) + "}\n";
}

std::string GetName(const QRTVisSSAOGIEnvData& data, bool isPerspective, SSAOStep step)
{
    std::string name = "SSAO";
    const auto addEdges = [&](const char* kind, float ratio) {
        // A ratio of 1 gives the bare tag, 0.5 adds WithRatio, and 0 leaves the edge out.
        if (ratio > 0)
            name += std::string(kind) + (ratio < 1 ? "WithRatio" : "");
    };
    if (step == SSAOStep::Shade) {
        // Qualities 2 and 3 share an empty tag because Make gives them the same SHARE.
        constexpr const char* randomness[] = {"_lowRandomQuality", "_highRandomQuality", "", ""};
        name += '_' + std::to_string(8 << data._samplingQuality) + randomness[data._randomQuality];
        name += data._adaptativeRadius ? "_adaptative" : "";
        name += data._usePlane ? "_UsePlane" : "";
        name += data._slotAngle > 0 ? "_WithSlotAngle" : "";
        name += data._blur ? "_blur" : "";
    } else {
        name += step == SSAOStep::SmoothAcross ? "SmoothX_" : "SmoothY_";
        name += std::to_string(data._blurLevel);
        addEdges("_Z", data._blurEdgeDetectionFromZ);
        addEdges("_Normal", data._blurEdgeDetectionFromNormal);
    }
    return name + (isPerspective ? "_perspective.fx" : "_parallel.fx");
}

} // namespace

/// What comes last is blended over the picture; what others go on with stands in red.
SSAOText SSAOText::Make(const QRTVisSSAOGIEnvData& data, bool isPerspective, bool isSmooth, SSAOStep step, bool isLast)
{
    // The defines must stand before the common part, which already asks for PERSPECTIVE.
    std::string defines = "\n";
    const auto define = [&](const std::string& name, const std::string& value = "1") {
        defines += "#define " + name + ' ' + value + '\n';
    };
    // Contrast can lift the shade above 1, so it is limited before it becomes an alpha. The other
    // form needs `trust` and `inner`, which only the programs for shading and smoothing declare.
    define("RESULT", isLast ? "float4(color.rgb, saturate(shade) * color.a)" : "float4(shade, trust, inner, 1.0)");
    // An empty pixel leaves the picture as it is, but in a map it must overwrite what stood there.
    define("NOTHING", isLast ? "0.0" : "1.0");
    // Show depends on none of the settings below, so one name and one text serve them all.
    if (step == SSAOStep::Show)
        return {"SSAOShow.fx", defines + Start + Show + GetTechnique("ShowPS", false)};
    if (isPerspective)
        define("PERSPECTIVE");
    if (step == SSAOStep::Shade) {
        // Quality 0 to 3 gives 8, 16, 32 or 64 directions.
        define("DIRECTIONS", std::to_string(8 << data._samplingQuality));
        // How far along its direction a point lies, in parts of the radius. Evenly spread over 16
        // directions this runs from about 0.13 to 0.97; noise gives 0.1 to 1; otherwise all points
        // lie at the full radius.
        define("SHARE", data._randomQuality == 0   ? "(0.1 + 0.9 * (i + 0.5) / DIRECTIONS)"
                        : data._randomQuality == 1 ? "(0.1 + 0.9 * GetNoise(seed + float(i)))"
                                                   : "1.0");
        if (data._adaptativeRadius)
            define("ADAPTS");
        if (data._slotAngle > 0)
            define("SLOT");
    } else {
        define("LEVEL", std::to_string(data._blurLevel));
        define("WAY", step == SSAOStep::SmoothAcross ? "float2(1.0, 0.0)" : "float2(0.0, 1.0)");
    }
    const bool isShade = step == SSAOStep::Shade, isOnSides = isSmooth && isLast && step == SSAOStep::SmoothUpwards;
    // The settings alone don't tell whether a step comes last or parts the samples, yet the text
    // differs by both. Without these prefixes such texts would share a name.
    const std::string use = isOnSides ? "Sides" : isLast ? "" : "Map";
    return {use + GetName(data, isPerspective, step),
            defines + Start + (isShade ? Shade : Smooth) + GetTechnique(isShade ? "ShadePS" : "SmoothPS", isOnSides)};
}

} // namespace QRTInternal
