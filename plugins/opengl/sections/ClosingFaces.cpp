/*
 * Places the faces that close cut solids in the eye's frame, cuts from their borders what upper
 * faces hide, and gives each face a level above those it covers. BeginView and then BeginStream
 * come first; faces are added, filled by Place and passed to FindLevels as the tail of the list.
 * That trims borders from the top down, then sets levels from below and gathers in _risen the old
 * faces to be drawn again. Corners, borders and styles lie in one arena and live as long as it
 * does.
 */
#include "opengl/sections/ClosingFaces.h"

#include "mathematics/QRTMathPlane.h"
#include "opengl/sections/MeetingFaces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int BeforeAll = -1; // streams

/// For rounding.
BoxRound<QRTMathPointf> GetRoomAround(const QRTMathPointf& seen, const SceneAxes& axes)
{
    const QRTMathPointf point = axes(seen);
    // The room grows with the coordinates, as the rounding of floats does: at (100, 200, 0) it is
    // 1e-5 * 300 = 0.003 to each side.
    const float hair = 1e-5f * (std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
    const QRTMathVectorf around(hair, hair, hair);
    return {point - around, point + around};
}

} // namespace

// Needs plane and the room for corners and border beforehand; that room tells how many are copied,
// so found must hold at least as many.
void ClosingFace::Place(const SectionFace& found, const WayToEye& toEye, const SceneAxes& axes)
{
    const std::array<float, 3> origin = toEye(static_cast<float>(found.origin.x), static_cast<float>(found.origin.y),
                                              static_cast<float>(found.origin.z));
    // The box starts inside out: the first point sets both ends, and a face without points touches
    // nothing.
    low = QRTMathPointf(3e38f, 3e38f, 3e38f);
    high = QRTMathPointf(-3e38f, -3e38f, -3e38f);
    const QRTMathVectorf upwards(plane[0], plane[1], plane[2]);
    const auto move = [&](QRTMathPointf& point) {
        const std::array<float, 3> way = toEye.Turn(point.x, point.y, point.z);
        point = QRTMathPointf(origin[0] + way[0], origin[1] + way[1], origin[2] + way[2]);
        // Takes away the point's height over the plane, which works for a normal of length one: at
        // height 0.002 it moves back by 0.002 along the normal.
        point -= upwards * (upwards * QRTMathVectorf(point.x, point.y, point.z) + plane[3]);
        const BoxRound<QRTMathPointf> room = GetRoomAround(point, axes);
        low = QRTMathPointf::GetMinimum(low, room.low);
        high = QRTMathPointf::GetMaximum(high, room.high);
    };
    std::copy_n(found.corners.begin(), corners.size(), corners.begin());
    std::copy_n(found.border.begin(), border.size(), border.begin());
    std::ranges::for_each(corners, move);
    for (SectionFace::Side& side : border) {
        move(side.from);
        move(side.to);
    }
}

namespace {

/// Where many overlap, few have a border that still shows. These hide most of the others' borders, so they are asked first.
constexpr float AmongOthers = 0, AtRim = 1;

/// Of a side, in parts of it.
struct Stretch
{
    double from, to;
};

/// As much of the side as lies in the triangle, by more than a hair. Else it ends before it begins.
Stretch FindWithin(std::array<QRTMathPoint2D, 3> triangle, const QRTMathPoint2D& start, const QRTMathPoint2D& end,
                   double hair)
{
    // The heights below are positive inside if the triangle turns counterclockwise.
    if (((triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0])) < 0)
        std::swap(triangle[1], triangle[2]);
    double from = 0, to = 1;
    for (int i = 0; i < 3 && from < to; ++i) {
        const QRTMathVector2D way = triangle[(i + 1) % 3] - triangle[i];
        const double length = std::sqrt(way.SquaredLength());
        if (!(length > 0))
            continue;
        // Heights of both ends over the line of this edge, less the hair. A side that runs along
        // the edge gets -hair twice and isn't hidden, so faces that only touch keep their borders.
        const double first = (way ^ (start - triangle[i])) / length - hair,
                     last = (way ^ (end - triangle[i])) / length - hair;
        if (first <= 0 && last <= 0)
            to = 0;
        else if (first < 0)
            from = std::max(from, first / (first - last));
        else if (last < 0)
            to = std::min(to, first / (first - last));
    }
    return {from, to};
}

