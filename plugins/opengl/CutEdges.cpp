/*
 * Finds the visible pieces of the lines in which pairs of cutting planes meet. Each plane becomes
 * a half-space, and each pair gives an endless line, which is clipped first by the view and then
 * by the other planes around the cut. What is left becomes an edge with two ends and its two
 * planes.
 */
#include "opengl/CutEdges.h"

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

namespace {

struct Space // of the points where it is not above 0
{
    QRTMathVector outwards;
    double offset;

    explicit Space(const View::Four& plane) : outwards(plane[0], plane[1], plane[2]), offset(plane[3]) {}
    double Measure(const QRTMathVector& place) const { return outwards * place + offset; }
    // In perspective the eye is at the origin, where Measure gives just the offset. In a parallel
    // view only the direction along z matters.
    bool LooksAt(bool isPerspective) const { return (isPerspective ? offset : outwards.z) > 0; } ///< the eye
};

/// What the view shows.
std::vector<Space> GetFrustum(const float projection[16])
{
    std::vector<Space> frustum;
    for (const int column : {0, 1, 2})
        for (const float sign : {-1.f, 1.f}) {
            View::Four plane;
            // A point is in view if each clip coordinate lies between -w and w, so sign *
            // coordinate - w must not be above 0.
            for (int row = 0; row < 4; ++row)
                plane[row] = sign * projection[4 * row + column] - projection[4 * row + 3];
            frustum.emplace_back(plane);
        }
    constexpr float Farthest = 0x1p29f; // where deep views have no end
    // With these equal, z drops out of the far plane and it bounds nothing. With projection[14] at
    // -2, the substitute ends the view at z = -2^30.
    if (projection[10] == projection[11])
        frustum.emplace_back(View::Four{0, 0, -1, Farthest * projection[14]});
    return frustum;
}

class Line
{
public:
    // The direction is at right angles to both normals, and the origin lies on both planes: x = 1
    // and y = 2 give the origin (1, 2, 0).
    Line(const Space& a, const Space& b) : _along(a.outwards ^ b.outwards)
    {
        const double size = _along.SquaredLength();
        if (size > 0)
            _origin = ((_along ^ b.outwards) * a.offset + (a.outwards ^ _along) * b.offset) / size;
        else
            _to = -1;
    }

    // Written as a negation so that a NaN also counts as empty.
    bool IsEmpty() const { return !(_from < _to); }
    void Clip(const Space& space, double hair)
    {
        // `place` is where the measure reaches `hair`: from -4 with slope 2 and no hair, that is
        // 2. For a slope of 0 it is not used, and the line is kept or dropped whole.
        const double slope = space.outwards * _along, place = (hair - space.Measure(_origin)) / slope;
        if (slope > 0)
            _to = std::min(_to, place);
        else if (slope < 0)
            _from = std::max(_from, place);
        else if (space.Measure(_origin) > hair)
            _to = _from;
    }
    View::Four GetEnd(bool last, bool isRound) const
    {
        const QRTMathVector end = _origin + _along * (last ? _to : _from);
        return {static_cast<float>(end.x), static_cast<float>(end.y), static_cast<float>(end.z), isRound ? 1.f : 0.f};
    }

private:
    static constexpr double Endless = std::numeric_limits<double>::max();
    QRTMathVector _along, _origin;
    double _from = -Endless, _to = Endless;
};

} // namespace

std::vector<CutEdge> FindEdges(std::span<const CutPlane> planes, const float projection[16])
{
    constexpr double Smooth = 0.98; // round cuts have no edges between their sides
    constexpr double Hair = 1e-5;
    const bool isPerspective = projection[15] == 0;
    const std::vector<Space> frustum = GetFrustum(projection);
    std::vector<Space> spaces;
    for (const CutPlane& plane : planes)
        spaces.emplace_back(plane.plane);
    std::vector<CutEdge> edges;
    for (std::size_t i = 0; i < planes.size(); ++i)
        for (std::size_t k = i + 1; k < planes.size(); ++k) {
            if (planes[i].isOfOuter && planes[k].isOfOuter)
                continue;
            const Space &a = spaces[i], &b = spaces[k];
            const bool isRound = planes[i].isAround && planes[k].isAround && a.outwards * b.outwards > Smooth;
            // Between sides of a round cut, only the outline is kept, where one side looks at the
            // eye and the other does not.
            if (isRound && a.LooksAt(isPerspective) == b.LooksAt(isPerspective))
                continue;
            Line line(a, b);
            for (std::size_t n = 0; n < frustum.size() && !line.IsEmpty(); ++n)
                line.Clip(frustum[n], 0);
            // The line lies in its own two planes, so they are left out. The allowance grows with
            // the offset, to 0.001 at 99, so that rounding does not remove lines that just touch a
            // plane.
            for (std::size_t n = 0; n < planes.size() && !line.IsEmpty(); ++n)
                if (n != i && n != k && planes[n].isAround)
                    line.Clip(spaces[n], Hair * (1 + std::abs(spaces[n].offset)));
            if (!line.IsEmpty())
                edges.push_back(
                    {line.GetEnd(false, isRound), line.GetEnd(true, isRound), planes[i].plane, planes[k].plane});
        }
    return edges;
}

} // namespace QRTInternal
