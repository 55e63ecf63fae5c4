uniform int orFolded;                    // … or some count below none

void main()
{
    vec2 sum = texelFetch(sums, ivec3(gl_FragCoord.xy, 0), 0).xy;
    if (sum.x <= MostSolids && (orFolded == 0 || sum.x > 0 || sum == vec2(0)))
        discard;
}
