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

/// Base of geometry in little memory. Such a primitive counts no references, and has no look of its own. Whoever holds it owns it,
/// and ends it by Destroy. Faces, edges and indexed marks use the vertices of a buffer, which their owner knows.
///
/// The bytes of each object, with what the heap adds, and of what belongs to it:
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

    /// Ends it, once no frame reads it any more.
    void Destroy();

    // Derived classes override only MetaClass, which answers the class of the ordinary primitive, such as QRT3DFaceGP
    virtual int IsAKindOf(const QRTVizMetaClassList& kinds) const;
    virtual int IsAKindOf(const QRTVizMetaClass& kind) const;
    virtual const QRTVizMetaClass& MetaClass() const;
    virtual const char* VizIsA() const;

    virtual QRTVizPrimitive* Duplicate() const = 0;
    virtual void Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport);
    virtual void Draw(QRTRender& render) = 0;     ///< calls the one operation of the render that is for this kind
    virtual int DetailCulling(QRTRender* render); ///< 0: nothing of it can be seen

    /// The first byte of each primitive in a file, which tells its kind.
    enum StreamTag : unsigned char { FaceTag = 1, EdgeTag, LineTag, LODFaceTag, MarkerTag, FixedPlanTag };
    virtual bool HasStreamRecord() const { return false; }
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer); ///< reads the rest, after the tag

    /// False: the buffer lacks vertices that the primitive names. This is asked once after both were read from a file.
    virtual bool FitsInto(const QRTVizVertexBuffer& /*buffer*/) const { return true; }

    virtual void Empty() {}
    virtual void ResetDLs() {}
    virtual void SetAllocMode(unsigned /*owned*/) {}
    virtual unsigned GetAllocMode() const { return 1; }
    virtual int GetId() const { return 0; }
    virtual QRTUVGeometry* GetGeometry() const { return nullptr; }

    /// The index type that primitives get when they are read. That is 2, for 32 bits, unless the stream asks for scenes in little
    /// memory.
    static unsigned ComputeUnStreamIndexType(const QRTStreamer& streamer);
    static unsigned ComputePackedUnStreamIndexType(const QRTStreamer& streamer);
};
