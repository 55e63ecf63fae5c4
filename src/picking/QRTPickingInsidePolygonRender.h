#pragma once

#include "picking/QRTPickingInsideRender.h"

#include <vector>

/// Finds the reps that lie in a polygon of the window as a whole. Where the polygon isn't convex, the lines between their
/// points must not leave it either.
class QRTPickingInsidePolygonRender : public QRTPickingInsideRender
{
    QRTDeclareClass(QRTPickingInsidePolygonRender, QRTPickingInsideRender)
public:
    /// `points` has `count` points, x and y of each, in pixels from the bottom of the window. They are copied. Fewer than three
    /// enclose nothing.
    QRTPickingInsidePolygonRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                                  const float* points, int count, QRTPickPathList& list);

    void GetPolygonCoordinates(int* count, float** points);
    void BeginDraw(QRTViewpoint& viewpoint) override;

protected:
    QRTPickingInsidePolygonRender(const QRTPickingInsidePolygonRender&) = default;
    std::unique_ptr<QRTPickingRender> MakeChild() const override;

    int IsOutside3D(const float* point) override;
    int IsInside2D(const float* point) override;
    bool IsConvex() const override { return _isConvex; }
    bool IsLineInside3D(const float* a, const float* b) override;
    bool IsLineInside2D(const float* a, const float* b) override;
    bool KnowsByBounds() const override { return false; }
    Place FindPlace(const QRT3DBoundingSphere& sphere) override;

private:
    struct Side // seen from the eye it is a plane
    {
        QRTMathPointf point;
        QRTMathVectorf normal;
    };

    int IsConcavePolygon() const; ///< 1: it is convex
    QRTMathPoint2Df GetPixel(const QRTMathPointf& point) const;
    bool IsLineInside(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) const;

    std::vector<float> _polygon;
    std::vector<Side> _sides; // in the world
    bool _isConvex;
};
