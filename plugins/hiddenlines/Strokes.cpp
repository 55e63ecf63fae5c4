#include "Strokes.h"

#include "CellLists.h"

#include <cmath>
#include <functional>
#include <mutex>
#include <numeric>
#include <optional>
#include <ranges>
#include <tuple>

namespace HiddenLines {
namespace {

struct Stroke
{
    QRTMathVector2D start, way;
    std::uint32_t part, piece;
    bool isHidden, isOfRod; // that is one line
    std::uint8_t thickness, lineType;
    float sag;    // of a hidden one: how far the round surface may lie from it
    float length; // of the longest one of a hidden line that is round
    float hair;   // by which it may lie elsewhere, where that tells whether two are one

    /// Of two that lie upon each other. The other one came first.
    bool MayGoFor(const Stroke& other) const
    {
        constexpr unsigned Solid = 1;
        return isHidden || (other.thickness >= thickness && (other.lineType == Solid || other.lineType == lineType));
    }
    /// Either colour may show where the other one covers this one. What has another thickness or pattern covers it in any colour,
    /// and each part has one line there.
    bool MayShare(const Stroke& other) const
    {
        return !isHidden && other.part != part && other.thickness == thickness && other.lineType == lineType;
    }
};

constexpr int MostSharing = 64; // lines in one place of which one may show. More are those of equal parts in a row

/// Where an earlier one lies upon a stroke, from 0 to 1.
struct Cover
{
    double begin, end;
    std::uint32_t by;
    auto operator<=>(const Cover&) const = default;
};

class Strokes
{
public:
    Strokes(const Cells& cells, const Nearness& near, std::span<const View> views, const Deadline& deadline,
            const std::vector<std::vector<Piece>>& pieces);

    /// What remains of the pieces that others cover: of each what is left, maybe nothing.
    struct Rest
    {
        std::uint32_t part, piece;
        std::vector<Piece> left;
    };
    std::vector<Rest> FindCovered(std::vector<SharedPiece>& shared) const;

private:
    using Ends = std::array<QRTMathVector, 2>; // in camera space
    struct Opening                             // in a stroke, from 0 to 1
    {
        double begin, end;
    };

    void MakeCellsFiner();
    Ends GetEnds(std::uint32_t part, const Piece& piece) const;
    std::vector<std::uint32_t> GetOrder(std::uint32_t part) const;
    void AddStrokes(std::uint32_t part, std::array<std::uint32_t, 2> places);
    void KeepRoundLinesTogether(std::uint32_t part, std::span<Stroke> hidden) const;
    template <class Use>
    void ForEachCell(const Stroke& stroke, Use use) const;
    double GetReach(const Stroke& stroke, const Stroke& other) const;
    template <class Use>
    void ForEachNear(const Stroke& stroke, Use use) const;
    std::optional<Cover> FindOverlap(const Stroke& stroke, std::uint32_t by) const;
    std::vector<Opening> FindOpen(const Stroke& stroke, std::span<const Cover> covered) const;
    void FindCover(std::uint32_t number, std::vector<Cover>& covered) const;
    Piece GetPiece(const Stroke& stroke, double begin, double end) const;
    std::vector<Piece> GetLeft(const Stroke& stroke, const std::vector<Cover>& covered) const;
    void AddShared(const Stroke& stroke, const std::vector<Cover>& covered, std::vector<SharedPiece>& shared) const;
    LineOwner GetOwner(const Stroke& stroke) const;

