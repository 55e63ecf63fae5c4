#include "Cut.h"

#include "clipping/ContourMaker.h"
#include "shared/Tessellation.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <span>

namespace HiddenLines {
namespace {

/// A plane in the coordinates of the shape. What lies above it stays.
class Level
{
public:
    Level(const QRTMathPlane& plane, const QRT4x4Matrix& position, const Box& shape)
    {
        QRTMathVectorf x, y, z;
        QRTMathPointf origin;
        position.GetComponents(x, y, z, origin);
        const QRTMathVector up(plane.GetNormal());
        _normal = {QRTMathVector(x) * up, QRTMathVector(y) * up, QRTMathVector(z) * up};
        _offset = (QRTMathPoint(origin) - plane.GetOrigin()) * up;
        constexpr double RoundingShare = 1e-6, Digits = 2.5e-7; // of where it stands
        double reach = 0;
        _lowest = _offset;
        for (int i = 0; i < 3; ++i) {
            reach += std::abs(_normal[i]) * std::max(std::abs(shape.low[i]), std::abs(shape.high[i]));
            _lowest += _normal[i] * (_normal[i] > 0 ? shape.low[i] : shape.high[i]);
        }
        _hair = RoundingShare * (std::abs(_offset) + reach) +
                Digits * QRTMathVector(QRTMathPoint(origin) - QRTMathPoint()).Length();
    }

    const QRTMathVector& GetNormal() const { return _normal; }
    bool KeepsAll() const { return _lowest > _hair; }
    double GetHeight(const QRTMathVectorf& point) const ///< 0 next to the plane
    {
        const double height = QRTMathVector(point) * _normal + _offset;
        return std::abs(height) <= _hair ? 0 : height;
    }
    bool Keeps(const QRTMathVectorf& point) const { return GetHeight(point) > 0; }
    /// The point itself where it lies on the plane, or else where the way to the other one, which is kept, leaves it.
    QRTMathVectorf Cut(const QRTMathVectorf& point, const QRTMathVectorf& kept) const
    {
        const double height = GetHeight(point), above = GetHeight(kept);
        if (height == 0)
            return point;
        const QRTMathVector from(kept), to(point);
        return QRTMathVectorf(from + (to - from) * (above / (above - height)));
    }

private:
    QRTMathVector _normal;
    double _offset, _hair, _lowest; // of the shape
};

/// A face that closes a solid of the shape where a plane cuts it. Its border runs as that of the other faces, and stays a
/// border while more planes cut it: each point of it is one of the faces beside it too.
struct CutFace
{
    enum Line { Outline, Smooth, Seam }; ///< what shows of a side: the sides of a round cut have an outline alone
    struct Side
    {
        QRTMathVectorf from, to;
        Line line;
    };

