#pragma once

#include "primitives3d/QRT3DLineGP.h"

/// A smooth edge between faces of a body. Only views without hidden lines show it, and highlights.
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