    Cells _cells;
    const std::span<const View> _views;
    const Deadline& _deadline;
    const std::vector<std::vector<Piece>>& _pieces;
    const double _shortest, _beside;
    const bool _isSheet;
    Unwritten<Stroke> _strokes; // earlier ones cover later ones
    std::size_t _seenCount = 0; // these come first, in the order of their parts
    CellLists<std::uint32_t> _below;
};

/// Seen ones come before all hidden ones, and of these the long ones first: dashes begin anew wherever something was left out.
Strokes::Strokes(const Cells& cells, const Nearness& near, std::span<const View> views, const Deadline& deadline,
                 const std::vector<std::vector<Piece>>& pieces)
    : _cells(cells),
      _views(views),
      _deadline(deadline),
      _pieces(pieces),
      _shortest(near.shortest),
      _beside(near.beside),
      _isSheet(near.isSheet)
{
    std::vector<std::array<std::uint32_t, 2>> places(views.size()); // of the first seen and hidden one of each part
    ForAllStretches(views.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t part = begin; part < end; ++part)
            for (const Piece& piece : pieces[part])
                ++places[part][piece.isHidden];
    });
    std::uint32_t count = 0, seen = 0;
    for (const int isHidden : {0, 1}) {
        seen = count;
        for (std::array<std::uint32_t, 2>& ofPart : places)
            count += std::exchange(ofPart[isHidden], count);
    }
    _seenCount = seen;
    _strokes = Unwritten<Stroke>(count);
    ForAllStretches(views.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t part = begin; part < end; ++part)
            AddStrokes(static_cast<std::uint32_t>(part), places[part]);
    });
    std::ranges::stable_sort(_strokes.begin() + seen, _strokes.end(), std::greater(),
                             [](const Stroke& stroke) { return std::ilogb(stroke.length * stroke.length); });
    MakeCellsFiner();
    _below.Fill([&](auto use) {
        ForAllStretches(_strokes.size(), [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                ForEachCell(_strokes[i], [&](std::size_t cell) { use(cell, static_cast<std::uint32_t>(i)); });
        });
    });
}

/// Far more lines lie there than nearest faces once the hidden ones show.
void Strokes::MakeCellsFiner()
{
    constexpr double StrokesInCell = 4, Besides = 2; // no cell lies between lines that are shifted to both sides
    const double finer = std::min(
        std::sqrt(static_cast<double>(_strokes.size()) / (StrokesInCell * static_cast<double>(_cells.GetCount()))),
        _cells.GetSmallest() / (Besides * _beside));
    if (finer >= 2)
        _cells = _cells.Divide(static_cast<int>(finer));
    _below = CellLists<std::uint32_t>(_cells.GetCount());
}

Strokes::Ends Strokes::GetEnds(std::uint32_t part, const Piece& piece) const
{
    const View& view = _views[part];
    const Shape::Side& side = view.GetShape().sides[piece.side];
    const QRTMathVector from = view.Place(view.GetEndOfLine(side.from)),
                        way = view.Place(view.GetEndOfLine(side.to)) - from;
    return {from + way * piece.begin, from + way * piece.end};
}

/// Of its pieces. Where one sees through the part the nearer ones come first: a drawing may stand before the others.
std::vector<std::uint32_t> Strokes::GetOrder(std::uint32_t part) const
{
    std::vector<std::uint32_t> order(_pieces[part].size());
    std::iota(order.begin(), order.end(), 0);
    if (_views[part].HidesBacks())
        return order;
    std::vector<double> depths;
    for (const Piece& piece : _pieces[part]) {
        const auto [begin, end] = GetEnds(part, piece);
        depths.push_back(piece.isHidden ? Box::Infinity : -std::max(begin.z, end.z));
    }
    std::ranges::stable_sort(order, {}, [&](std::uint32_t i) { return depths[i]; });
    return order;
}

void Strokes::AddStrokes(std::uint32_t part, std::array<std::uint32_t, 2> places)
{
    const Projection& projection = _cells.GetProjection();
    const View& view = _views[part];
    const std::uint32_t firstHidden = places[1];
    for (const std::uint32_t i : GetOrder(part)) {
        const Piece& piece = _pieces[part][i];
        const auto [begin, end] = GetEnds(part, piece);
        const double weight = std::max(projection.GetWeight(begin), projection.GetWeight(end));
        const QRTMathVector2D start = projection.Project(begin);
        const Shape::Side& side = view.GetShape().sides[piece.side];
        const QRTGraphicAttributeSet look = view.GetPart().GetLook(view.GetShape().curves[side.curve]);
        const QRTMathVector2D way = projection.Project(end) - start;
        const double sag = view.GetShape().GetSag(side) * view.GetScaling();
        _strokes[places[piece.isHidden]++] = {
            start,
            way,
            part,
            i,
            piece.isHidden,
            view.IsOfRod(side),
            static_cast<std::uint8_t>(look.GetThickness()),
            static_cast<std::uint8_t>(look.GetLineType()),
            static_cast<float>(piece.isHidden ? sag * weight : 0),
            static_cast<float>(way.Length()),
            static_cast<float>(_isSheet ? (view.GetRounding() + sag) * weight : _shortest)};
    }
    KeepRoundLinesTogether(part, {_strokes.begin() + firstHidden, _strokes.begin() + places[1]});
}

