#pragma once

#include "clipping/QRTVisFilter.h"
#include "mathematics/QRTMathTypes.h"

class QRTGraphicAttributeSet;

/// Keeps what lies over or under a polygon, and cuts away the rest. Each point of the polygon has two coordinates, along u and v
/// from the origin. Its border can be drawn. Shaded solids stay open where it cuts them, unlike those in sections; drawings show
/// them closed.
class QRTVisPolygonalScissorFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisPolygonalScissorFilter, PolygonalScissor)

public:
    static QRTVisPolygonalScissorFilter* Create(int count, const float* points, const QRTMathPointf& origin,
                                                const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                const QRTGraphicAttributeSet& look);

    /// Without points it cuts nothing.
    void SetPolygonAndPlane(int count, const float* points, const QRTMathPointf& origin, const QRTMathDirectionf& u,
                            const QRTMathDirectionf& v, const QRTGraphicAttributeSet& look);
    /// Pass null for what you don't want to know.
    void GetPolygonAndPlane(int& count, const float*& points, QRTMathPointf& origin, QRTMathDirectionf& u,
                            QRTMathDirectionf& v, QRTGraphicAttributeSet* look) const;
    void SetBoundariesVisible(unsigned on);

private:
    QRTVisPolygonalScissorFilter() = default;
};
