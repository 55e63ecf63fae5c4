/*
 * Cuts a flat polygon or an open chain with planes, tidies it and fills it with triangles. Clip
 * replaces the vertices by what lies on the kept side, and takes the points on cut edges from a
 * list that several polygons can share. Simplify and Triangulate leave the work to the templates
 * of VertexPolygon.h, which ask the virtual IsBetween about points on one line. The merging
 * polygon builds its outline from neighbouring triangles, and answers that question from section
 * numbers first, then from coordinates.
 */
#include "clipping/sections/QRTVisPlanarPolygon3D.h"

#include "clipping/QRTVisClippingGeom.h"
#include "clipping/sections/VertexPolygon.h"
#include "mathematics/QRTMathPlane.h"

using namespace QRTInternal;

QRTVisPlanarPolygon3D::QRTVisPlanarPolygon3D(const Vertex* const* vertices, int count)
    : _vertices(Hold(vertices, count))
{}

void QRTVisPlanarPolygon3D::Reset()
{
    _triangles.clear();
    _vertices.clear();
}

// --- Cutting ---------------------------------------------------------------------------------------------------------

void QRTVisPlanarPolygon3D::ClipPolygonByPlane(const QRTMathPlane&, float a, float b, float c, float d,
                                               std::vector<EdgeCut>& cuts, int& crossing, const Vertex* ends[2])
{
    Clip(true, {{a, b, c}, d}, cuts, crossing, ends);
}

void QRTVisPlanarPolygon3D::ClipPolylineByPlane(const QRTMathPlane&, float a, float b, float c, float d,
                                                std::vector<EdgeCut>& cuts, int& crossing, const Vertex* ends[2])
{
    Clip(false, {{a, b, c}, d}, cuts, crossing, ends);
}

void QRTVisPlanarPolygon3D::Clip(bool isClosed, const HalfSpace& kept, std::vector<EdgeCut>& cuts, int& crossing,
                                 const Vertex* ends[2])
{
    crossing = 0;
    ends[0] = ends[1] = nullptr;
    // Two polygons may run along a shared edge in opposite directions, so an entry counts either
    // way round. Both then get the very same vertex instead of two that differ by rounding.
    const auto cut = [&](const QRTRef<const Vertex>& from, const QRTRef<const Vertex>& to, double share) {
        const auto isSame = [&](const EdgeCut& other) {
            return (other.a == from && other.b == to) || (other.a == to && other.b == from);
        };
        const auto known = std::ranges::find_if(cuts, isSame);
        if (known != cuts.end())
            return known->at;
        const QRTMathPoint &start = from->GetVertex(), &end = to->GetVertex();
        const auto at = QRTRef<const Vertex>::Take(new Vertex(start + (end - start) * share));
        cuts.push_back({from, to, at});
        return at;
    };

    std::vector<QRTRef<const Vertex>> left;
    for (std::size_t i = 0; i < _vertices.size(); ++i) {
        const QRTRef<const Vertex>&from = _vertices[i], &to = _vertices[(i + 1) % _vertices.size()];
        const double a = kept.Measure(from->GetVertex()), b = kept.Measure(to->GetVertex());
        // A point exactly on the plane stays and makes no cut: the product below is then 0, not
        // negative, so no second point is put on top of it. Thus `crossing` stays 0 where the
        // plane only touches a corner.
        if (!(a > 0))
            left.push_back(from);
        if (!(a * b < 0) || (!isClosed && i + 1 == _vertices.size()))
            continue;
        // With a = 2 and b = -6 the share is 2 / 8, a quarter of the way from `from` to `to`. The
        // signs differ here, so the divisor can't be 0.
        left.push_back(cut(from, to, a / (a - b)));
        crossing = 1;
        // An edge that is passed twice gives the same point back, so the second end must be a
        // different one.
        if (!ends[0])
            ends[0] = left.back().Get();
        else if (!ends[1] && left.back() != ends[0])
            ends[1] = left.back().Get();
    }
    _vertices = std::move(left);
}

