#pragma once

#include "foundation/QRTGraphicPrimitive.h"

enum QRTSymbolType : std::int32_t;

/// Points in space that are drawn as symbols. It takes 64 bytes, with what the heap adds, and 12 for each point where there are
/// several.
class QRT3DMarkerGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DMarkerGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT3DMarkerGP() = default; ///< has one point, at the origin
    QRT3DMarkerGP(const float* points, int count, QRTSymbolType symbol,
                  int copy); ///< with `copy` 0 several points stay the caller's, and must live as long as the marks
    QRT3DMarkerGP(const QRT3DMarkerGP& other);
    QRT3DMarkerGP& operator=(const QRT3DMarkerGP& other);
    ~QRT3DMarkerGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null
    QRTVizPrimitive* GetVizPrimitive(int& created) override;
    void SetVizPrimitive(QRTVizPrimitive* marker, int copy) override;

    void Get(float** points, int* count, QRTSymbolType* symbol);
    void SetSymbolType(QRTSymbolType symbol) { _symbol = static_cast<std::int16_t>(symbol); }

private:
    void SetPoints(const float* points, int count, bool copy);
    void DropPoints();

    std::int16_t _symbol = 1;
    bool _ownsPoints = false;
    std::int32_t _count = 1;
    float _point[3] = {};     // the only one …
    float* _points = nullptr; // … or several
};
