#pragma once

#include "foundation/CardStorage.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"

#include <utility>

/// Lines in space. They join the points in pairs (Segments), one after the other (Polyline), or also the last one with the first
/// (ClosedPolyline). They take 48 bytes, with what the heap adds, and 12 for each point.
class QRT3DLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    enum LineType : int { Segments, Polyline, ClosedPolyline }; ///< a click on Segments tells which one it hit
    static constexpr int MostPoints = (1 << 27) - 1;

    QRT3DLineGP() = default;
    /// With `copy` 0 the points stay the caller's, and must live as long as the lines.
    QRT3DLineGP(const float* points, int count, int copy, int lineType);
    QRT3DLineGP(const QRT3DLineGP& other); ///< copies the points, unless they are the caller's
    QRT3DLineGP& operator=(const QRT3DLineGP& other);
    ~QRT3DLineGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    static void Skip(QRTStreamer& streamer);
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override;           ///< 0 where the render is null
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< null: there are more points than it can hold
    void SetVizPrimitive(QRTVizPrimitive* line, int copy) override;

    void Get(float** points, int* count, int* lineType) const;
    float* GetPoints() const { return _points; }
    int GetNbPoints() const { return static_cast<int>(_marks.count); }
    int GetLineType() const { return static_cast<int>(_marks.lineType); }

    /// Whether the lines count as unbounded, as those of 1,000,000 units and more do. `tolerance` scales that length. With 1 the
    /// answer is what was found when the points were set, or what the caller told then.
    TessFlag GetTessStatus(float tolerance) const;
    void SetTessStatus(TessFlag status) { _marks.status = static_cast<std::uint32_t>(status); }

    // The graphics card keeps lines that own their points
    bool OwnsPoints() const { return _marks.ownsPoints; }
    unsigned GetStorageID() const { return _storage.GetNumber(); }
    void SetStorageID(unsigned number) { _storage.SetNumber(number); }
    int StorageIDisValid() const { return _storage.IsValid(); }
    void ResetStorage(); ///< call it after changes of the points: the card takes them anew

private:
    struct Marks
    {
        std::uint32_t count : 27 = 0;
        std::uint32_t lineType : 2 = 0;
        std::uint32_t ownsPoints : 1 = 0;
        std::uint32_t status : 2 = 0;
    };

    void SetPoints(const float* points, int count, bool copy);
    void DropPoints();
    bool IsLong(int from, int to, double tolerance = 1) const;

    float* _points = nullptr; // own ones come from malloc
    Marks _marks;
    QRTInternal::CardStorage _storage;
};
