#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "primitives2d/PolygonGroups.h"

/// An area in a plane, filled once when it is made, or its outline. Filled is what an odd number of contours surrounds: holes
/// that overlap are filled there, so join them before.
class QRT2DPolygonGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DPolygonGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DPolygonGP() = default; ///< empty, filled
    QRT2DPolygonGP(const float* points, int count, int fill);
    QRT2DPolygonGP(int contours, const int* sizes, const float* points); ///< the first one outside, the others holes

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 without a render too

    virtual void GetContour(int* contours, int** sizes); ///< either may be null
    void Get(float** points, int* count, int* fill, int* groups, int** types, int** sizes, int** indices);
    int GetPointCount() const { return static_cast<int>(_points.size() / 2); } ///< with those that filling added
    int IsFilled() const { return _fill; }

private:
    std::vector<float> _points; // of the outlines, then those that filling added
    QRTInternal::PolygonGroups _groups;
    std::int32_t _count = 0, _fill = 1;
};
