#pragma once

#include "clipping/QRTVisFilter.h"
#include "mathematics/QRTMathTypes.h"

class QRTGraphicAttributeSet;

/// Keeps what lies over or under a circle, and cuts away the rest. The circle may be a polygon that is as fine as curves are drawn.
class QRTVisCircularScissorFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisCircularScissorFilter, CircularScissor)

public:
    static QRTVisCircularScissorFilter* Create(const float center[2], float radius, const QRTMathPointf& origin,
                                               const QRTMathDirectionf& u, const QRTMathDirectionf& v,
                                               const QRTGraphicAttributeSet& look);

    void SetCircleAndPlane(const float center[2], float radius, const QRTMathPointf& origin, const QRTMathDirectionf& u,
                           const QRTMathDirectionf& v, const QRTGraphicAttributeSet& look);
    /// Pass null for what you don't want to know.
    void GetCircleAndPlane(const float*& center, float& radius, QRTMathPointf& origin, QRTMathDirectionf& u,
                           QRTMathDirectionf& v, QRTGraphicAttributeSet* look) const;
    void SetBoundariesVisible(unsigned on);

private:
    QRTVisCircularScissorFilter() = default;

    float _center[2] = {}, _radius = 0;
};
