#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"

/// Points in a plane that are shown as marks of some pixels. A single one lies in the primitive itself.
class QRT2DMarkerGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DMarkerGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DMarkerGP() = default; ///< no point
    QRT2DMarkerGP(const float* points, int count, QRTSymbolType symbol);
    QRT2DMarkerGP(const QRT2DMarkerGP& other);
    QRT2DMarkerGP& operator=(const QRT2DMarkerGP& other);
    ~QRT2DMarkerGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 without a render too

    void Get(float** points, int* count, QRTSymbolType* symbol) const;

private:
    float* GetPoints() const { return _count == 1 ? const_cast<float*>(_point) : _points; }
    void SetPoints(const float* points, int count);
    void DropPoints();

    QRTSymbolType _symbol = QRTSymbolCross;
    std::int32_t _count = 0;
    union
    {
        float* _points = nullptr;
        float _point[2]; // the only one
    };
};
