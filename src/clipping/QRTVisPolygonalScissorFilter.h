#pragma once

#include "clipping/QRTVisFilter.h"
#include "mathematics/QRTMathTypes.h"

class QRTGraphicAttributeSet;

/// Cuts away what lies outside of the endless prism over a polygon. Its points have two coordinates each, along u and v from
/// the origin. The boundary is drawn on demand. Shaded solids stay open where it cuts them, drawings show them closed; sections
/// close them everywhere.
class QRTVisPolygonalScissorFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisPolygonalScissorFilter, PolygonalScissor)

public:
    static QRTVisPolygonalScissorFilter* Create(int count, const float* points, const QRTMathPointf& origin,
                                                const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                                const QRTGraphicAttributeSet& look);

    void SetPolygonAndPlane(int count, const float* points, const QRTMathPointf& origin, const QRTMathDirectionf& u,
                            const QRTMathDirectionf& v, const QRTGraphicAttributeSet& look); ///< no points: nothing
    void GetPolygonAndPlane(int& count, const float*& points, QRTMathPointf& origin, QRTMathDirectionf& u,
                            QRTMathDirectionf& v, QRTGraphicAttributeSet* look) const; ///< null: not wanted
    void SetBoundariesVisible(unsigned on);

private:
    QRTVisPolygonalScissorFilter() = default;
};
