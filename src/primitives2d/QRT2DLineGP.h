#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives2d/PageMark.h"

/// Points in a plane that are joined in pairs, one after the other, or the last one to the first as well. Two points lie
/// in the primitive itself: drawings are made of them.
class QRT2DLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    enum Kind : std::int32_t { Segments, Polyline, ClosedPolyline }; ///< picks in drawings miss the side that closes it

    QRT2DLineGP() = default;
    QRT2DLineGP(const float* points, int count, int copy, int kind); ///< without `copy` the points stay the caller's
    QRT2DLineGP(const QRTMathPoint2Df* points, int count, int copy, int kind);
    QRT2DLineGP(const QRT2DLineGP& other); ///< copies the points that the other one owns
    QRT2DLineGP& operator=(const QRT2DLineGP& other);
    ~QRT2DLineGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 without a render too

    virtual void ReverseLineRoute(); ///< only of own points
    void Get(float** points, int* count, int* kind) const;

    /// Lines of 1,000,000 units and more count as unbounded. The tolerance scales that length; 1 answers what was found
    /// when the points were set, or what the caller said.
    TessFlag GetTessStatus(float tolerance) const;
    void SetTessStatus(TessFlag status)
    {
        _status = static_cast<std::uint8_t>(status);
        _pageMark.NoteChange(this);
    }
    bool LieOnPage() const { return _ownsPoints && _pageMark.LieOnPage(); } ///< false: its caller may move the points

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
