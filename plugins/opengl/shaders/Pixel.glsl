layout(location = 0) out vec4 result;
layout(location = 1) out vec4 later;     // what shadows ask for: see PackNormal and PackShine
layout(location = 2) out uint facePlane; // see PackRise
#ifdef OneSide
const int Backs = 1;
uniform int shownSide;                   // what turns away from the eye, or what faces it
#endif

#ifdef Textured
uniform sampler2D picture;
uniform int pictureRule;                 // see TextureRule
uniform float mostPlaces;                // see Look
#ifdef Parted
uniform int showsOpaque;                 // 0: the other pixels; 2: as fine as they are; 6: … or for the most part
const float Opaque = 0.99;
#endif
#ifdef Bordered
uniform sampler2D seen;                  // what is drawn, with all glass over it
uniform vec2 repeats;                    // see Look
vec2 onPicture;                          // where the pixel lies
#endif
#endif
#ifdef MadeCoordinates
uniform mat4 pictureFrame;               // from the eye's frame, or the pixels of a reflection, to the coordinates
uniform int reflects;                    // 1: … to the frame of the surroundings
#endif
#ifdef Symbols
uniform int symbol[SymbolNumbers];       // see GetSymbol
flat in vec2 symbolMiddle;
#endif

int traits;                              // see GetTraits
vec3 place;                              // of the pixel, a hair within its solid: a face in a plane goes with that
#if defined(Lit) || defined(MadeCoordinates)
vec3 normal;                             // towards who looks
#endif
#ifdef Lit
bool turnsAway;                          // from who looks
#endif
#ifdef TellsCorner
flat in vec3 cornerEye, cornerNormal;
#endif
#ifdef PassesRods
uniform sampler2D rods, rodDepths;       // see Picture::OpenRods
#endif

vec3 FindPlaceAt(vec2 pixel, float depth)
{
    depth = depth * 2 - 1;
    return FindPlace(pixel, (view.projection[3][2] - depth * view.projection[3][3]) / (depth * view.projection[2][3] - view.projection[2][2]));
}

vec3 FindPlace(vec2 pixel, sampler2D depths)
{
    return FindPlaceAt(pixel, texelFetch(depths, ivec2(pixel), 0).r);
}
