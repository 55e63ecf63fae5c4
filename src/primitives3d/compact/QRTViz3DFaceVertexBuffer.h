#pragma once

#include "primitives3d/compact/QRTVizVertexBuffer.h"

/// The vertex buffer that a face makes of its caller's arrays. It copies each of them, takes it over or only reads it, as the mode
/// tells. Arrays that it takes over must come from new[].
///
/// The buffer takes 80 bytes, with what the heap adds, and an array for each kind of data.
class QRTViz3DFaceVertexBuffer : public QRTVizVertexBuffer
{
    friend class QRTDmuAccess;

public:
    /// What becomes of the arrays: the buffer copies them, or keeps them, which means that it ends them. With mode 0 all arrays
    /// stay the caller's. With any other mode the buffer owns every array that it doesn't copy, whether or not a bit names it.
    enum AllocMode : int {
        CopyVertices = 1,
        KeepVertices = 2,
        CopyNormals = 4,
        KeepNormals = 8,
        CopyTextures = 16,
        KeepTextures = 32,
    };

    QRTViz3DFaceVertexBuffer() = default;
    /// Both counts are those of vertices and normals, not of floats. `tangents` holds the tangents of all vertices, and behind them
    /// all binormals. Texture coordinates and UV for which the mode has no bit are left out.
    QRTViz3DFaceVertexBuffer(unsigned vertexCount, unsigned normalCount, float* vertices, float* normals,
                             float* textures, int textureDimension, float* uv, float* tangents, unsigned allocMode);
    /// Copies the arrays that the other one owns, and reads those that it only reads.
    QRTViz3DFaceVertexBuffer(const QRTViz3DFaceVertexBuffer& other);
    QRTViz3DFaceVertexBuffer& operator=(const QRTViz3DFaceVertexBuffer& other);
    ~QRTViz3DFaceVertexBuffer() override;

    HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int withTextures, int textureDimension, int withUV,
                     int withTangents, int zeroFill) override;

    unsigned GetNumberOfVertices() const override { return _vertexCount; }
    unsigned GetNumberOfNormals() const override { return _normalCount; }
    unsigned GetNumberOfTextures() const override { return HasTextures() ? _vertexCount : 0; }
    unsigned GetNumberOfTextureCoordinates() const override { return _marks.textureDimension; }
    unsigned GetNumberOfUV() const override { return HasUV() ? _vertexCount : 0; }
    unsigned GetNumberOfTangents() const override { return HasTangents() ? _vertexCount : 0; }
    unsigned GetNumberOfBinormals() const override { return HasTangents() ? _vertexCount : 0; }

    float* GetVertices() const override { return _arrays[Vertices]; }
    float* GetNormals() const override { return _arrays[Normals]; }
    float* GetTextures() const override { return _arrays[Textures]; }
    float* GetUV() const override { return _arrays[UV]; }
    float* GetTangents() const override { return _arrays[Tangents]; }
    float* GetBinormals() const override;

    int HasVertices() const override { return _arrays[Vertices] != nullptr; }
    int HasNormals() const override { return _arrays[Normals] != nullptr; }
    int HasTextures() const override { return _arrays[Textures] != nullptr; }
    int HasUV() const override { return _arrays[UV] != nullptr; }
    int HasTangents() const override { return _arrays[Tangents] != nullptr; }
    int HasBinormals() const override { return HasTangents(); }

    // A buffer that owns its arrays takes no others with mode 0. One that owns none takes texture coordinates with mode 0 alone.
    /// One to three floats for each vertex, of which it makes three.
    HRESULT SetTextures(const float* coordinates, int dimension, int mode) override;
    /// The mode is CopyVertices or KeepVertices, as for the vertices.
    HRESULT SetUV(const float* uv, int mode) override;
    HRESULT ComputeTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object,
                            const float* normal) override; ///< one normal for all vertices; null: each has its own
    /// Finds the directions in which the texture runs at each vertex. A buffer without texture coordinates has none.
    HRESULT ComputeTangentBinormal(QRTViz3DFace* face) override;

    void Empty() override;
    void EmptyVBO(unsigned& emptied) override { emptied = 0; }
    int TCsHaveBeenUpdated() const override { return _marks.texturesUpdated; }
    void SetTCsHaveBeenUpdated(int on) override { _marks.texturesUpdated = on != 0; }

private:
    enum Kind { Vertices, Normals, Textures, UV, Tangents, KindCount };
    struct Marks
    {
        std::uint8_t owned = 0; // a bit for each array that the buffer frees
        bool ownsArrays = true; // so it does with those that it is given
        std::uint8_t textureDimension = 0;
        bool texturesUpdated = false;
    };

    std::size_t GetSize(Kind kind) const; // in floats
    void Set(Kind kind, float* array, bool owned);
    float* NewArray(Kind kind) const;
    bool Take(Kind kind, float* array, bool copy);
    void CopyArrays(const QRTViz3DFaceVertexBuffer& other);

    std::uint32_t _vertexCount = 0, _normalCount = 0;
    Marks _marks;
    float* _arrays[KindCount] = {};
};
