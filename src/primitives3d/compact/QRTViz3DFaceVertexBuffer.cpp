/*
 * Keeps the float arrays of a face's vertices and remembers for each, by a bit in _marks.owned,
 * whether the buffer has to free it. Arrays are exchanged through Set, which frees the old one
 * where its bit says so; Take and NewArray make the copies. ownsArrays is a separate mark that
 * comes from the constructor's mode and decides what becomes of arrays given later. Sizes follow
 * from the two counts, so these must be set before anything is allocated or copied.
 */
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"

#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/TextureTriples.h"

#include <algorithm>
#include <new>

using namespace QRTInternal;

QRTViz3DFaceVertexBuffer::QRTViz3DFaceVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices,
                                                   float* normals, float* textures, int textureDimension, float* uv,
                                                   float* tangents, unsigned allocMode)
    : _vertexCount(vertexCount), _normalCount(normalCount)
{
    // Take, SetUV and SetTextures read this mark, so it has to be set before they run.
    const bool owned = _marks.ownsArrays = allocMode != 0;
    const int mode = static_cast<int>(allocMode);
    // Tangents have no bit in the mode: they are taken over or only read, not copied.
    Set(Tangents, tangents, owned);
    const bool hasVertices = Take(Vertices, vertices, mode & CopyVertices);
    const bool hasNormals = Take(Normals, normals, mode & CopyNormals);
    // Only a copy can fail. Vertices and normals then go together, and one that was taken over is
    // freed.
    if (!hasVertices || !hasNormals) { // no memory
        Set(Vertices, nullptr, false);
        Set(Normals, nullptr, false);
        return;
    }
    SetUV(uv, mode);
    if (FAILED(SetTextures(textures, textureDimension, mode)) && owned && !(mode & CopyTextures))
        delete[] textures; // given to a buffer that has no use for them
}

QRTViz3DFaceVertexBuffer::QRTViz3DFaceVertexBuffer(const QRTViz3DFaceVertexBuffer& other) : QRTVizVertexBuffer(other)
{
    CopyArrays(other);
}

QRTViz3DFaceVertexBuffer& QRTViz3DFaceVertexBuffer::operator=(const QRTViz3DFaceVertexBuffer& other)
{
    if (this != &other) {
        // Empty would free the arrays of the source too, if that were this same buffer. A failed
        // copy leaves the target empty, not as it was.
        Empty();
        CopyArrays(other);
    }
    return *this;
}

QRTViz3DFaceVertexBuffer::~QRTViz3DFaceVertexBuffer()
{
    Empty();
}

// --- Arrays and who frees them ---------------------------------------------------------------------------------------

std::size_t QRTViz3DFaceVertexBuffer::GetSize(Kind kind) const
{
    // The six floats are a tangent and a binormal: 10 vertices take 60 floats, with the binormals
    // from float 30 on.
    constexpr std::size_t Floats[KindCount] = {3, 3, TextureDimension, 2, 6};
    return Floats[kind] * (kind == Normals ? _normalCount : _vertexCount);
}

/// In place of the one before it, which ends if it was the buffer's.
void QRTViz3DFaceVertexBuffer::Set(Kind kind, float* array, bool owned)
{
    const unsigned bit = 1u << kind;
    // Giving the same array again doesn't free it; only its ownership bit may change.
    if (_arrays[kind] != array && (_marks.owned & bit))
        delete[] _arrays[kind];
    _arrays[kind] = array;
    _marks.owned = static_cast<std::uint8_t>(array && owned ? _marks.owned | bit : _marks.owned & ~bit);
}

/// Null: there is no memory, or nothing to keep in it.
float* QRTViz3DFaceVertexBuffer::NewArray(Kind kind) const
{
    const std::size_t size = GetSize(kind);
    // The parentheses set all floats to 0, which is why Allocate can ignore its last argument.
    return size > 0 ? new (std::nothrow) float[size]() : nullptr;
}

