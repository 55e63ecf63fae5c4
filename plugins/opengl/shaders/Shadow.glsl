// Where the light of lamps doesn't reach, on surfaces of any kind.

layout(std140) uniform Shadows           // see ShadowOverlay::Shadow
{
    mat4 toMaps[MostShadows];
    vec4 shadowColours[MostShadows];     // and how much of all light it takes at most
    vec4 shadowRules[MostShadows];       // its light, a cell of the map, how strong it is, its part
    vec4 around[MostShadows];
};
uniform sampler2DShadow maps[ShadowCount];

bool IsOther(int i, vec3 here, sampler2DShadow map) // the finer map of what is near, or the one beyond, tells of this place
{
    int part = int(shadowRules[i].w);
    if (part == 0)
        return false;
    vec3 at = (toMaps[part == 1 ? i : i - 1] * vec4(here, 1)).xyz;
    float border = 1 - 8 / float(textureSize(map, 0).x); // places around it lie in the map, too
    return (max(abs(at.x), abs(at.y)) < border && at.z < 1) != (part == 1);
}

vec2 ChooseMap(int i, vec3 here)         // of six the column, and on which side
{
    vec4 at = toMaps[i] * vec4(here, 1);
    vec3 way = vec3(at.xy / around[i].x, at.w), far = abs(way); // to the right, up, ahead
    float column = far.z >= max(far.x, far.y) ? 0 : far.x >= far.y ? 1 : 2;
    return vec2(column, (column == 0 ? way.z : column == 1 ? way.x : way.y) < 0 ? -1 : 1);
}

vec4 GetPlace(int i, vec3 here, vec2 chosen) // in its map
{
    vec4 at = toMaps[i] * vec4(here, 1);
    if (around[i].x == 0)
        return at;
    vec3 way = vec3(at.xy / around[i].x, at.w);
    float column = chosen.x, side = chosen.y, depth = side * (column == 0 ? way.z : column == 1 ? way.x : way.y);
    vec2 aside = column == 0 ? vec2(side * way.x, way.y) : column == 1 ? vec2(-side * way.z, way.y) : vec2(way.x, -side * way.z);
    return vec4((around[i].x * aside + depth * vec2(2 * column - 2, -side)) / vec2(3, 2), around[i].y * depth + around[i].z, depth);
}

#ifdef InShade
const int Places = 8;                    // what blends shows less of their grain
#else
const int Places = 16;
#endif

/// Places around it, turned at each pixel: no steps, and no pattern. The surface comes nearer to the
/// light there as it does here, but never leaves it: beyond its foot a wall would lie behind the ground.
float GetLight(sampler2DShadow map, vec3 place, vec2 rise)
{
    float turn = 6.2832 * fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584)))), sum = 0;
    vec2 way = vec2(cos(turn), sin(turn));
    vec2 reach = 2.5 / vec2(textureSize(map, 0));
    int i = 0, count = place.z < 1 ? Places : 1; // software renderers leave out what no pixel asks for
    do {
        vec2 aside = reach * sqrt((float(i) + 0.5) / float(Places)) * way;
        sum += texture(map, vec3(place.xy + aside, place.z + min(dot(rise, aside), 0)));
        way = vec2(-0.73737 * way.x - 0.67549 * way.y, 0.67549 * way.x - 0.73737 * way.y); // by 137.5 degrees
    } while (++i < count);
    return place.z < 1 ? sum / float(Places) : 1.0;
}

bool isTinged = true;                    // false: no lamp lights it, and the shadow of a red one would be teal

vec3 GetGiven(int light, vec3 here, vec3 normal, vec4 shine, out vec3 gleam) // to a white surface, and to a mirror
{
    vec3 way = view.lightPlaces[light].xyz - view.lightPlaces[light].w * here, towards = normalize(way);
    float strength = GetStrength(light, way), facing = dot(normal, towards);
    gleam = vec3(0);
    if (facing <= 0 || strength == 0)
        return vec3(0);
#ifdef OneLight
    gleam = vec3(1);                     // no other one shines
#else
    if (shine.rgb != vec3(0)) {
        vec3 sight = view.projection[2][3] == 0 ? vec3(0, 0, 1) : normalize(-here);
        gleam = view.lightShines[light].rgb * strength * pow(max(dot(reflect(-towards, normal), sight), 0), shine.a);
    }
#endif
    const vec3 Luminance = vec3(0.299, 0.587, 0.114);
    vec3 colour = view.lightColours[light].rgb;
    return (isTinged ? colour : vec3(dot(colour, Luminance))) * facing * strength;
}

struct Shade
{
    vec3 taken, given;                   // of what is seen, and to it
};

/// It takes away what its own light gives: there it gets as dark as where that never shines, and no border is seen.
void AddShadow(int i, sampler2DShadow map, vec3 here, vec3 normal, vec3 lie, vec4 shine, vec3 all, vec3 allGleam, inout Shade shade)
{
#if ShadowCount > 1
    if (IsOther(i, here, map))
        return;
#endif
#ifdef OneLight
    const int light = 0;
#else
    int light = int(shadowRules[i].x);
#endif
    vec3 gleam, share = min(GetGiven(light, here, normal, shine, gleam) / all, shadowColours[i].a);
    share = mix(share, gleam / allGleam, shine.rgb);
    if (share == vec3(0))
        return;
    vec2 chosen = ChooseMap(i, here);
    vec4 at = GetPlace(i, here, chosen);
    if (at.w <= 0)
        return;
    float cell = shadowRules[i].y * at.w;
    here += 0.75 * cell * lie;            // no more: by so much borders are moved
    at = GetPlace(i, here, chosen);
    vec3 along = cell * normalize(abs(lie.z) < 0.7 ? cross(lie, vec3(0, 0, 1)) : cross(lie, vec3(1, 0, 0)));
    vec4 next = GetPlace(i, here + along, chosen), upper = GetPlace(i, here + cross(lie, along), chosen);
    vec3 place = at.xyz / at.w * 0.5 + 0.5, right = next.xyz / next.w * 0.5 + 0.5 - place, up = upper.xyz / upper.w * 0.5 + 0.5 - place;
    float area = right.x * up.y - right.y * up.x;
    vec2 rise = vec2(right.z * up.y - up.z * right.y, up.z * right.x - right.z * up.x) / area;
    share *= shadowRules[i].z * (1 - GetLight(map, place, rise));
    shade.given += shadowColours[i].rgb * share;
    shade.taken += share;
}

/// `lie` is the normal of the triangle; for `shine` see UnpackShine.
Shade GetShade(vec3 here, vec3 normal, vec3 lie, vec4 shine)
{
    vec3 all = max(view.ambientLight, 1e-6), allGleam = vec3(1e-6), gleam;
#ifdef OneLight                          // see Light
    const int count = 1;
#else
    int count = view.lightCount;
#endif
    int i = 0;
    do {
        all += GetGiven(i, here, normal, shine, gleam);
        allGleam += gleam;
    } while (++i < count);
    Shade shade = Shade(vec3(0), vec3(0));
    AddShadows
    return shade;
}
