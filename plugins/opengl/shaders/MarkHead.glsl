vec3 FindOnPicture(vec4 place)           // the pixel and the depth
{
    vec3 seen = place.xyz / place.w * 0.5 + 0.5;
    return vec3(seen.xy * view.size + view.origin, seen.z);
}

/// The corner stays on the side of the face on which its neck is. Arrows that point into a face, or hang before it, are as they are.
void LieOnFace()
{
    const float Rounding = 0.25, Apart = 4; // hairs: faces may have stepped back
    vec4 own = gl_Position, end = Project(tint.xyz);
    gl_Position = Project(normal);
    if (tint.w == 0 || min(min(own.w, end.w), gl_Position.w) <= 0) {
        gl_Position = own;
        return;
    }
    vec3 here = FindOnPicture(own), neck = FindOnPicture(gl_Position), tip = FindOnPicture(end);
    ivec2 rim = ivec2(Steps * GetPixelOfScreen()), last = max(textureSize(faceDepths, 0) - rim - 1, rim);
    ivec2 there = clamp(ivec2(neck.xy), rim, last);
    vec2 middle = vec2(there) + 0.5;
    FindRises(there);
    float hair = GetHairOfRises(rises, slantedRises), face = GetFace(there), atHere = face + GetRise(here.xy - middle);
    float behind = neck.z - face - GetRise(neck.xy - middle), depth = here.z;
    if (behind > Rounding * hair)
        depth = abs(GetFace(clamp(ivec2(here.xy), rim, last)) - atHere) <= Apart * hair ? max(depth, atHere + behind) : depth;
    else if (behind >= -Apart * hair && tip.z <= face + GetRise(tip.xy - middle) + behind + Apart * hair)
        depth = min(depth, atHere + behind);
    if (depth != here.z) {
        depth = 2 * depth - 1;
        float z = (view.projection[3][2] - depth * view.projection[3][3]) / (depth * view.projection[2][3] - view.projection[2][2]);
        point.eye = view.projection[2][3] == 0 ? vec3(point.eye.xy, z) : point.eye * (z / point.eye.z);
        own = view.projection * vec4(point.eye, 1);
    }
    gl_Position = own;
}
