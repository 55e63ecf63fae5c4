#pragma once

#include "geometry/BoxRound.h"
#include "opengl/sections/ClosingFaces.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

namespace QRTInternal {

/// Finds faces that meet another one, among those that were added so far. However many lie in one spot, few are looked at: those
/// with the same corners are one place, and places are the leaves of a tree, whose nodes tell what meets none of theirs.
///
///                1           holds all places
///           2         3      each holds two others
///         4   5     6   7    the second half are places, along a curve through space
class MeetingFaces
{
public:
    static constexpr float None = -std::numeric_limits<float>::infinity();

    MeetingFaces(std::span<const ClosingFace> faces,
                 std::span<const std::uint32_t> chosen); ///< no others are asked for

    /// Those that meet no other one, whether that was added or not.
    void LeaveOutSingle(std::vector<std::uint32_t>& faces) const;
    void Clear(); ///< none is added
    void Add(std::uint32_t face, float height);
    float FindHighest(std::uint32_t face) const; ///< that meets it. None: there is none
    /// visit(other): one of each place that is so high, meets the face and touches the box, until the answer is false, as it is here
    /// then. Those that reach far round the box come first.
    template <class Visit>
    bool ForEachPlace(std::uint32_t face, const BoxRound<QRTMathPointf>& box, float leastHeight, Visit visit) const
    {
        return VisitPlaces(1, Reach(_faces[face]), box, leastHeight, visit);
    }

private:
    /// Of a face, or of several.
    struct Reach
    {
        Reach() = default;
        explicit Reach(const ClosingFace& face);
        void Add(const Reach& other);
        bool MayMeet(const Reach& face) const;

        QRTMathPointf low, high;
        QRTMathVectorf slimmest; ///< along each axis
        float shortest, longest;
        View::Four lowPlane, highPlane;
    };

    bool IsPlace(std::size_t node) const { return node >= _nodes.size() / 2; }
    bool MeetsOthers(std::size_t node, const Reach& face, std::uint32_t place) const;
    void FindHighest(std::size_t node, const Reach& face, float& highest) const;
    template <class Visit>
    bool VisitPlaces(std::size_t node, const Reach& face, const BoxRound<QRTMathPointf>& box, float leastHeight,
                     Visit& visit) const
    {
        if (_heights[node] < leastHeight || !box.Touches({_nodes[node].low, _nodes[node].high}) ||
            !_nodes[node].MayMeet(face))
            return true;
        if (IsPlace(node))
            return visit(_faces[_firsts[node - _nodes.size() / 2]]);
        const auto getRoomRound = [&](const Reach& reach) {
            const QRTMathVectorf below = box.low - reach.low, above = reach.high - box.high;
            return std::min({below.x, below.y, below.z, above.x, above.y, above.z});
        };
        const std::size_t wider = 2 * node + (getRoomRound(_nodes[2 * node + 1]) > getRoomRound(_nodes[2 * node]));
        return VisitPlaces(wider, face, box, leastHeight, visit) &&
               VisitPlaces(wider ^ 1, face, box, leastHeight, visit);
    }

    std::span<const ClosingFace> _faces;
    std::vector<std::uint32_t> _places; // of each face
    std::vector<std::uint32_t> _firsts; // face in each place
    std::vector<bool> _areShared;       // has it others?
    std::vector<Reach> _nodes;
    std::vector<float> _heights; // of the highest one in each node
};

} // namespace QRTInternal
