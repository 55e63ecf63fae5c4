#pragma once

#include "mathematics/QRTMathTypes.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT4x4Matrix;
struct QRTFourSpheres;
struct QRTVisClippingPlanes;

/// Which side of its planes a filter keeps. Made whole, then never changed: any thread may ask. It stands in the frame of the
/// rep where the filter was pushed.
struct QRTSectionTree
{
    enum Answer : std::int32_t { Kept = -1, Removed = -2, Cut = -3 };
    struct Node
    {
        double plane[4];           ///< a unit normal and d: above is a·x + b·y + c·z + d > 0
        std::int32_t above, below; ///< an index, `Kept` or `Removed`
    };
    std::vector<Node> nodes; ///< the first is the root; empty: all is kept

    static QRTSectionTree Of(const QRTVisClippingPlanes& planes); ///< planes are a tree without branches
    /// The same cut for points of another frame, which the matrix brings here.
    void MoveTo(const QRT4x4Matrix& toHere, QRTSectionTree& moved) const;

    double GetDistance(const QRTMathPoint& point) const; ///< to the nearest plane; infinite without any
    Answer Ask(const QRTMathPoint& point) const;         ///< never `Cut`
    Answer Ask(const QRTMathPoint& center, double radius) const;
    void Ask(const QRTFourSpheres& spheres, Answer answers[4]) const;
    /// What stays of a convex polygon, or of a segment: the whole one when nothing of it goes.
    void Keep(std::span<const QRTMathPoint> polygon, std::vector<std::vector<QRTMathPoint>>& pieces) const;

private:
    Answer AskBelow(std::int32_t node, const QRTMathPoint& center, double radius) const;
    bool KeepBelow(std::int32_t node, std::vector<QRTMathPoint> polygon,
                   std::vector<std::vector<QRTMathPoint>>& pieces) const;
};