/// Adds what is left, the last part first. False: nothing of the stretch is hidden.
bool TakeAway(std::vector<Stretch>& hidden, const Stretch& stretch, std::vector<Stretch>& rest)
{
    constexpr double Joint = 1e-3; // between two triangles
    // Parts that merely abut go too. What was left over earlier ends just where a hidden part
    // began, so the same triangle doesn't hide it again and the caller's loop comes to an end.
    std::erase_if(hidden, [&](const Stretch& other) { return other.to <= stretch.from || other.from >= stretch.to; });
    if (hidden.empty())
        return false;
    // Goes from the end to the start. Of 0 to 1 with 0.4 to 0.7 and 0.2 to 0.5 hidden, 0.7 to 1 is
    // left first, end falls to 0.4 and then 0.2, and 0 to 0.2 is left last.
    std::ranges::sort(hidden, std::greater(), &Stretch::to);
    double end = stretch.to;
    for (const auto& [from, to] : hidden) {
        if (to < end - Joint)
            rest.push_back({to, end});
        end = std::min(end, from);
    }
    if (end > stretch.from + Joint)
        rest.push_back({stretch.from, end});
    return true;
}

template <class T>
std::span<T> Allocate(FrameArena& arena, std::size_t count)
{
    return {static_cast<T*>(arena.Allocate(count * sizeof(T))), count};
}

} // namespace

/// What faces on top cover of its border isn't drawn. Where they only touch both have theirs.
void ClosingFaces::HideBorder(std::uint32_t lower, const MeetingFaces& uppers)
{
    ClosingFace& face = _faces[lower];
    constexpr std::size_t Few = 64; // are asked one by one
    std::vector<const ClosingFace*> few;
    // The 65th face ends the search, and then few is incomplete and serves only to show that there
    // are some.
    const bool areFew = uppers.ForEachPlace(lower, {face.low, face.high}, AmongOthers, [&](const ClosingFace& upper) {
        few.push_back(&upper);
        return few.size() <= Few;
    });
    if (few.empty())
        return;
    const double hair = 1e-4 * (face.high - face.low).Length();
    // The border mustn't be empty here; HideBorders sees to that.
    const QRTMathPlane plane(QRTMathPoint(face.border.front().from),
                             QRTMathVector(face.plane[0], face.plane[1], face.plane[2]));
    const auto flatten = [&](const QRTMathPointf& point) {
        double u, v;
        plane.Project(QRTMathPoint(point), u, v);
        return QRTMathPoint2D(u, v);
    };
    std::vector<SectionFace::Side> rest;
    std::vector<Stretch> asked, hidden;
    for (const SectionFace::Side& side : face.border) {
        const QRTMathPoint2D start = flatten(side.from), end = flatten(side.to);
        const auto get = [&](double at) {
            // The far end is taken as it is, not reckoned, so that neighbouring sides still meet
            // exactly.
            return at == 1 ? side.to : side.from + (side.to - side.from) * static_cast<float>(at);
        };
        // Works as a stack. A stretch that an upper face hides in part is dropped, and its
        // remains, pushed by TakeAway, are asked from the start; one that all leave alone goes to
        // rest. Stretches count in parts of the whole side, so hidden parts come out with the same
        // numbers each time.
        asked.assign(1, {0, 1});
        while (!asked.empty()) {
            const Stretch stretch = asked.back();
            asked.pop_back();
            BoxRound<QRTMathPointf> box = GetRoomAround(get(stretch.from), _axes);
            box.Add(GetRoomAround(get(stretch.to), _axes));
            const auto isLeftBy = [&](const ClosingFace& upper) {
                hidden.clear();
                for (std::size_t i = 0; i < upper.corners.size(); i += 3) {
                    const Stretch within = FindWithin(
                        {flatten(upper.corners[i]), flatten(upper.corners[i + 1]), flatten(upper.corners[i + 2])},
                        start, end, hair);
                    if (within.from < within.to)
                        hidden.push_back(within);
                }
                return !TakeAway(hidden, stretch, asked);
            };
            if (areFew ? std::ranges::all_of(few,
                                             [&](const ClosingFace* upper) {
                                                 return !box.Touches({upper->low, upper->high}) || isLeftBy(*upper);
                                             })
                       : uppers.ForEachPlace(lower, box, AtRim, isLeftBy) &&
                             uppers.ForEachPlace(lower, box, AmongOthers, isLeftBy))
                rest.push_back({get(stretch.from), get(stretch.to), side.kind});
        }
    }
    // A side hidden in its middle becomes two, so there may be more than the span has room for.
    // Its former memory stays in the arena until that is reset.
    if (rest.size() > face.border.size())
        face.border = Allocate<SectionFace::Side>(_arena, rest.size());
    face.border = face.border.first(rest.size());
    std::ranges::copy(rest, face.border.begin());
}

