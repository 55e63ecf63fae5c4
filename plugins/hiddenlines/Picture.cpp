#include "Picture.h"

#include "FaceGrid.h"
#include "Parallel.h"

#include <cmath>
#include <optional>
#include <ranges>

namespace HiddenLines {
namespace {

constexpr double ShortestShare = 1.0 / 20000; // of the picture's diagonal

/// A matrix in double precision: scenes may lie far from their origin.
class Placement
{
public:
    Placement(const QRT4x4Matrix& first, const QRT4x4Matrix& next)
    {
        const float *const a = first.GetMatrix(), *const b = next.GetMatrix();
        for (int row = 0; row < 4; ++row)
            for (int i = 0; i < 3; ++i) {
                _rows[row][i] = row == 3 ? b[12 + i] : 0;
                for (int k = 0; k < 3; ++k)
                    _rows[row][i] += double{a[4 * row + k]} * b[4 * k + i];
            }
    }
    QRTMathVector operator()(const QRTMathVectorf& p) const
    {
        return _rows[0] * p.x + _rows[1] * p.y + _rows[2] * p.z + _rows[3];
    }
    bool IsMirror() const { return (_rows[0] ^ _rows[1]) * _rows[2] < 0; }

private:
    QRTMathVector _rows[4];
};

/// Whether one sees the outer side of a closed body's triangle, or else the side that its normal names.
struct Facing
{
    bool isFront : 1, isEdgewise : 1; // triangles that are seen right from the edge are no fronts
};

/// A part before the camera.
struct View
{
    const Shape* shape = nullptr;
    std::array<QRTMathVectorf, 8> box;
    double scaling = 1;
    bool isTurned = false;  // normals point into the body
    bool isCovered = false; // whole: it takes no further part
    std::vector<QRTMathVectorf> points;
    std::vector<Facing> facings; // of the triangles
};

/// What points take up of the picture, and of the depth.
struct Extent
{
    int left = std::numeric_limits<int>::max(), right = 0, bottom = left, top = 0; // cells
    float nearest = std::numeric_limits<float>::infinity(), farthest = -nearest;
};

/// A stretch of a side that is seen from end to end, or not at all.
struct Piece
{
    std::uint32_t side;
    bool isHidden;
    double begin, end, length; // the last one on the picture
};

/// Some triangles, or sides, of one part.
struct Task
{
    std::uint32_t part, begin, end;
};

template <class Parts, class GetCount>
std::vector<Task> Divide(const std::vector<View>& views, const Parts& parts, GetCount getCount)
{
    constexpr std::size_t Most = 16384;
    std::vector<Task> tasks;
    for (const std::uint32_t part : parts)
        for (std::size_t begin = 0, count = views[part].isCovered ? 0 : getCount(*views[part].shape); begin < count;
             begin += Most)
            tasks.push_back(
                {part, static_cast<std::uint32_t>(begin), static_cast<std::uint32_t>(std::min(count, begin + Most))});
    return tasks;
}

std::size_t CountTriangles(const Shape& shape)
{
    return shape.triangles.size();
}

class Picture
{
public:
    Picture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera, bool isPerspective, bool withHidden);
    std::vector<std::vector<Run>> Draw() const;

private:
    auto GetAll() const { return std::views::iota(0u, static_cast<std::uint32_t>(_views.size())); }
    Cells MakeCells() const;
    void Prepare(std::span<const std::uint32_t> parts, const QRT4x4Matrix& sceneToCamera);
    std::optional<Extent> Measure(std::span<const QRTMathVectorf> points) const; ///< nothing: some lie behind the eye
    bool IsCovered(const View& view) const;
    Facing GetFacing(const View& view, std::uint32_t triangle) const;
    void Cover(const View& view);
    std::vector<Face> GetFaces() const;
    void AddFaces(const Task& task, std::vector<Face>& faces) const;
    bool MayBeSeen(const View& view, const Shape::Side& side) const;
    void AddPieces(const Task& task, std::vector<Piece>& pieces) const;
    void DropCovered(std::vector<std::vector<Piece>>& pieces) const;
    std::vector<Run> Chain(std::uint32_t part, std::span<const Piece> pieces) const;

