#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "primitives2d/PolygonGroups.h"

/// An area in a drawing, or its outline. Holes are contours inside of the first one. Places that lie in an odd number of contours
/// are filled. So holes that overlap are filled where they do: join them before.
class QRT2DPolygonGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DPolygonGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DPolygonGP() = default; ///< has no area yet, which would be filled
    QRT2DPolygonGP(const float* points, int count, int fill);
    /// The first contour is the outer one, the others are holes.
    QRT2DPolygonGP(int contours, const int* sizes, const float* points);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    virtual void GetContour(int* contours, int** sizes); ///< pass null for what you don't want to know
    void Get(float** points, int* count, int* fill, int* groups, int** types, int** sizes, int** indices);
    /// Also counts points that were needed to fill it.
    int GetPointCount() const { return static_cast<int>(_points.size() / 2); }
    int IsFilled() const { return _fill; }

private:
    std::vector<float> _points; // of the outlines, then those that filling added
    QRTInternal::PolygonGroups _groups;
    std::int32_t _count = 0, _fill = 1;
};
