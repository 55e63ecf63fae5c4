#include "Picture.h"

#include "Dashes.h"
#include "FaceGrid.h"
#include "Fingerprint.h"
#include "Strokes.h"

#include <functional>
#include <mutex>
#include <numbers>
#include <optional>
#include <ranges>

namespace HiddenLines {
namespace {

/// A hidden line that is straight on the picture, and goes to the right.
struct DashedLine
{
    int direction;                         // one of so many that lines on each other share it
    bool runsOn = false, isTurned = false; // its dashes: from another line; to the left
    double across;                         // how far it passes by the middle
    double start, begin, end;              // along it; the first one of its dashes
    std::uint32_t part, run;
    double before = 0; // of what it runs on from
};

class Picture
{
public:
    Picture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera, const PictureOptions& options);
    std::vector<std::vector<Run>> Draw() const;

private:
    struct PartSide
    {
        std::uint32_t part, side;
    };

    struct Copy
    {
        std::uint32_t part, original;
    };

    bool IsWithin(const View& view, double size) const;
    void DrawDots(std::vector<std::vector<Run>>& runs) const;
    bool IsDotHidden(std::uint32_t part, Search& search) const;
    Run GetDot(std::uint32_t part, bool isHidden) const;

    Cells MakeCells() const;
    void SortPortions();
    void LeaveOutCopies();
    void Find(const Portion& portion, PlacedPoints& points, FaceGrid::Faces& faces, std::vector<PartSide>& sides) const;
    void AddFace(std::uint32_t part, std::uint32_t triangle, PlacedPoints& points, FaceGrid::Faces& faces) const;
    template <class GetFacing>
    bool MayBeSeen(const View& view, const Shape::Side& side, GetFacing getFacing) const;
    void AddPieces(std::uint32_t part, std::uint32_t side, Search& search, std::vector<Piece>& pieces) const;
    double GetShortest() const;
    QRTMathVector2D GetOutwards(const View& view, const Shape::Side& side, const QRTMathVector& from,
                                const QRTMathVector& to) const;
    QRTMathPointf GetPointOfLine(const View& view, const QRTMathVector& inShape) const;
    QRTMathVector2D PlaceDashes(const View& view, bool isLong, Run& run, std::span<QRTMathVector2D> onPicture) const;
    void AddDashed(std::uint32_t part, const Run& run, std::span<QRTMathVector2D> onPicture, std::vector<Run>& runs,
                   std::vector<DashedLine>& dashed, std::vector<MeetingLine>& meeting) const;
    QRTMathPointf GetPlaceBefore(const QRTMathPointf& point, double length) const;
    void LetDashesRunOn(std::span<const MeetingLine> lines, std::vector<Run>& runs, std::span<DashedLine> dashed) const;
    void JoinDashes(std::span<DashedLine> lines, double near, std::vector<std::vector<Run>>& runs) const;
    double GetLastPlace(const View& view, const Piece& piece, bool isForwards, double length) const;
    std::vector<Run> Chain(std::uint32_t part, std::span<const Piece> pieces, std::vector<DashedLine>& dashed) const;

    const bool _withHidden;
    const QRT4x4Matrix& _sceneToCamera;
    const QRTMathPointf _origin;
    const double _sizeOfDots, _reachOfThinLines;
    const Deadline& _deadline;
    const Unwritten<View> _views;
    Projection _projection;
    double _tolerance = 0;
    std::optional<Covers> _covers;
    std::vector<std::uint32_t> _dots; // parts that are one
    std::vector<Portion> _portions;   // of all others, but for copies
    std::vector<Copy> _copies;
    std::vector<std::vector<PartSide>> _sides; // that may be seen, for the first one of each stretch of portions
    std::optional<FaceGrid> _grid;
};

Picture::Picture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera, const PictureOptions& options)
    : _withHidden(options.withHidden),
      _sceneToCamera(sceneToCamera),
      _origin(options.origin),
      _sizeOfDots(options.sizeOfDots),
      _reachOfThinLines(options.reachOfThinLines),
      _deadline(options.deadline),
      _views(parts.size()),
      _projection{options.isPerspective, 0}
{
    double largest = 0, deepest = 0, largestSag = 0, largestHair = 0;
    std::mutex lock;
    ForAllStretches(parts.size(), [&](std::size_t begin, std::size_t end) {
        Box all;
        double sag = 0, hair = 0;
        for (std::size_t i = begin; i < end; ++i) {
            _views[i] = View(parts[i], sceneToCamera, options);
            const Box box = _views[i].GetBox(parts[i].shape->box);
            all.Add(box.low);
            all.Add(box.high);
            sag = std::max(sag, parts[i].shape->largestSag * _views[i].GetScaling());
            hair = std::max(hair, _views[i].GetHair());
        }
        const std::lock_guard guard(lock);
        for (int i = 0; i < 3; ++i)
            largest = std::max<double>({largest, -all.low[i], all.high[i]});
        deepest = std::max<double>(deepest, -all.low.z);
        largestSag = std::max(largestSag, sag);
        largestHair = std::max(largestHair, hair);
    });
    constexpr double NearestShare = 1e-5, NearestOfFocus = 0.01;
    constexpr double Slanting = 10; // tolerances count along the normal
    _projection.nearDepth = std::min(NearestShare * deepest, NearestOfFocus * options.focus);
    _tolerance = RoundingShare * largest;
    _covers.emplace(MakeCells());
    _covers->Add(_views, Slanting * (_tolerance + 3 * largestSag + largestHair));

    _portions = Divide(_views.size(), [&](std::size_t i) -> const Shape& { return _views[i].GetShape(); });
    SortPortions();
    const auto isDot = [&](const Portion& portion) {
        const View& view = _views[portion.part];
        return view.GetShape().curves[Curve::Silhouette].isShown && IsWithin(view, _sizeOfDots);
    };
    const auto dots = std::ranges::stable_partition(_portions, std::not_fn(isDot));
    for (const Portion& dot : dots)
        _dots.push_back(dot.part);
    _portions.erase(dots.begin(), dots.end());
    LeaveOutCopies();
    std::vector<FaceGrid::Faces> faces(_portions.size());
    _sides.resize(_portions.size());
    ForAllPortions(_portions, [&](std::size_t begin, std::size_t end) {
        PlacedPoints points(_covers->GetCells());
        for (std::size_t i = begin; i < end && !IsOver(_deadline); ++i)
            Find(_portions[i], points, faces[begin], _sides[begin]);
    });
    constexpr double Hair = 0.25; // of a dot
    _grid.emplace(*_covers, _views, _tolerance, _sizeOfDots > 0 ? Hair * _sizeOfDots : Box::Infinity, faces);
}

