#include "FaceGrid.h"

namespace HiddenLines {

constexpr double HairsUnderLabels = 4, UnderLabels = 5e-4; // of the scene

FaceGrid::FaceGrid(const Covers& covers, std::span<const View> views, double tolerance, double hair,
                   const std::vector<Faces>& faces)
    : _covers(covers),
      _views(views),
      _tolerance(tolerance),
      _hair(hair),
      _underLabels(std::min(HairsUnderLabels * hair, UnderLabels * covers.GetCells().GetDiagonal())),
      _below(covers.GetCells().GetCount())
{
    _below.Fill([&](auto use) {
        ForAll(faces.size(), [&](std::size_t i) {
            for (const auto& [cell, face] : faces[i])
                use(cell, face);
        });
    });
}

// --- What may hide a small part --------------------------------------------------------------------------------------

void Search::LookAround(std::uint32_t part)
{
    constexpr int FewCells = 4;
    const Covers& covers = _grid._covers;
    const Cells& cells = covers.GetCells();
    const View& view = _grid._views[part];
    const std::optional<Extent> extent = cells.Measure(view.GetBox(view.GetShape().box));
    _part = part;
    _around.clear();
    _shadowsAround.clear();
    _ahead.clear();
    _isSmall = extent && (extent->right - extent->left + 1) * (extent->top - extent->bottom + 1) <= FewCells;
    if (!_isSmall)
        return;
    _farthest = extent->farthest;
    for (int y = extent->bottom; y <= extent->top; ++y)
        for (int x = extent->left; x <= extent->right; ++x) {
            const std::size_t cell = cells.GetNumber(x, y);
            if (covers.Hide(cell, extent->farthest)) {
                _isSmall = false; // the cover hides some of it
                return;
            }
            _ahead.push_back(_grid._below[cell]);
        }
}

/// The nearest one that is left in the cells of the part. Where much lies before it, the first ones mostly hide it all.
bool Search::FindNextAround()
{
    for (;;) {
        const Face* next = nullptr;
        for (const std::span<const Face> faces : _ahead)
            if (!faces.empty() && (next == nullptr || faces.front() < *next))
                next = &faces.front();
        if (next == nullptr || next->depth >= _farthest)
            return false;
        const Face face = *next;
        for (std::span<const Face>& faces : _ahead)
            if (!faces.empty() && faces.front() == face)
                faces = faces.subspan(1);
        if (MayHidePart(face)) {
            _around.push_back(face);
            _shadowsAround.push_back(GetShadow(face));
            return true;
        }
    }
}

/// On the picture.
bool Search::IsBeside(std::uint32_t other)
{
    Neighbour& neighbour = _neighbours[other % _neighbours.size()];
    if (neighbour.part == other && neighbour.of == _part)
        return neighbour.isBeside;
    const auto measure = [&](std::uint32_t part) {
        const View& view = _grid._views[part];
        return _grid._covers.GetCells().GetProjection().Project(view.GetBox(view.GetShape().box));
    };
    const auto [low, high] = measure(_part);
    const auto [otherLow, otherHigh] = measure(other);
    neighbour = {other, _part,
                 low.x > otherHigh.x || low.y > otherHigh.y || otherLow.x > high.x || otherLow.y > high.y};
    return neighbour.isBeside;
}

/// Some of it.
bool Search::IsPartBehind(const Shadow& shadow, std::uint32_t part) const
{
    const View& view = _grid._views[part];
    return view.GetLeast(shadow.normal, view.GetShape().box) < shadow.offset - shadow.tolerance;
}

bool Search::IsPartBefore(const Shadow& shadow, std::uint32_t part) const
{
    const View& view = _grid._views[part];
    return view.GetLeast(shadow.normal * -1, view.GetShape().box) < -shadow.offset - shadow.tolerance;
}

/// False: all of the part lies before the face, or beside its shadow. Its edges may run along that.
bool Search::MayHidePart(const Face& face)
{
    const View& view = _grid._views[_part];
    const Shape& shape = view.GetShape();
    const bool isOwn = face.part == _part;
    if (isOwn ? shape.isConvex && !_withBacks : IsBeside(face.part))
        return false;
    const Shadow& shadow = GetShadow(face);
    if (!IsPartBehind(shadow, _part))
        return false;
    const bool isPerspective = _grid._covers.GetCells().GetProjection().isPerspective;
    return std::ranges::all_of(shadow.sides, [&](const QRTMathVector& side) {
        const QRTMathVector outwards = side * -1, flat(outwards.x, outwards.y, 0);
        const double rounding = shadow.tolerance * (isPerspective ? outwards : flat).Length();
        return (isPerspective ? view.GetLeast(outwards, shape.box) : view.GetLeast(flat, shape.box) + outwards.z) <=
               rounding;
    });
}

// --- Lines -----------------------------------------------------------------------------------------------------------

/// getNext(farthest): the shadows of the nearest faces first, then null. True: they hide all of it.
template <class GetNext>
bool Search::FindAmong(GetNext getNext, const Line& line, const Interval& within)
{
    const double inFace = line.stretch.cutOrder > 0 ? _grid._tolerance : 0;
    const double farthest = std::max(line.GetDepth(within.begin), line.GetDepth(within.end)) + inFace;
    Interval open = within; // what lies outside of it is hidden
    while (const Shadow* const shadow = getNext(farthest)) {
        Interval found = open;
        if (!Hides(*shadow, line, found))
            continue;
        _hidden.push_back(found);
        if (found.begin <= open.begin)
            open.begin = found.end;
        else if (found.end >= open.end)
            open.end = found.begin;
        if (open.begin >= open.end)
            return true;
    }
    return false;
}

const std::vector<Interval>& Search::FindHidden(const Stretch& stretch)
{
    const Cells& cells = _grid._covers.GetCells();
    const Projection& projection = cells.GetProjection();
    const auto getOuterRay = [&](QRTMathVector point) {
        const double weight = projection.GetWeight(point);
        point.x += stretch.outwards.x / weight;
        point.y += stretch.outwards.y / weight;
        return projection.GetRay(point);
    };
    constexpr double OfHair = 0.1; // nobody sees it
    const double weight = std::max(projection.GetWeight(stretch.from), projection.GetWeight(stretch.to));
    const Line line{stretch,
                    projection.GetRay(stretch.from),
                    projection.GetRay(stretch.to),
                    getOuterRay(stretch.from),
                    getOuterRay(stretch.to),
                    std::max(GetTolerance(stretch.from), GetTolerance(stretch.to)),
                    std::min(_grid._hair / weight, _grid._views[stretch.part].GetHair()),
                    std::isinf(_grid._hair) ? 0 : std::min(_grid._tolerance, OfHair * _grid._hair / weight),
                    _grid._underLabels / weight};
    const auto getPlaceInSpace = [&](double onPicture) {
        return projection.GetPlaceInSpace(stretch.from, stretch.to, onPicture);
    };
    constexpr double Overlap = 1e-9;
    _hidden.clear();
    _partAtEnds = _partAround = None;
    if (stretch.part != _part)
        LookAround(stretch.part);
    const bool isRound = stretch.outwards != QRTMathVector2D();
    if (_isSmall) {
        const auto getNext = [&, i = std::size_t{0}](double farthest) mutable {
            const bool isThere = i < _around.size() || FindNextAround();
            return isThere && _around[i].depth < farthest ? &_shadowsAround[i++] : nullptr;
        };
        const bool isHidden = FindAmong(getNext, line, {0, 1});
        if (isRound && !isHidden) {
            while (FindNextAround())
                ;
            FindFalseSteps(_around, line, {{0, 1}});
        }
        std::ranges::sort(_hidden, {}, &Interval::begin);
        return _hidden;
    }
    // A line may lie beside what hides it
    const QRTMathVector2D beside = cells.GetSize(std::max(_grid._tolerance * weight, stretch.outwards.Length()));
    const QRTMathVector2D start = cells.Place(stretch.from), way = cells.Place(stretch.to) - start;
    cells.ForEachAlong(
        projection.Project(stretch.from), projection.Project(stretch.to), [&](int x, int y, double from, double to) {
            const std::size_t cell = cells.GetNumber(x, y);
            const QRTMathVector2D end = start + way * to;
            const Outline outline{start + way * from, end, end};
            const Way here{
                {std::max(getPlaceInSpace(from) - Overlap, 0.0), std::min(getPlaceInSpace(to) + Overlap, 1.0)},
                Cells::GetFootprint(x, y, Cells::GetLow(outline) - beside, Cells::GetHigh(outline) + beside)};
            if (!FindInCell(cell, line, here) && isRound)
                FindFalseSteps(_grid._below[cell], line, here);
        });
    std::ranges::sort(_hidden, {}, &Interval::begin);
    return _hidden;
}

/// True: all of it is hidden there.
bool Search::FindInCell(std::size_t cell, const Line& line, const Way& way)
{
    const double nearest = std::min(line.GetDepth(way.within.begin), line.GetDepth(way.within.end));
    if (_grid._covers.Hide(cell, static_cast<float>(nearest))) {
        _hidden.push_back(way.within);
        return true;
    }
    const std::span<const Face> faces = _grid._below[cell];
    const auto getNext = [&, next = faces.begin()](double farthest) mutable -> const Shadow* {
        for (; next != faces.end() && next->depth < farthest; ++next)
            if (next->footprint.Meets(way.footprint))
                return &GetShadow(*next++);
        return nullptr;
    };
    return FindAmong(getNext, line, way.within);
}

/// Neighbours get the same sides, but for the sign, so nothing shines through between them.
const Search::Shadow& Search::GetShadow(const Face& face)
{
    Shadow& shadow = _shadows[(face.triangle + face.part * 37) % KeptCount];
    if (shadow.part == face.part && shadow.triangle == face.triangle)
        return shadow;
    const Projection& projection = _grid._covers.GetCells().GetProjection();
    const View& view = _grid._views[face.part];
    const Corners corners = view.GetCorners(face.triangle);
    QRTMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    const double facing = projection.GetFacing(normal, corners[0]);
    const double turn = facing < 0 ? -1 : facing > 0 ? 1 : 0; // 0: seen from the edge
    const double length = normal.Length();
    normal *= length > 0 ? turn / length : 0;
    shadow.part = face.part;
    shadow.triangle = face.triangle;
    shadow.tolerance = std::max({GetTolerance(corners[0]), GetTolerance(corners[1]), GetTolerance(corners[2])});
    shadow.sag = view.GetSag(face.triangle, normal);
    shadow.normal = normal;
    shadow.offset = turn != 0 ? normal * corners[0] : -Box::Infinity; // nothing lies behind an edge
    shadow.isOfLabel = view.GetShape().IsLabel();
    shadow.isOfOpaqueLabel = view.GetShape().IsOpaqueLabel();
    const std::vector<std::uint8_t>& borders = view.GetShape().borders;
    shadow.borders = borders.empty() ? 0 : borders[face.triangle];
    for (int i = 0; i < 3; ++i) {
        const QRTMathVector side = (projection.GetRay(corners[i]) ^ projection.GetRay(corners[(i + 1) % 3])) *
                                   (projection.isPerspective ? -turn : turn);
        shadow.sides[i] = side;
        shadow.lengths[i] = projection.isPerspective ? side.Length() : std::hypot(side.x, side.y);
    }
    constexpr double Infinity = std::numeric_limits<double>::infinity();
    shadow.low = {Infinity, Infinity};
    shadow.high = {-Infinity, -Infinity};
    for (const QRTMathVector& corner : corners) {
        const bool isSeen = !projection.isPerspective || -corner.z > projection.nearDepth;
        const QRTMathVector2D place = projection.Project(corner);
        for (int axis = 0; axis < 2; ++axis) {
            shadow.low[axis] = isSeen ? std::min(shadow.low[axis], place[axis]) : -Infinity;
            shadow.high[axis] = isSeen ? std::max(shadow.high[axis], place[axis]) : Infinity;
        }
    }
    return shadow;
}

/// Keeps the part of an interval in which a linear value is above 0, or 0. The values are those at 0 and 1.
static bool Narrow(Interval& interval, double start, double end)
{
    if (start < 0 && end < 0)
        return false;
    if (start < 0)
        interval.begin = std::max(interval.begin, start / (start - end));
    else if (end < 0)
        interval.end = std::min(interval.end, start / (start - end));
    return interval.begin < interval.end;
}

/// A hair beside both sides of a narrow corner one may be far away from it.
bool Search::NarrowToEnds(Interval& within, const Shadow& shadow, const Line& line, double beside) const
{
    const bool isPerspective = _grid._covers.GetCells().GetProjection().isPerspective;
    const double from = isPerspective ? -line.from.z : 1, to = isPerspective ? -line.to.z : 1;
    for (int axis = 0; axis < 2; ++axis) {
        const double low = shadow.low[axis], high = shadow.high[axis];
        if (!Narrow(within, line.from[axis] - low * from + beside, line.to[axis] - low * to + beside) ||
            !Narrow(within, high * from - line.from[axis] + beside, high * to - line.to[axis] + beside))
            return false;
    }
    return true;
}

/// Facets that are seen almost from the edge reach beyond the outline of their part by next to nothing, so it is looked at a hair
/// further out. Equal parts in one line of sight may have been rounded apart: the nearest one hides the outlines of all others,
/// too. Where cut parts touch, the one on top hides nothing of the other's border: they have it in common. Nor does it hide what
/// ends in its cut from the other side.
bool Search::Hides(const Shadow& shadow, const Line& line, Interval& within)
{
    const Stretch& stretch = line.stretch;
    const std::uint64_t order = stretch.cutOrder > 0 ? _grid._views[shadow.part].GetPart().cutOrder : 0;
    const bool isOnTop = 0 < order && order < stretch.cutOrder && IsPartBehind(shadow, stretch.part);
    const double apart = std::max(shadow.tolerance, line.tolerance), tolerance = isOnTop ? -apart : apart;
    const bool isOwn = shadow.part == stretch.part;
    const QRTMathVector &from = isOwn ? line.outerFrom : line.from, &to = isOwn ? line.outerTo : line.to;
    const double outwards = isOwn || isOnTop ? 0 : -std::max(apart, line.beside);
    for (int i = 0; i < 3; ++i) {
        const QRTMathVector& side = shadow.sides[i];
        const bool isCutSide = isOnTop && (shadow.borders >> i & 1) != 0;
        const double inset = (isCutSide ? apart : outwards) * shadow.lengths[i];
        if (!Narrow(within, side * from - inset, side * to - inset))
            return false;
    }
    double start = shadow.offset - shadow.normal * stretch.from - tolerance,
           end = shadow.offset - shadow.normal * stretch.to - tolerance;
    if ((start <= 0 && end <= 0) || (outwards < 0 && !NarrowToEnds(within, shadow, line, -outwards)))
        return false;
    if (!isOnTop && shadow.part != stretch.part &&
        std::min(start, end) <
            2 * stretch.sag + shadow.sag.GetLargest() + (shadow.isOfLabel ? line.underLabel : line.hair)) {
        const Play play = GetPlay(shadow, line);
        Interval behind{std::max(within.begin, play.except.begin), std::min(within.end, play.except.end)};
        if (behind.begin < behind.end && Narrow(behind, start, end))
            _hidden.push_back(behind);
        return NarrowBelow(within, start, end, play);
    }
    return (start > 0 || end > 0) && Narrow(within, start, end);
}

/// Keeps the part in which a line lies deeper than it may: that bends between its ends, as the surface does. It may be one part at
/// each end.
bool Search::NarrowBelow(Interval& within, double start, double end, const Play& play)
{
    start -= play.atEnds;
    end -= play.atEnds;
    const double bow = 4 * (play.inMiddle - play.atEnds);
    if (bow <= 0)
        return (start > 0 || end > 0) && Narrow(within, start, end);
    const double half = (bow + start - end) / 2, square = half * half - bow * start;
    if (square <= 0)
        return true;
    const double root = std::sqrt(square);
    const Interval first{within.begin, std::min(within.end, (half - root) / bow)};
    if (first.begin < first.end)
        _hidden.push_back(first);
    within.begin = std::max(within.begin, (half + root) / bow);
    return within.begin < within.end;
}

/// Where a surface bends towards the eye along its outline the facets make steps that it doesn't have: right behind the line it
/// goes on. On a saddle several of them lie behind each other, none farther than a triangle is long, nor with more than one
/// triangle between: the next coil of a spring lies as near. Beyond a sharp edge, as at the foot of a boss, another surface begins,
/// and so it does beyond triangles that face away, as at the wall below a rim. Cylinders and cones make no steps where they meet, as
/// a pipe and its branch or a bottle and its neck do.
void Search::FindFalseSteps(std::span<const Face> faces, const Line& line, const Way& way)
{
    constexpr double Sags = 4, SagsOfSaddle = 8;
    constexpr float Smooth = 0.97f; // cosine
    const Stretch& stretch = line.stretch;
    const QRTMathVector along = stretch.to - stretch.from;
    const View& view = _grid._views[stretch.part];
    const Shape& shape = view.GetShape();
    const auto isNeighbour = [&](std::uint32_t triangle) {
        return std::ranges::any_of(stretch.triangles, [&](std::uint32_t own) {
            const QRTMathVectorf &first = shape.normals[own], &second = shape.normals[triangle];
            return (!QRTInternal::IsSharp(first, second) || !QRTInternal::IsSharp(first, -second)) &&
                   shape.Touch(own, triangle);
        });
    };
    std::vector<std::uint32_t> around; // triangles; few lines ask for them
    const auto goesOnTo = [&](std::uint32_t triangle) {
        if (around.empty())
            around = shape.GetTrianglesAround(stretch.triangles);
        const bool isFront = view.GetFacing(triangle).isFront;
        const std::uint32_t own = stretch.triangles[view.GetFacing(stretch.triangles[0]).isFront != isFront];
        return std::ranges::any_of(around, [&](std::uint32_t next) {
            return view.GetFacing(next).isFront == isFront && shape.Touch(own, next) &&
                   std::abs(shape.normals[next] * shape.normals[triangle]) > Smooth && shape.Touch(next, triangle);
        });
    };
    const bool isSaddle = shape.IsSaddle(stretch.triangles);
    const auto makesNoSteps = [&](std::uint32_t triangle) {
        return shape.sags[triangle].isRolled || shape.sags[triangle].GetLargest() == 0;
    };
    const bool isRolled = std::ranges::all_of(stretch.triangles, makesNoSteps);
    const double length =
        isSaddle ? std::max(view.GetLongestSide(stretch.triangles[0]), view.GetLongestSide(stretch.triangles[1])) : 0;
    const auto [nearest, farthest] = std::minmax({line.GetDepth(way.within.begin), line.GetDepth(way.within.end)});
    QRTMathVector behind =
        _grid._covers.GetCells().GetProjection().isPerspective ? stretch.from : QRTMathVector(0, 0, -1);
    behind *= length / behind.Length();
    for (const Face& face : faces) {
        if (face.part != stretch.part || !face.footprint.Meets(way.footprint) ||
            std::ranges::find(stretch.triangles, face.triangle) != stretch.triangles.end() ||
            (isRolled && makesNoSteps(face.triangle)))
            continue;
        const bool isNext = isNeighbour(face.triangle);
        if (!isNext && (!isSaddle || face.depth < nearest - length || face.depth > farthest + length))
            continue;
        const Shadow& shadow = GetShadow(face);
        Interval found = way.within;
        if (!std::ranges::all_of(shadow.sides, [&](const QRTMathVector& side) {
                return Narrow(found, side * line.outerFrom, side * line.outerTo);
            }))
            continue;
        const double start = shadow.normal * stretch.from - shadow.offset, end = start + shadow.normal * along,
                     sag = stretch.sag + shadow.sag.GetLargest(), least = -2 * shadow.tolerance,
                     most = std::max(isNext ? Sags * sag : 0, std::min(SagsOfSaddle * sag, -(shadow.normal * behind)));
        if (Narrow(found, start - least, end - least) && Narrow(found, most - start, most - end) &&
            goesOnTo(face.triangle))
            _hidden.push_back(found);
    }
}

/// Facets stand off round surfaces, across them. Where the surface turns away from the eye, what lies below it by a sag is
/// behind its facets by two. A hollow surface lies behind its facets, but what ends within its wall doesn't touch it. The ends
/// of a line lie on its own surface, so there only the sag of the other one counts.
Search::Play Search::GetPlay(const Shadow& shadow, const Line& line)
{
    const Stretch& stretch = line.stretch;
    const std::uint32_t part = shadow.part;
    const double flush = shadow.isOfLabel ? line.underLabel : std::min(line.hair, _grid._views[part].GetHair());
    const double ofFace = IsPartBefore(shadow, stretch.part) ? shadow.sag.below : 0;
    const QRTMathVector normal = shadow.normal;
    Play play{flush, flush, shadow.isOfOpaqueLabel ? FindBelowLabel(shadow, line) : Interval{0, 0}};
    if (stretch.triangles[0] == None) {
        if (const double sag = shadow.sag.GetLargest();
            sag > flush && RunsAlong(shadow, stretch) && !IsOnOtherSide(shadow, stretch))
            play.atEnds = play.inMiddle = sag;
        return play;
    }
    for (const std::uint32_t triangle : stretch.triangles)
        if (triangle != None) {
            const Shadow& own = GetShadow({0, stretch.part, triangle});
            const double along = own.normal * normal, ofLine = along > 0 ? own.sag.above : own.sag.below,
                         atEnds = std::min<double>(ofLine, shadow.sag.GetLargest()),
                         depth = (2 * ofLine + ofFace) * std::abs(along);
            if (depth > play.inMiddle)
                play = {std::max(flush, (2 * atEnds + ofFace) * std::abs(along)), depth,
                        FindBehindOutline(own, along > 0, stretch)};
        }
    if (play.inMiddle > flush && AreEndsIn(part, line))
        return {flush, flush, {0, 0}};
    return play;
}

/// What the label covers: not the edges of its part where both end, nor the foot of what stands there and rises through it.
Interval Search::FindBelowLabel(const Shadow& shadow, const Line& line) const
{
    constexpr double Beside = 4; // heights. Seen from the side a line may lie behind one facet, and below the next one
    const Stretch& stretch = line.stretch;
    const auto risesThrough = [&](std::uint32_t triangle) {
        return triangle != None &&
               std::ranges::any_of(_grid._views[stretch.part].GetCorners(triangle), [&](const QRTMathVector& corner) {
                   return shadow.normal * corner - shadow.offset > shadow.tolerance + line.tolerance;
               });
    };
    Interval below{0, 1};
    if (std::ranges::any_of(stretch.triangles, risesThrough))
        return {0, 0};
    const Corners corners = _grid._views[shadow.part].GetCorners(shadow.triangle);
    for (int i = 0; i < 3; ++i) {
        const QRTMathVector &corner = corners[i], side = corners[(i + 1) % 3] - corner;
        QRTMathVector inwards = shadow.normal ^ side;
        inwards *= (inwards * (corners[(i + 2) % 3] - corner) < 0 ? -1 : 1) / inwards.Length();
        const double inset = (shadow.borders >> i & 1) != 0 ? line.underLabel : -Beside * line.underLabel;
        if (!Narrow(below, inwards * (stretch.from - corner) - inset, inwards * (stretch.to - corner) - inset))
            return {0, 0};
    }
    return below;
}

/// A line on a round surface leaves a facet no steeper than that bends there: by four sags in the length of the facet to
/// each side, and chords of the line by some more. Others run into the part, or below it.
bool Search::RunsAlong(const Shadow& shadow, const Stretch& stretch) const
{
    constexpr double Sags = 16;
    const QRTMathVector way = stretch.to - stretch.from;
    const double rise = shadow.normal * way;
    const QRTMathVector along = way - shadow.normal * rise;
    const Corners corners = _grid._views[shadow.part].GetCorners(shadow.triangle);
    const auto [begin, end] = std::minmax({along * corners[0], along * corners[1], along * corners[2]});
    return std::abs(rise) * (end - begin) <= Sags * shadow.sag.GetLargest() * along.SquaredLength();
}

/// Both sides of a thin wall may lie as near to a line as a bent surface lies off its triangles.
bool Search::IsOnOtherSide(const Shadow& shadow, const Stretch& stretch)
{
    const View& view = _grid._views[shadow.part];
    const Shape& shape = view.GetShape();
    const std::array points{view.GetPlaceInShape(stretch.from), view.GetPlaceInShape((stretch.from + stretch.to) * 0.5),
                            view.GetPlaceInShape(stretch.to)};
    if (shadow.part != _partAround) {
        const QRTMathVectorf reach(shape.largestSag, shape.largestSag, shape.largestSag);
        Box box;
        for (const QRTMathVector& point : points) {
            box.Add(QRTMathVectorf(point) - reach);
            box.Add(QRTMathVectorf(point) + reach);
        }
        _partAround = shadow.part;
        _trianglesAround = shape.GetTrianglesIn(box);
    }
    return std::ranges::all_of(points, [&](const QRTMathVector& point) {
        return shape.IsNearerToOtherSide(point, shadow.triangle, _trianglesAround);
    });
}

/// Only between its ends a line may lie off the surface that it belongs to. Where both lie in another part it doesn't touch that.
bool Search::AreEndsIn(std::uint32_t part, const Line& line)
{
    if (part != _partAtEnds) {
        const Stretch& stretch = line.stretch;
        const double depth =
            std::max(_grid._views[part].GetPressFit(), _grid._views[stretch.part].GetPressFit()) + line.tolerance;
        _partAtEnds = part;
        _areEndsIn = IsIn(part, stretch.from, depth, line.tolerance) && IsIn(part, stretch.to, depth, line.tolerance);
    }
    return _areEndsIn;
}

/// Or behind it.
bool Search::IsIn(std::uint32_t part, const QRTMathVector& point, double depth, double beside)
{
    const Cells& cells = _grid._covers.GetCells();
    const QRTMathVector2D place = cells.GetProjection().Project(point);
    const QRTMathVector ray = cells.GetProjection().GetRay(point);
    for (const Face& face : _grid._below[cells.GetNumber(cells.Find(place.x, 0), cells.Find(place.y, 1))]) {
        if (face.depth >= -point.z)
            return false;
        if (face.part != part)
            continue;
        const Shadow& shadow = GetShadow(face);
        bool isBelow = shadow.offset - shadow.normal * point > depth + shadow.sag.below;
        for (int i = 0; i < 3; ++i)
            isBelow = isBelow && shadow.sides[i] * ray >= -beside * shadow.lengths[i];
        if (isBelow)
            return true;
    }
    return false;
}

/// A rim that touches a round surface is seen up to where that turns away from the eye: in the middle of a facet, maybe. Over
/// the length of a facet it turns by four sags to each side. A surface that faces the eye, but not along the face before it,
/// is that of a hole behind what fills it.
Interval Search::FindBehindOutline(const Shadow& own, bool isAlongFace, const Stretch& stretch) const
{
    const QRTMathVector way = stretch.to - stretch.from;
    const QRTMathVector sight =
        _grid._covers.GetCells().GetProjection().isPerspective ? stretch.from : QRTMathVector(0, 0, -1);
    const double toFar = way * sight, facing = std::abs(own.normal * sight) * (way * way),
                 turn = 4 * own.sag.GetLargest() * std::abs(toFar);
    const double seen = facing < turn ? 0.5 + (isAlongFace ? 0.5 : -0.5) * facing / turn : isAlongFace ? 1 : 0;
    return toFar > 0 ? Interval{seen, 1} : Interval{0, 1 - seen};
}

} // namespace HiddenLines
