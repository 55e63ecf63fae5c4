// Marks, letters and pictures that keep their size face the eye, but stand before the faces on which they lie, and no others.

uniform sampler2D glassDepths;           // of faces and glass, or unknown
flat in vec2 standsAt;                   // see StandOnFace
flat in vec3 ground;

/// Cards move corners to a grid in the pixel. What a face rises is the difference of two depths, as coarse as these, and is kept in
/// halves: at the end of a long text that adds up.
float GetLeeway(Face face, vec2 way)
{
    const float Tilt = 0.1, Coarse = 1 / 1024.0;
    float steepest = max(abs(face.rise.x), abs(face.rise.y));
    return RoundingOfDepths + Tilt * steepest + length(way) * (FinestDepth + Coarse * steepest);
}

/// How far the mark's place lies behind the plane of a face that is seen here, `way` beside it.
float GetPlaceBehind(Face face, vec2 way)
{
    return gl_FragCoord.z - face.depth + dot(face.rise, way);
}

/// Whether a face, or something before its plane, is seen `off` from this pixel.
bool GoesOn(Face face, vec2 off, float leeway)
{
    vec2 there = floor(gl_FragCoord.xy + off) + 0.5;
    bool isKnown = all(greaterThan(there, vec2(0))) && all(lessThan(there, vec2(textureSize(faceDepths, 0))));
    return isKnown && GetFace(ivec2(there)).depth <= face.depth + dot(face.rise, there - gl_FragCoord.xy) + leeway;
}

/// Of a mark whose place is seen: a face covers it that comes before its ground, if the place lies behind that plane. Else face and ground
/// meet on the way there, and the mark stands on both, if the face goes on up to that.
bool IsCoveredBy(Face face, vec2 way)
{
    float leeway = GetLeeway(face, way), behind = GetPlaceBehind(face, way);
    float before = gl_FragCoord.z + dot(ground.xy, way) - face.depth;
    if (before <= leeway || abs(behind) <= leeway)
        return false;
    float toMeeting = before / (before - behind) - float(GetPixelOfScreen()) / length(way);
    return behind > 0 || !GoesOn(face, -max(toMeeting, 0) * way, leeway);
}

/// The mark's place is covered by another face. What lies behind that one's end shows the mark, but not what lies before it.
bool IsCoveredWithPlace(Face face, vec2 way)
{
    const float Beyond = 4;              // pixels of the screen
    float leeway = GetLeeway(face, way), behind = GetPlaceBehind(face, way);
    float other = gl_FragCoord.z + dot(ground.xy, way) - ground.z, before = other - face.depth;
    if (behind > leeway || before <= leeway)
        return behind > leeway;
    float toMeeting = before / (before + ground.z - behind) + Beyond * float(GetPixelOfScreen()) / length(way);
    return GoesOn(Face(other, ground.xy), -toMeeting * way, leeway);
}

bool IsCovered(out float depth)          // else the mark passes with this depth
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec2 way = gl_FragCoord.xy + facePlace.xy - standsAt, rise = ground.z > 0 ? vec2(0) : ground.xy;
    Face face = GetFace(here);
    float hair = GetHairOfRise(rise);
    depth = min(gl_FragCoord.z + dot(rise, way), face.depth) - hair;
    if (view.isGlassKnown) {
        float glass = texelFetch(glassDepths, here, 0).r;
        Face pane = Face(glass, vec2(dFdx(glass), dFdy(glass)));
        if (GetPlaceBehind(pane, way) <= GetLeeway(pane, way))
            depth = min(depth, glass - hair);
    }
    return ground.z > 0 ? IsCoveredWithPlace(face, way) : IsCoveredBy(face, way);
}
