/*
 * Carries what vertex buffers have in common: their counted life, the spreading of changes, and
 * their record in a stream. The arrays are reached through virtual getters and Allocate, which
 * derived classes provide. Once the arrays have changed, ResetStorage has to be called: it raises
 * the change counts, resets the storage on the graphics card and then tells the listeners. These
 * form a linked list that starts in the buffer, and one lock guards the lists of all buffers.
 */
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include "basics/EndAfterFrames.h"
#include "card/QRTVisGPUStorageManager.h"
#include "looks/ShadowChanges.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "streams/QRTStreamer.h"
#include "system/QRTError.h"
#include "threads/QRTMutex.h"

#include <limits>
#include <mutex>
#include <utility>

// The record:
//
//   vertex count · normal count        compact; 0: none of them follow
//   textures · UV · tangents           a byte each, 1: they follow
//   dimension · texture coordinates
//   positions · normals                as the stream codes them
//   UV · tangents · binormals          plain floats

namespace {

constexpr unsigned MemorySpace = 1; // of vertex buffers, on the graphics card

constinit QRTMutex listenersLock; // scenes of several threads may share a buffer

/// Arrays in streams are counted in floats, by an int.
constexpr unsigned MostElements = std::numeric_limits<int>::max() / 3;

int FloatsOf(unsigned elements, unsigned dimension = 3)
{
    // MostElements is 715,827,882, and three times that is 2,147,483,646, which still fits an int.
    // UnStream checks its counts against it first.
    return static_cast<int>(elements * dimension);
}

/// The fewest bytes that so many elements take: streams leave repeated components out.
std::int64_t GetLeastSize(std::int64_t vertexCount, std::int64_t normalCount, int textureDimension, bool uv,
                          bool tangents)
{
    const int floats = textureDimension + (uv ? 2 : 0) + (tangents ? 6 : 0);
    // For 1000 vertices with 500 normals, 2 texture coordinates and UV this gives 250 + 250 + 1000
    // * 4 * 4 = 16,500 bytes. It takes 64 bits, as large counts pass what an int holds.
    return vertexCount / 4 + normalCount / 2 + vertexCount * floats * std::int64_t{sizeof(float)};
}

} // namespace

QRTVizVertexBuffer::~QRTVizVertexBuffer()
{
    QRTInternal::FaceBoxes::Forget(*this);
    if (StorageIDisValid())
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), MemorySpace);
}

std::uint32_t QRTVizVertexBuffer::GetNextOrder()
{
    ++QRTInternal::vertexChanges;
    static std::atomic<std::uint32_t> last = 0;
    return ++last;
}

void QRTVizVertexBuffer::ResetStorage()
{
    ++_changeCount;
    ++QRTInternal::vertexChanges;
    QRTInternal::FaceBoxes::Forget(*this);
    if (StorageIDisValid()) {
        QRTVisGPUStorageManager::sResetStorageInAllManagers(GetStorageID(), MemorySpace);
        ++QRTInternal::shadowChanges;
    }
    // VerticesChanged runs while the lock is held and the list is walked, so a listener must not
    // call ListenTo from there.
    const std::lock_guard lock(listenersLock);
    for (Listener* listener = _firstListener; listener; listener = listener->_next)
        listener->VerticesChanged();
}

void QRTVizVertexBuffer::Listener::ListenTo(QRTVizVertexBuffer* buffer)
{
    const std::lock_guard lock(listenersLock);
    // Leaves the former list first. _toThis is the address of the pointer that leads here, so no
    // search from the head is needed.
    if (_toThis)
        *_toThis = _next;
    if (_next)
        _next->_toThis = _toThis;
    // Joins at the front. If A listens and B joins, the buffer points to B, B to A, and _toThis of
    // A becomes the address of B's _next. Null leaves both pointers null, so calling it with null
    // again changes nothing.
    _toThis = buffer ? &buffer->_firstListener : nullptr;
    _next = buffer ? std::exchange(buffer->_firstListener, this) : nullptr;
    if (_next)
        _next->_toThis = &_next;
}

unsigned QRTVizVertexBuffer::AddRef()
{
    return ++_references;
}

unsigned QRTVizVertexBuffer::Release()
{
    // Kept in a local, because the buffer may be gone by the return below.
    const unsigned left = --_references;
    if (left == 0 && !QRTInternal::EndAfterFrames(this))
        delete this;
    return left;
}

