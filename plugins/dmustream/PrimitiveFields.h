#pragma once

#include "Fields.h"
#include "foundation/OwnPrimitive.h"

#include <span>

class QRTMetaClass;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizPrimitive;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// Of a class of primitives without a record, or whose own one lacks something.
struct OwnRecord
{
    unsigned char tag; ///< below those of all others
    const QRTMetaClass* kind;
    bool (*isNeeded)(const QRTGraphicPrimitive&);
    QRTGraphicPrimitive* (*make)();
    void (*take)(Fields&, QRTGraphicPrimitive&);
};
std::span<const OwnRecord> GetOwnRecords();

/// Vertices that are no numbers: bodies may have some that nothing uses. They go to where another one is, which leaves
/// bounds as they are. Answers their places, in order.
std::vector<std::uint32_t> MendVertices(std::span<float> points);
bool UsesAny(QRTVizPrimitive& primitive, const std::vector<std::uint32_t>& places);
/// The triangles that have all their corners, as views show a face.
QRTViz3DFace* CopyWithout(const std::vector<std::uint32_t>& places, QRTViz3DFace& face);
/// The points between these, as far as there are lines between them. The longest stretch comes first.
std::vector<std::vector<std::uint32_t>> GetStretchesWithout(const std::vector<std::uint32_t>& places,
                                                            QRTViz3DEdge& edge);
/// A face, or the longest stretch of an edge. Null: nothing is left.
QRTVizPrimitive* CopyWithout(const std::vector<std::uint32_t>& places, QRTVizPrimitive& primitive);

/// Primitives write and read themselves; their geometry too, whatever the stream says of others.
class PrimitiveFields : public Fields
{
public:
    PrimitiveFields(QRTStreamer& streamer, Direction direction)
        : Fields(streamer, direction), _hadGeometry(streamer.LightDataStreaming())
    {
        streamer.SetLightDataStreaming(1);
    }
    PrimitiveFields(const PrimitiveFields&) = delete;
    PrimitiveFields& operator=(const PrimitiveFields&) = delete;
    ~PrimitiveFields() { GetStreamer().SetLightDataStreaming(_hadGeometry); }

    /// One of any kind, or none. Null when read: its kind isn't known, or has no record, or isn't the one that is wanted.
    template <class Primitive>
    void Any(Primitive*& primitive)
    {
        QRTGraphicPrimitive* any = primitive;
        TakeAny(any);
        if (!IsReading())
            return;
        primitive = dynamic_cast<Primitive*>(any);
        if (any && !primitive) {
            QRTGraphicPrimitive::Destroy(any);
            GetStreamer().SetCorrupted();
        }
    }
    template <class Primitive>
    void Any(OwnPrimitive<Primitive>& primitive)
    {
        Primitive* any = primitive.get();
        Any(any);
        if (IsReading())
            primitive.reset(any);
    }

    /// The arrays as they are. Read: a new buffer, or null. What uses one of the `mended` vertices lies nowhere, and no view
    /// showed it before it was saved either.
    void Buffer(QRTVizVertexBuffer*& buffer, std::vector<std::uint32_t>& mended);

    void NoteOwnRecord() { _hasOwnRecords = true; } ///< something is written that only this library knows

protected:
    bool _hasOwnRecords = false;

private:
    void TakeAny(QRTGraphicPrimitive*& primitive);

    const unsigned _hadGeometry;
    const char* _leftOut = nullptr; // the last kind without a record: that of an application
};

} // namespace QRTInternal
