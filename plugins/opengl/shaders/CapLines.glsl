out vec4 result;
uniform sampler2D lines, depths;
uniform int dash;                        // in pixels; 0: the line is full
uniform sampler2D faceDepths, facePlanes;
uniform int knowsFaces;
uniform int areOnFaces;                  // under the edges there
uniform int widths;                      // numbers of CapPainter::Widths

void main()
{
    const float OfOthers = 0.07;         // as much nearer as other lines come, to cover the edges of the same solid
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(depths, pixel, 0).r;
    vec4 line = texelFetch(lines, pixel, 0);
    if (depth == 1 || line.a < 0.4)      // a mark
        discard;
    int border = ReadBorder(line.a);
    if (widths != 0 && ((border & WideBorder) != 0) != (widths == 2))
        discard;
    float place = GetPlaceAlong(float(border / BorderKinds), gl_FragCoord.xy);
    if (dash != 0 && (int(floor(place / dash)) & 1) != 0)
        discard;
    // Nobody knows where in the pixel it runs, or how far beside it: it is hidden behind all that the face reaches there
    float reach = (border & WideBorder) != 0 ? 4 : 0.75; // pixels
    float face = texelFetch(faceDepths, pixel, 0).r;
    vec2 rise = abs(texelFetch(facePlanes, pixel, 0).rg) * view.pixelDepth;
    if (dash == 0 && knowsFaces != 0) {
        float seen = depth * 2 - 1, part = seen * view.projection[2][3] - view.projection[2][2];
        vec3 eye = FindPlace(gl_FragCoord.xy, (view.projection[3][2] - seen * view.projection[3][3]) / part);
        vec4 there = view.projection * vec4(eye + vec3(0, 0, GetHairOfCut(eye) * length(vec3(rise / view.pixelDepth, 1))), 1);
        float onCut = there.z / there.w * 0.5 + 0.5 - RoundingOfCuts - max(rise.x, rise.y) * RiseOfCuts;
        if (onCut > face + reach * (rise.x + rise.y) + 4 * FinestDepth)
            discard;
    }
    if (knowsFaces != 0 && dash == 0)
        depth = min(depth, face);
    gl_FragDepth = clamp(depth + (areOnFaces != 0 ? -FinestDepth / 2 : -OfOthers * view.lineOffset), 0, 1);
    result = vec4(line.rgb, 1);
}
