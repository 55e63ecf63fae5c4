flat in vec2 standsAt;
flat in vec4 rises, slantedRises;
flat in float farthest;
flat in vec3 hollow;
flat in float cover;
