#pragma once

#include "basics/QRTVizArrayPool.h"
#include "system/QRTResult.h"

class QRT3DViewpoint;
class QRT3DViewport;
class QRTRender;
class QRTStreamer;
class QRTUVGeometry;
class QRTVizMetaClass;
class QRTVizMetaClassList;
class QRTVizVertexBuffer;

/// Geometry in as few bytes as it takes: no count, no look, no place in a tree. Whoever holds such a primitive owns it
/// and ends it with Destroy. Faces, edges and indexed markers point into a vertex buffer, which their owner makes current
/// before they are drawn.
///
/// Bytes of an object with what the heap adds, and what comes on top:
///
///     face         32    20 and its indices, one block (QRTViz3DFace.h)
///     edge         32    nothing for two indices, else one block with them
///     line         32    one block with 12 a point
///     marker       32    nothing for one point, else one block with 12 a point
class QRTVizPrimitive : public QRTVizPooled
{
    friend class QRTDmuAccess;

public:
    QRTVizPrimitive() = default;
    QRTVizPrimitive(const QRTVizPrimitive&) = default;
    QRTVizPrimitive& operator=(const QRTVizPrimitive&) = default;
    virtual ~QRTVizPrimitive() = default;

    /// Now, or after the frames that may still read it.
    void Destroy();

    // Kinds override MetaClass alone: it is the tag of the stored primitive that they stand for.
    virtual int IsAKindOf(const QRTVizMetaClassList& kinds) const;
    virtual int IsAKindOf(const QRTVizMetaClass& kind) const;
    virtual const QRTVizMetaClass& MetaClass() const;
    virtual const char* VizIsA() const;

    virtual QRTVizPrimitive* Duplicate() const = 0;
    virtual void Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport);
    virtual void Draw(QRTRender& render) = 0;     ///< calls the one operation of its kind
    virtual int DetailCulling(QRTRender* render); ///< 0: no part of it can be seen

    /// What a record begins with when a set writes it; the set makes the primitive from it.
    enum StreamTag : unsigned char { FaceTag = 1, EdgeTag, LineTag, LODFaceTag, MarkerTag, FixedPlanTag };
    virtual bool HasStreamRecord() const { return false; }
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer); ///< the tag is read already

    /// Asked once where a primitive and a buffer meet that come from a file: does the buffer have all that it names?
    virtual bool FitsInto(const QRTVizVertexBuffer& /*buffer*/) const { return true; }

    virtual void Empty() {}
    virtual void ResetDLs() {}
    virtual void SetAllocMode(unsigned /*owned*/) {}
    virtual unsigned GetAllocMode() const { return 1; }
    virtual int GetId() const { return 0; }
    virtual QRTUVGeometry* GetGeometry() const { return nullptr; }

    /// The width that the indices of a primitive get when it is read: for places, and for numbers of vertices. 32 bits,
    /// unless the stream asks for light scenes.
    static unsigned ComputeUnStreamIndexType(const QRTStreamer& streamer);
    static unsigned ComputePackedUnStreamIndexType(const QRTStreamer& streamer);
};
