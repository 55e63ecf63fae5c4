float GetHairOfRises(vec4 rises, vec4 slantedRises)
{
    vec4 highest = max(abs(rises), abs(slantedRises));
    return 2 * float(GetPixelOfScreen()) * max(max(highest.x, highest.y), max(highest.z, highest.w)) + 1e-6;
}