/// Of a dot nobody sees single lines, nor what it hides.
bool Picture::IsWithin(const View& view, double size) const
{
    if (size <= 0 || view.GetShape().clusters.size() > 2)
        return false;
    const Box box = view.GetBox(view.GetShape().box);
    if (_projection.isPerspective && -box.high.z <= _projection.nearDepth)
        return false;
    const auto [low, high] = _projection.Project(box);
    return std::max(high.x - low.x, high.y - low.y) < size;
}

/// Most of the scene may lie in a small part of the picture, as what is seen past a rail that runs by the eye: the grid takes the
/// extent that spreads the triangles best. Its outermost cells go on outwards. Where small parts with many triangles stand far
/// apart the cells are smaller.
Cells Picture::MakeCells() const
{
    constexpr double Widest = 6; // in perspective
    constexpr double TrianglesAlongCluster = 8;
    constexpr double TrianglesAlongCell = 8, CrowdAlongCell = 16, MostCells = 2048, MostTried = 128;
    constexpr std::size_t Samples = 4096; // of parts, and about as many of their clusters
    struct Sample
    {
        QRTMathVector2D low, high;
        double triangles;
    };
    std::vector<Sample> samples;
    double triangles = 0, sampled = 0;
    for (const View& view : _views)
        triangles += static_cast<double>(view.GetShape().triangles.size());
    const double widest = _projection.isPerspective ? Widest : std::numeric_limits<double>::infinity();
    const std::size_t ofPart = 1 + Samples / std::max<std::size_t>(_views.size(), 1);
    std::size_t first = 0; // equal parts tell of all their clusters in turn
    for (std::size_t i = 0; i < _views.size(); i += 1 + _views.size() / Samples, ++first) {
        const std::vector<Shape::Cluster>& clusters = _views[i].GetShape().clusters;
        const std::size_t count = clusters.size() - 1, step = 1 + (count - 1) / ofPart;
        for (std::size_t k = first % step; k < count; k += step) {
            const Box box = _views[i].GetBox(clusters[k].box);
            if (_projection.isPerspective && -box.low.z <= _projection.nearDepth)
                continue; // behind the eye
            auto [low, high] = _projection.Project(box);
            for (int axis = 0; axis < 2; ++axis) {
                low[axis] = std::clamp(low[axis], -widest, widest);
                high[axis] = std::clamp(high[axis], -widest, widest);
            }
            const std::uint32_t ofCluster = clusters[k + 1].triangles - clusters[k].triangles;
            samples.push_back({low, high, static_cast<double>(step * ofCluster + 1)});
            sampled += samples.back().triangles;
        }
    }
    if (samples.empty())
        return {_projection, {}, {}, 1};

    const double leastSize = std::clamp(std::sqrt(triangles) / TrianglesAlongCell, 1.0, MostCells);
    const int triedSize = static_cast<int>(std::min(leastSize, MostTried));
    const auto getEnd = [&](double beyond, auto getPlace) { // with this share of the triangles beyond it
        std::ranges::sort(samples, {}, getPlace);
        double sum = 0;
        for (const Sample& sample : samples)
            if ((sum += sample.triangles) > beyond * sampled)
                return getPlace(sample);
        return getPlace(samples.back());
    };
    std::optional<Cells> best;
    double least = 0;
    for (const double beyond : {0.0, 0.01, 0.03, 0.1}) {
        QRTMathVector2D low, high;
        for (int axis = 0; axis < 2; ++axis) {
            low[axis] = getEnd(beyond, [axis](const Sample& sample) { return sample.low[axis]; });
            high[axis] = -getEnd(beyond, [axis](const Sample& sample) { return -sample.high[axis]; });
        }
        const Cells tried(_projection, low, high, triedSize);
        std::array<std::vector<double>, 2> inCells; // those within the extent, and all others
        inCells.fill(std::vector<double>(tried.GetCount()));
        std::array<double, 2> pairs{}; // that meet in a cell
        double pairsOfSmall = 0;       // those that smaller cells part: larger triangles would only lie in more of them
        for (const Sample& sample : samples) {
            const QRTMathVector2D middle = (sample.low + sample.high) * 0.5;
            const bool isOutside = middle.x < low.x || middle.y < low.y || middle.x > high.x || middle.y > high.y;
            double& here = inCells[isOutside][tried.GetNumber(tried.Find(middle.x, 0), tried.Find(middle.y, 1))];
            pairs[isOutside] += sample.triangles * here;
            const QRTMathVector2D size = sample.high - sample.low;
            if (!isOutside && std::max(tried.GetSize(size.x).x, tried.GetSize(size.y).y) < TrianglesAlongCluster)
                pairsOfSmall += sample.triangles * here;
            here += sample.triangles;
        }
        const auto getSize = [&](double ofPairs) {
            const double crowd = triangles * 2 * ofPairs / (sampled * sampled); // in the cell of a triangle
            return std::clamp(triedSize * std::sqrt(crowd) / CrowdAlongCell, leastSize, MostCells);
        };
        // smaller cells part none outside
        const double left = pairs[0] * std::pow(triedSize / getSize(pairs[0]), 2) + pairs[1];
        if (!best || left < least) {
            best = Cells(_projection, low, high, static_cast<int>(getSize(pairsOfSmall)));
            least = left;
        }
    }
    return *best;
}

