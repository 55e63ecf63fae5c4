#include "opengl/sections/KeptSections.h"

#include "clipping/CutOrder.h"
#include "mathematics/QRTMathPlane.h"
#include "opengl/sections/CutStack.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

namespace QRTInternal {

/// Long after the last section its memory goes.
void KeptSections::BeginView()
{
    constexpr int Many = 256;
    if (++_viewsWithout == Many)
        *this = {};
    _former.swap(_faces);
    _faces.clear();
    _lentCount = 0;
    _toldCount = 0;
    _countBefore = 0;
    _number = 0;
    _known.BeginView();
    _blocks.BeginView();
}

void KeptSections::BeginStream(int stream)
{
    std::erase_if(_faces, [stream](const Face& face) { return face.stream >= stream; });
    _stream = stream;
    _countBefore = _faces.size();
}

void KeptSections::ForgetStream()
{
    _faces.resize(_countBefore);
}

void KeptSections::BeginSolids(const std::vector<CutNode>& nodes, Kind kind)
{
    _cuts = nodes;
    _areHighlighted = kind == Highlighted;
    _areSheets = kind == Sheets;
    _count = _toldCount = 0;
    _series.clear();
    _areTold = _isBegun = false;
}

/// The same one has the same place in both times.
void KeptSections::BeginSolid(std::uint32_t key)
{
    _isBegun = true;
    _current = _count++;
    if (_areTold)
        return;
    if (_toldCount == _solids.size())
        _solids.emplace_back();
    Solid& told = _solids[_toldCount++]; // which keeps its memory
    told.key = key;
    told.solid.walls.clear();
    told.isDrawn = false;
}

/// What nobody tells of is one.
KeptSections::Solid& KeptSections::GetSolid()
{
    if (!_isBegun)
        BeginSolid(0);
    return _solids[std::min(_current, _toldCount - 1)];
}

bool KeptSections::Add(const SolidCuts::Wall& wall, const WayToEye& toEye, const QRTSectionTree& cut)
{
    Solid& told = GetSolid();
    const bool isFirst = told.solid.walls.empty();
    if (isFirst) {
        told.toEye = toEye;
        told.solid.cut = cut;
    }
    told.solid.walls.push_back(wall);
    return isFirst;
}

void KeptSections::SetStyle(const Style& style)
{
    GetSolid().style = style;
}

KeptSections::Series KeptSections::TakeSeries()
{
    return _nextSeries < _series.size() ? _series[_nextSeries++] : Series();
}

void KeptSections::Find()
{
    constexpr std::uint32_t IgnoresNormals = CutOrder::IgnoresNormals, IsInwards = CutOrder::IsInwards;
    const std::size_t first = _faces.size();
    const std::span<Solid> all(_solids.data(), _toldCount);
    if (!all.empty())
        _viewsWithout = 0;
    _known.Begin();
    for (Solid& told : all) {
        told.solid.ignoresNormals = told.key & IgnoresNormals;
        told.solid.isInwards = told.key & IsInwards;
        told.found = told.solid.walls.empty() ? nullptr : &_known.Ask(told.solid);
    }
    _known.Find();
    for (Solid& told : all) {
        told.firstFace = _faces.size();
        if (told.found)
            AddFaces(told);
        told.endFace = _faces.size();
    }
    constexpr std::size_t Some = 64; // are worth a thread
    ForAll((all.size() + Some - 1) / Some, [&](std::size_t number) {
        std::ranges::for_each(all.subspan(number * Some, std::min(Some, all.size() - number * Some)),
                              [this](const Solid& told) { PlaceFaces(told); });
    });
    FindLevels(first);
    _areTold = true;
    _isBegun = false;
    _count = _nextSeries = 0;
}

std::span<KeptSections::Face> KeptSections::TakeFaces()
{
    if (_toldCount == 0)
        return {};
    Solid& told = GetSolid();
    if (std::exchange(told.isDrawn, true))
        return {};
    return std::span(_faces).subspan(told.firstFace, told.endFace - told.firstFace);
}

KeptSections::Face& KeptSections::AddFace()
{
    Face& face = _faces.emplace_back();
    if (_lentCount < _former.size()) {
        Face& former = _former[_lentCount++];
        face.corners = std::move(former.corners);
        face.border = std::move(former.border);
    }
    return face;
}

void KeptSections::AddFaces(const Solid& told)
{
    const auto& [x, y, z] = told.toEye.fromCenter.columns;
    const float determinant =
        x[0] * (y[1] * z[2] - y[2] * z[1]) - x[1] * (y[0] * z[2] - y[2] * z[0]) + x[2] * (y[0] * z[1] - y[1] * z[0]);
    const std::uint32_t rank = CutOrder::GetRank(told.key, determinant);
    constexpr std::uint32_t OfHighlights = 1u << 31;
    const std::uint32_t number = _number++ + (_areHighlighted ? 0 : OfHighlights);
    for (const SectionFace& found : told.found->all) {
        Face& face = AddFace();
        face.style = told.style;
        face.rank = rank;
        face.stream = _stream;
        face.number = number;
        face.plane = _cuts[static_cast<std::size_t>(found.node)].plane;
        if (!found.looksUp)
            face.plane = Turn(face.plane);
    }
}

/// In the eye's frame.
void KeptSections::PlaceFaces(const Solid& told)
{
    const bool isOpen = _areSheets || (told.key & CutOrder::IsOpen);
    for (std::size_t i = told.firstFace; i < told.endFace; ++i) {
        const SectionFace& found = told.found->all[i - told.firstFace];
        Face& face = _faces[i];
        const std::array<float, 3> origin = told.toEye(
            static_cast<float>(found.origin.x), static_cast<float>(found.origin.y), static_cast<float>(found.origin.z));
        face.low = QRTMathPointf(3e38f, 3e38f, 3e38f);
        face.high = QRTMathPointf(-3e38f, -3e38f, -3e38f);
        const auto move = [&](QRTMathPointf& point) {
            const std::array<float, 3> way = told.toEye.Turn(point.x, point.y, point.z);
            point = QRTMathPointf(origin[0] + way[0], origin[1] + way[1], origin[2] + way[2]);
            const float off =
                face.plane[0] * point.x + face.plane[1] * point.y + face.plane[2] * point.z + face.plane[3];
            point -= QRTMathVectorf(face.plane[0], face.plane[1], face.plane[2]) * off;
            const float hair = 1e-5f * (std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
            const QRTMathVectorf around(hair, hair, hair);
            face.low = QRTMathPointf::GetMinimum(face.low, point - around);
            face.high = QRTMathPointf::GetMaximum(face.high, point + around);
        };
        face.corners = found.corners;
        face.border = found.border;
        std::ranges::for_each(face.corners, move);
        for (SectionFace::Side& side : face.border) {
            move(side.from);
            move(side.to);
        }
        if (isOpen)
            face.corners.clear();
    }
}

/// Those that only touch lie side by side.
bool KeptSections::Face::Meets(const Face& other) const
{
    constexpr float Touching = 1e-3f; // of the smaller one
    const QRTMathVectorf size = high - low, ofOther = other.high - other.low;
    const float flat = Touching * std::min(size.Length(), ofOther.Length());
    for (int i = 0; i < 3; ++i) {
        const float common = std::min(high[i], other.high[i]) - std::max(low[i], other.low[i]);
        if (common < (std::min(size[i], ofOther[i]) > flat ? flat : 0))
            return false;
    }
    return AreSame(plane, other.plane);
}

namespace {

/// What a face on top covers of the border of another one isn't drawn. Where they only touch both have theirs.
void HideBorder(KeptSections::Face& lower, const KeptSections::Face& upper)
{
    const double hair = 1e-4 * (lower.high - lower.low).Length();
    const QRTMathPlane plane(QRTMathPoint(upper.corners.front()),
                             QRTMathVector(upper.plane[0], upper.plane[1], upper.plane[2]));
    const auto flatten = [&](const QRTMathPointf& point) {
        double u, v;
        plane.Project(QRTMathPoint(point), u, v);
        return QRTMathPoint2D(u, v);
    };
    std::vector<std::array<QRTMathPoint2D, 3>> triangles;
    for (std::size_t i = 0; i < upper.corners.size(); i += 3) {
        auto& [a, b, c] = triangles.emplace_back(
            std::array{flatten(upper.corners[i]), flatten(upper.corners[i + 1]), flatten(upper.corners[i + 2])});
        if (((b - a) ^ (c - a)) < 0)
            std::swap(b, c);
    }
    std::vector<SectionFace::Side> rest;
    std::vector<std::pair<double, double>> hidden;
    for (const SectionFace::Side& side : lower.border) {
        const QRTMathPoint2D start = flatten(side.from), end = flatten(side.to);
        hidden.clear();
        for (const auto& triangle : triangles) {
            double from = 0, to = 1;
            for (int i = 0; i < 3 && from < to; ++i) {
                const QRTMathVector2D way = triangle[(i + 1) % 3] - triangle[i];
                const double length = std::sqrt(way.SquaredLength());
                if (!(length > 0))
                    continue;
                const double first = (way ^ (start - triangle[i])) / length - hair,
                             last = (way ^ (end - triangle[i])) / length - hair;
                if (first <= 0 && last <= 0)
                    to = 0;
                else if (first < 0)
                    from = std::max(from, first / (first - last));
                else if (last < 0)
                    to = std::min(to, first / (first - last));
            }
            if (from < to)
                hidden.emplace_back(from, to);
        }
        std::ranges::sort(hidden);
        const auto get = [&](double at) { return side.from + (side.to - side.from) * static_cast<float>(at); };
        constexpr double Joint = 1e-3; // between two triangles
        double at = 0;
        for (const auto& [from, to] : hidden) {
            if (from > at + Joint)
                rest.push_back({get(at), get(from), side.kind});
            at = std::max(at, to);
        }
        if (at < 1 - Joint)
            rest.push_back({at == 0 ? side.from : get(at), side.to, side.kind});
    }
    lower.border = std::move(rest);
}

} // namespace

/// Those of former cuts keep theirs.
void KeptSections::FindLevels(std::size_t firstNew)
{
    constexpr float Alone = 1;
    std::vector<std::uint32_t> byPlace(_faces.size());
    for (std::uint32_t i = 0; i < byPlace.size(); ++i)
        byPlace[i] = i;
    std::ranges::sort(byPlace, {}, [&](std::uint32_t i) { return _faces[i].low.x; });
    struct Pair
    {
        std::uint32_t face, other;
    };
    std::vector<Pair> pairs; // of each new one
    for (std::size_t i = 0; i < byPlace.size(); ++i)
        for (std::size_t k = i + 1; k < byPlace.size() && _faces[byPlace[k]].low.x <= _faces[byPlace[i]].high.x; ++k) {
            const std::uint32_t a = byPlace[i], b = byPlace[k];
            if (std::max(a, b) < firstNew || _faces[a].number == _faces[b].number || !_faces[a].Meets(_faces[b]))
                continue;
            if (a >= firstNew)
                pairs.push_back({a, b});
            if (b >= firstNew)
                pairs.push_back({b, a});
        }
    const auto isLarger = [&](std::uint32_t a, std::uint32_t b) { return _faces[b].CoversBefore(_faces[a]); };
    std::ranges::stable_sort(pairs, isLarger, &Pair::face);
    for (std::size_t i = firstNew; i < _faces.size(); ++i)
        _faces[i].level = Alone;
    for (std::size_t i = 0; i < pairs.size();) {
        Face& face = _faces[pairs[i].face];
        float below = 0, above = std::numeric_limits<float>::infinity();
        const std::uint32_t number = pairs[i].face;
        for (; i < pairs.size() && pairs[i].face == number; ++i) {
            const std::uint32_t other = pairs[i].other;
            if (isLarger(other, number)) {
                below = std::max(below, _faces[other].level);
            } else if (other < firstNew) {
                above = std::min(above, _faces[other].level);
                _faces[other].comesAgain |= _areHighlighted;
            }
        }
        face.level = std::min(std::max(below + 1, Alone), (below + above) / 2);
    }
    for (const auto& [a, b] : pairs)
        if (a < b || b < firstNew) { // each once
            Face &upper = _faces[isLarger(a, b) ? b : a], &lower = _faces[isLarger(a, b) ? a : b];
            if (!upper.corners.empty() && !lower.border.empty())
                HideBorder(lower, upper);
        }
}

bool KeptSections::HasBorders(bool areDrawn) const
{
    return std::ranges::any_of(
        _faces, [=](const Face& face) { return face.style.hasBorder && face.isBorderDrawn == areDrawn; });
}

} // namespace QRTInternal
