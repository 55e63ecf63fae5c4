const float NormalSteps = 4094;          // of each half: both fit into a float
const float MirrorNormal = -1;           // in place of a packed one: no shadow shows there

/// On an octahedron, whose lower faces are folded over the upper ones.
vec2 Fold(vec2 at)
{
    return (1 - abs(at.yx)) * mix(vec2(-1), vec2(1), greaterThanEqual(at, vec2(0)));
}

float PackNormal(vec3 normal)
{
    vec2 at = normal.xy / (abs(normal.x) + abs(normal.y) + abs(normal.z));
    vec2 halves = round(((normal.z < 0 ? Fold(at) : at) * 0.5 + 0.5) * NormalSteps);
    return 1 + halves.x + halves.y * (NormalSteps + 1);
}

vec3 UnpackNormal(float told)
{
    float high = floor((told - 1) / (NormalSteps + 1));
    vec2 at = vec2(told - 1 - high * (NormalSteps + 1), high) / NormalSteps * 2 - 1;
    float z = 1 - abs(at.x) - abs(at.y);
    return normalize(vec3(z < 0 ? Fold(at) : at, z));
}

const vec4 ShinePlaces = vec4(1, 128, 16384, 2097152); // of three numbers up to 127 and one up to 7: they fit into a float

float PackShine(vec3 share, float shininess) // how much of the colour is shine. 1: it is matt
{
    return 1 + dot(vec4(round(clamp(share, 0, 1) * 127), round(clamp(log2(max(shininess, 1)), 0, 7))), ShinePlaces);
}

vec4 UnpackShine(float told)             // the shininess is rounded: it tells whose shine that is
{
    vec4 numbers = mod(floor(max(told - 1, 0) / ShinePlaces), 128);
    return vec4(numbers.rgb / 127, exp2(numbers.a));
}
