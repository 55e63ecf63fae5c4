/*
 * Intersects the planes of the cuts two by two and shortens each line to the stretch that may show
 * as an edge. FindEdges first drops pairs whose faces don't reach each other's planes, then smooth
 * bends that are no outline for the eye, and clips what remains by the frustum and by the other
 * planes around. The spans `planes` and `faces` belong together by index, in the order in which
 * FindFaces fills them.
 */
#include "opengl/sections/CutEdges.h"

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

namespace {

class Line
{
public:
    // The origin is the point of both planes that is nearest to zero: for x = 2 and y = 3, with
    // offsets -2 and -3, the formula gives (2, 3, 0).
    Line(const HalfSpace& a, const HalfSpace& b) : _along(a.outwards ^ b.outwards)
    {
        const double size = _along.SquaredLength();
        if (size > 0)
            _origin = QRTMathPoint() + ((_along ^ b.outwards) * a.offset + (a.outwards ^ _along) * b.offset) / size;
        else
            _to = -1;
    }

    bool IsEmpty() const { return !(_from < _to); }
    void Clip(const HalfSpace& space, double hair)
    {
        // Along a plane the slope is 0 and `place` is of no use; the line then stays or goes as a
        // whole, by where its origin lies.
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
        const QRTMathPoint end = _origin + _along * (last ? _to : _from);
        return {static_cast<float>(end.x), static_cast<float>(end.y), static_cast<float>(end.z), isRound ? 1.f : 0.f};
    }

private:
    static constexpr double Endless = std::numeric_limits<double>::max();
    QRTMathVector _along;
    QRTMathPoint _origin;
    double _from = -Endless, _to = Endless;
};

/// Round cuts have no edges between their sides.
bool IsRound(const CutFaces& a, const CutFaces& b)
{
    constexpr float Smooth = 0.98f;
    const float turn = a.plane[0] * b.plane[0] + a.plane[1] * b.plane[1] + a.plane[2] * b.plane[2];
    const auto isSmoothWith = [&](const CutFace& ofA) {
        const auto isSmooth = [&](const CutFace& ofB) {
            // Planes that remove on the same side need normals that nearly agree, others nearly
            // opposite ones. Normals 10° apart give 0.985 and are smooth, 15° give 0.966 and are
            // not.
            return (ofA.isGoneAbove == ofB.isGoneAbove ? turn : -turn) > Smooth;
        };
        return std::ranges::all_of(b.faces, isSmooth) && std::ranges::all_of(b.ofOthers, isSmooth);
    };
    return std::ranges::all_of(a.faces, isSmoothWith) && std::ranges::all_of(a.ofOthers, isSmoothWith);
}

} // namespace

std::vector<CutEdge> FindEdges(std::span<const CutPlane> planes, std::span<const CutFaces> faces,
                               const float projection[16])
{
    constexpr double Hair = 1e-5;
    const bool isPerspective = projection[15] == 0;
    const std::vector<HalfSpace> frustum = GetFrustum(projection);
    std::vector<HalfSpace> spaces;
    for (const CutPlane& plane : planes)
        spaces.push_back(GetBelow(plane.plane));
    const auto looksAtEye = [&](const HalfSpace& space) {
        return (isPerspective ? space.offset : space.outwards.z) > 0;
    };
    std::vector<CutEdge> edges;
    for (std::size_t i = 0; i < planes.size(); ++i)
        for (std::size_t k = i + 1; k < planes.size(); ++k) {
            if ((faces[i].faces.empty() && faces[k].faces.empty()) || !faces[i].Touch(planes[k].plane) ||
                !faces[k].Touch(planes[i].plane))
                continue;
            const HalfSpace &a = spaces[i], &b = spaces[k];
            const bool isRound = IsRound(faces[i], faces[k]);
            // Of a bend only the outline stays. If the normals agree, one plane has to look at the
            // eye and the other away from it; if they are opposite, both have to do the same.
            if (isRound && looksAtEye(a) == (looksAtEye(b) == (a.outwards * b.outwards > 0)))
                continue;
            Line line(a, b);
            for (std::size_t n = 0; n < frustum.size() && !line.IsEmpty(); ++n)
                line.Clip(frustum[n], 0);
            // The tolerance grows with the offset, so that a line that runs in a third plane isn't
            // lost to rounding.
            for (std::size_t n = 0; n < planes.size() && !line.IsEmpty(); ++n)
                if (n != i && n != k && planes[n].isAround)
                    line.Clip(spaces[n], Hair * (1 + std::abs(spaces[n].offset)));
            const bool isOutline = isRound && planes[i].isAround && planes[k].isAround;
            if (!line.IsEmpty())
                edges.push_back(
                    {line.GetEnd(false, isOutline), line.GetEnd(true, isOutline), planes[i].plane, planes[k].plane});
        }
    return edges;
}

} // namespace QRTInternal
