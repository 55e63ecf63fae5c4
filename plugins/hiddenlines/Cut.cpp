#include "Cut.h"

#include "shared/Tessellation.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace HiddenLines {
namespace {

/// One cut, in the coordinates of the shape.
class PlaneCut
{
public:
    PlaneCut(const Shape& shape, const QRT4x4Matrix& position, const CutPlane& cut)
        : _shape(shape), _builder(shape.curves), _isSeam(cut.isSeam)
    {
        QRTMathVectorf x, y, z;
        QRTMathPointf origin;
        position.GetComponents(x, y, z, origin);
        const QRTMathVector normal(cut.plane.GetNormal());
        _normal = {QRTMathVector(x) * normal, QRTMathVector(y) * normal, QRTMathVector(z) * normal};
        const double offset = (QRTMathPoint(origin) - cut.plane.GetOrigin()) * normal;

        constexpr double RoundingShare = 1e-6;
        double largest = std::abs(offset);
        for (const QRTMathVectorf& point : shape.points) {
            _heights.push_back(QRTMathVector(point) * _normal + offset);
            largest = std::max(largest, std::abs(_heights.back()));
        }
        for (double& height : _heights)
            if (std::abs(height) <= RoundingShare * largest)
                height = 0;
    }

    Shape Make()
    {
        for (const Shape::Triangle& triangle : _shape.triangles)
            AddTriangle(triangle);
        for (const Shape::Side& side : _shape.sides)
            if (side.curve > Curve::FreeSides && IsKept(side))
                _builder.AddSegment(AddPoint(side.from, side.to), AddPoint(side.to, side.from), side.curve);
        if (!_border.empty() && (_shape.isClosed || _isSeam)) {
            const std::uint32_t outline = _builder.AddCurve(_shape.curves[Curve::FreeSides].look, _isSeam);
            for (const auto& [from, to] : _border)
                _builder.AddSegment(from, to, outline);
        }
        if (_shape.isClosed)
            Close();
        _builder.BeginFace(_shape.isGlass);
        return _builder.Finish();
    }

private:
    bool IsKept(std::uint32_t point) const { return _heights[point] > 0; }
    /// One that lies in the plane belongs to the triangles beside it. Without any it stays.
    bool IsKept(const Shape::Side& side) const
    {
        if (IsKept(side.from) || IsKept(side.to))
            return true;
        const auto isKept = [&](std::uint32_t t) {
            return t != None && std::ranges::any_of(_shape.triangles[t], [&](std::uint32_t p) { return IsKept(p); });
        };
        return _heights[side.from] == 0 && _heights[side.to] == 0 &&
               (side.triangles[0] == None || std::ranges::any_of(side.triangles, isKept));
    }

    /// The point itself, or else where the way to the other one, which is kept, leaves the plane.
    std::uint32_t AddPoint(std::uint32_t point, std::uint32_t kept)
    {
        if (IsKept(point) || _heights[point] == 0)
            return _builder.AddPoint(_shape.points[point]);
        const QRTMathVector from(_shape.points[kept]), to(_shape.points[point]);
        const double place = _heights[kept] / (_heights[kept] - _heights[point]);
        return _builder.AddPoint(QRTMathVectorf(from + (to - from) * place));
    }

    void AddTriangle(const Shape::Triangle& triangle)
    {
        std::uint32_t kept[4], count = 0, leaves = None, enters = None;
        for (int i = 0; i < 3; ++i) {
            const std::uint32_t from = triangle[i], to = triangle[(i + 1) % 3];
            if (IsKept(from))
                kept[count++] = _builder.AddPoint(_shape.points[from]);
            if (IsKept(from) && !IsKept(to))
                leaves = kept[count++] = AddPoint(to, from);
            else if (!IsKept(from) && IsKept(to))
                enters = kept[count++] = AddPoint(from, to);
        }
        for (std::uint32_t i = 2; i < count; ++i)
            _builder.AddTriangle(kept[0], kept[i - 1], kept[i]);
        if (leaves != enters)
            _border.emplace(enters, leaves);
    }

    /// The border of what is left runs against that of the face that closes it.
    void Close()
    {
        std::vector<std::uint32_t> numbers;
        std::vector<std::int32_t> sizes;
        while (!_border.empty()) {
            const std::size_t first = numbers.size();
            for (auto next = _border.begin(); next != _border.end();) {
                numbers.push_back(next->first);
                const std::uint32_t to = next->second;
                _border.erase(next);
                next = _border.find(to);
            }
            sizes.push_back(static_cast<std::int32_t>(numbers.size() - first));
        }

        const QRTMathPlane plane(QRTMathPoint(), _normal * -1.); // seen from outside
        std::vector<float> flat;
        for (const std::uint32_t number : numbers) {
            double u = 0, v = 0;
            const QRTMathVectorf& point = _builder.GetPoint(number);
            plane.Project(QRTMathPoint(point.x, point.y, point.z), u, v);
            flat.insert(flat.end(), {static_cast<float>(u), static_cast<float>(v)});
        }
        const QRTInternal::TriangulatedContours face = QRTInternal::FillContours(
            flat.data(), static_cast<int>(sizes.size()), sizes.data(), QRTInternal::FillRule::Odd);
        const auto getNumber = [&](std::int32_t vertex) { // None: made where contours cross
            return static_cast<std::size_t>(vertex) <= numbers.size() ? numbers[vertex - 1] : None;
        };
        for (std::size_t i = 0; i + 2 < face.vertices.size(); i += 3) {
            std::int32_t corners[3] = {face.vertices[i], face.vertices[i + 1], face.vertices[i + 2]};
            const auto get = [&](int k) {
                const float* const p = flat.data() + 2 * (corners[k] - 1);
                return QRTMathVector2D(p[0], p[1]);
            };
            if (std::ranges::any_of(corners, [&](std::int32_t corner) { return getNumber(corner) == None; }))
                continue;
            const bool isTurned = ((get(1) - get(0)) ^ (get(2) - get(0))) < 0;
            if (isTurned != _shape.isInsideOut)
                std::swap(corners[1], corners[2]);
            _builder.AddTriangle(getNumber(corners[0]), getNumber(corners[1]), getNumber(corners[2]));
        }
    }

    const Shape& _shape;
    ShapeBuilder _builder;
    const bool _isSeam;
    QRTMathVector _normal;
    std::vector<double> _heights;                        // of the points over the plane
    std::multimap<std::uint32_t, std::uint32_t> _border; // where triangles are cut: from each point to the next
};

} // namespace

Shape Cut(const Shape& shape, const QRT4x4Matrix& position, const Room& room)
{
    Shape rest = shape;
    for (const CutPlane& cut : room)
        rest = PlaneCut(rest, position, cut).Make();
    return rest;
}

} // namespace HiddenLines