/// Where two of them lie beside each other, as the rims of a pipe or of two that were divided apart, the same one covers the other
/// all along: each change would begin their dashes anew.
void Strokes::KeepRoundLinesTogether(std::uint32_t part, std::span<Stroke> hidden) const
{
    const Shape& shape = _views[part].GetShape();
    const auto getCurve = [&](const Stroke& stroke) { return shape.sides[_pieces[part][stroke.piece].side].curve; };
    const auto isRound = [&](const Stroke& stroke) { return shape.curves[getCurve(stroke)].status == QRTTessCurve; };
    if (std::ranges::none_of(hidden, isRound))
        return;
    std::ranges::stable_sort(hidden, {}, getCurve);
    for (auto first = hidden.begin(), next = first; first != hidden.end(); first = next) {
        next = std::ranges::upper_bound(first, hidden.end(), getCurve(*first), {}, getCurve);
        const std::ranges::subrange line(first, next);
        const float longest = std::ranges::max(line, {}, &Stroke::length).length;
        for (Stroke& stroke : line)
            stroke.length = isRound(stroke) ? longest : stroke.length;
    }
}

/// Lines along the border of cells lie in both, so that those beside them find them.
template <class Use>
void Strokes::ForEachCell(const Stroke& stroke, Use use) const
{
    std::size_t former = _cells.GetCount();
    const auto useShifted = [&](const QRTMathVector2D& shift) {
        const QRTMathVector2D start = stroke.start + shift;
        _cells.ForEachAlong(start, start + stroke.way, [&](int x, int y, double, double) {
            if (const std::size_t cell = _cells.GetNumber(x, y); cell != former)
                use(former = cell);
        });
    };
    const double length = stroke.way.Length(), reach = stroke.isHidden && stroke.sag == 0 ? _shortest : _beside;
    const QRTMathVector2D across =
        length > 0 ? QRTMathVector2D(-stroke.way.y, stroke.way.x) * (1 / length) : QRTMathVector2D();
    for (const double shift : {-reach, reach})
        useShifted(across * shift);
}

/// How near they are one: on a sheet, of which one may enlarge any detail, only where they may lie in one place. Touching round
/// bodies that were divided apart have no line in common, but hidden ones would fill each other's gaps. So would both rims of a
/// thin pipe.
double Strokes::GetReach(const Stroke& stroke, const Stroke& other) const
{
    if (stroke.isHidden && !other.isHidden && !_isSheet)
        return _beside;
    const double upon = std::min<double>(stroke.hair + other.hair, _shortest);
    if (stroke.part == other.part) {
        if (stroke.isOfRod && other.isOfRod)
            return _beside / 4; // both sides, on an axis that facets tell
        const std::uint32_t curve = GetOwner(stroke).curve, ofOther = GetOwner(other).curve;
        const bool areRims =
            stroke.sag > 0 && other.sag > 0 && curve != ofOther && std::min(curve, ofOther) > Curve::FreeSides;
        return areRims ? _beside : upon;
    }
    return std::clamp<double>(stroke.sag + other.sag, upon, _beside);
}

std::optional<Cover> Strokes::FindOverlap(const Stroke& stroke, std::uint32_t by) const
{
    const Stroke& other = _strokes[by];
    const double length = stroke.way.Length(), least = std::min(_shortest, length / 2);
    const double reach = GetReach(stroke, other), near = reach * length;
    const QRTMathVector2D toStart = other.start - stroke.start, toEnd = toStart + other.way;
    const double acrossStart = stroke.way ^ toStart, acrossEnd = stroke.way ^ toEnd;
    if ((acrossStart > near && acrossEnd > near) || (acrossStart < -near && acrossEnd < -near))
        return {}; // most lie beside it
    double begin = toStart * stroke.way / (length * length), end = toEnd * stroke.way / (length * length);
    double atBegin = acrossStart / length, atEnd = acrossEnd / length;
    if (begin > end) {
        std::swap(begin, end);
        std::swap(atBegin, atEnd);
    }
    const std::pair both{std::max(begin, 0.0), std::min(end, 1.0)};
    if ((both.second - both.first) * length <= least)
        return {};
    const auto getDistance = [&](double place) {
        return std::abs(atBegin + (atEnd - atBegin) * (place - begin) / (end - begin));
    };
    if (std::max(getDistance(both.first), getDistance(both.second)) >= reach)
        return {};
    return Cover{both.first, both.second, by};
}