    Level level;
    const CutPlane* cut;
    std::uint32_t solid = 0;
    std::vector<Side> border = {};
};

/// Of each triangle. The solids of one part may overlap, as a rib and its plate do, so each is closed by itself, together with
/// its cavities. Where a part has gaps nobody knows which faces hang together: there it is one, but for the faces that belong to
/// none, as a roof of sheets over a house.
std::vector<std::uint32_t> FindSolids(const Shape& shape)
{
    std::vector<std::uint32_t> solids(shape.triangles.size());
    if (!shape.isClosed) {
        std::ranges::transform(shape.facets, solids.begin(), [](const auto& facet) { return facet.isSkin ? None : 0; });
        return solids;
    }
    std::vector<std::uint32_t> next(shape.points.size()); // towards the one that names the shell of a point
    std::iota(next.begin(), next.end(), 0);
    const auto find = [&](std::uint32_t point) {
        while (next[point] != point)
            point = next[point] = next[next[point]];
        return point;
    };
    for (const auto& [a, b, c] : shape.triangles) {
        next[find(a)] = find(b);
        next[find(b)] = find(c);
    }
    struct Shell
    {
        Box box;
        double volume = 0;
    };
    std::map<std::uint32_t, Shell> shells;
    for (std::size_t t = 0; t < solids.size(); ++t) {
        solids[t] = find(shape.triangles[t][0]);
        Shell& shell = shells[solids[t]];
        QRTMathVector corners[3];
        for (int i = 0; i < 3; ++i) {
            const QRTMathVectorf& point = shape.points[shape.triangles[t][i]];
            shell.box.Add(point);
            corners[i] = QRTMathVector(point) - QRTMathVector(shape.points.front());
        }
        shell.volume += corners[0] * (corners[1] ^ corners[2]);
    }
    const auto isCavity = [&](const Shell& shell) { return (shell.volume < 0) != shape.isInsideOut; };
    for (const auto& [cavity, inner] : shells) {
        if (!isCavity(inner))
            continue;
        for (const auto& [solid, outer] : shells)
            if (!isCavity(outer) && outer.box.Contains(inner.box))
                next[find(cavity)] = find(solid);
    }
    std::ranges::transform(solids, solids.begin(), find);
    return solids;
}

class RoomCut
{
public:
    RoomCut(const Shape& shape, const QRT4x4Matrix& position, bool isSolid)
        : _shape(shape),
          _position(position),
          _isSolid(shape.isClosed || isSolid),
          _triangles(shape.triangles),
          _sags(shape.sags),
          _solids(FindSolids(shape)),
          _sources(shape.triangles.size()),
          _firstGlass(shape.firstGlass),
          _points(shape.points),
          _curves(shape.curves)
    {
        std::iota(_sources.begin(), _sources.end(), 0);
        for (const Shape::Side& side : shape.sides)
            if (side.curve > Curve::FreeSides)
                _lines.push_back(side);
    }

    /// Where a round face turns away along a seam, a room has one of both sides, or a strip that is too thin to face anywhere.
    void KeepFolds(const CutPlane& seam)
    {
        constexpr double Thin = 1e-4; // in sizes of the shape
        const Level level(seam.plane, _position, _shape.box);
        const double widest = Thin * QRTMathVector(_shape.box.high - _shape.box.low).Length();
        const auto isIn = [&](std::uint32_t point) {
            return std::abs(level.GetHeight(_shape.points[point])) <= widest;
        };
        for (Shape::Side side : _shape.sides) {
            if (side.curve != Curve::Silhouette || !isIn(side.from) || !isIn(side.to))
                continue;
            const auto [first, second] = side.triangles;
            Curve& fold = _curves.emplace_back(_shape.curves[Curve::Silhouette]);
            fold.kind = Curve::Fold;
            fold.normals = {_shape.normals[first], _shape.normals[second] * (side.isTwisted ? -1.f : 1.f)};
            side.curve = static_cast<std::uint32_t>(_curves.size() - 1);
            _lines.push_back(side);
        }
    }

    void Cut(const CutPlane& cut)
    {
        const Level level(cut.plane, _position, _shape.box);
        if (level.KeepsAll())
            return;
        constexpr double Gone = -1;
        _heights.assign(_points.size(), Gone);
        bool isCut = false;
        const auto measure = [&](std::uint32_t point) {
            if (_heights[point] == Gone)
                _heights[point] = level.GetHeight(_points[point]);
            isCut |= _heights[point] < 0;
        };
        for (const Shape::Triangle& triangle : _triangles)
            std::ranges::for_each(triangle, measure);
        for (const Shape::Side& side : _lines) {
            measure(side.from);
            measure(side.to);
        }
        if (!isCut) // a face that lies in the plane stays as it is
            return;
        CutLines(level, _isSolid && !cut.isSeam);
        std::map<std::uint32_t, CutFace> faces; // of solids
        const auto getFace = [&](std::uint32_t solid) -> CutFace& {
            return faces.try_emplace(solid, CutFace{level, &cut, solid}).first->second;
        };
        CutTriangles(level, getFace);
        for (CutFace& other : _faces)
            CutOther(other, getFace(other.solid));
        for (auto& [solid, face] : faces) {
            if (IsClosed(face) && !_shape.isClosed)
                CloseGaps(face.border);
            if (!face.border.empty())
                _faces.push_back(std::move(face));
        }
    }

