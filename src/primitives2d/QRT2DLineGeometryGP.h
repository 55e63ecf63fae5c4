/*
 * Adds a direction at each end to the lines of QRT2DLineGP and swaps the two when the line is
 * reversed. They are kept as given and not compared with the points, so whoever changes one must
 * see to the other.
 */
#pragma once

#include "mathematics/QRTMathDirection.h"
#include "primitives2d/QRT2DLineGP.h"

/// A line that knows its directions at both ends, which line types made of letters follow. Streams keep the line alone.
class QRT2DLineGeometryGP : public QRT2DLineGP
{
    QRTDeclareClass(QRT2DLineGeometryGP, QRT2DLineGP)
    friend class QRTDmuAccess;

public:
    using QRT2DLineGP::IsAKindOf;

    QRT2DLineGeometryGP() = default;
    // Reads four numbers, x and y of the start, then of the end, whatever the count is: `tangents`
    // can't be null.
    QRT2DLineGeometryGP(const float* points, int count, const float* tangents, int copy, int kind)
        : QRT2DLineGP(points, count, copy, kind),
          _startTangent(QRTMathDirection2Df::Stored(tangents[0], tangents[1])),
          _endTangent(QRTMathDirection2Df::Stored(tangents[2], tangents[3]))
    {}

    void ReverseLineRoute() override;

    int GetExtremityTangents(QRTMathDirection2Df& start, QRTMathDirection2Df& end) const ///< 0
    {
        start = _startTangent;
        end = _endTangent;
        return 0;
    }
    int SetExtremityTangents(QRTMathDirection2Df start, QRTMathDirection2Df end) ///< 0
    {
        _startTangent = start;
        _endTangent = end;
        return 0;
    }

private:
    QRTMathDirection2Df _startTangent, _endTangent;
};
