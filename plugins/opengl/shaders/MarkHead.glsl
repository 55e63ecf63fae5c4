/// The corner stays on the side of the face on which its neck is. Arrows that point into a face, or hang before it, are as they are.
void LieOnFace()
{
    const float Apart = 4;               // hairs
    vec4 own = gl_Position, end = Project(tint.xyz);
    gl_Position = Project(normal);
    if (tint.w == 0 || min(min(own.w, end.w), gl_Position.w) <= 0) {
        gl_Position = own;
        return;
    }
    vec3 here = FindOnPicture(own), neck = FindOnPicture(gl_Position), tip = FindOnPicture(end);
    Plane face = FindFace(neck.xy);
    float hair = GetHairOfRise(face.rise), atHere = face.depth + dot(face.rise, here.xy - neck.xy);
    float behind = neck.z - face.depth, depth = here.z;
    if (behind > Rounding * hair)
        depth = abs(FindFace(here.xy).depth - atHere) <= Apart * hair ? max(depth, atHere + behind) : depth;
    else if (behind >= -Apart * hair && tip.z <= face.depth + dot(face.rise, tip.xy - neck.xy) + behind + Apart * hair)
        depth = min(depth, atHere + behind);
    if (depth != here.z) {
        depth = 2 * depth - 1;
        float z = (view.projection[3][2] - depth * view.projection[3][3]) / (depth * view.projection[2][3] - view.projection[2][2]);
        point.eye = view.projection[2][3] == 0 ? vec3(point.eye.xy, z) : point.eye * (z / point.eye.z);
        own = view.projection * vec4(point.eye, 1);
    }
    gl_Position = own;
}
