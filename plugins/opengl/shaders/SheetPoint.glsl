const float NoLead = -1e9;
uniform samplerBuffer shapes;            // of letters: box, bands and edges, see LetterShapes
#ifdef GL_ARB_gpu_shader5                // a smooth pixel asks for each of its samples whether it lies in a letter
#define OfSample sample
#else
#define OfSample
#endif
#ifdef Vertex
#define Hand out
#else
#define Hand in
#endif
Hand Point
{
    vec3 eye;
    flat vec4 colour;
    flat uvec4 look;                     // colour, width, pattern and its ratio
    flat vec4 middle;                    // line: both ends in pixels. Mark: its middle, and the number of its symbol. Image: its
                                         // corner on the screen, then in its texture. Letter: the width of its strokes, and where
                                         // it is too small to be read what they had in print, else 0
    flat vec4 neighbours;                // line that one sees through: where the one before it begins, and the next one ends.
                                         // Image in place: columns of the matrix from the screen into its texture. In space: 0
    flat vec2 lead;                      // … which take pixels though these lie so much nearer to this line. NoLead: there is none.
                                         // Image in place: its size in its texture
    flat float before;                   // line: pixels of its polyline that come before it. Letter: its first texel
    OfSample vec2 place;                 // letter: in units of its font. Image in space: in its pixels
    flat uint kind;
} point;

float Cross(vec2 a, vec2 b)
{
    return a.x * b.y - a.y * b.x;
}
