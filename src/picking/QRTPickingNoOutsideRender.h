/*
 * Looks for a piece inside and takes the rep when one is found, with the point tests of
 * RegionRender left as they are.
 */
#pragma once

#include "picking/RegionRender.h"

/// Finds the reps of which some part lies in the window.
class QRTPickingNoOutsideRender : public QRTInternal::RegionRender
{
    QRTDeclareClass(QRTPickingNoOutsideRender, QRTPickingRender)
public:
    QRTPickingNoOutsideRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                              QRTPickPathList& list)
        : RegionRender(support, x, y, halfWidth, halfHeight, list, InsidePiece, WhenOneIsFound)
    {}

protected:
    QRTPickingNoOutsideRender(const QRTPickingNoOutsideRender&) = default;
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        // A child is a copy, so it has the same window and the same rule.
        return std::unique_ptr<QRTPickingRender>(new QRTPickingNoOutsideRender(*this));
    }
};
