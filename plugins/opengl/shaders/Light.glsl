// How surfaces answer the light, and show their pictures.

#ifdef LeafMaterials                     // see MaterialRow
uniform samplerBuffer materials;
flat in int material;
vec4 ambient, diffuse, specular;
float opacity;
bool isHighlighted;

void TakeMaterial()
{
    int row = 4 * max(material, ~material);
    vec4 shares = texelFetch(materials, row + 3);
    ambient = material < 0 ? vec4(shares.yyy, 1) : texelFetch(materials, row);
    diffuse = material < 0 ? vec4(shares.zzz, 1) : texelFetch(materials, row + 1);
    specular = texelFetch(materials, row + 2);
    opacity = shares.x;
    isHighlighted = material < 0;
}
#else
#if defined(Lit) || defined(LitLine)
uniform vec4 ambient, diffuse;           // of the surface; 1 behind: times the leaf's colour
uniform vec4 specular;                   // and the shininess
uniform bool isHighlighted;
#endif
uniform float opacity;
#endif

#if defined(Lit) || defined(LitLine)
vec3 matt;                               // what of the colour isn't shine

#if defined(Band) || defined(LitLine)
vec4 rod = vec4(0);                      // its way; 1 behind: it is so thin that each pixel shows the mean of all its width
#endif

float GetShare(vec3 normal, vec3 towards)
{
    float ahead = dot(normal, towards), share = max(ahead, 0);
#if defined(Band) || defined(LitLine)    // the mean over the half that one sees, within 0.007
    float across = max(length(cross(rod.xyz, towards)), 1e-6);
    share = mix(share, max(0.393 * ahead + 0.25 * across + 0.143 * ahead * ahead / across, 0), rod.w);
#endif
    return share;
}

float sharpness;                         // of highlights. On what bends within a pixel sharp ones would be rows of dots

float GetSharpness(vec3 normal)
{
    vec3 right = dFdx(normal), up = dFdy(normal);
    return 1 / (1 + specular.a * (dot(right, right) + dot(up, up)));
}

float GetShine(vec3 normal, vec3 towards, vec3 sight)
{
    float shine = sqrt(sharpness) * pow(max(dot(reflect(-towards, normal), sight), 0), sharpness * specular.a);
#if defined(Band) || defined(LitLine)    // a strip along it mirrors the light, and is narrower where it shines more sharply
    float across = max(length(cross(rod.xyz, towards)), 1e-6), bend = max(across * dot(normal, sight), 1e-6);
    float most = max(bend - dot(rod.xyz, towards) * dot(rod.xyz, sight), 0);
    float width = sqrt(0.196 * max(1 + dot(normal, towards) / across, 0) * most / (bend * (specular.a + 0.75)));
    shine = mix(shine, min(width, 1) * pow(most, specular.a), rod.w);
#endif
    return shine;
}

const float LeastOfHighlights = 0.5;     // of their colour, where they face the eye: one finds them in the dark, too

bool TakesShadows()                      // embers don't, nor highlighted surfaces that would be too dark in them
{
    bool staysBright = isHighlighted && any(lessThan(ambient.rgb * view.ambientLight, vec3(LeastOfHighlights)));
    return !staysBright && (diffuse.rgb != vec3(0) || specular.rgb != vec3(0));
}

vec3 Light(vec3 colour, vec3 normal, vec3 place)
{
    vec3 sight = -GetSight(place);
    vec3 own = ambient.rgb * mix(vec3(1), colour, ambient.a), lit = own * view.ambientLight;
    vec3 ofLights = diffuse.rgb * mix(vec3(1), colour, diffuse.a), shines = vec3(0);
#ifdef OneLight                          // software renderers read it faster at a constant place
    const int shining = 1;
#else
    int shining = view.shiningLightCount;
#endif
    sharpness = GetSharpness(normal);
    int i = 0;
    if (shining > 0)
        do {
            vec3 way = view.lightPlaces[i].xyz - view.lightPlaces[i].w * place, towards = normalize(way);
            float strength = GetStrength(i, way), share = GetShare(normal, towards);
            lit += strength * view.lightColours[i].rgb * ofLights * share;
            if (share > 0)
                shines += strength * view.lightShines[i].rgb * specular.rgb * GetShine(normal, towards, sight);
        } while (++i < shining);
#ifndef OneLight
    for (; i < view.lightCount; ++i)
        lit += view.lightColours[i].rgb * ofLights * GetShare(normal, view.lightPlaces[i].xyz);
#endif
    if (isHighlighted)                   // aside a little less, which shows its shape
        lit = max(lit, LeastOfHighlights * mix(0.6, 1, abs(dot(normal, sight))) * colour);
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
    if (!TakesShadows())
        return limited;
#ifdef Textured
    if (pictureRule == 4)                // a mirror's picture is as light as what it shows
        return limited;
#endif
    vec4 shine = vec4(1 - matt / max(colour, 1e-6), specular.a);
    Shade shade = GetShade(place, normal, FindLie(normal, place), shine);
    return min(colour * (1 - shade.taken) + shade.given, 1);
#else
    return alpha < view.glareOpacity ? limited : colour;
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
#ifdef TellsPlane
    if (pictureRule == 4)
        later.y = MirrorNormal;
#endif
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

