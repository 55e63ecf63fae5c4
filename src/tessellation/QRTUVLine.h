/*
 * Keeps the two ends of an edge and tells its kind by GetLine, while normals, tangents and axis
 * systems fall to the base class, which answers E_NOTIMPL.
 */
#pragma once

#include "tessellation/QRTUVGeometry.h"

/// The exact shape behind a straight edge.
class QRTUVLine : public QRTUVGeometry
{
public:
    QRTUVLine() = default;
    QRTUVLine(const QRTMathPointf& start, const QRTMathPointf& end) : _start(start), _end(end) {}
    const QRTMathPointf& GetStartPoint() const { return _start; }
    const QRTMathPointf& GetEndPoint() const { return _end; }

    unsigned GetDimension() const override { return 1; }
    QRTUVLine* GetLine() override;

private:
    QRTMathPointf _start, _end;
};
