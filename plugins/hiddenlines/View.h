#pragma once

#include "Cells.h"
#include "Picture.h"

namespace HiddenLines {

/// Whether one sees the outer side of a closed body's triangle, or else the side that its normal names. Neither front nor back:
/// the triangle is seen from the edge, and hides nothing.
struct Facing
{
    bool isFront, isBack, isSteep; // steep ones are seen nearly from the edge
};

/// A part before the camera. Its points are worked out when somebody asks: most of them are hidden.
class View
{
public:
    View() = default;
    View(const Part& part, const QRT4x4Matrix& sceneToCamera, const PictureOptions& options);

    const Shape& GetShape() const { return *_shape; }
    const Part& GetPart() const { return *_part; }
    bool IsGlass(std::uint32_t triangle) const { return triangle >= _part->firstGlass; }
    bool HidesNothing() const { return _part->firstGlass == 0; }
    /// Nobody sees the backs of its triangles: they lie behind opaque fronts.
    bool HidesBacks() const { return _shape->isClosed && _part->firstGlass >= _shape->triangles.size(); }
    double GetScaling() const { return _scaling; } ///< the largest one
    /// Who lies less deep in it is flush with it. Walls are thicker, also bent ones. Far from the origin of the scene floats round
    /// what touches it farther into it.
    double GetHair() const
    {
        constexpr double OfLength = 1e-4, PressFits = 10;
        const auto [x, y, z] = GetSize();
        const double pressFit = GetPressFit();
        return std::max(std::min(OfLength * std::max({x, y, z}), pressFit),
                        std::min(GetRounding(), PressFits * pressFit));
    }
    /// What is pressed into a hole is wider by that at most.
    double GetPressFit() const
    {
        constexpr double OfThickness = 1e-3;
        const auto [x, y, z] = GetSize();
        return OfThickness * std::min({x, y, z});
    }
    /// How far its points may have been rounded away from those of others.
    double GetRounding() const
    {
        constexpr double Share = 1e-6; // of how far from the origin of the scene they lie
        const float* const m = _part->position.GetMatrix();
        const Box& box = _shape->box;
        double farthest = 0;
        for (int i = 0; i < 3; ++i) {
            double reach = std::abs(m[12 + i]);
            for (int k = 0; k < 3; ++k)
                reach += std::abs(m[4 * k + i]) * std::max(std::abs(box.low[k]), std::abs(box.high[k]));
            farthest = std::max(farthest, reach);
        }
        return Share * farthest;
    }

    // In camera space
    QRTMathVector Place(const auto& p) const { return _rows[0] * p.x + _rows[1] * p.y + _rows[2] * p.z + _rows[3]; }
    QRTMathVector GetPlaceInShape(const QRTMathVector& point) const ///< the other way
    {
        const QRTMathVector way = point - _rows[3];
        const QRTMathVector x = _rows[1] ^ _rows[2], y = _rows[2] ^ _rows[0], z = _rows[0] ^ _rows[1];
        return QRTMathVector(x * way, y * way, z * way) / (x * _rows[0]);
    }
    QRTMathVector GetPoint(std::uint32_t number) const { return Place(GetShape().points[number]); }
    Corners GetCorners(std::uint32_t triangle) const
    {
        const auto [a, b, c] = GetShape().triangles[triangle];
        return {GetPoint(a), GetPoint(b), GetPoint(c)};
    }
    double GetLongestSide(std::uint32_t triangle) const
    {
        const auto [a, b, c] = GetCorners(triangle);
        return std::sqrt(std::max({(b - a).SquaredLength(), (c - b).SquaredLength(), (a - c).SquaredLength()}));
    }
    Box GetBox(const Box& ofShape) const;
    /// The smallest product of the direction with a point of the box.
    double GetLeast(const QRTMathVector& direction, const Box& ofShape) const
    {
        const QRTMathVector low(ofShape.low), half = (QRTMathVector(ofShape.high) - low) * 0.5, middle = low + half;
        double least = direction * _rows[3];
        for (int i = 0; i < 3; ++i) {
            const double change = direction * _rows[i];
            least += change * middle[i] - std::abs(change) * half[i];
        }
        return least;
    }
    Facing GetFacing(const QRTMathVectorf& normal, const QRTMathVectorf& point) const;
    Facing GetFacing(std::uint32_t triangle) const
    {
        return GetFacing(GetShape().normals[triangle], GetShape().points[GetShape().triangles[triangle][0]]);
    }
    /// Where the triangles of an outline lie on the picture, as one goes along it. 1: on the left; -1: on the right.
    int GetInnerSide(const Shape::Side& side, const Projection& projection) const;
    /// Where lines end that end in a point, in the space of the shape: those of a rod that is one line run on its axis.
    QRTMathVector GetEndOfLine(std::uint32_t point) const;
    bool IsOfRod(const Shape::Side& side) const
    {
        return GetEndOfLine(side.from) != QRTMathVector(GetShape().points[side.from]) &&
               GetEndOfLine(side.to) != QRTMathVector(GetShape().points[side.to]);
    }
    /// How far the surface may lie from a triangle, whose normal in camera space is given: on its side, and on the other one.
    /// Along it a part may be stretched far less than along others.
    Shape::Sag GetSag(std::uint32_t triangle, const QRTMathVector& normal) const
    {
        const QRTMathVectorf& across = GetShape().normals[triangle];
        const QRTMathVector placed = _rows[0] * across.x + _rows[1] * across.y + _rows[2] * across.z;
        const Shape::Sag& sag = GetShape().sags[triangle];
        const auto along = static_cast<float>(placed * normal);
        return along < 0 ? Shape::Sag{-along * sag.below, -along * sag.above}
                         : Shape::Sag{along * sag.above, along * sag.below};
    }

private:
    std::array<double, 3> GetSize() const ///< along its own axes
    {
        const QRTMathVector size(_shape->box.high - _shape->box.low);
        return {_rows[0].Length() * size.x, _rows[1].Length() * size.y, _rows[2].Length() * size.z};
    }

