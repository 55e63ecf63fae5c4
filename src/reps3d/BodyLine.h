#pragma once

#include "primitives3d/QRT3DLineGP.h"

namespace QRTInternal {

/// Stands for a body that is too narrow for its faces. Drivers that light those light it as well, and draw it as wide as a pixel.
class BodyLine : public QRT3DLineGP
{
    QRTDeclareClass(BodyLine, QRT3DLineGP)
public:
    explicit BodyLine(const QRT3DLineGP& line)
        : QRT3DLineGP(line.GetPoints(), line.GetNbPoints(), 1, line.GetLineType())
    {}
};

} // namespace QRTInternal
