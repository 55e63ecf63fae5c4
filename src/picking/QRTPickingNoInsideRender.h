/*
 * Looks for a piece outside like its sibling for whole reps, but takes the rep as soon as one is
 * found, so a rep that straddles the border counts too.
 */
#pragma once

#include "picking/RegionRender.h"

/// Finds the reps of which some part lies outside of the window.
class QRTPickingNoInsideRender : public QRTInternal::RegionRender
{
    QRTDeclareClass(QRTPickingNoInsideRender, QRTPickingRender)
public:
    QRTPickingNoInsideRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                             QRTPickPathList& list)
        : RegionRender(support, x, y, halfWidth, halfHeight, list, OutsidePiece, WhenOneIsFound)
    {}

protected:
    QRTPickingNoInsideRender(const QRTPickingNoInsideRender&) = default;
    // Calls the base's test by name; through the virtual IsInside3D the two would call each other
    // without end.
    virtual int IsOutside3D(const float* point) { return !RegionRender::IsInside3D(point); }
    int IsInside3D(const float* point) override { return !IsOutside3D(point); }
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        return std::unique_ptr<QRTPickingRender>(new QRTPickingNoInsideRender(*this));
    }
};