void ClosingFaces::BeginView(const SceneAxes& axes)
{
    _axes = axes;
    _faces.clear();
    _arena.Reset();
    _countBefore = 0;
}

ClosingFaces::Kept ClosingFaces::Keep()
{
    for (ClosingFace& face : _faces) {
        // Below any stream counted from 0, so BeginStream won't erase these when they come back
        // through GoOn.
        face.stream = BeforeAll;
        face.isBorderDrawn = true;
    }
    Kept kept;
    kept._faces = std::exchange(_faces, {});
    // The arena goes along, since the spans and styles of the faces point into it.
    kept._arena = std::exchange(_arena, {});
    return kept;
}

void ClosingFaces::GoOn(const Kept& kept)
{
    // Copies the faces but not what their spans point to, so kept must outlive them here.
    // BeginStream has to follow, as _countBefore doesn't count them yet.
    _faces = kept._faces;
}

void ClosingFaces::BeginStream(int stream)
{
    // With streams 0, 1 and 2 there, beginning 1 again leaves those of 0 and the kept ones.
    std::erase_if(_faces, [stream](const ClosingFace& face) { return face.stream >= stream; });
    _stream = stream;
    _countBefore = _faces.size();
}

void ClosingFaces::ForgetStream()
{
    // Enough because new faces are added at the end.
    _faces.resize(_countBefore);
}

const ClosingStyle* ClosingFaces::Add(const ClosingStyle& style)
{
    return _arena.Make<ClosingStyle>(style);
}

ClosingFace& ClosingFaces::Add(std::size_t cornerCount, std::size_t sideCount)
{
    // The reference holds until the next face is added, which may move them all. _risen points
    // into the same list.
    ClosingFace& face = _faces.emplace_back();
    face.stream = _stream;
    face.corners = Allocate<QRTMathPointf>(_arena, cornerCount);
    face.border = Allocate<SectionFace::Side>(_arena, sideCount);
    return face;
}

void ClosingFaces::FindLevels(std::size_t firstNew, bool areHighlighted)
{
    _risen.clear();
    BoxRound<QRTMathPointf> place;
    for (const ClosingFace& face : std::span(_faces).subspan(firstNew))
        place.Add({face.low, face.high});
    std::vector<std::uint32_t> order = FindAt(place);
    if (order.empty())
        return;
    MeetingFaces meeting(_faces, order);
    meeting.LeaveOutSingle(order); // most are
    HideBorders(order, firstNew, meeting);
    // A risen face may reach out of the place and lie beneath an old one that wasn't looked at, so
    // the search is repeated in the wider place. It ends once no risen face sticks out. Borders
    // needn't be cut again, as no face is new in a later round.
    while (Raise(order, firstNew, areHighlighted, meeting, place)) { // those that rose may meet others elsewhere
        order = FindAt(place);
        meeting = MeetingFaces(_faces, order);
    }
}

