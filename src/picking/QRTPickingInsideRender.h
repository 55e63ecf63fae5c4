/*
 * Looks for a piece of the rep that lies outside, and takes the rep when none is found. IsInside3D
 * answers by way of IsOutside3D, so a subclass that overrides the latter alone turns both answers.
 */
#pragma once

#include "picking/RegionRender.h"

/// Finds the reps that lie in the window as a whole.
class QRTPickingInsideRender : public QRTInternal::RegionRender
{
    QRTDeclareClass(QRTPickingInsideRender, QRTPickingRender)
public:
    QRTPickingInsideRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                           QRTPickPathList& list)
        : RegionRender(support, x, y, halfWidth, halfHeight, list, OutsidePiece, WhenNoneIsFound)
    {}

protected:
    QRTPickingInsideRender(const QRTPickingInsideRender&) = default;
    virtual int IsOutside3D(const float* point) { return !RegionRender::IsInside3D(point); }
    int IsInside3D(const float* point) override { return !IsOutside3D(point); }
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        // std::make_unique couldn't reach the protected copy constructor, hence the plain new.
        return std::unique_ptr<QRTPickingRender>(new QRTPickingInsideRender(*this));
    }
};
