/*
 * Adds the list of contour sizes to a filled polygon, so that callers learn where its outline ends
 * and its holes begin, also after streaming in versions that store them.
 */
#pragma once

#include "primitives2d/QRT2DPolygonGP.h"

/// A polygon that knows its contours.
class QRT2DPerforatedPolygonGP : public QRT2DPolygonGP
{
    QRTDeclareClass(QRT2DPerforatedPolygonGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRT2DPolygonGP::IsAKindOf;

    QRT2DPerforatedPolygonGP() = default;
    QRT2DPerforatedPolygonGP(int contours, const int* sizes, const float* points);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void GetContour(int* contours, int** sizes) override;

private:
    std::vector<int> _contourSizes;
};
