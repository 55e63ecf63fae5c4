uniform sampler2D faceDepths, glassDepths; // the second one of faces and glass, or unknown
flat out vec2 standsAt;                  // the pixel
flat out vec4 rises, slantedRises;       // of the faces there: right, left, up, down; then between these
flat out float farthest;                 // how far behind its place it may lie. 0: it hangs before the faces
flat out vec3 hollow;                    // rises of a plane through the place, see FindHollow. 0, 0, 1: none
flat out float cover;                    // depth of the face that covers the place. 1: none