// --- Filling ---------------------------------------------------------------------------------------------------------

bool QRTVisPlanarPolygon3D::IsBetween(const Vertex& before, const Vertex& at, const Vertex& after) const
{
    return IsOnLine(before.GetVertex(), at.GetVertex(), after.GetVertex());
}

void QRTVisPlanarPolygon3D::Simplify(int& changed)
{
    // The lambda goes through the virtual function, so that a merging polygon is judged by its
    // sections too.
    const auto isBetween = [&](const auto&... vertices) { return IsBetween(vertices...); };
    changed = QRTInternal::Simplify(_vertices, isBetween);
}

HRESULT QRTVisPlanarPolygon3D::Triangulate(::list<Triangle>& triangles)
{
    const auto isBetween = [&](const auto&... vertices) { return IsBetween(vertices...); };
    return QRTInternal::Triangulate(_vertices, _triangles, triangles, isBetween, [&](auto... vertices) {
        auto triangle = QRTMake<Triangle>(vertices...);
        triangle->SetFullNormal(_normal);
        return triangle;
    });
}

// --- Growing ---------------------------------------------------------------------------------------------------------

QRTVisMergingPolygon3D::QRTVisMergingPolygon3D() = default;
QRTVisMergingPolygon3D::~QRTVisMergingPolygon3D() = default;

QRTVisMergingPolygon3D::QRTVisMergingPolygon3D(std::span<const QRTRef<QRTVisClippingGeom>> geometries)
    : _geometries(geometries.begin(), geometries.end())
{}

void QRTVisMergingPolygon3D::AddTriangle(const Triangle* triangle, int& merged)
{
    merged = 0;
    if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2))
        return;
    const Vertex* const own[] = {triangle->GetVertex(0), triangle->GetVertex(1), triangle->GetVertex(2)};
    if (_vertices.empty()) {
        _vertices = Hold(own, 3);
        _normal = triangle->GetFullNormal();
        merged = 1;
        return;
    }
    merged = Merge(_vertices, own, [](const Vertex&, std::size_t) { return true; });
    constexpr double Exact = 10; // squared: that of a small triangle tells its direction badly
    const QRTMathVector& normal = triangle->GetFullNormal();
    // With squared lengths of 4 and then 6 the newer normal is taken; once one of 12 is there,
    // even 50 doesn't replace it.
    if (merged && _normal.SquaredLength() < Exact && normal.SquaredLength() > _normal.SquaredLength())
        _normal = normal;
}

bool QRTVisMergingPolygon3D::IsBetween(const Vertex& before, const Vertex& at, const Vertex& after) const
{
    const auto getNormal = [&](int geometry, int section) {
        const QRTMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}; // of the box round the partition
        QRTMathPlane plane;
        QRTMathVector towardsRemoved;
        // The number after the last geometry means the box, whose sections go in pairs: 0 and 1
        // have the x axis, 2 and 3 the y axis, 4 and 5 the z axis.
        if (geometry == static_cast<int>(_geometries.size()))
            return axes[section / 2 % 3];
        _geometries[geometry]->GetSectionPlane(section, plane, towardsRemoved);
        return QRTMathVector(plane.GetNormal());
    };
    QRTRawCollint geometries, sections;
    before.GetGeomAndSectionNum(geometries, sections);
    QRTMathVector first;
    for (int i = 1; i <= geometries.Size(); ++i) {
        const int geometry = geometries[i], section = sections[i];
        if (geometry < 0 || geometry > static_cast<int>(_geometries.size()) || !at.IsInsideSection(geometry, section) ||
            !after.IsInsideSection(geometry, section))
            continue;
        const QRTMathVector normal = getNormal(geometry, section);
        // A zero vector means that no common section was found yet. Parallel sections can be the
        // same plane twice and prove nothing; two that aren't parallel share just one line, and
        // all three points are on it.
        if (first == QRTMathVector())
            first = normal;
        else if (!first.IsParallel(normal))
            return true;
    }
    return QRTVisPlanarPolygon3D::IsBetween(before, at, after);
}
