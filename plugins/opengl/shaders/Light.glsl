// How surfaces answer the light, and show their pictures.

#ifdef HandsOnAnswer
in AnswerOfTriangle handedOn;
#elif defined(LeafMaterials)
flat in int material;
#endif

#if defined(Lit) || defined(LitLine)
vec3 matt;                               // what of the colour isn't shine
Answer answer;
vec3 mirror;                             // the normal, or its other side, which mirrors light as well
float bend;                              // of the surface, within the pixel

#if defined(Band) || defined(LitLine)
vec4 rod = vec4(0);                      // its way; 1 behind: it is so thin that each pixel shows the mean of all its width
#endif

float GetShare(vec3 normal, vec3 towards)
{
    float ahead = dot(normal, towards), share = ahead > 0 ? ahead : 0;
#if defined(Band) || defined(LitLine)    // the mean over the half that one sees, within 0.007
    float across = max(length(cross(rod.xyz, towards)), 1e-6);
    share = mix(share, max(0.393 * ahead + 0.25 * across + 0.143 * ahead * ahead / across, 0), rod.w);
#endif
    return share;
}

float GetBend(vec3 normal)
{
    vec3 right = dFdx(normal), up = dFdy(normal);
    return dot(right, right) + dot(up, up);
}

/// As pow, but for a hundredth, from 0 to 1: software renderers take a tenth of their time with a surface for that.
float Raise(float value, float power)
{
    const float Parts = 32;
    float below = 1 - (value > 0 ? value : 0), square = below * below, fourth = square * square;
    float part = min(power / Parts * below * (1 + 0.5 * below + square * (1 / 3.0) + 4 * fourth * fourth), 1);
    float result = 1 - part + 0.5 * part * part;
    for (int i = 0; i < 5; ++i)
        result *= result;
    return value > 0 ? result : 0;
}

/// On what bends within a pixel sharp highlights would be rows of dots.
float GetShine(vec3 towards, vec3 sight)
{
    float sharpness = 1 / (1 + answer.shine.a * bend), mirrored = 2 * dot(mirror, towards) * dot(mirror, sight) - dot(towards, sight);
    float shine = sqrt(sharpness) * Raise(mirrored, sharpness * answer.shine.a);
#if defined(Band) || defined(LitLine)    // a strip along it mirrors the light, and is narrower where it shines more sharply
    float across = max(length(cross(rod.xyz, towards)), 1e-6), way = max(across * dot(mirror, sight), 1e-6);
    float most = max(way - dot(rod.xyz, towards) * dot(rod.xyz, sight), 0);
    float width = sqrt(0.196 * max(1 + dot(mirror, towards) / across, 0) * most / (way * (answer.shine.a + 0.75)));
    shine = mix(shine, min(width, 1) * pow(most, answer.shine.a), rod.w);
#endif
    return shine;
}

vec3 GetWay()                            // from the eye to the pixel
{
    return (traits & SeenInParallel) != 0 ? vec3(0, 0, -1) : point.eye;
}

vec3 Light(vec3 normal)
{
    vec3 sight = -normalize(GetWay()), lit = answer.always, shines = vec3(0);
#ifdef OneLight
#ifdef HandsOnAnswer
    vec3 towards = handedOn.towards;
#else
    vec3 towards = view.lightPlaces[0].xyz;
#endif
    float share = GetShare(normal, towards);
    lit += answer.matt * share;
    shines = answer.shine.rgb * (share > 0 ? GetShine(towards, sight) : 0);
#else
    int i = 0;
    if (view.shiningLightCount > 0)
        do {
            vec3 way = view.lightPlaces[i].xyz - view.lightPlaces[i].w * point.eye, towards = normalize(way);
            float strength = GetStrength(i, way), share = GetShare(normal, towards);
            lit += strength * view.lightColours[i].rgb * answer.matt * share;
            if (share > 0)
                shines += strength * view.lightShines[i].rgb * answer.shine.rgb * GetShine(towards, sight);
        } while (++i < view.shiningLightCount);
    for (; i < view.lightCount; ++i)
        lit += view.lightColours[i].rgb * answer.matt * GetShare(normal, view.lightPlaces[i].xyz);
#endif
    vec3 least = answer.least * mix(0.6, 1, abs(dot(mirror, sight))); // aside a little less, which shows its shape
    lit = mix(lit, least, greaterThan(least, lit));
    matt = lit;
    return lit + shines;
}

#ifdef InShade
vec3 FindLie(vec3 normal, vec3 place)    // of the triangle
{
    const float Flat = 0.999;
    vec3 lie = normal;
#ifndef LitLine
    vec3 across = cross(dFdx(place), dFdy(place));
    if (dot(across, normal) < Flat * length(across))
        lie = normalize(across);
#endif
    return lie;
}
#endif

/// Where shadows are laid over the picture, surfaces may be brighter than white before: each takes the light of its lamp alone.
/// What one sees through comes after that, and looks them up itself.
vec3 LimitGlare(vec3 colour, float alpha, vec3 normal, vec3 place)
{
    vec3 limited = min(colour, 1);
#ifdef InShade
    if ((traits & TakesShadows) == 0)
        return limited;
#ifdef Textured
    if (pictureRule == 4)                // a mirror's picture is as light as what it shows
        return limited;
#endif
    vec4 shine = vec4(1 - matt / max(colour, 1e-6), answer.shine.a);
    Shade shade = GetShade(place, normal, FindLie(normal, place), shine);
    return min(colour * (1 - shade.taken) + shade.given, 1);
#else
#ifndef HandsOnAnswer
    traits |= alpha < view.glareOpacity ? IsLimited : 0;
#endif
    return (traits & IsLimited) != 0 ? limited : colour;
#endif
}
#endif

#ifdef Textured
void TingeWithPicture(inout vec4 colour, vec4 texel) // before it is lit: highlighted surfaces tell both
{
    if (pictureRule >= 5)
        colour = vec4(mix(colour.rgb, texel.rgb, 0.5), pictureRule == 5 ? colour.a : colour.a * texel.a);
}

void ShowPicture(inout vec4 colour, vec4 texel) // on what is lit; see TextureRule
{
    if (pictureRule >= 5)
        return;
    if (pictureRule == 4)
        later.y = MirrorNormal;
    vec3 shine = vec3(0);                // it lies on the picture, as it does on paint
#if defined(Lit) && !defined(Unlit)
    shine = colour.rgb - matt;
#endif
    if (pictureRule == 4)
        colour.rgb = mix(colour.rgb, texel.rgb, 0.9);
    else if (pictureRule == 0)
        colour.rgb = texel.rgb;
    else if (pictureRule == 1 || pictureRule == 2)
        colour = vec4((colour.rgb - shine) * texel.rgb + shine, pictureRule == 1 ? colour.a : colour.a * texel.a);
    else
        colour = texel;
#ifdef Lit
    matt = pictureRule == 1 || pictureRule == 2 ? matt * texel.rgb : colour.rgb;
#endif
}
#endif

