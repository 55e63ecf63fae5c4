#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "system/LargeArrays.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Whether a triangle with two sides that leave this corner is so thin that only rounding gives it a normal.
inline bool IsSliver(const QRTMathPointf& corner, const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    constexpr float Rounding = 5e-7f; // of coordinates
    const QRTMathVectorf normal = first ^ second, third = second - first, place = corner - QRTMathPointf();
    const float longest = std::max({first * first, second * second, third * third});
    return !(normal * normal > Rounding * Rounding * longest * (longest + place * place));
}

constexpr float LeastCosineOfSmooth = 0.62f;

/// True: the edge between two faces is a sharp one, and not a line within a round surface. Normals have length 1.
inline bool IsSharp(const QRTMathVectorf& first, const QRTMathVectorf& second)
{
    return first * second < LeastCosineOfSmooth;
}

enum class EdgeKind : std::uint8_t { Border, Sharp, Smooth };

/// By the normals of the triangles on both sides, of any length; 0: there is none.
inline EdgeKind GetKind(QRTMathVectorf first, QRTMathVectorf second)
{
    if (!(first * first > 0 && second * second > 0))
        return EdgeKind::Border;
    first.Normalize();
    second.Normalize();
    return IsSharp(first, second) ? EdgeKind::Sharp : EdgeKind::Smooth;
}

/// Of a surface that is round where two triangles of these widths meet. `turn`: how far their normals part, which have length 1.
inline float GetRadius(float width, float other, float turn)
{
    return (width + other) / (2 * turn);
}

/// Where the triangles of a body meet. Whoever wants to know asks it, unless they change all the time.
///
/// Triangles meet in the points that they share. Where faces were rounded apart, or one has more points on its border than the
/// other one, their open sides are closed like a zip, from a common point on. Slivers have no sides: their neighbours meet.
class EdgeTable
{
public:
    static constexpr std::uint32_t Missing = ~std::uint32_t{0};
    using Triangle = std::array<std::uint32_t, 3>; ///< numbers of points; Missing: it is damaged

    struct Edge
    {
        std::array<std::uint32_t, 2> ends; ///< points, the smaller number first
        std::array<std::uint32_t, 2> triangles = {Missing, Missing};
        bool isTwisted = false; ///< both triangles run along it the same way

        bool IsBorder() const { return triangles[1] == Missing; }
    };
    /// A point of other triangles within the side of one.
    struct Stop
    {
        std::uint32_t triangle;
        std::array<std::uint32_t, 2> side; ///< as the triangle runs
        std::uint32_t point;
    };

    /// Points may be taken as one if they lie nearer to each other than the tolerance; rounding errors are allowed for anyway.
    /// `sides` has a bit for each side of a triangle that counts. Without them all sides do.
    EdgeTable(std::span<const QRTMathPointf> points, std::span<const Triangle> triangles, float tolerance = 0,
              std::span<const std::uint8_t> sides = {});

    std::span<const Edge> GetEdges() const { return _edges; } ///< sorted by their ends
    LargeVector<Edge> TakeEdges() { return std::move(_edges); }
    bool IsClosed() const { return _isClosed; } ///< as many triangles run along each edge one way as the other way
    std::span<const Stop> GetStops() const { return _stops; } ///< along each side
    /// Of a triangle that runs from one point to the other. Its own way doesn't count.
    QRTMathVectorf GetNormal(std::uint32_t triangle, std::uint32_t from, std::uint32_t to) const;
    /// For each point the one that it became; or none did.
    std::span<const std::uint32_t> GetJoined() const { return _joined; }

private:
    struct Use // of a side by a triangle
    {
        std::uint32_t high, triangle : 31, isTurned : 1;
    };
    class Zip;

    std::vector<std::pair<std::uint32_t, Use>> FindEdges(std::span<const std::uint8_t> sides);
    void AddPairs(std::uint32_t low, std::span<const Use> uses);

    std::span<const QRTMathPointf> _points;
    std::span<const Triangle> _triangles;
    LargeVector<Edge> _edges;
    std::vector<Stop> _stops;
    std::vector<std::uint32_t> _joined;
    bool _isClosed = true;
};

/// Where each vertex of a body stands: all that meet in a point have one number, also where faces were rounded apart. Triangles are
/// told by their vertices.
std::vector<std::uint32_t> FindPlaces(std::span<const float> vertices, std::span<const EdgeTable::Triangle> triangles);

} // namespace QRTInternal
