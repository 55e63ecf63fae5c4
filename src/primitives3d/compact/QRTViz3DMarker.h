#pragma once

#include "primitives3d/compact/QRTVizPrimitive.h"

#include <cstdint>

class QRT3DMarkerGP;
enum QRTSymbolType : std::int32_t;

/// Points that are drawn as symbols. A marker takes 32 bytes with what the heap adds; one point stands in it, more take an
/// array with 12 bytes each.
class QRTViz3DMarker : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    QRTViz3DMarker() = default; ///< one point at the origin
    QRTViz3DMarker(const float* points, int count, QRTSymbolType symbol,
                   unsigned copy); ///< without `copy` several points stay the caller's
    QRTViz3DMarker(const QRTViz3DMarker& other);
    QRTViz3DMarker& operator=(const QRTViz3DMarker& other);
    ~QRTViz3DMarker() override;

    void Get(float** points, int* count, QRTSymbolType* symbol);

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Draw(QRTRender& render) override;
    bool HasStreamRecord() const override { return true; }
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

    static void Stream(QRTStreamer& streamer, QRT3DMarkerGP* marker); ///< a stored marker, in the form of a packed one

private:
    enum Form : std::uint8_t { OnePoint, BorrowedArray, OwnedArray };
    struct [[gnu::packed, gnu::aligned(4)]] Array
    {
        std::int32_t count;
        float* points;
    };

    void SetPoints(const float* points, int count, bool copy);
    void Release();

    std::int16_t _symbol = 1;
    Form _form = OnePoint;
    union
    {
        float _point[3] = {};
        Array _array;
    };
};