/// Where neither many lie upon the stroke nor one that it can't share its place with.
std::vector<Strokes::Opening> Strokes::FindOpen(const Stroke& stroke, std::span<const Cover> covered) const
{
    const double shortest = _shortest / stroke.way.Length();
    std::vector<std::pair<double, int>> changes; // of how many lie there
    for (const Cover& cover : covered) {
        const int count = stroke.MayShare(_strokes[cover.by]) ? 1 : MostSharing;
        changes.emplace_back(cover.begin, count);
        changes.emplace_back(cover.end, -count);
    }
    changes.emplace_back(1, MostSharing);
    std::ranges::sort(changes);
    std::vector<Opening> open;
    double begin = 0;
    int count = 0;
    for (const auto& [place, change] : changes) {
        const bool wereMany = count >= MostSharing, areMany = (count += change) >= MostSharing;
        if (wereMany && !areMany)
            begin = place;
        else if (!wereMany && areMany && place - begin > shortest)
            open.push_back({begin, place});
    }
    return open;
}

/// Thousands of lines may lie in one place, where equal parts stand behind each other. Mostly another one of the same part covers
/// the stroke whole, which came right before it, or many of others do: what else lies there tells nothing more.
void Strokes::FindCover(std::uint32_t number, std::vector<Cover>& covered) const
{
    const Stroke& stroke = _strokes[number];
    const double shortest = _shortest / stroke.way.Length();
    std::span<const std::uint32_t> known; // from the last cell
    std::vector<Opening> open{{0, 1}};    // where more of them count
    std::size_t next = MostSharing;
    covered.clear();
    _cells.ForEachAlong(stroke.start, stroke.start + stroke.way, [&](int x, int y, double, double) {
        const std::size_t cell = _cells.GetNumber(x, y);
        const std::span<const std::uint32_t> all = _below[cell];
        const std::span here(all.begin(), std::ranges::lower_bound(all, number));
        for (const std::uint32_t i : std::views::reverse(here)) {
            if (open.empty())
                return;
            while (!known.empty() && known.back() > i)
                known = known.first(known.size() - 1);
            if (!known.empty() && known.back() == i)
                continue;
            const Stroke& other = _strokes[i];
            if (!stroke.MayGoFor(other))
                continue;
            const std::optional<Cover> cover = FindOverlap(stroke, i);
            if (!cover || std::ranges::none_of(open, [&](const Opening& opening) {
                    return cover->begin < opening.end && cover->end > opening.begin;
                }))
                continue;
            covered.push_back(*cover);
            const bool isWhole = cover->begin <= shortest && cover->end >= 1 - shortest;
            if ((isWhole && !stroke.MayShare(other)) || covered.size() >= next) {
                open = FindOpen(stroke, covered);
                next = 2 * covered.size();
            }
        }
        known = here;
    });
    std::ranges::sort(covered);
    covered.erase(std::ranges::unique(covered).begin(), covered.end());
}

Piece Strokes::GetPiece(const Stroke& stroke, double begin, double end) const
{
    const Piece& piece = _pieces[stroke.part][stroke.piece];
    const auto [from, to] = GetEnds(stroke.part, piece);
    const auto getPlace = [&](double place) {
        return place == 0 ? piece.begin
               : place == 1
                   ? piece.end
                   : piece.begin + (piece.end - piece.begin) * _cells.GetProjection().GetPlaceInSpace(from, to, place);
    };
    return {piece.side, piece.isHidden, getPlace(begin), getPlace(end), (end - begin) * stroke.way.Length()};
}

std::vector<Piece> Strokes::GetLeft(const Stroke& stroke, const std::vector<Cover>& covered) const
{
    const double shortest = (stroke.isHidden ? _beside : _shortest) / stroke.way.Length();
    std::vector<Piece> left;
    const auto add = [&](double begin, double end) {
        if (end - begin > shortest)
            left.push_back(GetPiece(stroke, begin, end));
    };
    double open = 0;
    for (const Cover& cover : covered) {
        add(open, cover.begin);
        open = std::max(open, cover.end);
    }
    add(open, 1);
    return left;
}