    const Part* _part = nullptr;
    const Shape* _shape = nullptr;
    double _scaling = 1, _widthOfOneLine = 0;
    QRTMathVector _rows[4]; // the way into camera space, in double precision: scenes may lie far from their origin
    QRTMathVector _toEye;   // in the space of the shape, from its origin …
    double _change = 0;     // … and how it changes with the point that is seen
    double _level = 0;      // what faces it no more is seen from the edge: all of a plane, or nothing of it
};

inline Facing View::GetFacing(const QRTMathVectorf& normal, const QRTMathVectorf& point) const
{
    constexpr double Steep = 0.1; // cosine
    QRTMathVector toEye = _toEye;
    if (_change != 0)
        toEye += QRTMathVector(point) * _change;
    const double facing = QRTMathVector(normal) * toEye;
    return {facing > _level, facing < -_level, facing * facing <= Steep * Steep * toEye.SquaredLength()};
}

/// Points of parts in camera space and on the picture. Triangles that lie together share them, so it keeps some.
class PlacedPoints
{
public:
    struct Point
    {
        float depth;
        QRTMathVector2D inCells;
    };

    explicit PlacedPoints(const Cells& cells) : _cells(cells), _points(KeptCount) {}

    const Point& Get(const View& view, std::uint32_t number)
    {
        Kept& kept = _points[number % KeptCount];
        if (kept.view != &view || kept.number != number) {
            const QRTMathVector place = view.GetPoint(number);
            kept = {&view, number, {static_cast<float>(-place.z), _cells.Place(place)}};
        }
        return kept.point;
    }

private:
    static constexpr std::uint32_t KeptCount = 512;
    struct Kept
    {
        const View* view = nullptr;
        std::uint32_t number = 0;
        Point point;
    };

    const Cells& _cells;
    std::vector<Kept> _points;
};

constexpr std::size_t MostClusters = 256; // of a portion

/// Some clusters of one part: work for one thread.
struct Portion
{
    std::uint32_t part, begin, end;
};

template <class GetShape>
std::vector<Portion> Divide(std::size_t partCount, GetShape getShape)
{
    std::vector<Portion> portions;
    for (std::uint32_t part = 0; part < partCount; ++part)
        for (std::size_t begin = 0, count = getShape(part).clusters.size() - 1; begin < count; begin += MostClusters)
            portions.push_back({part, static_cast<std::uint32_t>(begin),
                                static_cast<std::uint32_t>(std::min(count, begin + MostClusters))});
    return portions;
}

/// work(begin, end) for stretches of the portions: few ones, since what the work keeps for each takes time to make.
template <class Work>
void ForAllPortions(std::span<const Portion> portions, Work work)
{
    constexpr std::size_t Stretches = 128;
    std::size_t all = 0, size = 0;
    for (const Portion& portion : portions)
        all += portion.end - portion.begin + 1;
    std::vector<std::size_t> ends{0};
    for (std::size_t i = 0; i < portions.size(); ++i) {
        size += portions[i].end - portions[i].begin + 1;
        if (size * Stretches >= all || i + 1 == portions.size()) {
            ends.push_back(i + 1);
            size = 0;
        }
    }
    ForAll(ends.size() - 1, [&](std::size_t i) { work(ends[i], ends[i + 1]); });
}

} // namespace HiddenLines
