out vec4 result;
uniform sampler2D lines, depths;
uniform int dash;                        // in pixels; 0: the line is full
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
    gl_FragDepth = clamp(depth + (areOnFaces != 0 ? FinestDepth / 2 : -OfOthers * view.lineOffset), 0, 1);
    result = vec4(line.rgb, 1);
}
