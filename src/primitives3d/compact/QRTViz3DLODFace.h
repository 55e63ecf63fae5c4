#pragma once

#include "primitives3d/compact/QRTViz3DFace.h"

/// A face of one level of detail. Its record says how many vertices it needs.
class QRTViz3DLODFace : public QRTViz3DFace
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DFace::QRTViz3DFace;

    QRTVizPrimitive* Duplicate() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
};
