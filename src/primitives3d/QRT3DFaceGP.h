#pragma once

#include "foundation/CardStorage.h"
#include "primitives3d/QRT3DBoundingGP.h"

#include <atomic>

class QRTViz3DFace;

/// The stored form of a tessellated surface: triangles, strips and fans over the vertices of a buffer that many faces may
/// share. It also keeps the number under which the graphics card knows its data.
///
///     const float corners[] = {0, 0, 0, 10, 0, 0, 0, 10, 0}, normal[] = {0, 0, 1};
///     const int triangle[] = {0, 3, 6}; // where the corners begin
///     auto* const face = new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
///                                        nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
///
/// The mode names each array that the face is to copy: with a normal for each corner `CopyVertices | CopyNormals`. It ends the
/// others by delete[]. With mode 0 it copies none, and reads them where they are for as long as it lives.
///
/// Normals point out of the body. Without them its triangles run counter-clockwise, seen from outside. Where a file has
/// all of it the other way round, sections close the body all the same.
///
/// A face takes 112 bytes with what the heap adds, and its compact face (QRTViz3DFace.h) with the indices.
class QRT3DFaceGP : public QRT3DBoundingGP
{
    QRTDeclareClass(QRT3DFaceGP, QRT3DBoundingGP)
    friend class QRTDmuAccess;

public:
    using QRT3DBoundingGP::ComputeTextureCoordinates;
    using QRT3DBoundingGP::Get;
    using QRT3DBoundingGP::IsAKindOf;
    using QRT3DBoundingGP::SetTextureCoordinates;

    /// What the face does with the arrays: the modes of QRTViz3DFaceVertexBuffer. 0: all belong to somebody else.
    enum OwnedArrays : char { Vertices = 1 | 2, Normals = 4 | 8, Textures = 16 | 32 };

    QRT3DFaceGP();
    /// Arrays and counts as Get answers them. Those of vertices and normals count floats, three each; the others triangles,
    /// strips and fans. An index is the place of a vertex's x among the floats: 0, 3, 6 … With others the face ends up
    /// empty. The lists of indices and a single normal are copied. `scale`: a face smaller than so many merging tolerances has a
    /// sphere without a radius. Without memory it throws a QRTResourceError.
    QRT3DFaceGP(const float* vertices, int nbVertexCoords, const float* normals, int nbNormalCoords,
                const int* triangles, int nbTriangles, const int* strips, int nbStrips, const int* stripLengths,
                const int* fans, int nbFans, const int* fanLengths, const float* textureCoordinates,
                int textureDimension, char allocMode, const float* tangents = nullptr, float scale = 0);
    QRT3DFaceGP(const QRT3DFaceGP& other); ///< shares the vertices, with indices of its own
    QRT3DFaceGP& operator=(const QRT3DFaceGP& other);
    ~QRT3DFaceGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< a face whose indices miss its vertices ends up empty
    void Draw(QRTRender& render) override;
    void Empty() override;
    int DetailCulling(QRTRender* render) override;
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< the compact face; not the caller's
    void SetVizPrimitive(QRTVizPrimitive* primitive, int copy) override;

    void ComputeBox() override { ComputeBox(0); }
    void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
             int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
             int* nbFans, int** fanLengths) override;
    void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
             int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
             int* nbFans, int** fanLengths, void** unused) ///< null
    {
        *unused = nullptr;
        Get(allocated, vertices, nbVertexCoords, normals, nbNormalCoords, triangles, nbTriangles, strips, nbStrips,
            stripLengths, fans, nbFans, fanLengths);
    }
    void GetUV(int* allocated, float** uv, int* count) override;
    void GetVertices(int* allocated, float** vertices, int* count) override;
    int HasVertices() const override { return (_allocMode & Vertices) != 0; }
    int HasNormals() const override { return (_allocMode & Normals) != 0; }
    int HasTextures() const { return (_allocMode & Textures) != 0; }
    void GetTextureCoordinates(float** coordinates, int* dimension) const override;
    void GetTextureCoordinates(float** coordinates) const override;
    /// The one that it has already only gets one more reference.
    void SetVertexBuffer(QRTVizVertexBuffer* buffer) override;
    QRTVizVertexBuffer* GetVertexBuffer() const override { return _buffer; }

    /// `dimension` floats for each vertex; what it does with them tells the mode, as for the constructor:
    /// QRTViz3DFaceVertexBuffer::CopyTextures keeps a copy. Without a mode a face takes none.
    virtual void SetTextureCoordinates(float* coordinates, int dimension, char mode);
    void ComputeTextureCoordinates(const QRTMappingOperator& mapping) override;
    virtual void ComputeTextureCoordinates(const QRTMappingOperator* mapping, const QRTBaseUnknown* object);
    virtual void SetUV(float* uv);

    // A face has one set of texture coordinates. Applications written for several call these, which do nothing
    virtual void AddTextureCoordinates(float*, int, const QRTMappingOperator&) {}
    virtual void CleanUnflaggedTextureCoordinates() {}
    virtual void FlagTextureCoordinates(const QRTMappingOperator&) {}
    virtual void RemoveTextureCoordinates(const QRTMappingOperator&) {}
    virtual void ResetTextureCoordinatesFlag() {}
    virtual void SortAndStrip() {}
    void GetTextureCoordinates(const QRTMappingOperator&, float*&, int&) const {}

    void EmptyVBO(); ///< the indices are on the graphics card alone
    unsigned GetNVert() const;
    char GetAllocMode() const { return _allocMode; }
    void SetAllocMode(char mode) { _allocMode = mode; }
    char GetOrientation() const { return _orientation; }
    void SetOrientation(char orientation) { _orientation = orientation; }

    unsigned GetStorageID() const { return _storage.GetNumber(); }
    void SetStorageID(unsigned number) { _storage.SetNumber(number); }
    int StorageIDisValid() const { return _storage.IsValid(); }
    int GetIsEmpty() const { return _storage.IsAlone(); }

protected:
    virtual void ResetStorage(); ///< the card's data is old
    void TellStorageIsUsed(QRTRender& render) const;
    QRTViz3DFace* GetCompactFace() const { return _face; }

private:
    void ComputeBox(float scale);
    void DropAll();
    void StreamOldForm(QRTStreamer& streamer);
    void UnStreamOldForm(QRTStreamer& streamer);
    void UpdateTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object);

    QRTVizVertexBuffer* _buffer = nullptr; // counted
    QRTViz3DFace* _face = nullptr;         // own
    QRTInternal::CardStorage _storage;
    char _allocMode = 0, _orientation = 1;
    bool _isRead = false; // from a stream: it has whatever its buffer has
};