    Shape Make(std::vector<CutContours>* contours) const
    {
        ShapeBuilder builder(_curves);
        const auto add = [&](std::uint32_t number) { return builder.AddPoint(_points[number]); };
        std::vector<KnownTriangle> known;
        known.reserve(_triangles.size());
        for (std::uint32_t t = 0; t < _triangles.size(); ++t) {
            const auto [a, b, c] = _triangles[t];
            const Shape::Triangle triangle{add(a), add(b), add(c)};
            if (t == 0 || _sources[t] != _sources[t - 1])
                BeginTriangle(t, builder);
            builder.AddTriangle(triangle[0], triangle[1], triangle[2]);
            known.emplace_back(triangle, _sags[t]);
        }
        builder.EndPieces();
        for (const Shape::Side& side : _lines)
            builder.AddSegment(add(side.from), add(side.to), side.curve);
        const QRTGraphicAttributeSet& look = _shape.curves[Curve::FreeSides].look;
        const std::uint32_t curves[] = {builder.AddCurve(look, Curve::CutBorder), 0,
                                        builder.AddCurve(look, Curve::Seam)};
        const bool isGlass = IsMostlyGlass();
        for (const CutFace& face : _faces) {
            builder.BeginPlane(isGlass);
            for (const auto& [from, to, line] : face.border)
                if (line == CutFace::Seam || (line == CutFace::Outline && IsClosed(face))) // all others are free sides
                    builder.AddSegment(builder.AddPoint(from), builder.AddPoint(to), curves[line]);
            if (IsClosed(face))
                Fill(face, curves[CutFace::Seam], builder, face.cut->isSeam ? nullptr : contours);
        }
        if (_shape.hasPicture)
            builder.ShowPicture(_shape.hasClearPixels);
        Shape rest = builder.Finish();
        KeepSags(known, rest);
        return rest;
    }

private:
    using KnownTriangle = std::pair<Shape::Triangle, Shape::Sag>;

    /// A piece of a facet is smaller, but its surface lies as far from it.
    static void KeepSags(std::vector<KnownTriangle>& known, Shape& rest)
    {
        std::ranges::sort(known, {}, &KnownTriangle::first);
        rest.largestSag = 0;
        for (std::size_t t = 0; t < rest.triangles.size(); ++t) {
            const auto own = std::ranges::lower_bound(known, rest.triangles[t], {}, &KnownTriangle::first);
            if (own != known.end() && own->first == rest.triangles[t])
                rest.sags[t] = own->second;
            rest.largestSag = std::max(rest.largestSag, rest.sags[t].GetLargest());
        }
    }

    /// A cut next to a corner leaves a piece that is too thin to have a direction: it takes that of the others.
    void BeginTriangle(std::uint32_t first, ShapeBuilder& builder) const
    {
        const std::uint32_t source = _sources[first];
        const bool hasPieces = first + 1 < _sources.size() && _sources[first + 1] == source;
        if (hasPieces && _shape.normals[source] != QRTMathVectorf())
            builder.BeginPlane(first >= _firstGlass);
        else
            builder.BeginFace(first >= _firstGlass);
    }

    bool IsClosed(const CutFace& face) const { return _isSolid && face.solid != None; }

    /// By its surface: a block of glass may have opaque bores.
    bool IsMostlyGlass() const
    {
        double balance = 0;
        for (std::uint32_t t = 0; t < _shape.triangles.size(); ++t) {
            const auto [a, b, c] = _shape.triangles[t];
            const QRTMathVectorf& origin = _shape.points[a];
            const double size = ((_shape.points[b] - origin) ^ (_shape.points[c] - origin)).Length();
            if (_shape.isClosed || !_shape.facets[t].isSkin)
                balance += t >= _shape.firstGlass ? size : -size;
        }
        return balance > 0;
    }

    std::uint32_t AddPoint(std::uint32_t point, std::uint32_t kept, const Level& level)
    {
        if (_heights[point] >= 0)
            return point;
        const auto [known, isNew] = _cutPoints.try_emplace({point, kept}, static_cast<std::uint32_t>(_points.size()));
        if (isNew)
            _points.push_back(level.Cut(_points[point], _points[kept]));
        return known->second;
    }