/// Parts that lie together on the picture follow each other: they meet the same cells, and the same faces hide them. So do equal
/// parts in one place.
void Picture::SortPortions()
{
    constexpr int Together = 8; // cells, along each side
    const Cells& cells = _covers->GetCells();
    struct Place
    {
        std::uint32_t cells;
        std::uint64_t inScene;
        std::uint32_t portion;
        auto operator<=>(const Place&) const = default;
    };
    std::vector<Place> places(_portions.size());
    ForAllStretches(_portions.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const View& view = _views[_portions[i].part];
            const Box box = view.GetBox(view.GetShape().box);
            const QRTMathVector2D place = _projection.Project(QRTMathVector(box.low + box.high) * 0.5);
            const int x = cells.Find(place.x, 0) / Together, y = cells.Find(place.y, 1) / Together;
            Fingerprint inScene;
            inScene.Add(view.GetPart().position.GetMatrix(), 16);
            inScene.Add(&view.GetShape().box.low.x, 3);
            inScene.Add(view.GetShape().triangles.size());
            places[i] = {static_cast<std::uint32_t>(y << 16 | x), inScene.Get(), static_cast<std::uint32_t>(i)};
        }
    });
    std::ranges::sort(places);
    std::vector<Portion> sorted;
    for (const Place& place : places)
        sorted.push_back(_portions[place.portion]);
    _portions = std::move(sorted);
}

static bool AreCopies(const Part& part, const Part& other)
{
    return part.shape == other.shape && part.firstGlass == other.firstGlass && part.cutOrder == 0 &&
           other.cutOrder == 0 &&
           std::ranges::equal(std::span(part.position.GetMatrix(), 16), std::span(other.position.GetMatrix(), 16));
}

/// Thousands of equal parts may stand in one place, as where an assembly lost its positions. Two of them hide what all do, also of
/// each other, and all have the same lines.
void Picture::LeaveOutCopies()
{
    std::vector<Portion> kept;
    std::uint32_t first = None, second = None;
    for (const Portion& portion : _portions) {
        const std::uint32_t part = portion.part;
        if (part != first && part != second) {
            if (first == None || !AreCopies(_views[part].GetPart(), _views[first].GetPart())) {
                first = part;
                second = None;
            } else if (second == None) {
                second = part;
            } else {
                if (_copies.empty() || _copies.back().part != part)
                    _copies.push_back({part, second});
                continue;
            }
        }
        kept.push_back(portion);
    }
    _portions = std::move(kept);
}

/// The faces that may hide something and the sides that may be seen, but for those that are known to be hidden.
void Picture::Find(const Portion& portion, PlacedPoints& points, FaceGrid::Faces& faces,
                   std::vector<PartSide>& sides) const
{
    const View& view = _views[portion.part];
    const Shape& shape = view.GetShape();
    std::vector<Facing> facings;
    for (std::uint32_t i = portion.begin; i < portion.end; ++i) {
        const Shape::Cluster &cluster = shape.clusters[i], &next = shape.clusters[i + 1];
        const bool isHidden = _covers->Hide(view, cluster.box);
        if (isHidden && !_withHidden)
            continue;
        facings.clear();
        for (std::uint32_t t = cluster.triangles; t < next.triangles; ++t) {
            const Facing facing = facings.emplace_back(view.GetFacing(t));
            if (!isHidden && !view.IsGlass(t) && (facing.isFront || (facing.isBack && !view.HidesBacks())))
                AddFace(portion.part, t, points, faces);
        }
        const auto getFacing = [&](std::uint32_t t) {
            return cluster.triangles <= t && t < next.triangles ? facings[t - cluster.triangles] : view.GetFacing(t);
        };
        for (std::uint32_t s = cluster.sides; s < next.sides; ++s)
            if (MayBeSeen(view, shape.sides[s], getFacing))
                sides.push_back({portion.part, s});
    }
}

