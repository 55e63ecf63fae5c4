// What marks, and heads of arrows, know of the face at their place.

uniform sampler2D faceDepths;
uniform usampler2D facePlanes;           // see PackRise
flat out vec2 standsAt;                  // the pixel
flat out vec3 ground;                    // what the face there rises within a pixel, to the right and upwards: 0 where a mark hangs
                                         // before it. Or that of the face that covers the place, and how far it lies before that

struct Plane
{
    vec2 rise;
    float depth;                         // at the place that was asked
    bool isKnown;                        // else that lies beside the picture
};

Plane FindFace(vec2 place)
{
    ivec2 pixel = ivec2(floor(place)), there = clamp(pixel, ivec2(0), textureSize(faceDepths, 0) - 1);
    vec2 rise = UnpackRise(texelFetch(facePlanes, there, 0).r);
    return Plane(rise, texelFetch(faceDepths, there, 0).r + dot(rise, place - vec2(there) - 0.5), there == pixel);
}

vec3 FindOnPicture(vec4 place)           // the pixel and the depth
{
    vec3 seen = place.xyz / place.w * 0.5 + 0.5;
    return vec3(seen.xy * view.size + view.origin, seen.z);
}

const float Rounding = 0.25;             // hairs, by which planes of a round part may come before a place on it

/// What bears or covers a mark may begin in the next pixel. A place that lies behind its plane by rounding comes into it: else a round
/// part would cover the mark in some pixels and not in others.
void StandOnFace()
{
    const int Around = 9;                // the pixel itself comes first
    vec3 place = FindOnPicture(gl_Position);
    standsAt = place.xy;
    ground = vec3(0);
    for (int i = 0; i < Around; ++i) {
        int pixel = (i + Around / 2) % Around;
        vec2 aside = vec2(pixel % 3 - 1, pixel / 3 - 1) * float(GetPixelOfScreen());
        Plane face = FindFace(place.xy + aside);
        float room = face.depth - dot(face.rise, aside) - place.z, hair = GetHairOfRise(face.rise);
        if (!face.isKnown || room >= hair)
            continue;
        if (room >= -Rounding * hair) {
            ground = vec3(face.rise, 0);
            gl_Position.z -= 2 * max(-room, 0) * gl_Position.w;
            return;
        }
        ground = vec3(face.rise, -room);
    }
}