    /// One that lies in the plane belongs to the triangles beside it, and goes with the last of them. Without any it stays.
    bool Keeps(Shape::Side& side, const Level& level) const
    {
        if (_heights[side.from] > 0 || _heights[side.to] > 0)
            return true;
        if (_heights[side.from] < 0 || _heights[side.to] < 0 || side.triangles[0] == None)
            return _heights[side.from] == 0 && _heights[side.to] == 0;
        const auto isGone = [&](std::uint32_t t) {
            return t == None || std::ranges::none_of(_shape.triangles[t],
                                                     [&](std::uint32_t p) { return level.Keeps(_shape.points[p]); });
        };
        std::ranges::fill(std::ranges::remove_if(side.triangles, isGone), None);
        return side.triangles[0] != None;
    }

    /// An edge that lies in the cut is a border of that, in its own look.
    std::uint32_t GetCutBorder(std::uint32_t curve)
    {
        if (_curves[curve].kind != Curve::Usual)
            return curve;
        const auto [known, isNew] = _cutBorders.try_emplace(curve, static_cast<std::uint32_t>(_curves.size()));
        if (isNew)
            _curves.emplace_back(_curves[curve]).kind = Curve::CutBorder;
        return known->second;
    }

    void CutLines(const Level& level, bool areBorders)
    {
        std::vector<Shape::Side> rest;
        for (Shape::Side& side : _lines) {
            if (!Keeps(side, level))
                continue;
            const std::uint32_t from = side.from, to = side.to;
            side.from = AddPoint(from, to, level);
            side.to = AddPoint(to, from, level);
            if (areBorders && _heights[from] == 0 && _heights[to] == 0)
                side.curve = GetCutBorder(side.curve);
            rest.push_back(side);
        }
        _lines = std::move(rest);
    }

    template <class GetFace>
    void CutTriangles(const Level& level, GetFace getFace)
    {
        std::vector<Shape::Triangle> rest;
        std::vector<Shape::Sag> sags;
        std::vector<std::uint32_t> solids, sources;
        std::uint32_t opaqueCount = 0;
        for (std::uint32_t t = 0; t < _triangles.size(); ++t) {
            const Shape::Triangle& triangle = _triangles[t];
            std::uint32_t kept[4], count = 0, leaves = None, enters = None;
            for (int i = 0; i < 3; ++i) {
                const std::uint32_t from = triangle[i], to = triangle[(i + 1) % 3];
                const bool isKept = _heights[from] > 0, isNextKept = _heights[to] > 0;
                if (isKept)
                    kept[count++] = from;
                if (isKept && !isNextKept)
                    leaves = kept[count++] = AddPoint(to, from, level);
                else if (!isKept && isNextKept)
                    enters = kept[count++] = AddPoint(from, to, level);
            }
            for (std::uint32_t i = 2; i < count; ++i)
                rest.push_back({kept[0], kept[i - 1], kept[i]});
            sags.resize(rest.size(), _sags[t]);
            solids.resize(rest.size(), _solids[t]);
            sources.resize(rest.size(), _sources[t]);
            if (t < _firstGlass)
                opaqueCount = static_cast<std::uint32_t>(rest.size());
            if (leaves != enters) {
                CutFace& face = getFace(_solids[t]);
                face.border.push_back(
                    {_points[enters], _points[leaves], face.cut->isSeam ? CutFace::Seam : CutFace::Outline});
            }
        }
        _triangles = std::move(rest);
        _sags = std::move(sags);
        _solids = std::move(solids);
        _sources = std::move(sources);
        _firstGlass = opaqueCount;
        _cutPoints.clear();
    }

    using Contours = QRTInternal::Contours;

