/*
 * Finds which closing faces lie over one another in the same plane, and the greatest height given
 * to those that a face meets. The constructor puts equal faces into one place, orders the places
 * by plane and position, and builds a binary tree of their boxes over them. LeaveOutSingle uses
 * the tree to drop faces that meet nobody. Clear, Add and FindHighest use a second array over the
 * same nodes, with the greatest height below each. The faces are only referred to, so they have to
 * outlive this.
 */
#include "opengl/sections/MeetingFaces.h"

#include "basics/NumberTable.h"
#include "geometry/OrderInSpace.h"
#include "opengl/sections/CutFrames.h"
#include "opengl/sections/CutStack.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace QRTInternal {

namespace {

bool AreInOnePlace(const ClosingFace& a, const ClosingFace& b)
{
    return a.low == b.low && a.high == b.high && a.plane == b.plane && std::ranges::equal(a.corners, b.corners);
}

/// The same for faces in one place.
std::uint64_t GetHash(const ClosingFace& face)
{
    std::uint64_t hash = face.corners.size();
    const auto add = [&](const QRTMathPointf& point) {
        for (int i = 0; i < 3; ++i)
            hash = AddToHash(hash, std::bit_cast<std::uint32_t>(point[i]));
    };
    for (const float value : face.plane)
        hash = AddToHash(hash, std::bit_cast<std::uint32_t>(value));
    add(face.low);
    add(face.high);
    std::ranges::for_each(face.corners, add);
    return hash;
}

} // namespace

MeetingFaces::Reach::Reach(const ClosingFace& face)
    : low(face.low),
      high(face.high),
      slimmest(high - low),
      shortest(slimmest.Length()),
      longest(shortest),
      lowPlane(face.plane),
      highPlane(face.plane)
{}

// Each value is joined so that MayMeet can refuse a node only if it would refuse every face below:
// the box grows, while the least sizes shrink.
void MeetingFaces::Reach::Add(const Reach& other)
{
    low = QRTMathPointf::GetMinimum(low, other.low);
    high = QRTMathPointf::GetMaximum(high, other.high);
    for (int i = 0; i < 3; ++i)
        slimmest[i] = std::min(slimmest[i], other.slimmest[i]);
    shortest = std::min(shortest, other.shortest);
    longest = std::max(longest, other.longest);
    for (int i = 0; i < 4; ++i) {
        lowPlane[i] = std::min(lowPlane[i], other.lowPlane[i]);
        highPlane[i] = std::max(highPlane[i], other.highPlane[i]);
    }
}

/// Those that only touch lie side by side.
bool MeetingFaces::Reach::MayMeet(const Reach& face) const
{
    constexpr float Touching = 1e-3f; // of the smaller one
    // Boxes with diagonals of 10 have to share more than about 0.01 along an axis, else they lie
    // side by side. Where one of them is itself that thin, as a face across the axis is, a small
    // overlap is normal and doesn't count against them.
    const float flat = Touching * std::min(shortest, face.longest),
                flattest = Touching * std::min(longest, face.longest);
    for (int i = 0; i < 3; ++i) {
        const float common = std::min(high[i], face.high[i]) - std::max(low[i], face.low[i]);
        if (common < 0 || (common < flat && std::min(slimmest[i], face.slimmest[i]) > flattest))
            return false;
    }
    View::Four nearest;
    // The plane within the node's range that is nearest to that of the face. For a single place it
    // is the place's own plane; the turned plane is a different one.
    for (int i = 0; i < 4; ++i)
        nearest[i] = std::clamp(face.lowPlane[i], lowPlane[i], highPlane[i]);
    return AreSame(nearest, face.lowPlane);
}