void Picture::AddFace(std::uint32_t part, std::uint32_t triangle, PlacedPoints& points, FaceGrid::Faces& faces) const
{
    const Cells& cells = _covers->GetCells();
    const auto add = [&](const Outline& outline, float depth) {
        const QRTMathVector2D low = Cells::GetLow(outline), high = Cells::GetHigh(outline);
        cells.ForEachBelow(outline, [&](int x, int y) {
            if (const std::size_t cell = cells.GetNumber(x, y); !_covers->Hide(cell, depth))
                faces.emplace_back(static_cast<std::uint32_t>(cell),
                                   Face{depth, part, triangle, Cells::GetFootprint(x, y, low, high)});
        });
    };
    Outline outline;
    float depth = Box::Infinity; // of its nearest corner
    for (int i = 0; i < 3; ++i) {
        const PlacedPoints::Point& point = points.Get(_views[part], _views[part].GetShape().triangles[triangle][i]);
        depth = std::min(depth, point.depth);
        outline[i] = point.inCells;
    }
    const double nearest = -_projection.nearDepth;
    if (!_projection.isPerspective || -depth <= nearest)
        return add(outline, depth);

    // What lies behind the eye takes no place on the picture
    const Corners corners = _views[part].GetCorners(triangle);
    std::vector<QRTMathVector> kept;
    for (int k = 0; k < 3; ++k) {
        const QRTMathVector &from = corners[k], &to = corners[(k + 1) % 3];
        if (from.z <= nearest)
            kept.push_back(from);
        if ((from.z <= nearest) != (to.z <= nearest)) {
            kept.push_back(from + (to - from) * ((nearest - from.z) / (to.z - from.z)));
            kept.back().z = nearest;
        }
    }
    for (std::size_t k = 2; k < kept.size(); ++k)
        add({cells.Place(kept[0]), cells.Place(kept[k - 1]), cells.Place(kept[k])}, static_cast<float>(-nearest));
}

/// Silhouettes lie where the surface turns away, and closed bodies hide the lines between backs. Where one sees those, they end
/// as fronts do at what is seen from the edge: its own border may lie right behind them.
template <class GetFacing>
bool Picture::MayBeSeen(const View& view, const Shape::Side& side, GetFacing getFacing) const
{
    const Shape& shape = view.GetShape();
    const auto [first, second] = side.triangles;
    if (!shape.curves[side.curve].isShown)
        return false;
    if (second == None)
        return true;
    if (side.curve == Curve::Silhouette) {
        const Facing here = getFacing(first);
        Facing beyond = getFacing(second);
        if (side.isTwisted)
            std::swap(beyond.isFront, beyond.isBack);
        return here.isFront != beyond.isFront || (!view.HidesBacks() && here.isBack != beyond.isBack);
    }
    const auto isBack = [&](std::uint32_t t) { return !getFacing(t).isFront && shape.normals[t] != QRTMathVectorf(); };
    return _withHidden || !view.HidesBacks() || !isBack(first) || !isBack(second);
}

// --- Lines -----------------------------------------------------------------------------------------------------------

static QRTMathVectorf GetHalfOfLongest(const Box& box)
{
    QRTMathVectorf half = (box.high - box.low) * 0.5f;
    const float longest = std::max({half.x, half.y, half.z});
    for (int i = 0; i < 3; ++i)
        half[i] = half[i] == longest ? longest : 0;
    return half;
}

/// Thousands of bolts may stand behind each other. Where one of them is hidden, so are all behind it.
void Picture::DrawDots(std::vector<std::vector<Run>>& runs) const
{
    constexpr double Together = 0.25; // of a dot
    struct Dot
    {
        std::int32_t x, y; // on the picture
        float depth;
        std::uint32_t part;
        auto operator<=>(const Dot&) const = default;
        bool IsWith(const Dot& other) const { return x == other.x && y == other.y; }
    };
    std::vector<Dot> dots(_dots.size());
    ForAllStretches(dots.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const Box box = _views[_dots[i]].GetBox(_views[_dots[i]].GetShape().box);
            const QRTMathVector2D place =
                _projection.Project(QRTMathVector(box.low + box.high) * 0.5) * (1 / (Together * _sizeOfDots));
            const auto getNumber = [](double along) { return static_cast<std::int32_t>(std::clamp(along, -1e9, 1e9)); };
            dots[i] = {getNumber(std::floor(place.x)), getNumber(std::floor(place.y)), -box.high.z, _dots[i]};
        }
    });
    std::ranges::sort(dots);
    ForAllStretches(dots.size(), [&](std::size_t begin, std::size_t end) {
        Search search(*_grid, _withHidden);
        auto first = dots.begin() + static_cast<std::ptrdiff_t>(begin);
        while (begin > 0 && first != dots.end() && first->IsWith(dots[begin - 1]))
            ++first; // they go with those before them
        for (const auto last = dots.begin() + static_cast<std::ptrdiff_t>(end); first < last;) {
            const auto next = std::find_if_not(first, dots.end(), [&](const Dot& dot) { return dot.IsWith(*first); });
            const auto hidden =
                std::partition_point(first, next, [&](const Dot& dot) { return !IsDotHidden(dot.part, search); });
            for (; first != next; ++first)
                if (first < hidden || _withHidden)
                    runs[first->part].push_back(GetDot(first->part, first >= hidden));
        }
    });
}

/// What is nearest to the eye tells whether one sees it.
bool Picture::IsDotHidden(std::uint32_t part, Search& search) const
{
    const View& view = _views[part];
    const Box& ofShape = view.GetShape().box;
    const QRTMathVectorf half = GetHalfOfLongest(ofShape), middle = (ofShape.low + ofShape.high) * 0.5f;
    const double depth = -view.GetBox(ofShape).high.z;
    const auto bringNear = [&](const QRTMathVector& point) {
        return _projection.isPerspective ? point * (depth / -point.z) : QRTMathVector(point.x, point.y, -depth);
    };
    const Stretch stretch{
        bringNear(view.Place(middle - half)), bringNear(view.Place(middle + half)), part, {None, None}, 0};
    double hidden = 0, end = 0;
    for (const Interval& interval : search.FindHidden(stretch)) {
        hidden += std::max(interval.end - std::max(interval.begin, end), 0.0);
        end = std::max(end, interval.end);
    }
    return hidden > 0.5;
}

