#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/KeptNumbers.h"

/// Cubic curves in a plane, each with two control points between its ends, one after the other. Points that are left over
/// are joined by straight lines.
class QRT2DPolyBezierGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DPolyBezierGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DPolyBezierGP() = default;
    QRT2DPolyBezierGP(const float* points, int count, int copy); ///< without `copy` the points stay the caller's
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
