#pragma once

#include "primitives3d/QRT3DLineGP.h"

namespace QRTInternal {

/// Stands for a round body that is too narrow for its faces. Drivers that light those light it as well, and draw it as wide as a
/// pixel. One that knows the body is as wide as that, which closes it where it is cut.
class BodyLine : public QRT3DLineGP
{
    QRTDeclareClass(BodyLine, QRT3DLineGP)
public:
    BodyLine(const QRT3DLineGP& line, float radius, QRTGraphicPrimitive* body) ///< who owns both ends both
        : QRT3DLineGP(line.GetPoints(), line.GetNbPoints(), 1, line.GetLineType()), _radius(radius), _body(body)
    {}
    float GetRadius() const { return _radius; }
    QRTGraphicPrimitive* GetBody() const { return _body; } ///< null: it is as wide as a pixel

private:
    float _radius;
    QRTGraphicPrimitive* _body;
};

} // namespace QRTInternal
