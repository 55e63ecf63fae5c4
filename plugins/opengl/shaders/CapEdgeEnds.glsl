uniform samplerBuffer cuts;
out vec3 eye;
flat out vec4 first, second;             // the planes
flat out vec4 ends;                      // in pixels

vec4 FindEnd(int end)
{
    vec4 place = vec4(texelFetch(cuts, end).xyz, 1), seen = view.projection * place;
    if (texelFetch(cuts, end).w > 0) {   // beside a round cut, which would cover half of it
        vec3 sight = view.projection[2][3] == 0 ? vec3(0, 0, -1) : place.xyz, outwards = first.xyz + second.xyz;
        seen.xy += normalize(outwards.xy * -sight.z + sight.xy * outwards.z) / view.size * seen.w;
    }
    return seen;
}

void main()
{
    int edge = GetFirstEdge() + gl_VertexID / 2 * 4;
    eye = texelFetch(cuts, edge + gl_VertexID % 2).xyz;
    first = texelFetch(cuts, edge + 2);
    second = texelFetch(cuts, edge + 3);
    vec4 from = FindEnd(edge), to = FindEnd(edge + 1);
    ends = (vec4(from.xy / from.w, to.xy / to.w) * 0.5 + 0.5) * view.size.xyxy + view.origin.xyxy;
    gl_Position = gl_VertexID % 2 == 0 ? from : to;
}
