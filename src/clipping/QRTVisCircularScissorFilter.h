#pragma once

#include "clipping/QRTVisFilter.h"
#include "mathematics/QRTMathTypes.h"

class QRTGraphicAttributeSet;

/// Cuts away what lies outside of the endless cylinder over a circle, or over a polygon that comes as near to it as curves
/// are drawn.
class QRTVisCircularScissorFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisCircularScissorFilter, CircularScissor)

public:
    static QRTVisCircularScissorFilter* Create(const float center[2], float radius, const QRTMathPointf& origin,
                                               const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                               const QRTGraphicAttributeSet& look);

    void SetCircleAndPlane(const float center[2], float radius, const QRTMathPointf& origin, const QRTMathDirectionf& u,
                           const QRTMathDirectionf& v, const QRTGraphicAttributeSet& look);
    void GetCircleAndPlane(const float*& center, float& radius, QRTMathPointf& origin, QRTMathDirectionf& u,
                           QRTMathDirectionf& v, QRTGraphicAttributeSet* look) const; ///< null: not wanted
    void SetBoundariesVisible(unsigned on);

private:
    QRTVisCircularScissorFilter() = default;

    float _center[2] = {}, _radius = 0;
};