    /// Round the solid of a face, which lies on their left.
    Contours FindContours(std::span<const CutFace::Side> border, float widestGap) const
    {
        QRTInternal::ContourMaker maker;
        for (const CutFace::Side& side : border) {
            const QRTMathPointf from(side.from.Data()), to(side.to.Data());
            _shape.isInsideOut ? maker.Add(to, from) : maker.Add(from, to);
        }
        Contours contours;
        maker.Make(contours, widestGap);
        return contours;
    }

    /// Faces that were tessellated apart miss each other by up to their sags, so the border has gaps.
    void CloseGaps(std::vector<CutFace::Side>& border) const
    {
        const auto getLine = [](const QRTMathVectorf& a, const QRTMathVectorf& b) {
            using Place = std::array<float, 3>;
            return std::minmax({Place{a.x, a.y, a.z}, Place{b.x, b.y, b.z}});
        };
        std::set<std::pair<std::array<float, 3>, std::array<float, 3>>> known;
        for (const CutFace::Side& side : border)
            known.insert(getLine(side.from, side.to));
        const CutFace::Line shown = border.empty() ? CutFace::Outline : border.front().line;
        FindContours(border, QRTInternal::ContourMaker::Gap)
            .closed.ForEach([&](std::span<const QRTMathPointf> contour) {
                for (std::size_t i = 0; i < contour.size(); ++i) {
                    const QRTMathVectorf from(contour[i].Data()), to(contour[(i + 1) % contour.size()].Data());
                    if (!known.contains(getLine(from, to)))
                        border.push_back({_shape.isInsideOut ? to : from, _shape.isInsideOut ? from : to, shown});
                }
            });
    }

    /// What shows where two cut faces meet.
    CutFace::Line GetLine(const CutFace& face, const CutFace& other, const QRTMathVectorf& from,
                          const QRTMathVectorf& to) const
    {
        if (!face.cut->isSeam && !other.cut->isSeam)
            return QRTMathVector(face.cut->plane.GetNormal()) * QRTMathVector(other.cut->plane.GetNormal()) > SmoothTurn
                       ? CutFace::Smooth
                       : CutFace::Outline;
        const auto isOn = [&](const std::array<QRTMathPoint, 2>& line, const QRTMathVectorf& point) {
            constexpr double Near = 1e-5;
            const QRTMathVector along = line[1] - line[0];
            const QRTMathPointf placed = _position * QRTMathPointf(point.x, point.y, point.z);
            const QRTMathVector way = QRTMathPoint(placed) - line[0];
            const double size = QRTMathVector(placed.x, placed.y, placed.z).Length() + way.Length();
            return (way ^ along).Length() <= Near * size * along.Length();
        };
        const CutPlane& seam = face.cut->isSeam ? *face.cut : *other.cut;
        return std::ranges::any_of(seam.corners, [&](const auto& line) { return isOn(line, from) && isOn(line, to); })
                   ? CutFace::Outline
                   : CutFace::Seam;
    }

    /// Where the part itself has a face in a cut, that goes on beyond the corner, and no line shows there. Where it has one in a
    /// seam it ends there, and has a border.
    std::vector<CutFace::Side> GetLines(const CutFace& face, const CutFace& other, const QRTMathVectorf& from,
                                        const QRTMathVectorf& to) const
    {
        const CutFace::Line line = GetLine(face, other, from, to);
        const bool areSeams = face.cut->isSeam && other.cut->isSeam, isAnySeam = face.cut->isSeam || other.cut->isSeam;
        if (!isAnySeam || (line == CutFace::Seam && areSeams))
            return {{from, to, line}};
        const CutFace::Line inFlat = line == CutFace::Seam ? CutFace::Outline : CutFace::Seam;
        const QRTMathVector start(from), way = QRTMathVector(to) - start;
        std::vector<std::pair<double, double>> flat;
        for (const CutFace* const cut : {&face, &other})
            if (areSeams || cut->cut->isSeam == (line == CutFace::Seam))
                FindFacesAlong(cut->level, start, way, flat);
        std::ranges::sort(flat);

        constexpr double Hair = 1e-5;
        std::vector<CutFace::Side> sides;
        double last = 0;
        const auto goOn = [&](double place, CutFace::Line shown) {
            if (place > last)
                sides.push_back({sides.empty() ? from : sides.back().to,
                                 place > 1 - Hair ? to : QRTMathVectorf(start + way * place), shown});
            last = place > 1 - Hair ? 1 : std::max(place, last);
        };
        for (const auto& [begin, end] : flat) {
            if (begin > last + Hair)
                goOn(begin, line);
            goOn(end, inFlat);
        }
        goOn(1, line);
        return sides;
    }

