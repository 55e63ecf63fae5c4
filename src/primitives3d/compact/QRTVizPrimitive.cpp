/*
 * Gives the packed primitives their common defaults, and chooses how wide their indices are when
 * they are read from a stream. Both forms of IsAKindOf ask the virtual MetaClass, and Draw with a
 * viewpoint drops its extra arguments and goes to the Draw that each kind implements.
 */
#include "primitives3d/compact/QRTVizPrimitive.h"

#include "basics/EndAfterFrames.h"
#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTRender.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "streams/QRTStreamer.h"

using namespace QRTInternal;

namespace {

unsigned IndexTypeFor(const QRTStreamer& streamer, unsigned valuesOfVertex)
{
    const auto vertexCount = static_cast<std::uint64_t>(streamer.GetNumberOfVertices());
    if (!streamer.LightSceneGraph() || streamer.GetCurrentVersion() < QRTStreamVersion::CompactIndices ||
        vertexCount == 0)
        return Index32;
    const std::uint64_t values = vertexCount * valuesOfVertex;
    // Indices start at 0, so 256 values still fit into 8 bits and 65,536 into 16. With one value a
    // vertex, 257 vertices give Index16.
    return values <= 1u << 8 ? Index8 : values <= 1u << 16 ? Index16 : Index32;
}

} // namespace

void QRTVizPrimitive::Destroy()
{
    // The object is deleted at once only if EndAfterFrames does not take it; either way the caller
    // must not use it afterwards.
    if (!QRTInternal::EndAfterFrames(this))
        delete this;
}

int QRTVizPrimitive::IsAKindOf(const QRTVizMetaClassList& kinds) const
{
    return MetaClass().IsAKindOf(kinds);
}

int QRTVizPrimitive::IsAKindOf(const QRTVizMetaClass& kind) const
{
    return MetaClass().IsAKindOf(kind);
}

const QRTVizMetaClass& QRTVizPrimitive::MetaClass() const
{
    return QRTVizMetaPrimitive;
}

const char* QRTVizPrimitive::VizIsA() const
{
    return "QRTVizPrimitive";
}

void QRTVizPrimitive::Draw(QRTRender& render, QRT3DViewpoint*, QRT3DViewport*)
{
    Draw(render);
}

int QRTVizPrimitive::DetailCulling(QRTRender*)
{
    return 1;
}

void QRTVizPrimitive::Stream(QRTStreamer&, int) {}
void QRTVizPrimitive::UnStream(QRTStreamer&) {}

unsigned QRTVizPrimitive::ComputeUnStreamIndexType(const QRTStreamer& streamer)
{
    return IndexTypeFor(streamer, FloatsOfVertex);
}

unsigned QRTVizPrimitive::ComputePackedUnStreamIndexType(const QRTStreamer& streamer)
{
    return IndexTypeFor(streamer, 1);
}

void QRTVizDynamicPrimitive::Draw(QRTRender& render)
{
    render.DrawQRTVizDynamicPrimitive(*this);
}
