#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/KeptNumbers.h"

/// Cubic curves in a drawing, one after the other. Each has two control points between its ends. Points that are left at the end
/// are joined by straight lines.
class QRT2DPolyBezierGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DPolyBezierGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DPolyBezierGP() = default;
    /// With `copy` 0 the points stay the caller's, and must live as long as the curves.
    QRT2DPolyBezierGP(const float* points, int count, int copy);
    QRT2DPolyBezierGP(const QRTMathPoint2Df* points, int count, int copy);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    bool LieOnPage() const { return _points.IsOwn(); }
    void Get(float** points, int* count);

private:
    QRTInternal::KeptNumbers _points;
    std::int32_t _count = 0;
};
