uniform sampler2D colours, edgeDepths;
uniform int areOnFaces;
flat in vec4 ends;
out vec4 result;                         // as that of rims

void main()
{
    vec2 way = ends.zw - ends.xy, middle = gl_FragCoord.xy;
    int along = abs(way.x) > abs(way.y) ? 0 : 1, across = 1 - along;
    middle[across] = ends[across] + way[across] * (middle[along] - ends[along]) / way[along];
    ivec2 pixel = ivec2(floor(middle)), aside = ivec2(along, across);
    float depth = texelFetch(edgeDepths, pixel, 0).r;
    if (depth == 1) {                    // it is rounded
        pixel += fract(middle[across]) < 0.5 ? -aside : aside;
        depth = texelFetch(edgeDepths, pixel, 0).r;
    }
    vec4 colour = texelFetch(colours, pixel, 0);
    float width = colour.a * MostLineWidth;
    if (depth == 1 || width == 0 || !IsHeld(pixel))
        discard;
    if (pixel != ivec2(gl_FragCoord.xy) && abs(gl_FragCoord[across] - middle[across]) > width * 0.5)
        discard;
    gl_FragDepth = depth + (areOnFaces != 0 ? EdgeOfCut : 0);
    result = vec4(colour.rgb, TellBorder(GetDirection(way), false, false, width));
}
