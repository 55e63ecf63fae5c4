int GetRowOfSymbol(vec2 aside)           // from its middle, in pixels of this picture
{
    return int((view.symbolSize * 0.5 - aside.y) * SymbolSize / view.symbolSize);
}

bool IsOfSymbol(int row, int lengths, vec2 aside)
{
    if (view.symbolSize <= SymbolSize)
        return (row >> int((view.symbolSize * 0.5 + aside.x) * SymbolSize / view.symbolSize) & 1) != 0;
    const float Across = 1, Slanting = 1.414; // half of a line, along the rows
    vec2 at = abs(aside) * 2 * SymbolSize / view.symbolSize;
    float far = length(at), side = max(at.x, at.y);
    vec4 lines = vec4(lengths & 15, lengths >> 4 & 15, lengths >> 8 & 15, lengths >> 12 & 15);
    vec2 areas = vec2(lengths >> 16 & 15, lengths >> 20 & 15);
    return (min(at.x, at.y) < Across && side < lines.x) || (abs(at.x - at.y) < Slanting && side < lines.y) ||
           any(lessThan(abs(far - lines.zw), min(lines.zw, Across))) || far < areas.x || side < areas.y;
}
