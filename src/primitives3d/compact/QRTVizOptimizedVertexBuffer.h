#pragma once

#include "primitives3d/compact/QRTVizVertexBuffer.h"

/// The vertex buffer that all primitives of a rep share, in two arrays made by new[]:
///
///     first     positions · normals · UV
///     second    tangents · binormals · texture coordinates
///
/// The buffer takes 64 bytes with what the heap adds. A vertex with a normal costs 24.
class QRTVizOptimizedVertexBuffer : public QRTVizVertexBuffer
{
    friend class QRTDmuAccess;

public:
    QRTVizOptimizedVertexBuffer() = default;
    /// Copies the arrays; null ones are left out. The last one holds all tangents, then all binormals.
    QRTVizOptimizedVertexBuffer(unsigned vertexCount, unsigned normalCount, const float* vertices, const float* normals,
                                const float* textures, int textureDimension, const float* uv,
                                const float* tangentsAndBinormals);
    QRTVizOptimizedVertexBuffer(const QRTVizOptimizedVertexBuffer& other);
    QRTVizOptimizedVertexBuffer& operator=(const QRTVizOptimizedVertexBuffer& other);
    ~QRTVizOptimizedVertexBuffer() override;

    HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int withTextures, int textureDimension, int withUV,
                     int withTangents, int zeroFill) override;
    /// Takes two arrays over that are laid out as above.
    void SetData(unsigned vertexCount, unsigned normalCount, float* first, float* second, int withTextures,
                 int textureDimension, int withUV, int withTangents);
    void Get(unsigned& vertexCount, unsigned& normalCount, float*& vertices, float*& normals) const;

    unsigned GetNumberOfVertices() const override { return _vertexCount; }
    unsigned GetNumberOfNormals() const override { return _normalCount; }
    unsigned GetNumberOfTextures() const override { return _parts.textures ? _vertexCount : 0; }
    unsigned GetNumberOfTextureCoordinates() const override { return _parts.textures ? _parts.textureDimension : 0; }
    unsigned GetNumberOfUV() const override { return _parts.uv ? _vertexCount : 0; }
    unsigned GetNumberOfTangents() const override { return _parts.tangents ? _vertexCount : 0; }
    unsigned GetNumberOfBinormals() const override { return _parts.tangents ? _vertexCount : 0; }

    float* GetVertices() const override;
    float* GetNormals() const override;
    float* GetTextures() const override;
    float* GetUV() const override;
    float* GetTangents() const override;
    float* GetBinormals() const override;

    int HasVertices() const override { return _vertexCount != 0; }
    int HasNormals() const override { return _normalCount != 0; }
    int HasTextures() const override { return _parts.textures; }
    int HasUV() const override { return _parts.uv; }
    int HasTangents() const override { return _parts.tangents; }
    int HasBinormals() const override { return _parts.tangents; }

    // E_FAIL: the layout is fixed when the buffer is made.
    HRESULT SetTextures(const float* coordinates, int dimension, int mode) override;
    HRESULT ComputeTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object,
                            const float* normal) override;
    HRESULT SetUV(const float* uv, int mode) override;

    void Empty() override;
    void EmptyVBO(unsigned& emptied) override { emptied = 0; }

private:
    struct Parts
    {
        std::uint8_t textures : 1 = 0;
        std::uint8_t textureDimension : 2 = 0;
        std::uint8_t uv : 1 = 0;
        std::uint8_t tangents : 1 = 0;
    };

    std::uint64_t GetFirstSize() const; // in floats
    std::uint64_t GetSecondSize() const;

    std::uint32_t _vertexCount = 0, _normalCount = 0;
    Parts _parts;
    float *_first = nullptr, *_second = nullptr;
};
