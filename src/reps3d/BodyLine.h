#pragma once

#include "primitives3d/QRT3DLineGP.h"

namespace QRTInternal {

/// Stands for a round body that is too narrow for its faces. Drivers that light those light it as well, and draw it as wide as that
/// is, or as a pixel.
class BodyLine : public QRT3DLineGP
{
    QRTDeclareClass(BodyLine, QRT3DLineGP)
public:
    enum Width { OfPixel, OfBody };
    BodyLine(const QRT3DLineGP& line, float radius, Width width)
        : QRT3DLineGP(line.GetPoints(), line.GetNbPoints(), 1, line.GetLineType()), _radius(radius), _width(width)
    {}
    float GetRadius() const { return _radius; }
    Width GetWidth() const { return _width; }

private:
    float _radius;
    Width _width;
};

} // namespace QRTInternal