/// A caller's array, or a copy of it. False: there is no memory for that.
bool QRTViz3DFaceVertexBuffer::Take(Kind kind, float* array, bool copy)
{
    if (!copy) {
        Set(kind, array, _marks.ownsArrays);
        return true;
    }
    // NewArray returns null for a size of 0 as well, which would look like a lack of memory below.
    if (!array || GetSize(kind) == 0) {
        Set(kind, nullptr, false);
        return true;
    }
    float* const own = NewArray(kind);
    if (own)
        std::copy_n(array, GetSize(kind), own);
    Set(kind, own, true);
    return own;
}

void QRTViz3DFaceVertexBuffer::CopyArrays(const QRTViz3DFaceVertexBuffer& other)
{
    _vertexCount = other._vertexCount;
    _normalCount = other._normalCount;
    _marks = other._marks;
    // Each bit is set again when its array arrives, so none stands for an array that has not been
    // copied yet.
    _marks.owned = 0;
    for (int i = 0; i < KindCount; ++i) {
        const Kind kind = static_cast<Kind>(i);
        // Both buffers then read the same array, which must outlive them.
        if (!(other._marks.owned >> kind & 1))
            Set(kind, other._arrays[kind], false);
        else if (!Take(kind, other._arrays[kind], true)) {
            Empty();
            return;
        }
    }
}

HRESULT QRTViz3DFaceVertexBuffer::Allocate(unsigned vertexCount, unsigned normalCount, int withTextures,
                                           int textureDimension, int withUV, int withTangents, int)
{
    Empty();
    _vertexCount = vertexCount;
    _normalCount = normalCount;
    const bool textures = withTextures && textureDimension;
    _marks.textureDimension = textures ? TextureDimension : textureDimension & 3;
    const bool wanted[KindCount] = {true, true, textures, withUV != 0, withTangents != 0};
    for (int i = 0; i < KindCount; ++i) {
        const Kind kind = static_cast<Kind>(i);
        if (!wanted[kind] || GetSize(kind) == 0)
            continue;
        Set(kind, NewArray(kind), true);
        if (!_arrays[kind]) {
            Empty();
            return E_FAIL;
        }
    }
    return S_OK;
}

/// The number of normals stays.
void QRTViz3DFaceVertexBuffer::Empty()
{
    QRTInternal::FaceBoxes::Forget(*this);
    for (int kind = 0; kind < KindCount; ++kind)
        Set(static_cast<Kind>(kind), nullptr, false);
    _vertexCount = 0;
    _marks.textureDimension = 0;
    _marks.texturesUpdated = 0;
}

float* QRTViz3DFaceVertexBuffer::GetBinormals() const
{
    return HasTangents() ? _arrays[Tangents] + std::size_t{3} * _vertexCount : nullptr;
}

HRESULT QRTViz3DFaceVertexBuffer::SetTextures(const float* coordinates, int dimension, int mode)
{
    if (_marks.ownsArrays != (mode != 0))
        return E_FAIL;
    ResetStorage();
    if (!coordinates) {
        Set(Textures, nullptr, false);
        _marks.textureDimension = 0;
        return S_OK;
    }
    const bool copied = mode & CopyTextures;
    // Only a copy can be widened to three floats. Dimension 2 passes with CopyTextures, but fails
    // with KeepTextures, alone or added to it.
    if (dimension < 1 || dimension > TextureDimension ||
        (dimension < TextureDimension && (!copied || (mode & KeepTextures))))
        return E_FAIL;
    float* array = const_cast<float*>(coordinates);
    if (copied) {
        array = NewArray(Textures);
        if (!array && _vertexCount > 0)
            return E_FAIL;
        CopyTextureTriples(coordinates, dimension, _vertexCount, array);
    }
    // The old array ends only here, after the copy, so a failure above leaves it in place.
    Set(Textures, array, _marks.ownsArrays);
    _marks.textureDimension = TextureDimension;
    return S_OK;
}

HRESULT QRTViz3DFaceVertexBuffer::SetUV(const float* uv, int mode)
{
    if (_marks.ownsArrays && mode == 0)
        return E_FAIL;
    float* const given = const_cast<float*>(uv);
    // Unlike SetTextures, a failed copy here drops the old UV.
    if (mode & CopyVertices)
        return Take(UV, given, true) ? S_OK : E_FAIL;
    Set(UV, given, _marks.ownsArrays || (mode & KeepVertices));
    return S_OK;
}
