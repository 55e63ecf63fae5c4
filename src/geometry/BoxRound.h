/*
 * Keeps the lowest and highest coordinate along each axis, for points and vectors of whatever
 * dimension their type has. A box starts inside out, with low at plus and high at minus infinity,
 * and adding only ever widens it. Single places are handled as boxes of no size, so adding and
 * containing have one implementation for both.
 */
#pragma once

#include "mathematics/QRTMathPoint.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <span>
#include <type_traits>
#include <utility>

namespace QRTInternal {

/// A box along the axes, round whatever points or vectors were added. A new one is empty. What is no number doesn't widen it.
template <class Place>
struct BoxRound
{
    using Number = std::remove_cvref_t<decltype(std::declval<Place>().x)>;
    // Counts the coordinates by size, so Place may hold nothing but its Numbers: 12 bytes of
    // floats give 3.
    static constexpr int Dimension = sizeof(Place) / sizeof(Number);
    static constexpr Number Infinity = std::numeric_limits<Number>::infinity();

    Place low = Fill(Infinity), high = Fill(-Infinity);

    void Add(const Place& place) { Add(BoxRound{place, place}); }
    void Add(const BoxRound& other) ///< it may be empty
    {
        for (int i = 0; i < Dimension; ++i) {
            // The order of the arguments matters: std::min and std::max return the first one when
            // a comparison with NaN fails, so the old bound stays.
            low[i] = std::min(low[i], other.low[i]);
            high[i] = std::max(high[i], other.high[i]);
        }
    }

    bool IsEmpty() const { return !(low.x <= high.x); }
    auto GetSize() const { return high - low; }
    Place GetMiddle() const { return low + GetSize() * Number(0.5); }
    bool Contains(const Place& place) const { return Contains(BoxRound{place, place}); }
    bool Contains(const BoxRound& other) const
    {
        for (int i = 0; i < Dimension; ++i)
            if (!(low[i] <= other.low[i] && other.high[i] <= high[i]))
                return false;
        return true;
    }
    bool Touches(const BoxRound& other) const
    {
        // Boxes that share only a face, an edge or a corner touch as well.
        for (int i = 0; i < Dimension; ++i)
            if (other.high[i] < low[i] || other.low[i] > high[i])
                return false;
        return true;
    }

private:
    static constexpr Place Fill(Number value)
    {
        Place place;
        for (int i = 0; i < Dimension; ++i)
            place[i] = value;
        return place;
    }
};

inline BoxRound<QRTMathPointf> GetBox(std::span<const float> points) ///< three floats each
{
    BoxRound<QRTMathPointf> box;
    // Floats left over at the end are ignored: of 7 floats, two points are added.
    for (std::size_t i = 0; i + 2 < points.size(); i += 3)
        box.Add(QRTMathPointf(&points[i]));
    return box;
}

} // namespace QRTInternal
