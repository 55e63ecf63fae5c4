/*
 * Keeps vertex data as parts that stand one after another in two float arrays. No part has a
 * pointer of its own: the getters compute its start from the counts and the flags in _parts, and
 * GetFirstSize and GetSecondSize derive the lengths from the same values, so these must change
 * together with the arrays. Allocate goes through SetData, which empties the buffer first; the new
 * arrays are then filled through the getters or copied whole.
 */
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"

#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/TextureTriples.h"

#include <algorithm>
#include <new>
#include <utility>

using namespace QRTInternal;

QRTVizOptimizedVertexBuffer::QRTVizOptimizedVertexBuffer(unsigned vertexCount, unsigned normalCount,
                                                         const float* vertices, const float* normals,
                                                         const float* textures, int textureDimension, const float* uv,
                                                         const float* tangentsAndBinormals)
{
    const bool hasTextures = textures && 1 <= textureDimension && textureDimension <= TextureDimension;
    if (FAILED(Allocate(vertices ? vertexCount : 0, normals ? normalCount : 0, hasTextures, textureDimension,
                        uv != nullptr, tangentsAndBinormals != nullptr, hasTextures)))
        return;
    // A getter gives null for a part that was not allocated, so a part missing on either side is
    // passed over.
    const auto copy = [](const float* from, std::size_t count, float* to) {
        if (from && to)
            std::copy_n(from, count, to);
    };
    const std::size_t count = _vertexCount;
    copy(vertices, 3 * count, GetVertices());
    copy(normals, std::size_t{3} * _normalCount, GetNormals());
    copy(uv, 2 * count, GetUV());
    copy(tangentsAndBinormals, 6 * count, GetTangents());
    if (hasTextures)
        CopyTextureTriples(textures, textureDimension, count, GetTextures());
}

QRTVizOptimizedVertexBuffer::QRTVizOptimizedVertexBuffer(const QRTVizOptimizedVertexBuffer& other)
    : QRTVizVertexBuffer(other)
{
    *this = other;
}

QRTVizOptimizedVertexBuffer& QRTVizOptimizedVertexBuffer::operator=(const QRTVizOptimizedVertexBuffer& other)
{
    // Allocate deletes the old arrays, which on self-assignment would be the source.
    if (this == &other)
        return *this;
    const Parts& parts = other._parts;
    // Empty leaves the number of normals as it was. Without this test, the copy of an emptied
    // buffer would get room for normals that nothing fills.
    const unsigned normalCount = other._first ? other._normalCount : 0;
    if (FAILED(Allocate(other._vertexCount, normalCount, parts.textures, 3, parts.uv, parts.tangents, 0)))
        return *this;
    // Allocate has set the full TextureDimension, so the dimension of the other buffer is put back
    // here.
    _parts = parts;
    if (_first)
        std::copy_n(other._first, GetFirstSize(), _first);
    if (_second)
        std::copy_n(other._second, GetSecondSize(), _second);
    return *this;
}

QRTVizOptimizedVertexBuffer::~QRTVizOptimizedVertexBuffer()
{
    Empty();
}

std::uint64_t QRTVizOptimizedVertexBuffer::GetFirstSize() const
{
    // A position takes three floats and UV two, while normals have a count of their own. 100
    // vertices with UV and 80 normals take 500 + 240 = 740 floats.
    return std::uint64_t{_vertexCount} * (_parts.uv ? 5 : 3) + std::uint64_t{_normalCount} * 3;
}

std::uint64_t QRTVizOptimizedVertexBuffer::GetSecondSize() const
{
    return std::uint64_t{_vertexCount} * ((_parts.tangents ? 6 : 0) + (_parts.textures ? TextureDimension : 0));
}

