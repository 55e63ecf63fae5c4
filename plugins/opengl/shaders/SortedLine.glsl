layout(lines) in;
layout(line_strip, max_vertices = 2) out;

uniform sampler2D nearest;               // of all depths in each cell of the picture, see NearestDepths
in OnePoint ends[];
out OnePoint point;

vec3 FindPlace(int end)                  // in cells, and the depth from which on faces don't hide it
{
    const float Apart = 6;               // pixels, more than IsUnderFace asks for
    vec4 place = gl_in[end].gl_Position;
    float pixel = view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x / place.w;
    vec2 seen = (place.xy / place.w * 0.5 + 0.5) * view.size + view.origin;
    return vec3(seen / CellSize, place.z / place.w * 0.5 + 0.5 + Apart * pixel);
}

bool IsBeforeAll()                       // cell by cell
{
    const float Beyond = 0.04;           // cells, which know what lies two pixels beside them: lines may miss their pixels by one
    const float Farthest = 1000;         // numbers are too rough there
    if (min(gl_in[0].gl_Position.w, gl_in[1].gl_Position.w) <= 0)
        return false;
    vec3 from = FindPlace(0), to = FindPlace(1), way = to - from;
    if (any(greaterThan(max(abs(from.xy), abs(to.xy)), vec2(Farthest))))
        return false;
    way.xy = mix(way.xy, vec2(1e-6), lessThan(abs(way.xy), vec2(1e-6)));
    vec2 cells = vec2(textureSize(nearest, 0)), low = (-Beyond - from.xy) / way.xy, high = (cells + Beyond - from.xy) / way.xy;
    vec2 begin = min(low, high), end = max(low, high);
    float beyond = Beyond / length(way.xy), at = max(max(begin.x, begin.y), -beyond), last = min(min(end.x, end.y), 1 + beyond);
    bool isBefore = true;
    do {
        vec2 cell = clamp(floor(from.xy + at * way.xy), vec2(0), cells - 1);
        vec2 borders = (cell + step(vec2(0), way.xy) - from.xy) / way.xy;
        float next = min(max(min(borders.x, borders.y), at) + beyond, last);
        isBefore = from.z + max(at * way.z, next * way.z) < texelFetch(nearest, ivec2(cell), 0).r;
        at = next;
    } while (at < last && isBefore);
    return isBefore;
}

void main()
{
#ifdef UnderFaces
    bool isWanted = !IsBeforeAll();
#else
    bool isWanted = IsBeforeAll();
#endif
    if (!isWanted)
        return;
    for (int end = 0; end < 2; ++end) {
        gl_Position = gl_in[end].gl_Position;
        point.eye = ends[end].eye;
        point.colour = ends[end].colour;
        EmitVertex();
    }
}
