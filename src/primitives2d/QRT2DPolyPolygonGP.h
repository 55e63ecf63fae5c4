/*
 * Holds the contours' points one after the other, with the sizes that cut them apart and, when
 * filled, the groups of indices that cover the area. Drawing uses the groups when there is a
 * filling and otherwise walks the sizes.
 */
#pragma once

#include "foundation/QRTDynamicGP.h"
#include "primitives2d/PolygonGroups.h"

/// Several contours in a plane, drawn as one area or as outlines.
class QRT2DPolyPolygonGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DPolyPolygonGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DPolyPolygonGP() = default;
    QRT2DPolyPolygonGP(const float* points, int contours, const int* sizes, int fill, int option);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void Get(float** points, int* contours, int** contourSizes, int* fill, int* groups, int** types, int** sizes,
             int** indices);

private:
    std::vector<float> _points;
    std::vector<int> _contourSizes;
    QRTInternal::PolygonGroups _groups;
    // Can be smaller than the number of points stored, since filling may append some.
    std::int32_t _count = 0, _fill = 0; // _count: points of the contours
};
