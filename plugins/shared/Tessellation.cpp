/*
 * Turns contours into triangles, choosing the way by their size and rule. Small input goes
 * straight to the GLU tessellator. Larger input is first tried with the sweep for simple contours
 * where the rule allows it; if that gives nothing, the lines are checked for too many crossings
 * before the tessellator gets them. Its callbacks share one Filling, through which they add
 * triangles and new points to the result. Input that is too short, not finite or too tangled gives
 * an empty result, so a caller can't tell these cases apart.
 */
#include "shared/Tessellation.h"

#include "shared/SimpleContours.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <deque>
#include <memory>

namespace QRTInternal {

namespace {

struct Vertex
{
    GLdouble place[3];
    std::int32_t number; // from 1
};

struct Filling
{
    std::deque<Vertex> crossings; // the tessellator keeps their addresses
    // Starts at the count of given points: with 4 of them the first crossing is number 5, and its
    // place is the first pair of newPoints.
    std::int32_t lastNumber;
    TriangulatedContours& result;
};

void AddVertex(void* vertex, void* filling)
{
    static_cast<Filling*>(filling)->result.vertices.push_back(static_cast<Vertex*>(vertex)->number);
}

/// Lines meet here: those of equal points take one of them, those that cross get a new one.
void Meet(GLdouble place[3], void* neighbours[4], GLfloat*, void** met, void* data)
{
    Filling& filling = *static_cast<Filling*>(data);
    // GLU leaves the later entries null where fewer than four vertices take part.
    for (int i = 0; i < 4 && neighbours[i]; ++i) {
        Vertex* const neighbour = static_cast<Vertex*>(neighbours[i]);
        if (neighbour->place[0] == place[0] && neighbour->place[1] == place[1]) {
            *met = neighbour;
            return;
        }
    }
    *met = &filling.crossings.emplace_back(Vertex{{place[0], place[1], 0}, ++filling.lastNumber});
    // These pairs must be added in the order in which numbers are given out, since a triangle
    // knows its points by number alone.
    filling.result.newPoints.push_back(static_cast<float>(place[0]));
    filling.result.newPoints.push_back(static_cast<float>(place[1]));
}

/// Asked for, it makes the tessellator give plain triangles instead of strips and fans.
void NoteEdge(GLboolean) {}

template <class Function>
_GLUfuncptr Callback(Function* function)
{
    // GLU takes callbacks of all signatures as one pointer type and calls them by the kind they
    // are registered for, so kind and function must fit.
    return reinterpret_cast<_GLUfuncptr>(function);
}

struct Line
{
    const float *from, *to;
    float left, right;
};

float GetSide(const Line& line, const float* point)
{
    const float *a = line.from, *b = line.to;
    return (b[0] - a[0]) * (point[1] - a[1]) - (b[1] - a[1]) * (point[0] - a[0]);
}

bool DoCross(const Line& a, const Line& b)
{
    // Each line must have its ends on different sides of the other. A side of 0 counts as left, so
    // a line that ends on another one counts as crossing only if it comes from the right.
    return (GetSide(a, b.from) < 0) != (GetSide(a, b.to) < 0) && (GetSide(b, a.from) < 0) != (GetSide(b, a.to) < 0);
}

/// Damaged data can have nearly as many crossings as pairs of lines, and filling it would take minutes. Where so many
/// lines cross, the first ones looked at show it. Letters come from files of anybody: no sound one has thousands of
/// lines above each other, which take as long.
bool IsTangled(const float* points, int contours, const std::int32_t* sizes, std::size_t count, bool isLetter)
{
    std::vector<Line> lines;
    lines.reserve(count);
    for (int i = 0; i < contours; points += 2 * std::max(sizes[i], 0), ++i)
        for (int k = 0; k < sizes[i]; ++k) {
            const float *from = points + 2 * k, *to = k + 1 < sizes[i] ? from + 2 : points;
            lines.push_back({from, to, std::min(from[0], to[0]), std::max(from[0], to[0])});
        }
    // In this order the lines that can overlap line i follow it in one run, which the inner loop
    // leaves at the first one that starts at its right end or beyond.
    std::ranges::sort(lines, {}, &Line::left);

    // 1000 lines that are no letter may have 24000 crossings and 1064000 looks; a letter gets 2000
    // and 1000000 whatever its size.
    std::size_t crossings = isLetter ? 2000 : 20000 + 4 * count; // left
    std::size_t looks = 1000000 + (isLetter ? 0 : 64 * count);
    for (std::size_t i = 0; i < count; ++i)
        for (std::size_t k = i + 1; k < count && lines[k].left < lines[i].right; ++k) {
            // Out of looks without an answer: a letter is refused, while other data still goes to
            // the tessellator.
            if (--looks == 0)
                return isLetter;
            if (DoCross(lines[i], lines[k]) && --crossings == 0)
                return true;
        }
    return false;
}

/// How often the contour runs round the point, to the left.
int CountTurns(const float* contour, std::int32_t size, const float* point)
{
    int turns = 0;
    for (std::int32_t i = 0; i < size; ++i) {
        const float *const a = contour + 2 * i, *const b = i + 1 < size ? a + 2 : contour;
        // An edge counts if just one of its ends is above the point, so a corner at the same
        // height is not counted twice. Going up with the point on the left adds a turn, going down
        // with it on the right takes one away.
        if ((a[1] > point[1]) != (b[1] > point[1]))
            turns += b[1] > point[1] ? GetSide({a, b, 0, 0}, point) > 0 : -(GetSide({a, b, 0, 0}, point) < 0);
    }
    return turns;
}

/// Where contours neither touch nor cross: those that part the inside from the outside. Then the odd rule fills the inside.
std::vector<bool> FindOuter(const float* points, int contours, const std::int32_t* sizes)
{
    struct Contour
    {
        const float* points;
        std::int32_t size;
        float low[2], high[2];
        int turn = 0; // to the left

        Contour(const float* first, std::int32_t size)
            : points(first), size(size), low{HUGE_VALF, HUGE_VALF}, high{-HUGE_VALF, -HUGE_VALF}
        {
            double area = 0;
            for (std::int32_t i = 0; i < size; ++i) {
                const float *const p = points + 2 * i, *const q = i + 1 < size ? p + 2 : points;
                // Adds up twice the area, measured from the first point, which keeps the products
                // small for contours far from the origin.
                area += (double{p[0]} - points[0]) * (double{q[1]} - points[1]) -
                        (double{p[1]} - points[1]) * (double{q[0]} - points[0]);
                for (int axis = 0; axis < 2; ++axis) {
                    low[axis] = std::min(low[axis], p[axis]);
                    high[axis] = std::max(high[axis], p[axis]);
                }
            }
            turn = area > 0 ? 1 : -1;
        }
        bool HasInBox(const float* p) const
        {
            return low[0] <= p[0] && p[0] <= high[0] && low[1] <= p[1] && p[1] <= high[1];
        }
    };
    std::vector<Contour> all;
    for (int i = 0; i < contours; points += 2 * std::max(sizes[i], 0), ++i)
        all.emplace_back(points, std::max(sizes[i], 0));
    std::vector<bool> areOuter;
    for (const Contour& contour : all) {
        int around = 0;
        // As contours don't meet, the first point of one speaks for all of it. A contour can't run
        // round a point outside its box, so the walk along it is saved.
        for (const Contour& other : all)
            if (&other != &contour && other.HasInBox(contour.points))
                around += CountTurns(other.points, other.size, contour.points);
        // Inside is where the turns add up to more than 0. A lone contour to the left goes from 0
        // to 1 and counts, as does a hole to the right in it, from 1 to 0. One to the left inside
        // another goes from 1 to 2 and parts nothing.
        areOuter.push_back((around > 0) != (around + contour.turn > 0));
    }
    return areOuter;
}

} // namespace

TriangulatedContours FillContours(const float* points, int contours, const std::int32_t* sizes, FillRule rule)
{
    TriangulatedContours result;
    // Summed in 64 bits, so that the limit below is tested before the count is narrowed.
    std::int64_t count = 0;
    for (int i = 0; i < contours; ++i)
        count += std::max(sizes[i], 0);
    if (count < 3 || count > INT32_MAX / 4 ||
        !std::all_of(points, points + 2 * count, [](float number) { return std::isfinite(number); }))
        return result;
    constexpr int FewPoints = 200; // cannot cross too often
    if (count > FewPoints) {
        if (rule == FillRule::Odd) // the tessellator is slow where there are many holes
            result.vertices = FillSimpleContours(points, contours, sizes, count);
        if (rule == FillRule::Positive) {
            const std::vector<bool> areOuter = FindOuter(points, contours, sizes);
            result.vertices = FillSimpleContours(points, contours, sizes, count, &areOuter);
        }
        if (!result.vertices.empty() || IsTangled(points, contours, sizes, count, rule == FillRule::NonZero))
            return result;
    }

    // Made in full size at once: the tessellator holds pointers to these until gluTessEndPolygon,
    // so the vector must not grow.
    std::vector<Vertex> vertices(count);
    for (std::int32_t i = 0; i < count; ++i)
        vertices[i] = {{points[2 * i], points[2 * i + 1], 0}, i + 1};

    const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> tessellator(gluNewTess(), gluDeleteTess);
    if (!tessellator)
        return result;
    GLUtesselator* const tess = tessellator.get();
    Filling filling{{}, static_cast<std::int32_t>(count), result};
    gluTessCallback(tess, GLU_TESS_VERTEX_DATA, Callback(AddVertex));
    gluTessCallback(tess, GLU_TESS_COMBINE_DATA, Callback(Meet));
    gluTessCallback(tess, GLU_TESS_EDGE_FLAG, Callback(NoteEdge));
    gluTessProperty(tess, GLU_TESS_WINDING_RULE,
                    rule == FillRule::Odd       ? GLU_TESS_WINDING_ODD
                    : rule == FillRule::NonZero ? GLU_TESS_WINDING_NONZERO
                                                : GLU_TESS_WINDING_POSITIVE);
    // Ties the direction of contours to the z axis. Without it GLU finds a normal of its own,
    // which may turn left into right.
    gluTessNormal(tess, 0, 0, 1);

    gluTessBeginPolygon(tess, &filling);
    Vertex* vertex = vertices.data();
    for (int i = 0; i < contours; ++i) {
        gluTessBeginContour(tess);
        // A negative size gives an empty contour, as in the count above, so the vertices last
        // exactly.
        for (std::int32_t left = sizes[i]; left > 0; --left, ++vertex)
            gluTessVertex(tess, vertex->place, vertex);
        gluTessEndContour(tess);
    }
    gluTessEndPolygon(tess);
    return result;
}

} // namespace QRTInternal