HRESULT QRTVizVertexBuffer::SetTextures(const float*, int, int)
{
    return E_NOTIMPL;
}

HRESULT QRTVizVertexBuffer::ComputeTextures(const QRTMappingOperator&, const QRTBaseUnknown*, const float*)
{
    return E_NOTIMPL;
}

HRESULT QRTVizVertexBuffer::ComputeTangentBinormal(QRTViz3DFace*)
{
    return E_NOTIMPL;
}

HRESULT QRTVizVertexBuffer::SetUV(const float*, int)
{
    return E_NOTIMPL;
}

void QRTVizVertexBuffer::Stream(QRTStreamer& streamer) const
{
    // A count without its array is written as 0, and without vertices the three flags are 0 too,
    // so the record announces only what follows.
    const unsigned vertexCount = GetVertices() ? GetNumberOfVertices() : 0;
    const unsigned normalCount = GetNormals() ? GetNumberOfNormals() : 0;
    const float* const textures = vertexCount > 0 ? GetTextures() : nullptr;
    const float* const uv = vertexCount > 0 ? GetUV() : nullptr;
    const float* const tangents = vertexCount > 0 ? GetTangents() : nullptr;

    streamer.WriteUInt(vertexCount);
    streamer.WriteUInt(normalCount);
    streamer.WriteUChar(textures != nullptr);
    streamer.WriteUChar(uv != nullptr);
    streamer.WriteUChar(tangents != nullptr);
    if (textures)
        streamer.WriteTexturesArray(textures, FloatsOf(vertexCount));
    if (vertexCount > 0)
        streamer.WriteVerticesArray(GetVertices(), FloatsOf(vertexCount));
    if (normalCount > 0)
        streamer.WriteNormalsArray(GetNormals(), FloatsOf(normalCount));
    if (uv)
        streamer.WriteFloat(uv, FloatsOf(vertexCount, 2));
    if (tangents) {
        streamer.WriteFloat(tangents, FloatsOf(vertexCount));
        streamer.WriteFloat(GetBinormals(), FloatsOf(vertexCount));
    }
}

void QRTVizVertexBuffer::UnStream(QRTStreamer& streamer)
{
    unsigned vertexCount, normalCount;
    unsigned char textures, uv, tangents;
    char textureDimension = 0;
    streamer.ReadUInt(vertexCount);
    streamer.ReadUInt(normalCount);
    streamer.ReadUChar(textures);
    streamer.ReadUChar(uv);
    streamer.ReadUChar(tangents);
    if (textures)
        streamer.ReadChar(textureDimension);

    // Emptied before the checks, so that a rejected record leaves no former vertices behind.
    Empty();
    const bool possible = vertexCount <= MostElements && normalCount <= MostElements && 0 <= textureDimension &&
                          textureDimension <= 3 && (textureDimension > 0 || !textures);
    if (streamer.IsCorrupted() || !possible ||
        !streamer.HasBytes(GetLeastSize(vertexCount, normalCount, textureDimension, uv, tangents))) {
        streamer.SetCorrupted();
        return;
    }
    // The counts have passed the checks by now, so a failure is thrown as a lack of memory and
    // doesn't mark the stream as corrupted.
    if (FAILED(Allocate(vertexCount, normalCount, textures, textureDimension, uv, tangents, 1))) {
        QRTResourceError error(QRTOutOfMemory);
        error.Setup("QRTVizVertexBuffer", 97);
        throw error;
    }

    if (textures)
        streamer.ReadTexturesArray(GetTextures(), FloatsOf(vertexCount), textureDimension);
    if (vertexCount > 0)
        streamer.ReadVerticesArray(GetVertices(), FloatsOf(vertexCount));
    if (normalCount > 0)
        streamer.ReadNormalsArray(GetNormals(), FloatsOf(normalCount));
    if (uv)
        streamer.ReadFloat(GetUV(), FloatsOf(vertexCount, 2));
    if (tangents) {
        streamer.ReadFloat(GetTangents(), FloatsOf(vertexCount));
        streamer.ReadFloat(GetBinormals(), FloatsOf(vertexCount));
    }
    // Damage may show up only while the arrays are read, and then the partly filled ones are
    // dropped.
    if (streamer.IsCorrupted())
        Empty();
}