/// A stroke along the side that looks longest. Thin ones are a pixel long, or may have none.
Run Picture::GetDot(std::uint32_t part, bool isHidden) const
{
    const View& view = _views[part];
    const Shape& shape = view.GetShape();
    const QRTMathVectorf middle = (shape.box.low + shape.box.high) * 0.5f;
    const QRTMathVector2D place = _projection.Project(view.Place(middle));
    QRTMathVector half;
    double longest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        QRTMathVectorf along;
        along[axis] = shape.box.high[axis] - middle[axis];
        const QRTMathVector2D way = _projection.Project(view.Place(middle + along)) - place;
        const double length = std::max(std::abs(way.x), std::abs(way.y));
        if (length > longest) {
            longest = length;
            half = QRTMathVector(along) * std::max(_reachOfThinLines / length, 1.0);
        }
    }
    const std::uint32_t curve = shape.sides.empty() ? std::uint32_t{Curve::Silhouette} : shape.sides[0].curve;
    const QRTMathPointf start = GetPointOfLine(view, QRTMathVector(middle) - half),
                        end = GetPointOfLine(view, QRTMathVector(middle) + half);
    return {{start, end}, curve, shape.curves[curve].status, isHidden, start};
}

/// A hair away from both triangles, which lie on the same side of an outline: a tenth of what can't be told apart. 0: the surface
/// isn't round there, or nothing of it can lie behind its outline. The side is drawn between two points before the eye.
QRTMathVector2D Picture::GetOutwards(const View& view, const Shape::Side& side, const QRTMathVector& from,
                                     const QRTMathVector& to) const
{
    const Shape& shape = view.GetShape();
    if (side.curve != Curve::Silhouette || side.triangles[1] == None || shape.isConvex || shape.GetSag(side) == 0)
        return {};
    const QRTMathVector2D along = _projection.Project(to) - _projection.Project(from);
    const double length = along.Length(), hair = 0.1 * view.GetInnerSide(side, _projection) * GetShortest();
    return length > 0 ? QRTMathVector2D(along.y, -along.x) * (hair / length) : QRTMathVector2D();
}

void Picture::AddPieces(std::uint32_t part, std::uint32_t number, Search& search, std::vector<Piece>& pieces) const
{
    const View& view = _views[part];
    const Shape::Side& side = view.GetShape().sides[number];
    const QRTMathVector from = view.GetPoint(side.from), to = view.GetPoint(side.to);
    const bool isOfRod = view.IsOfRod(side);
    if (isOfRod && 2 * (view.Place(view.GetEndOfLine(side.to)) - view.Place(view.GetEndOfLine(side.from))).Length() <
                       (to - from).Length())
        return; // it runs round that
    Interval drawn{0, 1};
    if (_projection.isPerspective) {
        const double start = -from.z - _projection.nearDepth, end = -to.z - _projection.nearDepth;
        if (start < 0 && end < 0)
            return;
        if (start < 0)
            drawn.begin = start / (start - end);
        else if (end < 0)
            drawn.end = start / (start - end);
    }
    const auto getPoint = [&](double place) { return place == 1 ? to : from + (to - from) * place; };
    const bool isCutBorder = view.GetShape().curves[side.curve].isCutBorder;
    const QRTMathVector first = getPoint(drawn.begin), last = getPoint(drawn.end);
    const Stretch stretch{first,
                          last,
                          part,
                          side.triangles,
                          view.GetShape().GetSag(side) * view.GetScaling(),
                          isCutBorder ? view.GetPart().cutOrder : 0,
                          GetOutwards(view, side, first, last)};
    const auto getLength = [&](double begin, double end) {
        const QRTMathVector way = stretch.to - stretch.from;
        return (_projection.Project(stretch.from + way * end) - _projection.Project(stretch.from + way * begin))
            .Length();
    };
    const double shortest = GetShortest();
    if (getLength(0, 1) < 1e-3 * shortest)
        return; // it runs along the line of sight
    const std::vector<Interval>& hidden = search.FindHidden(stretch);

    const auto add = [&](double begin, double end, bool isHidden) {
        if (begin >= end || (isHidden && !_withHidden))
            return;
        const double size = drawn.end - drawn.begin;
        pieces.push_back({number, isHidden, begin == 0 ? drawn.begin : drawn.begin + begin * size,
                          end == 1 ? drawn.end : drawn.begin + end * size, getLength(begin, end)});
    };
    // Neither gaps nor cover of next to no length count, but at the ends, where other pieces go on. Nor do rods part each other
    constexpr double End = 1e-6;
    const double leastCover = isOfRod ? _sizeOfDots : shortest;
    double seenFrom = 0;
    for (std::size_t k = 0; k < hidden.size();) {
        double begin = hidden[k].begin < End ? 0 : hidden[k].begin, end = hidden[k].end;
        for (++k; k < hidden.size() && (hidden[k].begin <= end || getLength(end, hidden[k].begin) < shortest); ++k)
            end = std::max(end, hidden[k].end);
        if (end > 1 - End)
            end = 1;
        if (begin > 0 && end < 1 && getLength(begin, end) < leastCover)
            continue;
        add(seenFrom, begin, false);
        add(begin, end, true);
        seenFrom = end;
    }
    add(seenFrom, 1, false);
}

