uniform int counted;
uniform int areMany;                     // only where they still are
out vec2 lowest;                         // what becomes known: the order without its last bits, and these

int GetCount(int part)
{
    float both = texelFetch(sums, ivec3(gl_FragCoord.xy, part % 8 / 4), 0)[part % 4], later = round(both / CrowdCounts);
    return int(part < 8 ? both - later * CrowdCounts : later);
}

void main()
{
    int part = 0, count = GetCount(0);
    while (count <= 0 && part < 15)
        count = GetCount(++part);
    if (areMany != 0 && count <= MostSolids)
        discard;
    int order = part << counted;
    lowest = vec2(order >> CutOrderBits, order & ((1 << CutOrderBits) - 1));
}
