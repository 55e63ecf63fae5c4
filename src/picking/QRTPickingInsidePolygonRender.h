#pragma once

#include "picking/QRTPickingInsideRender.h"

#include <vector>

/// Finds the reps that lie in a polygon of the view as a whole.
class QRTPickingInsidePolygonRender : public QRTPickingInsideRender
{
    QRTDeclareClass(QRTPickingInsidePolygonRender, QRTPickingInsideRender)
public:
    /// So many points, x and y in pixels, which are copied. Fewer than three enclose nothing.
    QRTPickingInsidePolygonRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                                  const float* points, int count, QRTPickPathList& list)
        : QRTPickingInsideRender(support, x, y, halfWidth, halfHeight, list),
          _polygon(points, points + (points && count > 0 ? 2 * count : 0))
    {}

private:
    std::vector<float> _polygon;
};
