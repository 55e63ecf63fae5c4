#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/PointNumbers.h"

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Ways from point to point, one behind the other.
struct Polylines
{
    std::vector<QRTMathPointf> points;
    std::vector<std::uint32_t> ends; ///< where each one ends among the points

    template <class Use>
    void ForEach(Use use) const ///< with the points of each
    {
        std::size_t first = 0;
        for (const std::size_t end : ends) {
            use(std::span(points).subspan(first, end - first));
            first = end;
        }
    }
    void Clear();
    /// Leaves out points that lie straight between others of their way, or so near to that. All lie in a plane with this normal.
    void DropStraightOn(const QRTMathVectorf& normal, float hair, bool areClosed);
};

struct Contours
{
    Polylines closed; ///< round something, which lies on their left: the last point leads to the first
    Polylines loose;  ///< that surround nothing

    void Clear();
    void DropStraightOn(const QRTMathVectorf& normal, float hair);
};

/// Makes contours of lines that follow each other, as the triangles of a body leave them in a plane. Where ends are equal one goes
/// on in the other. Of the loose ends that remain the nearest ones belong together: bodies may have cracks, and other points on either
/// side of an edge. Then a straight line closes what a single face or window leaves open. It keeps nothing but memory.
class ContourMaker
{
public:
    static constexpr float Crack = 2e-3f; ///< in sizes of all lines together: so wide a gap may be anywhere
    static constexpr float Gap = 0.05f;   ///< in lengths of a contour: the widest one that is closed

    void Clear() { _ends.clear(); }
    void Add(const QRTMathPointf& from, const QRTMathPointf& to);
    bool IsEmpty() const { return _ends.empty(); }

    /// Answers how many gaps there were that are wider than cracks, closed or not.
    int Make(Contours& contours, float widestGap = Gap);
    float GetSize() const { return _size; } ///< of what was made last

private:
    static constexpr std::uint32_t None = ~0u;
    struct Chain // of lines with equal ends
    {
        std::uint32_t first, last; // among the points; the last one is its own
        float length;              // of a closed one: 0 and less where most of its lines run the other way
        bool isOpen;
    };
    struct Joint
    {
        float distance;
        std::array<std::uint32_t, 2> ends; // of chains: twice the number, and 1 more for the last point
        auto operator<=>(const Joint&) const = default;
    };

    void Measure();
    void Link();
    void MakeChains();
    void Walk(std::uint32_t end);
    void FindJoints(float reach, bool isAnyWay, std::vector<std::uint32_t>& loose);
    int Join(float widestGap);
    void AddJoined(Contours& contours);
    static void AddContour(Polylines& contours, std::size_t first, bool isTurned);
    const QRTMathPointf& GetEnd(std::uint32_t end) const;

    std::vector<QRTMathPointf> _ends; // of lines: where each begins, and where it ends
    PointNumbers _numbers;            // of their points
    std::vector<std::uint32_t> _links, _table;
    float _size = 0;
    int _axis = 0; // along which they reach farthest
    std::vector<QRTMathPointf> _points;
    std::vector<Chain> _chains;
    std::vector<Joint> _joints;
    std::vector<std::uint32_t> _partners; // of the ends of chains
};

} // namespace QRTInternal
