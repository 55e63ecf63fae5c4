/// How much light arrives from a lamp to which `way` leads.
float GetStrength(int light, vec3 way)
{
    float far = length(way), inCone = dot(-normalize(way), view.lightCones[light].xyz);
    vec4 fades = view.lightFades[light];
    float strength = view.lightPlaces[light].w == 0 ? 1 : 1 / max(fades.x + far * (fades.y + far * fades.z), 1e-6);
    if (fades.w > 0)
        strength *= pow(max(inCone, 0), fades.w);
    return inCone >= view.lightCones[light].w ? strength : 0;
}
