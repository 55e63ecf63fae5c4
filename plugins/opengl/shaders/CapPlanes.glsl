uniform int isFarthest;
flat in float number;
out float result;

void main()
{
    const float Hair = 1e-4;
    vec4 plane = texelFetch(cuts, 2 * view.cutNodeCount + int(number));
    vec3 place = FindOnPlane(plane, gl_FragCoord.xy);
    if (isFarthest == 0) {
        vec4 behind = GetCapPlane(ivec2(gl_FragCoord.xy));
        vec3 there = FindOnPlane(behind, gl_FragCoord.xy);
        float apart = min(abs(dot(behind, vec4(place, 1))), abs(dot(plane, vec4(there, 1))));
        if (behind == vec4(0) || place.z <= there.z || apart < Hair * length(place))
            discard;
    }
    vec4 seen = view.projection * vec4(place, 1);
    gl_FragDepth = 0.5 - 0.5 * seen.z / seen.w;
    result = number;
}
