#pragma once

#include "primitives3d/QRT3DLineGP.h"

/// A smooth edge inside a body: seen only where hidden lines are worked out, and in highlight.
class QRT3DInternalSmoothEdgeGP : public QRT3DLineGP
{
    QRTDeclareClass(QRT3DInternalSmoothEdgeGP, QRT3DLineGP)
    friend class QRTDmuAccess;

public:
    using QRT3DLineGP::IsAKindOf;

    using QRT3DLineGP::QRT3DLineGP;

    void Draw(QRTRender& render) override;
    void Stream(QRTStreamer& streamer, int withTag) override;
};