    const std::span<const Part> _parts;
    const bool _withHidden;
    std::vector<View> _views;
    Projection _projection;
    double _tolerance = 0, _largestSag = 0;
    std::optional<FaceGrid> _grid;
};

Picture::Picture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera, bool isPerspective, bool withHidden)
    : _parts(parts), _withHidden(withHidden), _views(parts.size()), _projection{isPerspective, 0}
{
    ForAllStretches(parts.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const Shape& shape = *parts[i].shape;
            const Placement place(parts[i].position, sceneToCamera);
            View& view = _views[i];
            view.shape = &shape;
            view.scaling = parts[i].position.GetLargestScaling();
            view.isTurned = place.IsMirror() != shape.isInsideOut;
            for (int k = 0; k < 8; ++k)
                view.box[k] =
                    QRTMathVectorf(place({k & 1 ? shape.high.x : shape.low.x, k & 2 ? shape.high.y : shape.low.y,
                                          k & 4 ? shape.high.z : shape.low.z}));
        }
    });
    double largest = 0, deepest = 0;
    for (const View& view : _views) {
        _largestSag = std::max(_largestSag, view.shape->largestSag * view.scaling);
        for (const QRTMathVectorf& corner : view.box) {
            largest = std::max<double>({largest, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
            deepest = std::max<double>(deepest, -corner.z);
        }
    }
    constexpr double NearestShare = 1e-5, RoundingShare = 1e-6;
    _projection.nearDepth = NearestShare * deepest;
    _tolerance = RoundingShare * largest;
    _grid.emplace(MakeCells(), _tolerance);

    // Nearest parts first: they cover others
    std::vector<std::pair<float, std::uint32_t>> depths;
    for (const std::uint32_t i : GetAll())
        depths.emplace_back(-std::ranges::max(_views[i].box, {}, &QRTMathVectorf::z).z, i);
    std::ranges::sort(depths);
    std::vector<std::uint32_t> order;
    for (const auto& [depth, part] : depths)
        order.push_back(part);
    for (std::size_t begin = 0, count = 64; begin < order.size(); begin += count, count *= 2)
        Prepare(std::span(order).subspan(begin, std::min(count, order.size() - begin)), sceneToCamera);
    _grid->SetFaces(GetFaces());
}

void Picture::Prepare(std::span<const std::uint32_t> parts, const QRT4x4Matrix& sceneToCamera)
{
    if (!_withHidden)
        ForAll(parts.size(), [&](std::size_t i) { _views[parts[i]].isCovered = IsCovered(_views[parts[i]]); });
    ForAll(parts.size(), [&](std::size_t i) {
        View& view = _views[parts[i]];
        if (view.isCovered)
            return;
        const Placement place(_parts[parts[i]].position, sceneToCamera);
        view.points.reserve(view.shape->points.size());
        for (const QRTMathVectorf& point : view.shape->points)
            view.points.emplace_back(place(point));
        view.facings.resize(view.shape->triangles.size());
    });
    const std::vector<Task> tasks = Divide(_views, parts, CountTriangles);
    ForAll(tasks.size(), [&](std::size_t i) {
        View& view = _views[tasks[i].part];
        for (std::uint32_t triangle = tasks[i].begin; triangle < tasks[i].end; ++triangle)
            view.facings[triangle] = GetFacing(view, triangle);
    });
    if (_views.size() > 1)
        ForAll(parts.size(), [&](std::size_t i) { Cover(_views[parts[i]]); });
}

Cells Picture::MakeCells() const
{
    constexpr double Infinity = std::numeric_limits<double>::infinity();
    constexpr double Widest = 6; // in perspective
    constexpr double TrianglesAlongCell = 8, MostCells = 2048;
    double triangles = 0;
    std::vector<std::pair<double, double>> ends[4]; // left, bottom, right and top of each part, with its triangles
    for (const View& view : _views) {
        QRTMathVector2D low(Infinity, Infinity), high(-Infinity, -Infinity);
        for (const QRTMathVectorf& corner : view.box) {
            QRTMathVector2D place(corner.x, corner.y);
            if (_projection.isPerspective) {
                const double depth = std::max<double>(-corner.z, _projection.nearDepth);
                place = {std::clamp(corner.x / depth, -Widest, Widest), std::clamp(corner.y / depth, -Widest, Widest)};
            }
            low = {std::min(low.x, place.x), std::min(low.y, place.y)};
            high = {std::max(high.x, place.x), std::max(high.y, place.y)};
        }
        const auto weight = static_cast<double>(view.shape->triangles.size() + 1);
        triangles += weight;
        for (int axis = 0; axis < 2; ++axis) {
            ends[axis].emplace_back(low[axis], weight);
            ends[2 + axis].emplace_back(-high[axis], weight);
        }
    }
    if (_views.empty())
        return {_projection, {}, {}, 1};

    // A few parts far off don't make the cells coarse for all others: the outermost ones go on outwards
    constexpr double FarOff = 0.01;
    const auto getEnd = [&](std::vector<std::pair<double, double>>& list) {
        std::ranges::sort(list);
        double sum = 0;
        for (const auto& [place, weight] : list)
            if ((sum += weight) > FarOff * triangles)
                return place;
        return list.back().first;
    };
    const QRTMathVector2D low(getEnd(ends[0]), getEnd(ends[1])), high(-getEnd(ends[2]), -getEnd(ends[3]));
    return {_projection, low, high,
            static_cast<int>(std::clamp(std::sqrt(triangles) / TrianglesAlongCell, 1.0, MostCells))};
}

std::optional<Extent> Picture::Measure(std::span<const QRTMathVectorf> points) const
{
    const Cells& cells = _grid->GetCells();
    Extent extent;
    for (const QRTMathVectorf& point : points) {
        extent.nearest = std::min(extent.nearest, -point.z);
        extent.farthest = std::max(extent.farthest, -point.z);
        if (_projection.isPerspective && extent.nearest <= _projection.nearDepth)
            return std::nullopt;
        const QRTMathVector2D place = _projection.Project(QRTMathVector(point));
        const int x = cells.Find(place.x, 0), y = cells.Find(place.y, 1);
        extent.left = std::min(extent.left, x);
        extent.right = std::max(extent.right, x);
        extent.bottom = std::min(extent.bottom, y);
        extent.top = std::max(extent.top, y);
    }
    return extent;
}

bool Picture::IsCovered(const View& view) const
{
    const std::optional<Extent> extent = Measure(view.box);
    if (!extent)
        return false;
    for (int y = extent->bottom; y <= extent->top; ++y)
        for (int x = extent->left; x <= extent->right; ++x)
            if (!_grid->IsCovered(x, y, extent->nearest))
                return false;
    return true;
}

Facing Picture::GetFacing(const View& view, std::uint32_t triangle) const
{
    constexpr double None = 1e-6, Little = 2e-4;
    const auto [a, b, c] = view.shape->triangles[triangle];
    const QRTMathVector corner(view.points[a]);
    const QRTMathVector normal = (QRTMathVector(view.points[b]) - corner) ^ (QRTMathVector(view.points[c]) - corner);
    const double facing = _projection.GetFacing(normal, corner);
    const double most = normal.Length() * (_projection.isPerspective ? corner.Length() : 1);
    return {(view.isTurned ? -facing : facing) > None * most, std::abs(facing) <= Little * most};
}

/// A cell that the outline of a solid doesn't touch is covered whole, or not at all. What lies behind the whole solid is
/// hidden there.
void Picture::Cover(const View& view)
{
    const Shape& shape = *view.shape;
    const Cells& cells = _grid->GetCells();
    const std::optional<Extent> extent = shape.isClosed && !view.isCovered ? Measure(view.points) : std::nullopt;
    if (!extent || extent->right - extent->left < 2 || extent->top - extent->bottom < 2)
        return;
    const std::size_t width = extent->right - extent->left + 1;
    std::vector<bool> isTouched(width * (extent->top - extent->bottom + 1));
    const auto getPlace = [&](int x, int y) { return (y - extent->bottom) * width + (x - extent->left); };
    const auto touch = [&](int x, int y, auto...) {
        if (extent->left <= x && x <= extent->right && extent->bottom <= y && y <= extent->top)
            isTouched[getPlace(x, y)] = true;
    };
    const auto getCorners = [&](std::uint32_t triangle) {
        const auto [a, b, c] = shape.triangles[triangle];
        return Corners{view.points[a], view.points[b], view.points[c]};
    };
    for (const Shape::Side& side : shape.sides)
        if (side.triangles[1] != None &&
            view.facings[side.triangles[0]].isFront != view.facings[side.triangles[1]].isFront)
            cells.ForEachAlong(_projection.Project(QRTMathVector(view.points[side.from])),
                               _projection.Project(QRTMathVector(view.points[side.to])), touch);
    for (std::uint32_t i = 0; i < shape.triangles.size(); ++i)
        if (view.facings[i].isEdgewise)
            cells.ForEachBelow(getCorners(i), touch);

    constexpr float Slanting = 10; // tolerances count along the normal
    const auto depth = static_cast<float>(extent->farthest + Slanting * (_tolerance + 2 * _largestSag));
    for (std::uint32_t i = 0; i < shape.triangles.size(); ++i)
        if (view.facings[i].isFront)
            cells.ForEachMiddle(getCorners(i), [&](int x, int y) {
                if (!isTouched[getPlace(x, y)])
                    _grid->Cover(x, y, depth);
            });
}

// --- Faces -----------------------------------------------------------------------------------------------------------

std::vector<Face> Picture::GetFaces() const
{
    const std::vector<Task> tasks = Divide(_views, GetAll(), CountTriangles);
    std::vector<std::vector<Face>> found(tasks.size());
    ForAll(tasks.size(), [&](std::size_t i) { AddFaces(tasks[i], found[i]); });
    std::vector<std::size_t> starts{0};
    for (const std::vector<Face>& faces : found)
        starts.push_back(starts.back() + faces.size());
    std::vector<Face> faces(starts.back());
    ForAll(tasks.size(), [&](std::size_t i) {
        std::ranges::copy(found[i], faces.begin() + static_cast<std::ptrdiff_t>(starts[i]));
        found[i] = {};
    });
    return faces;
}

void Picture::AddFaces(const Task& task, std::vector<Face>& faces) const
{
    const View& view = _views[task.part];
    const Shape& shape = *view.shape;
    const float nearest = -static_cast<float>(_projection.nearDepth);
    for (std::uint32_t i = task.begin; i < task.end; ++i) {
        if (shape.isClosed && !view.facings[i].isFront)
            continue;
        const auto [a, b, c] = shape.triangles[i];
        Face face{{view.points[a], view.points[b], view.points[c]},
                  static_cast<float>(shape.sags[i] * view.scaling),
                  task.part};
        if (!_projection.isPerspective ||
            std::max({face.corners[0].z, face.corners[1].z, face.corners[2].z}) <= nearest) {
            if (!_grid->IsCovered(face.corners))
                faces.push_back(face);
            continue;
        }
        // What lies behind the eye is cut off
        std::vector<QRTMathVectorf> kept;
        for (int k = 0; k < 3; ++k) {
            const QRTMathVectorf &from = face.corners[k], &to = face.corners[(k + 1) % 3];
            if (from.z <= nearest)
                kept.push_back(from);
            if ((from.z <= nearest) != (to.z <= nearest)) {
                kept.push_back(from + (to - from) * ((nearest - from.z) / (to.z - from.z)));
                kept.back().z = nearest;
            }
        }
        for (std::size_t k = 2; k < kept.size(); ++k)
            faces.push_back({{kept[0], kept[k - 1], kept[k]}, face.sag, face.part});
    }
}

// --- Lines -----------------------------------------------------------------------------------------------------------

/// Silhouettes lie where the surface turns away, and closed bodies hide the lines between backs.
bool Picture::MayBeSeen(const View& view, const Shape::Side& side) const
{
    const auto [first, second] = side.triangles;
    if (second == None)
        return true;
    const bool isFirst = view.facings[first].isFront, isSecond = view.facings[second].isFront;
    if (side.curve == Curve::Silhouette)
        return isFirst != (isSecond != side.isTwisted);
    return _withHidden || !view.shape->isClosed || isFirst || isSecond;
}

void Picture::AddPieces(const Task& task, std::vector<Piece>& pieces) const
{
    const View& view = _views[task.part];
    const double shortest = ShortestShare * _grid->GetCells().GetDiagonal();
    std::vector<Interval> hidden;
    for (std::uint32_t i = task.begin; i < task.end; ++i) {
        const Shape::Side& side = view.shape->sides[i];
        if (!MayBeSeen(view, side))
            continue;
        const QRTMathVector from(view.points[side.from]), to(view.points[side.to]);
        Interval drawn{0, 1};
        if (_projection.isPerspective) {
            const double start = -from.z - _projection.nearDepth, end = -to.z - _projection.nearDepth;
            if (start < 0 && end < 0)
                continue;
            if (start < 0)
                drawn.begin = start / (start - end);
            else if (end < 0)
                drawn.end = start / (start - end);
        }
        const auto getPoint = [&](double place) { return place == 1 ? to : from + (to - from) * place; };
        const Stretch stretch{getPoint(drawn.begin), getPoint(drawn.end), view.shape->GetSag(side) * view.scaling,
                              task.part};
        hidden.clear();
        _grid->FindHidden(stretch, hidden);
        std::ranges::sort(hidden, {}, &Interval::begin);

        const auto getLength = [&](double begin, double end) {
            const QRTMathVector way = stretch.to - stretch.from;
            return (_projection.Project(stretch.from + way * end) - _projection.Project(stretch.from + way * begin))
                .Length();
        };
        const auto add = [&](double begin, double end, bool isHidden) {
            if (begin >= end || (isHidden && !_withHidden))
                return;
            const double size = drawn.end - drawn.begin;
            pieces.push_back({i, isHidden, begin == 0 ? drawn.begin : drawn.begin + begin * size,
                              end == 1 ? drawn.end : drawn.begin + end * size, getLength(begin, end)});
        };
        // Neither gaps nor cover of next to no length count, but at the ends, where other pieces go on
        constexpr double End = 1e-6;
        double seenFrom = 0;
        for (std::size_t k = 0; k < hidden.size();) {
            double begin = hidden[k].begin < End ? 0 : hidden[k].begin, end = hidden[k].end;
            for (++k; k < hidden.size() && (hidden[k].begin <= end || getLength(end, hidden[k].begin) < shortest); ++k)
                end = std::max(end, hidden[k].end);
            if (end > 1 - End)
                end = 1;
            if (begin > 0 && end < 1 && getLength(begin, end) < shortest)
                continue;
            add(seenFrom, begin, false);
            add(begin, end, true);
            seenFrom = end;
        }
        add(seenFrom, 1, false);
    }
}

/// Of a hidden piece only that is drawn which no other line covers on the picture: dashes upon dashes make a full line.
void Picture::DropCovered(std::vector<std::vector<Piece>>& pieces) const
{
    struct Stroke
    {
        QRTMathVector from, to; // in camera space
        QRTMathVector2D start, way;
        Piece* piece;
        std::uint32_t part;
    };
    const Cells& cells = _grid->GetCells();
    const double shortest = ShortestShare * cells.GetDiagonal();
    std::vector<Stroke> strokes; // earlier ones cover later ones
    std::size_t seen = 0;
    for (const bool isHidden : {false, true}) {
        seen = strokes.size();
        for (const std::uint32_t part : GetAll())
            for (Piece& piece : pieces[part]) {
                if (piece.isHidden != isHidden)
                    continue;
                const Shape::Side& side = _views[part].shape->sides[piece.side];
                const QRTMathVector from(_views[part].points[side.from]), to(_views[part].points[side.to]);
                const QRTMathVector begin = from + (to - from) * piece.begin, end = from + (to - from) * piece.end;
                const QRTMathVector2D start = _projection.Project(begin);
                strokes.push_back({begin, end, start, _projection.Project(end) - start, &piece, part});
            }
    }

    std::vector<std::vector<std::uint32_t>> below(cells.GetCount());
    for (std::uint32_t i = 0; i < strokes.size(); ++i)
        for (const double shift : {-shortest, shortest}) { // lines along the border of cells lie in both
            const QRTMathVector2D start = strokes[i].start + QRTMathVector2D(shift, shift);
            cells.ForEachAlong(start, start + strokes[i].way, [&](int x, int y, double, double) {
                std::vector<std::uint32_t>& list = below[cells.GetNumber(x, y)];
                if (list.empty() || list.back() != i)
                    list.push_back(i);
            });
        }

    std::vector<std::vector<Piece>> rests(strokes.size() - seen);
    ForAllStretches(rests.size(), [&](std::size_t first, std::size_t last) {
        std::vector<Interval> covered;
        for (std::size_t i = first; i < last; ++i) {
            const Stroke& stroke = strokes[seen + i];
            const double length = stroke.way.Length();
            if (length <= shortest)
                continue;
            covered.clear();
            cells.ForEachAlong(stroke.start, stroke.start + stroke.way, [&](int x, int y, double, double) {
                for (const std::uint32_t k : below[cells.GetNumber(x, y)]) {
                    if (k >= seen + i)
                        break;
                    const QRTMathVector2D toStart = strokes[k].start - stroke.start, toEnd = toStart + strokes[k].way;
                    double begin = toStart * stroke.way / (length * length),
                           end = toEnd * stroke.way / (length * length);
                    double atBegin = (stroke.way ^ toStart) / length, atEnd = (stroke.way ^ toEnd) / length;
                    if (begin > end) {
                        std::swap(begin, end);
                        std::swap(atBegin, atEnd);
                    }
                    const Interval both{std::max(begin, 0.0), std::min(end, 1.0)};
                    if ((both.end - both.begin) * length <= shortest)
                        continue;
                    const auto getDistance = [&](double place) {
                        return std::abs(atBegin + (atEnd - atBegin) * (place - begin) / (end - begin));
                    };
                    if (std::max(getDistance(both.begin), getDistance(both.end)) < shortest)
                        covered.push_back(both);
                }
            });
            std::ranges::sort(covered, {}, &Interval::begin);
            const auto add = [&](double begin, double end) {
                if ((end - begin) * length <= shortest)
                    return;
                const Piece& piece = *stroke.piece;
                const auto getPlace = [&](double place) {
                    return place == 0   ? piece.begin
                           : place == 1 ? piece.end
                                        : piece.begin + (piece.end - piece.begin) *
                                                            _projection.GetPlaceInSpace(stroke.from, stroke.to, place);
                };
                rests[i].push_back({piece.side, true, getPlace(begin), getPlace(end), (end - begin) * length});
            };
            double open = 0;
            for (const Interval& interval : covered) {
                add(open, interval.begin);
                open = std::max(open, interval.end);
            }
            add(open, 1);
        }
    });
    std::vector<std::uint32_t> parts;
    for (std::size_t i = seen; i < strokes.size(); ++i)
        parts.push_back(strokes[i].part);
    for (std::vector<Piece>& ofPart : pieces)
        std::erase_if(ofPart, [](const Piece& piece) { return piece.isHidden; });
    for (std::size_t i = 0; i < rests.size(); ++i)
        pieces[parts[i]].insert(pieces[parts[i]].end(), rests[i].begin(), rests[i].end());
}

std::vector<Run> Picture::Chain(std::uint32_t part, std::span<const Piece> pieces) const
{
    const Shape& shape = *_parts[part].shape;
    const double shortest = ShortestShare * _grid->GetCells().GetDiagonal();

    // Two ends of the same kind at one point belong together
    struct End
    {
        std::uint32_t point, curve;
        bool isHidden;
        std::uint32_t number; // twice the piece's, and 1 more for its far end
        auto GetKind() const { return std::tuple(point, curve, isHidden); }
    };
    std::vector<End> ends;
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        const Shape::Side& side = shape.sides[pieces[i].side];
        if (pieces[i].begin == 0)
            ends.push_back({side.from, side.curve, pieces[i].isHidden, 2 * i});
        if (pieces[i].end == 1)
            ends.push_back({side.to, side.curve, pieces[i].isHidden, 2 * i + 1});
    }
    std::ranges::sort(ends, {}, [](const End& end) { return std::pair(end.GetKind(), end.number); });
    std::vector<std::uint32_t> partners(2 * pieces.size(), None);
    for (std::size_t i = 0, next; i < ends.size(); i = next) {
        for (next = i + 1; next < ends.size() && ends[next].GetKind() == ends[i].GetKind();)
            ++next;
        if (next - i == 2) {
            partners[ends[i].number] = ends[i + 1].number;
            partners[ends[i + 1].number] = ends[i].number;
        }
    }

    std::vector<Run> runs;
    std::vector<bool> isUsed(pieces.size());
    const auto follow = [&](std::uint32_t end) {
        Run run{{}, shape.sides[pieces[end / 2].side].curve, pieces[end / 2].isHidden};
        const auto addPoint = [&](std::uint32_t number) {
            const Piece& piece = pieces[number / 2];
            const Shape::Side& side = shape.sides[piece.side];
            const QRTMathVector from(shape.points[side.from]), to(shape.points[side.to]);
            const double place = number % 2 ? piece.end : piece.begin;
            const QRTMathVector point = place == 1 ? to : from + (to - from) * place;
            run.points.push_back(_parts[part].position * QRTMathPointf(QRTMathPoint(point.x, point.y, point.z)));
        };
        double length = 0;
        addPoint(end);
        for (; end != None && !isUsed[end / 2]; end = partners[end ^ 1]) {
            isUsed[end / 2] = true;
            length += pieces[end / 2].length;
            addPoint(end ^ 1);
        }
        if (length > shortest)
            runs.push_back(std::move(run));
    };
    for (std::uint32_t end = 0; end < partners.size(); ++end)
        if (partners[end] == None && !isUsed[end / 2])
            follow(end);
    for (std::uint32_t i = 0; i < pieces.size(); ++i)
        if (!isUsed[i])
            follow(2 * i); // closed
    return runs;
}

std::vector<std::vector<Run>> Picture::Draw() const
{
    const std::vector<Task> tasks = Divide(_views, GetAll(), [](const Shape& shape) { return shape.sides.size(); });
    std::vector<std::vector<Piece>> found(tasks.size());
    ForAll(tasks.size(), [&](std::size_t i) { AddPieces(tasks[i], found[i]); });
    std::vector<std::vector<Piece>> pieces(_parts.size());
    for (std::size_t i = 0; i < tasks.size(); ++i) {
        std::vector<Piece>& ofPart = pieces[tasks[i].part];
        ofPart.insert(ofPart.end(), found[i].begin(), found[i].end());
    }
    if (_withHidden)
        DropCovered(pieces);
    std::vector<std::vector<Run>> runs(_parts.size());
    ForAll(_parts.size(), [&](std::size_t i) { runs[i] = Chain(static_cast<std::uint32_t>(i), pieces[i]); });
    return runs;
}

} // namespace

std::vector<std::vector<Run>> DrawPicture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera,
                                          bool isPerspective, bool withHidden)
{
    return Picture(parts, sceneToCamera, isPerspective, withHidden).Draw();
}

} // namespace HiddenLines
