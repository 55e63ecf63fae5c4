#pragma once

#include "foundation/CardStorage.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTRenderTypes.h"

#include <utility>

/// The stored form of 3D lines: points that are joined in pairs, one after the other, or the last one to the first as
/// well. It takes 48 bytes with what the heap adds, and 12 a point.
class QRT3DLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    enum LineType : int { Segments, Polyline, ClosedPolyline }; ///< picks tell which segment; a polyline is one piece
    static constexpr int MostPoints = (1 << 27) - 1;

    QRT3DLineGP() = default;
    QRT3DLineGP(const float* points, int count, int copy,
                int lineType);             ///< without `copy` the points stay the caller's
    QRT3DLineGP(const QRT3DLineGP& other); ///< copies the points that the other one owns
    QRT3DLineGP& operator=(const QRT3DLineGP& other);
    ~QRT3DLineGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    static void Skip(QRTStreamer& streamer);
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override;           ///< 0 without a render too
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< null: more points than a compact line holds
    void SetVizPrimitive(QRTVizPrimitive* line, int copy) override;

    void Get(float** points, int* count, int* lineType) const;
    float* GetPoints() const { return _points; }
    int GetNbPoints() const { return static_cast<int>(_marks.count); }
    int GetLineType() const { return static_cast<int>(_marks.lineType); }

    /// Lines of 1,000,000 units and more count as unbounded. The tolerance scales that length; 1 answers what was found
    /// when the points were set, or what the caller said.
    TessFlag GetTessStatus(float tolerance) const;
    void SetTessStatus(TessFlag status) { _marks.status = static_cast<std::uint32_t>(status); }

    // What the graphics card keeps of a line that owns its points
    bool OwnsPoints() const { return _marks.ownsPoints; }
    unsigned GetStorageID() const { return _storage.GetNumber(); }
    void SetStorageID(unsigned number) { _storage.SetNumber(number); }
    int StorageIDisValid() const { return _storage.IsValid(); }
    void ResetStorage(); ///< after changes in the array of points: the card's data is old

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
