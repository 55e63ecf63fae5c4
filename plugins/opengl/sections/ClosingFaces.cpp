#include "opengl/sections/ClosingFaces.h"

#include "mathematics/QRTMathPlane.h"
#include "opengl/sections/CutStack.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <tuple>
#include <utility>

namespace QRTInternal {

void ClosingFace::Place(const SectionFace& found, const WayToEye& toEye)
{
    const std::array<float, 3> origin = toEye(static_cast<float>(found.origin.x), static_cast<float>(found.origin.y),
                                              static_cast<float>(found.origin.z));
    low = QRTMathPointf(3e38f, 3e38f, 3e38f);
    high = QRTMathPointf(-3e38f, -3e38f, -3e38f);
    const QRTMathVectorf upwards(plane[0], plane[1], plane[2]);
    const auto move = [&](QRTMathPointf& point) {
        const std::array<float, 3> way = toEye.Turn(point.x, point.y, point.z);
        point = QRTMathPointf(origin[0] + way[0], origin[1] + way[1], origin[2] + way[2]);
        point -= upwards * (upwards * QRTMathVectorf(point.x, point.y, point.z) + plane[3]);
        const float hair = 1e-5f * (std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
        const QRTMathVectorf around(hair, hair, hair);
        low = QRTMathPointf::GetMinimum(low, point - around);
        high = QRTMathPointf::GetMaximum(high, point + around);
    };
    std::copy_n(found.corners.begin(), corners.size(), corners.begin());
    std::copy_n(found.border.begin(), border.size(), border.begin());
    std::ranges::for_each(corners, move);
    for (SectionFace::Side& side : border) {
        move(side.from);
        move(side.to);
    }
}

/// Those that only touch lie side by side.
bool ClosingFace::Meets(const ClosingFace& other) const
{
    constexpr float Touching = 1e-3f; // of the smaller one
    float common[3];
    for (int i = 0; i < 3; ++i)
        if ((common[i] = std::min(high[i], other.high[i]) - std::max(low[i], other.low[i])) < 0)
            return false;
    const QRTMathVectorf size = high - low, ofOther = other.high - other.low;
    const float flat = Touching * std::min(size.Length(), ofOther.Length());
    for (int i = 0; i < 3; ++i)
        if (common[i] < flat && std::min(size[i], ofOther[i]) > flat)
            return false;
    return AreSame(plane, other.plane);
}

namespace {

template <class T>
std::span<T> Allocate(FrameArena& arena, std::size_t count)
{
    return {static_cast<T*>(arena.Allocate(count * sizeof(T))), count};
}

} // namespace

/// What a face on top covers of the border of another one isn't drawn. Where they only touch both have theirs.
void ClosingFaces::HideBorder(ClosingFace& lower, const ClosingFace& upper)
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
    if (rest.size() > lower.border.size())
        lower.border = Allocate<SectionFace::Side>(_arena, rest.size());
    lower.border = lower.border.first(rest.size());
    std::ranges::copy(rest, lower.border.begin());
}

void ClosingFaces::BeginView()
{
    _faces.clear();
    _arena.Reset();
    _countBefore = 0;
}

void ClosingFaces::BeginStream(int stream)
{
    std::erase_if(_faces, [stream](const ClosingFace& face) { return face.stream >= stream; });
    _stream = stream;
    _countBefore = _faces.size();
}

void ClosingFaces::ForgetStream()
{
    _faces.resize(_countBefore);
}

const ClosingStyle* ClosingFaces::Add(const ClosingStyle& style)
{
    return _arena.Make<ClosingStyle>(style);
}

ClosingFace& ClosingFaces::Add(std::size_t cornerCount, std::size_t sideCount)
{
    ClosingFace& face = _faces.emplace_back();
    face.stream = _stream;
    face.corners = Allocate<QRTMathPointf>(_arena, cornerCount);
    face.border = Allocate<SectionFace::Side>(_arena, sideCount);
    return face;
}

void ClosingFaces::FindLevels(std::size_t firstNew, bool areHighlighted)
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
    // The largest solids first. One that two planes cut has two faces: the pairs of each stand together
    std::ranges::stable_sort(pairs, std::greater(), [&](const Pair& pair) {
        return std::tuple(_faces[pair.face].rank, _faces[pair.face].number, pair.face);
    });
    for (std::size_t i = firstNew; i < _faces.size(); ++i)
        _faces[i].level = Alone;
    for (std::size_t i = 0; i < pairs.size();) {
        ClosingFace& face = _faces[pairs[i].face];
        float below = 0, above = std::numeric_limits<float>::infinity();
        const std::uint32_t number = pairs[i].face;
        for (; i < pairs.size() && pairs[i].face == number; ++i) {
            const std::uint32_t other = pairs[i].other;
            if (isLarger(other, number)) {
                below = std::max(below, _faces[other].level);
            } else if (other < firstNew) {
                above = std::min(above, _faces[other].level);
                _faces[other].comesAgain |= areHighlighted;
            }
        }
        face.level = std::min(std::max(below + 1, Alone), (below + above) / 2);
    }
    for (const auto& [a, b] : pairs)
        if (a < b || b < firstNew) { // each once
            ClosingFace &upper = _faces[isLarger(a, b) ? b : a], &lower = _faces[isLarger(a, b) ? a : b];
            if (!upper.corners.empty() && !lower.border.empty())
                HideBorder(lower, upper);
        }
}

bool ClosingFaces::HasBorders(bool areDrawn) const
{
    return std::ranges::any_of(
        _faces, [=](const ClosingFace& face) { return !face.border.empty() && face.isBorderDrawn == areDrawn; });
}

} // namespace QRTInternal