    /// Adds which parts of a way in a plane run over faces that lie there, too.
    void FindFacesAlong(const Level& level, const QRTMathVector& from, const QRTMathVector& way,
                        std::vector<std::pair<double, double>>& parts) const
    {
        for (const Shape::Triangle& triangle : _shape.triangles) {
            if (std::ranges::any_of(triangle, [&](std::uint32_t p) { return level.GetHeight(_shape.points[p]) != 0; }))
                continue;
            const auto get = [&](int corner) { return QRTMathVector(_shape.points[triangle[corner % 3]]); };
            const double turn = ((get(1) - get(0)) ^ (get(2) - get(0))) * level.GetNormal() < 0 ? -1 : 1;
            double begin = 0, end = 1;
            for (int i = 0; i < 3; ++i) {
                const QRTMathVector inwards = (level.GetNormal() ^ (get(i + 1) - get(i))) * turn;
                const double inside = inwards * (from - get(i)), slope = inwards * way;
                if (slope > 0)
                    begin = std::max(begin, -inside / slope);
                else if (slope < 0)
                    end = std::min(end, -inside / slope);
                else if (inside < 0)
                    end = 0;
            }
            if (begin < end)
                parts.emplace_back(begin, end);
        }
    }

    /// Between the places where its border leaves what is kept, and comes back, the other face gets a new side.
    void CutOther(CutFace& other, CutFace& face) const
    {
        struct Crossing
        {
            QRTMathVectorf point;
            bool leaves;
            double place;
        };
        const QRTMathVector along =
            (other.level.GetNormal() ^ face.level.GetNormal()) * (_shape.isInsideOut ? -1. : 1.);
        std::vector<Crossing> crossings;
        std::vector<CutFace::Side> rest;
        for (const CutFace::Side& side : other.border) {
            const bool isKept = face.level.Keeps(side.from), isNextKept = face.level.Keeps(side.to);
            if (!isKept && !isNextKept)
                continue;
            CutFace::Side& stays = rest.emplace_back(side);
            if (isKept == isNextKept)
                continue;
            QRTMathVectorf& end = isKept ? stays.to : stays.from;
            end = face.level.Cut(end, isKept ? side.from : side.to);
            crossings.push_back({end, isKept, QRTMathVector(end) * along});
        }
        std::ranges::stable_sort(crossings, {}, &Crossing::place);
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            if (!crossings[i].leaves) // the border may only touch the plane there
                std::swap(crossings[i], crossings[i + 1]);
            const QRTMathVectorf &from = crossings[i].point, &to = crossings[i + 1].point;
            if (from == to)
                continue;
            for (const auto& [start, end, line] : GetLines(face, other, from, to)) {
                rest.push_back({start, end, line});
                face.border.push_back({end, start, line});
            }
        }
        other.border = std::move(rest);
    }

