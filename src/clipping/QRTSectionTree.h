#pragma once

#include "mathematics/QRTMathTypes.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT4x4Matrix;
struct QRTFourSpheres;
struct QRTVisClippingPlanes;

/// Tells which parts of space the planes of a filter keep. A tree never changes once it is made, so any thread may ask it. Its
/// points are in the frame of the rep where the filter was pushed.
struct QRTSectionTree
{
    enum Answer : std::int32_t { Kept = -1, Removed = -2, Cut = -3 };
    struct Node
    {
        double plane[4];           ///< a unit normal and d: above is a·x + b·y + c·z + d > 0
        std::int32_t above, below; ///< the index of the next node, or `Kept`, or `Removed`
    };
    std::vector<Node> nodes; ///< the first is the root; empty: all is kept

    static QRTSectionTree Of(const QRTVisClippingPlanes& planes); ///< a tree that cuts as these planes do
    /// `moved` becomes the same cut for points in another frame. The matrix leads from that frame to this one.
    void MoveTo(const QRT4x4Matrix& toHere, QRTSectionTree& moved) const;

    double GetDistance(const QRTMathPoint& point) const; ///< the distance to the nearest plane; infinite: there is none
    Answer Ask(const QRTMathPoint& point) const;         ///< the answer for a point is never `Cut`
    Answer Ask(const QRTMathPoint& center, double radius) const;
    void Ask(const QRTFourSpheres& spheres, Answer answers[4]) const;
    /// Adds the parts of a convex polygon, or of a segment, that the planes keep. If they keep all of it, that is one part.
    void Keep(std::span<const QRTMathPoint> polygon, std::vector<std::vector<QRTMathPoint>>& pieces) const;

private:
    Answer AskBelow(std::int32_t node, const QRTMathPoint& center, double radius) const;
    bool KeepBelow(std::int32_t node, std::vector<QRTMathPoint> polygon,
                   std::vector<std::vector<QRTMathPoint>>& pieces) const;
};
