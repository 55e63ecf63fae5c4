in vec3 eye;
flat in vec4 first, second;

bool Faces(vec4 plane)
{
    return (view.projection[2][3] == 0 ? plane.z : plane.w) > 0;
}

void main()
{
    bvec4 gone = FindGone(eye, first, second);
    if (!IsBent(gone))
        discard;
    // The sides of a round cut meet in a flat angle, and only its outline shows.
    const float Smooth = 0.98;
    bool isAlong = gone.x != gone.w;     // the part that differs from the others lies on the same side of both
    float turn = dot(first.xyz, second.xyz);
    if (CountGone(gone) != 2 && abs(turn) > Smooth && isAlong == (turn > 0) && Faces(first) == (Faces(second) == isAlong))
        discard;
}