    /// Points that lie next to the plane may turn a thin triangle aside: between two of the face there is no line.
    void Fill(const CutFace& face, std::uint32_t seam, ShapeBuilder& builder, std::vector<CutContours>* contours) const
    {
        using Ends = std::pair<std::uint32_t, std::uint32_t>;
        std::set<Ends> border;
        for (const CutFace::Side& side : face.border)
            border.insert(std::minmax({builder.AddPoint(side.from), builder.AddPoint(side.to)}));
        std::vector<std::uint32_t> numbers;
        std::vector<std::int32_t> sizes;
        FindContours(face.border, 0).closed.ForEach([&](std::span<const QRTMathPointf> contour) {
            for (const QRTMathPointf& point : contour)
                numbers.push_back(builder.AddPoint(QRTMathVectorf(point.Data())));
            sizes.push_back(static_cast<std::int32_t>(contour.size()));
        });
        if (contours && !numbers.empty()) {
            CutContours& all = contours->emplace_back(CutContours{face.cut->plane, sizes, {}});
            for (const std::uint32_t number : numbers)
                all.points.push_back(builder.GetPoint(number));
        }

        const QRTMathPlane plane(QRTMathPoint(), face.level.GetNormal() * -1.); // seen from outside
        std::vector<float> flat;
        for (const std::uint32_t number : numbers) {
            double u = 0, v = 0;
            const QRTMathVectorf& point = builder.GetPoint(number);
            plane.Project(QRTMathPoint(point.x, point.y, point.z), u, v);
            flat.insert(flat.end(), {static_cast<float>(u), static_cast<float>(v)});
        }
        const QRTInternal::TriangulatedContours filled = QRTInternal::FillContours(
            flat.data(), static_cast<int>(sizes.size()), sizes.data(), QRTInternal::FillRule::Positive);
        for (std::size_t i = 0; i < filled.newPoints.size(); i += 2) { // where contours cross
            const QRTMathVector height =
                plane.GetNormal() * (QRTMathVector(face.border.front().from) * plane.GetNormal());
            numbers.push_back(
                builder.AddPoint(QRTMathVectorf(plane.GetFirstDirection() * filled.newPoints[i] +
                                                plane.GetSecondDirection() * filled.newPoints[i + 1] + height)));
        }
        flat.insert(flat.end(), filled.newPoints.begin(), filled.newPoints.end());
        std::map<Ends, int> uses; // of sides
        for (std::size_t i = 0; i + 2 < filled.vertices.size(); i += 3) {
            std::int32_t corners[3] = {filled.vertices[i], filled.vertices[i + 1], filled.vertices[i + 2]};
            const auto get = [&](int k) {
                const float* const p = flat.data() + 2 * (corners[k] - 1);
                return QRTMathVector2D(p[0], p[1]);
            };
            const bool isTurned = ((get(1) - get(0)) ^ (get(2) - get(0))) < 0;
            if (isTurned != _shape.isInsideOut)
                std::swap(corners[1], corners[2]);
            const auto getNumber = [&](int k) { return numbers[corners[k % 3] - 1]; };
            builder.AddTriangle(getNumber(0), getNumber(1), getNumber(2));
            for (int k = 0; k < 3; ++k)
                ++uses[std::minmax({getNumber(k), getNumber(k + 1)})];
        }
        for (const auto& [side, count] : uses)
            if (count > 1 && !border.contains(side))
                builder.AddSegment(side.first, side.second, seam);
    }

    const Shape& _shape;
    const QRT4x4Matrix& _position;
    const bool _isSolid; // though its faces may have gaps between them
    std::vector<Shape::Triangle> _triangles;
    std::vector<Shape::Sag> _sags;       // of these
    std::vector<std::uint32_t> _solids;  // of these
    std::vector<std::uint32_t> _sources; // the triangles of the shape of which these are pieces
    std::uint32_t _firstGlass;           // of these
    std::vector<QRTMathVectorf> _points;
    std::vector<Curve> _curves;
    std::map<std::uint32_t, std::uint32_t> _cutBorders; // of curves whose edges lie in a cut
    std::vector<Shape::Side> _lines;                    // that are always drawn, or in a seam
    std::vector<CutFace> _faces;
    // While a plane cuts
    std::vector<double> _heights;
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> _cutPoints; // by a point and its kept neighbour
};

} // namespace

Shape Cut(const Shape& shape, const QRT4x4Matrix& position, const Room& room, bool isSolid,
          std::vector<CutContours>* contours)
{
    RoomCut rest(shape, position, isSolid);
    for (const CutPlane& cut : room)
        if (cut.isSeam)
            rest.KeepFolds(cut);
    for (const bool areSeams : {false, true}) // nothing that shows may run along a seam
        for (const CutPlane& cut : room)
            if (cut.isSeam == areSeams)
                rest.Cut(cut);
    return rest.Make(contours);
}

} // namespace HiddenLines
