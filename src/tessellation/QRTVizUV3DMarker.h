#pragma once

#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"

#include <cstdint>

/// Markers with an identifier; a copy begins without one.
class QRTVizUV3DMarker : public QRTViz3DMarker
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DMarker::QRTViz3DMarker;

    QRTVizUV3DMarker() = default;
    QRTVizUV3DMarker(const QRTVizUV3DMarker& other) : QRTViz3DMarker(other) {}
    QRTVizUV3DMarker& operator=(const QRTVizUV3DMarker&) = default;

    void SetCoordinates(float x, float y, float z); ///< one point, in place of all that it has
    void SetSymbolType(QRTSymbolType symbol);
    int GetId() const override { return static_cast<int>(_id); }
    void SetId(unsigned id) { _id = id; }

    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    std::uint32_t _id = 0;
};

class QRTVizUVIndexed3DMarker : public QRTVizIndexed3DMarker
{
    friend class QRTDmuAccess;

public:
    using QRTVizIndexed3DMarker::QRTVizIndexed3DMarker;

    QRTVizUVIndexed3DMarker() = default;
    QRTVizUVIndexed3DMarker(const QRTVizUVIndexed3DMarker& other) : QRTVizIndexed3DMarker(other) {}
    QRTVizUVIndexed3DMarker& operator=(const QRTVizUVIndexed3DMarker&) = default;

    int GetId() const override { return static_cast<int>(_id); }
    void SetId(unsigned id) { _id = id; }

    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    std::uint32_t _id = 0;
};