QRTMathPointf Picture::GetPointOfLine(const View& view, const QRTMathVector& inShape) const
{
    const float* const m = view.GetPart().position.GetMatrix();
    QRTMathPointf point;
    for (int i = 0; i < 3; ++i)
        point[i] = static_cast<float>(inShape.x * m[i] + inShape.y * m[4 + i] + inShape.z * m[8 + i] +
                                      (double{m[12 + i]} - _origin[i]));
    return point;
}

/// Lines that are shorter, or lie nearer to each other, can't be told apart. The scene may go far beyond what is looked at.
double Picture::GetShortest() const
{
    constexpr double OfScene = 1.0 / 20000, OfDot = 1.0 / 40;
    const double shortest = OfScene * _covers->GetCells().GetDiagonal();
    return _sizeOfDots > 0 ? std::min(shortest, OfDot * _sizeOfDots) : shortest;
}

/// Where a run ends another one may go on, which only ends there as well. Its last piece may be a tiny one: the `length` of all
/// is the most by which it goes on.
double Picture::GetLastPlace(const View& view, const Piece& piece, bool isForwards, double length) const
{
    constexpr unsigned Thin = 1;
    const double start = isForwards ? piece.begin : piece.end, last = isForwards ? piece.end : piece.begin;
    const Shape::Side& side = view.GetShape().sides[piece.side];
    if (_reachOfThinLines == 0 || view.GetShape().curves[side.curve].look.GetThickness() > Thin)
        return last;
    // As it is drawn: a tiny side gets far longer where one of its ends goes to the axis of a rod
    const QRTMathVector from = view.Place(view.GetEndOfLine(side.from)),
                        way = view.Place(view.GetEndOfLine(side.to)) - from, begin = from + way * start,
                        end = from + way * last;
    const double drawn = (_projection.Project(end) - _projection.Project(begin)).Length();
    if (!(drawn > 0))
        return last;
    const double share = _projection.GetPlaceInSpace(begin, end, 1 + std::min(_reachOfThinLines, length) / drawn);
    return share > 1 ? start + (last - start) * share : last;
}

/// They go to the right, and those of long lines from where the edge begins, though it be seen there. So both edges of a sheet
/// have theirs side by side. Answers where that is on the picture.
QRTMathVector2D Picture::PlaceDashes(const View& view, bool isLong, Run& run,
                                     std::span<QRTMathVector2D> onPicture) const
{
    const QRTMathVector2D wayOfDashes(1, 0.37); // hardly any edge stands upright on that
    const Curve& curve = view.GetShape().curves[run.curve];
    const auto turn = [&] {
        std::ranges::reverse(run.points);
        std::ranges::reverse(onPicture);
    };
    if (run.points.front() == run.points.back()) {
        double size = 0;
        for (std::size_t i = 1; i < onPicture.size(); ++i)
            size += (onPicture[i - 1] - onPicture[0]) ^ (onPicture[i] - onPicture[0]);
        if (size < 0)
            turn();
        if (const auto start = std::ranges::find(run.points, GetPointOfLine(view, QRTMathVector(curve.ends[0])));
            start != run.points.end()) {
            run.points.pop_back();
            std::rotate(run.points.begin(), start, run.points.end());
            run.points.push_back(run.points.front());
        }
    } else {
        if ((onPicture.back() - onPicture.front()) * wayOfDashes < 0)
            turn();
        const QRTMathVector ends[] = {view.Place(curve.ends[0]), view.Place(curve.ends[1])};
        if (isLong && curve.hasEnds && curve.ends[0] != curve.ends[1] &&
            (!_projection.isPerspective || std::max(ends[0].z, ends[1].z) < -_projection.nearDepth)) {
            const QRTMathVector2D places[] = {_projection.Project(ends[0]), _projection.Project(ends[1])};
            const int first = (places[1] - places[0]) * wayOfDashes < 0;
            run.start = GetPointOfLine(view, QRTMathVector(curve.ends[first]));
            return places[first];
        }
    }
    run.start = run.points.front();
    return onPicture.front();
}

static std::optional<DashedLine> FindStraight(std::span<const QRTMathVector2D> line, const QRTMathVector2D& start,
                                              double tolerance)
{
    constexpr double Directions = 10800; // of a half turn: a few dots across a page. Whole degrees lie in their middle
    QRTMathVector2D way = line.back() - line.front();
    const double length = way.Length();
    if (length <= tolerance)
        return {};
    way *= 1 / length;
    if (std::ranges::any_of(line, [&](const auto& point) { return std::abs(way ^ (point - line[0])) > tolerance; }))
        return {};
    return DashedLine{static_cast<int>(std::lround(std::atan2(way.y, way.x) * Directions / std::numbers::pi)),
                      false,
                      false,
                      way ^ line[0],
                      way * start,
                      way * line.front(),
                      way * line.back(),
                      0,
                      0};
}

