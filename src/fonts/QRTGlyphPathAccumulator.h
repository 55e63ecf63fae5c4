#pragma once

#include "fonts/QRTGlyphOutline.h"
#include "mathematics/QRTMathPoint.h"

#include <cstdint>
#include <memory>
#include <vector>

/// Collects what a glyph's program draws, then flattens it.
class QRTGlyphPathAccumulator
{
public:
    enum SegmentKind { Line, Cubic };

    /// More than any real glyph has. What does not fit is ignored; a program that gets here had better end.
    static constexpr std::size_t MaxPoints = 32767;
    bool IsFull() const { return _points.size() + 3 > MaxPoints; }

    void MoveTo(QRTMathPoint2Df start); ///< begins a contour

    /// A line takes one point, and none at all when it is the last one again. A curve takes two control points and its
    /// end. Without a contour nothing is drawn.
    void AddSegment(SegmentKind kind, const QRTMathPoint2Df* points);

    /// `tolerance`: how far a chord may stay from its curve, in the path's units.
    std::unique_ptr<QRTGlyphOutline> Flatten(double tolerance) const;

private:
    std::vector<std::int32_t> _contourSizes; // segments of each
    std::vector<std::uint8_t> _segmentKinds; // of all contours
    std::vector<QRTMathPoint2Df> _points;    // of each contour: its start, then those of its segments
};
using QRTGlyphPathBuilder = QRTGlyphPathAccumulator;
