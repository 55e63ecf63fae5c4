#include "tessellation/QRTVizUV3DMarker.h"

void QRTVizUV3DMarker::SetCoordinates(float x, float y, float z)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    Get(&points, &count, &symbol);
    const float point[] = {x, y, z};
    QRTViz3DMarker::operator=(QRTViz3DMarker(point, 1, symbol, 1));
}

void QRTVizUV3DMarker::SetSymbolType(QRTSymbolType symbol)
{
    float* points;
    int count;
    QRTSymbolType former;
    Get(&points, &count, &former);
    QRTViz3DMarker::operator=(QRTViz3DMarker(points, count, symbol, 1));
}

// clang-format off
const char* QRTVizUV3DMarker::VizIsA() const { return "QRTVizUV3DMarker"; }
const char* QRTVizUVIndexed3DMarker::VizIsA() const { return "QRTVizUVIndexed3DMarker"; }
QRTVizPrimitive* QRTVizUV3DMarker::Duplicate() const { return new QRTVizUV3DMarker(*this); }
QRTVizPrimitive* QRTVizUVIndexed3DMarker::Duplicate() const { return new QRTVizUVIndexed3DMarker(*this); }
// clang-format on