/// Dashes begin anew behind sharp corners: each stretch may lie on other lines.
void Picture::AddDashed(std::uint32_t part, const Run& run, std::span<QRTMathVector2D> onPicture,
                        std::vector<Run>& runs, std::vector<DashedLine>& dashed,
                        std::vector<MeetingLine>& meeting) const
{
    constexpr double ManyDots = 10; // a gap could take all of shorter lines
    const std::size_t last = onPicture.size() - 1;
    for (std::size_t begin = 0, end; begin < last; begin = end) {
        double length = (onPicture[begin + 1] - onPicture[begin]).Length();
        for (end = begin + 1; end < last; ++end) {
            const QRTMathVector2D before = onPicture[end] - onPicture[end - 1],
                                  after = onPicture[end + 1] - onPicture[end];
            if (before * after < QRTInternal::LeastCosineOfSmooth * before.Length() * after.Length())
                break;
            length += after.Length();
        }
        const auto points = std::span(run.points).subspan(begin, end + 1 - begin);
        const auto places = onPicture.subspan(begin, points.size());
        const QRTMathVector2D corner = places.back(); // the next stretch begins there
        Run& stretch = runs.emplace_back(Run{{points.begin(), points.end()}, run.curve, run.status, run.isHidden, {}});
        const bool isLong = length > ManyDots * _sizeOfDots;
        const QRTMathVector2D start = PlaceDashes(_views[part], isLong, stretch, places);
        const auto number = static_cast<std::uint32_t>(runs.size() - 1);
        std::optional<DashedLine> line = FindStraight(places, start, GetShortest());
        if ((!isLong || !line) && stretch.points.front() != stretch.points.back())
            meeting.push_back({number, isLong, {places.front(), places.back()}, length});
        if (line) {
            line->part = part;
            line->run = number;
            dashed.push_back(*line);
        }
        places.back() = corner;
    }
}

/// A point at this length from it on the picture.
QRTMathPointf Picture::GetPlaceBefore(const QRTMathPointf& point, double length) const
{
    const float* const m = _sceneToCamera.GetMatrix();
    const QRTMathVector right(m[0], m[4], m[8]), back(m[2], m[6], m[10]);
    const QRTMathVector inScene(point.x + double{_origin.x}, point.y + double{_origin.y}, point.z + double{_origin.z});
    const double depth = _projection.isPerspective ? -(inScene * back + m[14]) : 1;
    return point - QRTMathVectorf(right * (length * depth / right.SquaredLength()));
}

void Picture::LetDashesRunOn(std::span<const MeetingLine> lines, std::vector<Run>& runs,
                             std::span<DashedLine> dashed) const
{
    for (const auto& [line, isTurned, before] : JoinMeetingLines(lines, runs, GetShortest())) {
        const std::uint32_t number = lines[line].run;
        Run& run = runs[number];
        if (isTurned)
            std::ranges::reverse(run.points);
        run.start = GetPlaceBefore(run.points.front(), before);
        if (const auto straight = std::ranges::lower_bound(dashed, number, {}, &DashedLine::run);
            straight != dashed.end() && straight->run == number) {
            straight->runsOn = true;
            straight->isTurned = isTurned;
            straight->before = before;
        }
    }
}

/// Where lines go on from each other or lie side by side, as those of a pin and its bore, they would fill each other's gaps: all
/// have the start of the first one, or go along with it where they run on from others. Of both that meet a bit may have been
/// left out.
void Picture::JoinDashes(std::span<DashedLine> lines, double near, std::vector<std::vector<Run>>& runs) const
{
    const auto getRun = [&](const DashedLine& line) -> Run& { return runs[line.part][line.run]; };
    std::ranges::sort(
        lines, {}, [](const DashedLine& line) { return std::tuple(line.direction, line.across, line.part, line.run); });
    for (std::size_t i = 0, next; i < lines.size(); i = next) {
        for (next = i + 1; next < lines.size() && lines[next].direction == lines[i].direction &&
                           lines[next].across - lines[next - 1].across < near;)
            ++next;
        const std::span beside = lines.subspan(i, next - i);
        std::ranges::sort(beside, {},
                          [](const DashedLine& line) { return std::tuple(line.begin, line.part, line.run); });
        for (std::size_t k = 0, last; k < beside.size(); k = last) {
            double end = beside[k].end;
            for (last = k + 1; last < beside.size() && beside[last].begin < end + 2 * near; ++last)
                end = std::max(end, beside[last].end);
            const std::span together = beside.subspan(k, last - k);
            if (std::ranges::all_of(together, &DashedLine::runsOn)) {
                const DashedLine& first = together.front();
                for (const DashedLine& line : together.subspan(1)) {
                    const double further = line.isTurned ? first.end - line.end : line.begin - first.begin;
                    if (line.isTurned == first.isTurned)
                        getRun(line).start =
                            GetPlaceBefore(getRun(line).points.front(), std::max(first.before + further, 0.0));
                }
                continue;
            }
            for (const DashedLine& line : together) {
                Run& run = getRun(line);
                if (line.isTurned)
                    std::ranges::reverse(run.points);
                if (line.runsOn)
                    run.start = run.points.front();
            }
            const QRTMathPointf start = getRun(*std::ranges::min_element(together, {}, &DashedLine::start)).start;
            for (const DashedLine& line : together)
                getRun(line).start = start;
        }
    }
}

