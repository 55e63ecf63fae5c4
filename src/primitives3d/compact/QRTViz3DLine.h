#pragma once

#include "primitives3d/compact/QRTVizPrimitive.h"

#include <cstdint>

class QRT3DLineGP;

/// A polyline with points of its own, at most 33,554,431: 32 bytes with what the heap adds, and 12 a point. Its kind says
/// how they are joined: 0 in pairs, 1 one after the other, 2 and 3 the last one to the first as well.
class QRTViz3DLine : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    static constexpr unsigned LargestCount = (1u << 25) - 1;

    QRTViz3DLine() = default;
    QRTViz3DLine(const float* points, unsigned count, unsigned kind, unsigned copy,
                 unsigned char fromArrayPool); ///< without `copy` the points stay the caller's
    QRTViz3DLine(const QRTViz3DLine& other);
    QRTViz3DLine& operator=(const QRTViz3DLine& other);
    ~QRTViz3DLine() override;

    void Allocate(float** points, unsigned count, unsigned char fromArrayPool,
                  unsigned kind); ///< in an empty line, for the caller to fill
    void Get(float** points, unsigned* count, unsigned* kind) const;
    unsigned GetLineType() const { return _kind; }

    /// Hands the points to the caller, who calls free; the line goes on showing them. Null: they are not the line's to
    /// give, and the caller copies them.
    float* GiveAwayPoints();

    virtual HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew,
                                    int makeNew); ///< as edges do (QRTViz3DEdge.h)

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Draw(QRTRender& render) override;
    bool HasStreamRecord() const override { return true; }
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void SetAllocMode(unsigned owned) override { _ownsPoints = owned & 1; }
    unsigned GetAllocMode() const override { return _ownsPoints; }

    static void Stream(QRTStreamer& streamer, QRT3DLineGP* line); ///< a stored line, in the form of a packed one

private:
    void Release();

    float* _points = nullptr;
    std::uint32_t _count : 25 = 0;
    std::uint32_t _fromArrayPool : 1 = 0;
    std::uint32_t _kind : 2 = 0;
    std::uint32_t _ownsPoints : 1 = 1;
};
