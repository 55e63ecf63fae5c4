#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/KeptNumbers.h"
#include "primitives2d/PageMark.h"

/// A rational B-spline curve in a drawing. The settings for accuracy tell how many points the screen gets. Printers get the curve
/// itself.
class QRT2DNurbsGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DNurbsGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DNurbsGP() = default; ///< draws nothing
    /// There are n points, n weights, and m = n + order knots. Where the weights are null, all are 1. With `copy` 0 the arrays stay
    /// the caller's, and must live as long as the curve.
    QRT2DNurbsGP(int order, const float* controlPoints, int n, const float* knots, int m, float first, float last,
                 const float* weights, int copy);
    QRT2DNurbsGP(int order, const QRTMathPoint2Df* controlPoints, int n, const float* knots, int m, float first,
                 float last, const float* weights, int copy);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void SetBezierKnots(const float* points, int count); ///< sets what printers get
    void SetVisuPoints(const float* points, int count);  ///< sets what the screen shows in place of the curve
    bool LieOnPage() const { return _controlPoints.IsOwn() && _pageMark.LieOnPage(); }
    void Get(float* order, float** controlPoints, int* n, float** knots, int* m, float* first, float* last,
             float** weights);

private:
    bool IsDrawable() const;

    QRTInternal::KeptNumbers _controlPoints, _knots, _weights;
    std::int32_t _count = 0, _knotCount = 0, _order = 0;
    float _first = 0, _last = 0;
    float _size = 0; // half the diagonal of the control points' box
    std::vector<float> _bezierKnots, _visuPoints;
    QRTInternal::PageMark _pageMark;
};