HRESULT QRTVizOptimizedVertexBuffer::Allocate(unsigned vertexCount, unsigned normalCount, int withTextures, int,
                                              int withUV, int withTangents, int zeroFill)
{
    // Counts and flags are set first, because both sizes are computed from them.
    SetData(vertexCount, normalCount, nullptr, nullptr, withTextures, withTextures ? TextureDimension : 0, withUV,
            withTangents);
    const auto allocate = [zeroFill](std::uint64_t size, float*& array) {
        if (size > 0)
            array = zeroFill ? new (std::nothrow) float[size]() : new (std::nothrow) float[size];
        return size == 0 || array;
    };
    if (allocate(GetFirstSize(), _first) && allocate(GetSecondSize(), _second))
        return S_OK;
    // The second array is needed only when there are vertices, and then the first is needed too,
    // so a null _first means that the first allocation failed. This must be read before SetData
    // clears it.
    const HRESULT result = _first ? E_FAIL : E_OUTOFMEMORY;
    SetData(0, 0, nullptr, nullptr, 0, 0, 0, 0);
    return result;
}

void QRTVizOptimizedVertexBuffer::SetData(unsigned vertexCount, unsigned normalCount, float* first, float* second,
                                          int withTextures, int textureDimension, int withUV, int withTangents)
{
    // The old arrays are deleted before the new ones are stored, so a caller must not pass the
    // buffer's own.
    Empty();
    _vertexCount = vertexCount;
    _normalCount = normalCount;
    _first = first;
    _second = second;
    _parts.textures = withTextures != 0;
    _parts.textureDimension = textureDimension & 3;
    _parts.uv = withUV != 0;
    _parts.tangents = withTangents != 0;
}

void QRTVizOptimizedVertexBuffer::Get(unsigned& vertexCount, unsigned& normalCount, float*& vertices,
                                      float*& normals) const
{
    vertexCount = _vertexCount;
    normalCount = _normalCount;
    vertices = _first;
    normals = GetNormals();
}

/// The number of normals stays, and what the buffer is made for.
void QRTVizOptimizedVertexBuffer::Empty()
{
    QRTInternal::FaceBoxes::Forget(*this);
    delete[] std::exchange(_first, nullptr);
    delete[] std::exchange(_second, nullptr);
    _parts.textureDimension = 0;
    _vertexCount = 0;
}

// --- Where the parts stand -------------------------------------------------------------------------------------------

float* QRTVizOptimizedVertexBuffer::GetVertices() const
{
    // Without vertices _first may still hold normals, which must not pass for positions.
    return _vertexCount > 0 ? _first : nullptr;
}

float* QRTVizOptimizedVertexBuffer::GetNormals() const
{
    return _first && _normalCount > 0 ? _first + std::size_t{3} * _vertexCount : nullptr;
}

float* QRTVizOptimizedVertexBuffer::GetUV() const
{
    // With 100 vertices and 80 normals, UV begins at float 540.
    return _first && _parts.uv ? _first + 3 * (std::size_t{_vertexCount} + _normalCount) : nullptr;
}

float* QRTVizOptimizedVertexBuffer::GetTangents() const
{
    return _parts.tangents ? _second : nullptr;
}

float* QRTVizOptimizedVertexBuffer::GetBinormals() const
{
    return _second && _parts.tangents ? _second + std::size_t{3} * _vertexCount : nullptr;
}

float* QRTVizOptimizedVertexBuffer::GetTextures() const
{
    // Tangents and binormals take six floats a vertex, so for 100 vertices the texture coordinates
    // begin at float 600, or at 0 without tangents.
    return _second && _parts.textures ? _second + (_parts.tangents ? std::size_t{6} * _vertexCount : 0) : nullptr;
}

// --- What it does not do ---------------------------------------------------------------------------------------------

HRESULT QRTVizOptimizedVertexBuffer::SetTextures(const float*, int, int)
{
    return E_FAIL;
}

HRESULT QRTVizOptimizedVertexBuffer::ComputeTextures(const QRTMappingOperator&, const QRTBaseUnknown*, const float*)
{
    return E_FAIL;
}

HRESULT QRTVizOptimizedVertexBuffer::SetUV(const float*, int)
{
    return E_FAIL;
}
