flat out mat4 toEye;
out vec3 from, way;                      // from the front of the view into it, which may have no back

void main()                              // one triangle that covers the view
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
    toEye = inverse(view.projection);
    vec4 near = toEye * vec4(gl_Position.xy, -1, 1);
    from = near.xyz / near.w;
    way = view.projection[2][3] == 0 ? (toEye * vec4(0, 0, 1, 0)).xyz : from;
}
