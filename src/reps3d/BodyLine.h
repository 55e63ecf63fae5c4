#pragma once

#include "primitives3d/QRT3DLineGP.h"

namespace QRTInternal {

/// Stands for a round body that is too narrow for its faces. Drivers that light those light it as well, and draw it as wide as the
/// radius tells, or as a pixel.
class BodyLine : public QRT3DLineGP
{
    QRTDeclareClass(BodyLine, QRT3DLineGP)
public:
    explicit BodyLine(const QRT3DLineGP& line, float radius = 0)
        : QRT3DLineGP(line.GetPoints(), line.GetNbPoints(), 1, line.GetLineType()), _radius(radius)
    {}
    float GetRadius() const { return _radius; } ///< 0: as wide as a pixel

private:
    float _radius;
};

} // namespace QRTInternal