MeetingFaces::MeetingFaces(std::span<const ClosingFace> faces, std::span<const std::uint32_t> chosen)
    : _faces(faces), _places(faces.size())
{
    NumberTable known;
    std::vector<std::uint32_t> firsts;
    BoxRound<QRTMathPointf> box;
    for (const std::uint32_t i : chosen) {
        std::uint32_t& place = known[GetHash(faces[i])];
        // The hash only suggests a place, and the comparison decides. If another place has the
        // same hash, the new one takes over its entry.
        if (place == NumberTable::Absent || !AreInOnePlace(faces[firsts[place]], faces[i])) {
            place = static_cast<std::uint32_t>(firsts.size());
            firsts.push_back(i);
            if (faces[i].low.x <= faces[i].high.x) // it has corners or a border
                box.Add({faces[i].low, faces[i].high});
        }
        _places[i] = place;
    }
    std::vector<std::uint32_t> order = FindOrderInSpace(box, firsts.size(), [&](std::uint32_t place) {
        const ClosingFace& face = faces[firsts[place]];
        return face.low + (face.high - face.low) / 2;
    });
    // Plane first; as the sort is stable, places in one plane keep their order in space.
    // Neighbours in the tree are thus close, and whole branches can be refused early.
    std::ranges::stable_sort(order, {}, [&](std::uint32_t place) { return faces[firsts[place]].plane; });
    const std::size_t count = order.size();
    std::vector<std::uint32_t> moved(count);
    _firsts.resize(count);
    // The places fill the second half, and node i has the children 2i and 2i + 1. With three
    // places these are nodes 3 to 5, node 2 joins 4 and 5, and the root 1 joins 2 and 3.
    _nodes.resize(2 * count);
    for (std::uint32_t i = 0; i < count; ++i) {
        moved[order[i]] = i;
        _firsts[i] = firsts[order[i]];
        _nodes[count + i] = Reach(faces[_firsts[i]]);
    }
    _areShared.resize(count);
    // Only chosen faces get a place that means something; the others keep 0, so the methods must
    // be asked for chosen ones alone.
    for (const std::uint32_t i : chosen) {
        _places[i] = moved[_places[i]];
        if (_firsts[_places[i]] != i)
            _areShared[_places[i]] = true;
    }
    for (std::size_t node = count; --node > 0;) {
        _nodes[node] = _nodes[2 * node];
        _nodes[node].Add(_nodes[2 * node + 1]);
    }
    Clear();
}

void MeetingFaces::LeaveOutSingle(std::vector<std::uint32_t>& faces) const
{
    constexpr std::size_t Some = 64; // are worth a thread
    // Of char, as threads write neighbouring entries, which would share bytes in a vector of bool.
    std::vector<char> areSingle(faces.size());
    ForAll((faces.size() + Some - 1) / Some, [&](std::size_t number) {
        for (std::size_t i = number * Some; i < std::min(faces.size(), (number + 1) * Some); ++i)
            areSingle[i] =
                !_areShared[_places[faces[i]]] && !MeetsOthers(1, Reach(_faces[faces[i]]), _places[faces[i]]);
    });
    std::size_t number = 0;
    // Relies on being called once for each face, from front to back, to keep number in step.
    std::erase_if(faces, [&](std::uint32_t) { return areSingle[number++]; });
}

bool MeetingFaces::MeetsOthers(std::size_t node, const Reach& face, std::uint32_t place) const
{
    if (IsPlace(node))
        return node - _nodes.size() / 2 != place && _nodes[node].MayMeet(face);
    return _nodes[node].MayMeet(face) && (MeetsOthers(2 * node, face, place) || MeetsOthers(2 * node + 1, face, place));
}

void MeetingFaces::Clear()
{
    _heights.assign(_nodes.size(), None);
}

void MeetingFaces::Add(std::uint32_t face, float height)
{
    // A node that is already as high has only such nodes above it, so the climb can stop there.
    // After 3 at node 5 of three places, 2 at node 4 stops at node 2.
    for (std::size_t node = _nodes.size() / 2 + _places[face]; node > 0 && _heights[node] < height; node /= 2)
        _heights[node] = height;
}

float MeetingFaces::FindHighest(std::uint32_t face) const
{
    float highest = None;
    FindHighest(1, Reach(_faces[face]), highest);
    return highest;
}

void MeetingFaces::FindHighest(std::size_t node, const Reach& face, float& highest) const
{
    // Nothing below can beat what was found, or nothing below meets the face. Unlike in
    // MeetsOthers, the face's own place isn't left out.
    if (!(_heights[node] > highest) || !_nodes[node].MayMeet(face))
        return;
    if (IsPlace(node)) {
        highest = _heights[node];
        return;
    }
    // The higher child goes first, so that its result may spare the other one.
    const std::size_t higher = 2 * node + (_heights[2 * node + 1] > _heights[2 * node]);
    FindHighest(higher, face, highest);
    FindHighest(higher ^ 1, face, highest);
}

} // namespace QRTInternal
