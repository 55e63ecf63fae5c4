/*
 * Holds the start and end of a segment, both set on construction.
 */
#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTBaseUnknown.h"

/// A segment that the user shows in space.
class QRTIndicationSegment : public QRTBaseUnknown
{
public:
    QRTIndicationSegment() = default;
    QRTIndicationSegment(const QRTMathPoint& start, const QRTMathPoint& end) : _start(start), _end(end) {}
    // Takes single precision points and converts them to the type that is stored.
    QRTIndicationSegment(const QRTMathPointf& start, const QRTMathPointf& end) : _start(start), _end(end) {}

    static const char* ClassName() { return "QRTIndicationSegment"; }

private:
    QRTMathPoint _start, _end;
};