std::vector<Run> Picture::Chain(std::uint32_t part, std::span<const Piece> pieces,
                                std::vector<DashedLine>& dashed) const
{
    const View& view = _views[part];
    const Shape& shape = view.GetShape();
    const double shortest = GetShortest();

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
    std::vector<QRTMathVector2D> onPicture; // points of a dashed line
    std::vector<MeetingLine> meeting;
    const std::size_t others = dashed.size();
    const auto follow = [&](std::uint32_t end) {
        const std::uint32_t curve = shape.sides[pieces[end / 2].side].curve;
        Run run{{}, curve, shape.curves[curve].status, pieces[end / 2].isHidden, {}};
        constexpr unsigned Solid = 1;
        const bool isDashed = run.isHidden || view.GetPart().GetLook(shape.curves[curve]).GetLineType() != Solid;
        onPicture.clear();
        const auto addPoint = [&](std::uint32_t number, double place) {
            const Shape::Side& side = shape.sides[pieces[number / 2].side];
            const QRTMathVector from = view.GetEndOfLine(side.from), to = view.GetEndOfLine(side.to);
            const QRTMathVector point = place == 1 ? to : from + (to - from) * place;
            run.points.push_back(GetPointOfLine(view, point));
            if (isDashed)
                onPicture.push_back(_projection.Project(view.Place(QRTMathVectorf(point))));
        };
        const auto getPlace = [&](std::uint32_t number) {
            return number % 2 ? pieces[number / 2].end : pieces[number / 2].begin;
        };
        const double start = getPlace(end);
        double length = 0, last = start;
        addPoint(end, start);
        for (std::uint32_t next; end != None && !isUsed[end / 2]; end = next) {
            isUsed[end / 2] = true;
            length += pieces[end / 2].length;
            next = partners[end ^ 1];
            last = getPlace(end ^ 1);
            const bool isLast = next == None && !isDashed; // dashes run on from where it ends
            addPoint(end ^ 1, isLast ? GetLastPlace(view, pieces[end / 2], end % 2 == 0, length) : last);
        }
        // Nobody knows the last bit of a hidden line where it ends in a face, or between facets that are seen edge-on
        constexpr double Hair = 0.25; // of a dot
        const bool isWhole = (start == 0 || start == 1) && (last == 0 || last == 1);
        if (length <= (isWhole ? shortest : std::max(shortest, Hair * _sizeOfDots)))
            return;
        run.start = run.points.front();
        if (isDashed)
            return AddDashed(part, run, onPicture, runs, dashed, meeting);
        runs.push_back(std::move(run));
    };
    // As their edges do: so the same side gives a pixel in which two meet its depth when those light up over them
    for (const std::uint32_t isFarEnd : {0, 1})
        for (std::uint32_t end = isFarEnd; end < partners.size(); end += 2)
            if (partners[end] == None && !isUsed[end / 2])
                follow(end);
    for (std::uint32_t i = 0; i < pieces.size(); ++i)
        if (!isUsed[i])
            follow(2 * i);     // closed
    constexpr double Dash = 4; // dots
    if (!meeting.empty() && !IsWithin(view, Dash * _sizeOfDots))
        LetDashesRunOn(meeting, runs, std::span(dashed).subspan(others));
    return runs;
}

std::vector<std::vector<Run>> Picture::Draw() const
{
    struct Found
    {
        std::vector<Piece> pieces;
        std::vector<std::pair<std::uint32_t, std::size_t>> ends; // of those of a part
    };
    std::vector<Found> found(_portions.size());
    ForAllPortions(_portions, [&](std::size_t begin, std::size_t) {
        Search search(*_grid, _withHidden);
        auto& [pieces, ends] = found[begin];
        std::size_t count = 0;
        for (const auto& [part, side] : _sides[begin]) {
            if (IsOver(_deadline, ++count))
                return;
            AddPieces(part, side, search, pieces);
            if (ends.empty() || ends.back().first != part)
                ends.emplace_back(part, 0);
            ends.back().second = pieces.size();
        }
    });
    if (IsOver(_deadline))
        return {};
    std::vector<std::vector<Piece>> pieces(_views.size());
    for (const Found& some : found) {
        auto next = some.pieces.begin();
        for (const auto& [part, end] : some.ends) {
            const auto last = some.pieces.begin() + static_cast<std::ptrdiff_t>(end);
            pieces[part].insert(pieces[part].end(), next, last);
            next = last;
        }
    }
    for (const auto& [part, original] : _copies)
        pieces[part] = pieces[original];
    constexpr double Beside = 0.75; // of a dot: they touch, or nearly do
    const double shortest = GetShortest(), beside = std::max(shortest, Beside * _sizeOfDots);
    const std::vector<SharedPiece> shared =
        DropCovered(_covers->GetCells(), {shortest, beside, _sizeOfDots == 0}, _views, _deadline, pieces);
    if (IsOver(_deadline))
        return {};
    std::vector<std::vector<Run>> runs(_views.size());
    std::vector<DashedLine> dashed;
    std::mutex lock;
    ForAllStretches(_views.size(), [&](std::size_t begin, std::size_t end) {
        std::vector<DashedLine> some;
        for (std::size_t i = begin; i < end; ++i)
            if (!pieces[i].empty())
                runs[i] = Chain(static_cast<std::uint32_t>(i), pieces[i], some);
        for (auto next = std::ranges::lower_bound(shared, begin, {}, &SharedPiece::part);
             next != shared.end() && next->part < end;) {
            const auto& [part, piece, others] = *next;
            std::vector<Piece> together;
            for (; next != shared.end() && next->part == part && next->others == others; ++next)
                together.push_back(next->piece);
            const std::size_t known = some.size();
            const auto first = static_cast<std::uint32_t>(runs[part].size());
            for (Run& run : Chain(part, together, some)) {
                run.others = others;
                runs[part].push_back(std::move(run));
            }
            for (DashedLine& line : std::span(some).subspan(known))
                line.run += first;
        }
        const std::lock_guard guard(lock);
        dashed.insert(dashed.end(), some.begin(), some.end());
    });
    JoinDashes(dashed, beside, runs);
    DrawDots(runs);
    return runs;
}

} // namespace

std::vector<std::vector<Run>> DrawPicture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera,
                                          const PictureOptions& options)
{
    return Picture(parts, sceneToCamera, options).Draw();
}

} // namespace HiddenLines