LineOwner Strokes::GetOwner(const Stroke& stroke) const
{
    return {stroke.part, _views[stroke.part].GetShape().sides[_pieces[stroke.part][stroke.piece].side].curve};
}

/// Stretches that may show the colour of either part. The covers come in their order.
void Strokes::AddShared(const Stroke& stroke, const std::vector<Cover>& covered, std::vector<SharedPiece>& shared) const
{
    const double shortest = _shortest / stroke.way.Length();
    std::vector<double> places{0, 1};
    for (const Cover& cover : covered)
        for (const double place : {cover.begin, cover.end}) {
            const auto next = std::ranges::lower_bound(places, place);
            if ((next == places.end() || *next - place > shortest) &&
                (next == places.begin() || place - *std::prev(next) > shortest))
                places.insert(next, place);
        }
    std::vector<std::uint32_t> here; // covers
    auto next = covered.begin();
    for (std::size_t i = 1; i < places.size(); ++i) {
        const double begin = places[i - 1], end = places[i];
        std::erase_if(here, [&](std::uint32_t k) { return covered[k].end < end - shortest; });
        for (; next != covered.end() && next->begin <= begin + shortest; ++next)
            if (next->end >= end - shortest)
                here.push_back(static_cast<std::uint32_t>(next - covered.begin()));
        const auto getOther = [&](std::uint32_t k) -> const Stroke& { return _strokes[covered[k].by]; };
        if (here.empty() || !std::ranges::all_of(here, [&](std::uint32_t k) { return stroke.MayShare(getOther(k)); }))
            continue;
        const auto last = here.begin() + std::min<std::ptrdiff_t>(std::ssize(here), MostSharing);
        std::ranges::partial_sort(here, last, std::greater(), [&](std::uint32_t k) { return covered[k].by; });
        std::vector<LineOwner> others;
        std::transform(here.begin(), last, std::back_inserter(others),
                       [&](std::uint32_t k) { return GetOwner(getOther(k)); });
        std::ranges::sort(others);
        others.erase(std::ranges::unique(others).begin(), others.end());
        shared.push_back({stroke.part, GetPiece(stroke, begin, end), std::move(others)});
    }
}

std::vector<Strokes::Rest> Strokes::FindCovered(std::vector<SharedPiece>& shared) const
{
    constexpr std::size_t Together = 1024;
    std::vector<std::vector<Rest>> found((_strokes.size() + Together - 1) / Together);
    std::vector<std::vector<SharedPiece>> foundShared(found.size());
    ForAll(found.size(), [&](std::size_t k) {
        std::vector<Cover> covered;
        for (std::size_t i = k * Together; i < std::min(_strokes.size(), (k + 1) * Together); ++i) {
            if (IsOver(_deadline, i))
                return;
            const auto number = static_cast<std::uint32_t>(i);
            FindCover(number, covered);
            if (covered.empty())
                continue;
            found[k].push_back({_strokes[i].part, _strokes[i].piece, GetLeft(_strokes[i], covered)});
            if (!_strokes[i].isHidden)
                AddShared(_strokes[i], covered, foundShared[k]);
        }
    });
    std::vector<Rest> all;
    for (std::vector<Rest>& some : found)
        std::ranges::move(some, std::back_inserter(all));
    for (std::vector<SharedPiece>& some : foundShared)
        std::ranges::move(some, std::back_inserter(shared));
    std::ranges::sort(shared, {}, [](const SharedPiece& piece) { return std::tie(piece.part, piece.others); });
    return all;
}

} // namespace

std::vector<SharedPiece> DropCovered(const Cells& cells, const Nearness& near, std::span<const View> views,
                                     const Deadline& deadline, std::vector<std::vector<Piece>>& pieces)
{
    std::vector<SharedPiece> shared;
    const std::vector<Strokes::Rest> rests = Strokes(cells, near, views, deadline, pieces).FindCovered(shared);
    for (const Strokes::Rest& rest : rests)
        pieces[rest.part][rest.piece].end = -1; // gone
    ForAllStretches(pieces.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t part = begin; part < end; ++part)
            std::erase_if(pieces[part], [](const Piece& piece) { return piece.end < 0; });
    });
    for (const Strokes::Rest& rest : rests)
        pieces[rest.part].insert(pieces[rest.part].end(), rest.left.begin(), rest.left.end());
    return shared;
}

} // namespace HiddenLines
