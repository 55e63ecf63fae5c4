uniform samplerBuffer cuts;
flat out float number;

void main()
{
    vec4 place = texelFetch(cuts, GetFirstEdge() + gl_VertexID); // a cap has no edges
    gl_Position = view.projection * vec4(place.xyz, 1);
    number = place.w;
}
