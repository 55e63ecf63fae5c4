/*
 * Declares points that share one symbol and belong to the object, which copies them whenever they
 * are set. _count tells which member of the union is in use, so the two must change together.
 */
#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"

/// Points in a drawing that are shown as marks of some pixels.
class QRT2DMarkerGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DMarkerGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DMarkerGP() = default; ///< has no point yet
    QRT2DMarkerGP(const float* points, int count, QRTSymbolType symbol);
    QRT2DMarkerGP(const QRT2DMarkerGP& other);
    QRT2DMarkerGP& operator=(const QRT2DMarkerGP& other);
    ~QRT2DMarkerGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    void Get(float** points, int* count, QRTSymbolType* symbol) const;

private:
    // The pointer leads into the object itself for one point, and is null when there are none.
    float* GetPoints() const { return _count == 1 ? const_cast<float*>(_point) : _points; }
    // Expects an object without heap points, as after DropPoints.
    void SetPoints(const float* points, int count);
    void DropPoints();

    QRTSymbolType _symbol = QRTSymbolCross;
    std::int32_t _count = 0;
    // Holds coordinates when _count is 1 and a pointer otherwise; a single point thus needs no
    // allocation.
    union
    {
        float* _points = nullptr;
        float _point[2]; // the only one
    };
};
