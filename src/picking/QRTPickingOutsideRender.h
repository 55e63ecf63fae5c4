/*
 * Looks for a piece inside and takes the rep when none is found, the opposite answer to the one
 * that wants some part in the window.
 */
#pragma once

#include "picking/RegionRender.h"

/// Finds the reps of which no part lies in the window.
class QRTPickingOutsideRender : public QRTInternal::RegionRender
{
    QRTDeclareClass(QRTPickingOutsideRender, QRTPickingRender)
public:
    QRTPickingOutsideRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                            QRTPickPathList& list)
        : RegionRender(support, x, y, halfWidth, halfHeight, list, InsidePiece, WhenNoneIsFound)
    {}

protected:
    QRTPickingOutsideRender(const QRTPickingOutsideRender&) = default;
    std::unique_ptr<QRTPickingRender> MakeChild() const override
    {
        // The protected copy constructor keeps copying to the class and its subclasses.
        return std::unique_ptr<QRTPickingRender>(new QRTPickingOutsideRender(*this));
    }
};
