// What the material of a surface makes of light. Where that is the same all over a triangle its points find it, and hand it on: software
// renderers read each number of a uniform anew for each pixel, which takes them longer than to light it.

uniform float isClosed;                  // 1: the surface is that of a solid
uniform int isWire;                      // its triangles are lines, which don't tell how they lie
#ifdef LeafMaterials                     // see MaterialRow
uniform samplerBuffer materials;
vec4 ambient, diffuse, specular;
float opacity;
bool isHighlighted;

void TakeMaterial(int material)          // ~: it is highlighted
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
const float LeastOfHighlights = 0.5;     // of their colour, where they face the eye: one finds them in the dark, too

/// What holds for all of a surface.
const int SeenInParallel = 1, OfWires = 2, OfSolid = 4, TakesShadows = 8, IsLimited = 16;

int GetTraits()
{
    // Embers take no shadows, nor highlighted surfaces that would be too dark in them
    bool staysBright = isHighlighted && any(lessThan(ambient.rgb * view.ambientLight, vec3(LeastOfHighlights)));
    bool takesShadows = !staysBright && (diffuse.rgb != vec3(0) || specular.rgb != vec3(0));
    return (view.projection[2][3] == 0 ? SeenInParallel : 0) | (isWire != 0 ? OfWires : 0) | (isClosed != 0 ? OfSolid : 0) |
           (takesShadows ? TakesShadows : 0);
}

struct Answer
{
    vec3 always, matt;                   // without lamps, and what these add where they stand right above
    vec3 least;                          // of highlighted ones, where they face the eye
    vec4 shine;                          // … or in a mirror, and the shininess
};
#define AnswerOfTriangle Answered { flat vec3 always; flat vec3 matt; flat vec3 least; flat vec4 shine; flat vec3 towards; flat float opacity; flat int traits; }

Answer GetAnswer(vec3 colour)
{
    vec3 always = ambient.rgb * mix(vec3(1), colour, ambient.a) * view.ambientLight;
    vec3 least = isHighlighted ? LeastOfHighlights * colour : vec3(0);
    Answer answer = Answer(always, diffuse.rgb * mix(vec3(1), colour, diffuse.a), least, specular);
#ifdef OneLight
    answer.matt *= view.lightColours[0].rgb;
    answer.shine.rgb *= view.lightShines[0].rgb;
#endif
    return answer;
}
#endif