/// The slimmest first.
std::vector<std::uint32_t> ClosingFaces::FindAt(const BoxRound<QRTMathPointf>& place) const
{
    std::vector<std::uint32_t> found;
    for (std::uint32_t i = 0; i < _faces.size(); ++i)
        if (place.Touches({_faces[i].low, _faces[i].high}))
            found.push_back(i);
    std::ranges::sort(found, [&](std::uint32_t a, std::uint32_t b) { return _faces[a].CoversBefore(_faces[b]); });
    return found;
}

/// Solid by solid: each face asks those that came before it.
void ClosingFaces::GoThrough(std::span<const std::uint32_t> order, auto ask, auto add) const
{
    for (auto solid = order.begin(); solid != order.end();) {
        const auto next = std::find_if(solid, order.end(),
                                       [&](std::uint32_t i) { return _faces[i].number != _faces[*solid].number; });
        // All faces of a solid ask before one of them is added, so they don't cover each other.
        // This needs them side by side, as the order by rank and number puts them.
        std::for_each(solid, next, ask);
        std::for_each(solid, next, add);
        solid = next;
    }
}

void ClosingFaces::HideBorders(std::span<const std::uint32_t> order, std::size_t firstNew, MeetingFaces& uppers)
{
    const auto isNew = [&](std::uint32_t i) { return i >= firstNew; };
    // First new faces ask all that lie above them, then old ones ask the new ones alone.
    for (const bool ofNew : {true, false}) { // what is old was hidden by what is old
        if (!ofNew && firstNew == 0)
            return;
        uppers.Clear();
        GoThrough(
            order,
            [&](std::uint32_t i) {
                if (isNew(i) == ofNew && !_faces[i].border.empty())
                    HideBorder(i, uppers);
            },
            [&](std::uint32_t i) {
                // Comes after its own border was cut, so a face whose border is gone by now counts
                // among the others.
                if ((ofNew || isNew(i)) && !_faces[i].corners.empty())
                    uppers.Add(i, _faces[i].border.empty() ? AmongOthers : AtRim);
            });
    }
}

/// From below. True: it was done in too small a place, which now has grown.
bool ClosingFaces::Raise(std::span<const std::uint32_t> order, std::size_t firstNew, bool areHighlighted,
                         MeetingFaces& all, BoxRound<QRTMathPointf>& place)
{
    const std::vector<std::uint32_t> upwards(order.rbegin(), order.rend());
    all.Clear();
    MeetingFaces drawnNow = all;
    std::vector<bool> haveRisen(_faces.size());
    _risen.clear();
    bool hasGrown = false;
    GoThrough(
        upwards,
        [&](std::uint32_t i) {
            ClosingFace& face = _faces[i];
            if (i >= firstNew) {
                // Over faces on levels 1 and 3 it gets 4; over nothing it gets 1.
                face.level = std::max(all.FindHighest(i), 0.f) + 1;
                return;
            }
            const float least = drawnNow.FindHighest(i) + 1;
            // An old face on level 2 over a new one on 2 rises to 3. In a further round least is 3
            // again, and as equal counts too, it stays among the risen. An old one on 4 over a new
            // one on 1 is far enough above and stays as drawn, unless highlighted.
            haveRisen[i] = least >= face.level || (areHighlighted && least != MeetingFaces::None);
            if (!haveRisen[i])
                return;
            _risen.push_back(&face);
            face.level = std::max(face.level, least);
            face.isBorderDrawn = false;
            const BoxRound<QRTMathPointf> former = place;
            place.Add({face.low, face.high});
            hasGrown |= !former.Contains(place); // what is no number doesn't widen it
        },
        [&](std::uint32_t i) {
            all.Add(i, _faces[i].level);
            // Risen faces count as drawn now, so they can lift old ones above them in turn.
            if (i >= firstNew || haveRisen[i])
                drawnNow.Add(i, _faces[i].level);
        });
    return hasGrown;
}

bool ClosingFaces::HasBorders(bool areDrawn) const
{
    return std::ranges::any_of(
        _faces, [=](const ClosingFace& face) { return !face.border.empty() && face.isBorderDrawn == areDrawn; });
}

} // namespace QRTInternal
