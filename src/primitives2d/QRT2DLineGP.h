#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/PageMark.h"

/// Lines in a drawing. They join the points in pairs (Segments), one after the other (Polyline), or also the last one with the
/// first (ClosedPolyline).
class QRT2DLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    /// Clicks miss the side that closes a ClosedPolyline.
    enum Kind : std::int32_t { Segments, Polyline, ClosedPolyline };

    QRT2DLineGP() = default;
    /// With `copy` 0 the points stay the caller's, and must live as long as the lines.
    QRT2DLineGP(const float* points, int count, int copy, int kind);
    QRT2DLineGP(const QRTMathPoint2Df* points, int count, int copy, int kind);
    QRT2DLineGP(const QRT2DLineGP& other); ///< copies the points, unless they are the caller's
    QRT2DLineGP& operator=(const QRT2DLineGP& other);
    ~QRT2DLineGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    virtual void ReverseLineRoute(); ///< does nothing where the points are the caller's
    void Get(float** points, int* count, int* kind) const;

    /// Whether the lines count as unbounded, as those of 1,000,000 units and more do. `tolerance` scales that length. With 1 the
    /// answer is what was found when the points were set, or what the caller told then.
    TessFlag GetTessStatus(float tolerance) const;
    void SetTessStatus(TessFlag status)
    {
        _status = static_cast<std::uint8_t>(status);
        _pageMark.NoteChange(this);
    }
    /// False where the points are the caller's, who may move them.
    bool LieOnPage() const { return _ownsPoints && _pageMark.LieOnPage(); }

protected:
    bool OwnsPoints() const { return _ownsPoints; }

private:
    float* GetPoints() const { return _ownsPoints && _count == 2 ? const_cast<float*>(_ends) : _points; }
    void SetPoints(const float* points, int count, bool copy);
    void DropPoints();
    void FindStatus();
    bool IsLong(float tolerance) const;

    std::int32_t _count = 0;
    std::uint8_t _kind = Segments, _status = QRTTessOrdinary;
    bool _ownsPoints = false;
    QRTInternal::PageMark _pageMark;
    union
    {
        float* _points = nullptr;
        float _ends[4]; // own points, when there are two
    };
};
