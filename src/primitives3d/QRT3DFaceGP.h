#pragma once

#include "foundation/CardStorage.h"
#include "primitives3d/QRT3DBoundingGP.h"

#include <atomic>

class QRTViz3DFace;

/// A surface made of triangles, strips and fans. Its vertices stand in a buffer, which many faces may share.
///
///     const float corners[] = {0, 0, 0, 10, 0, 0, 0, 10, 0}, normal[] = {0, 0, 1};
///     const int triangle[] = {0, 3, 6}; // where the corners begin
///     auto* const face = new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
///                                        nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
///
/// The last argument, the mode, names each array that the face shall copy. With a normal for each corner that is `CopyVertices |
/// CopyNormals`. The face takes over all other arrays, and ends them by delete[]. With mode 0 it neither copies nor takes over any:
/// then all must live as long as the face.
///
/// Normals point out of the body. Where there are none, triangles run counter-clockwise, as seen from outside. Sections close a
/// body also where all of its normals point inwards.
///
/// A face takes 96 bytes, with what the heap adds. Its indices stand in a QRTViz3DFace, which takes more.
class QRT3DFaceGP : public QRT3DBoundingGP
{
    QRTDeclareClass(QRT3DFaceGP, QRT3DBoundingGP)
    friend class QRTDmuAccess;

public:
    using QRT3DBoundingGP::ComputeTextureCoordinates;
    using QRT3DBoundingGP::Get;
    using QRT3DBoundingGP::IsAKindOf;
    using QRT3DBoundingGP::SetTextureCoordinates;

    /// The arrays that the face owns, in the bits of QRTViz3DFaceVertexBuffer::AllocMode. 0: it owns none.
    enum OwnedArrays : char { Vertices = 1 | 2, Normals = 4 | 8, Textures = 16 | 32 };

    QRT3DFaceGP();
    /// The counts of vertices and normals are those of their floats, three for each. The other counts are those of triangles,
    /// strips and fans. An index is the place of a vertex's x among the floats: 0, 3, 6 … A face with other indices is empty. It
    /// copies the lists of indices, and a single normal. `scale` belongs to the bounding sphere, whose radius is 0 where the face
    /// is smaller than so many merging tolerances. The constructor throws a QRTResourceError where memory ends.
    QRT3DFaceGP(const float* vertices, int nbVertexCoords, const float* normals, int nbNormalCoords,
                const int* triangles, int nbTriangles, const int* strips, int nbStrips, const int* stripLengths,
                const int* fans, int nbFans, const int* fanLengths, const float* textureCoordinates,
                int textureDimension, char allocMode, const float* tangents = nullptr, float scale = 0);
    QRT3DFaceGP(const QRT3DFaceGP& other); ///< shares the vertices, and copies the indices
    QRT3DFaceGP& operator=(const QRT3DFaceGP& other);
    ~QRT3DFaceGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< a face whose indices name missing vertices is empty afterwards
    void Draw(QRTRender& render) override;
    void Empty() override;
    int DetailCulling(QRTRender* render) override;
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< the compact face, which stays its own
    QRTViz3DFace* GetCompactFace() const { return _face; }   ///< its triangles. Null: it has none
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
    /// The face holds the buffer from then on. The buffer that it has already only gets one more reference.
    void SetVertexBuffer(QRTVizVertexBuffer* buffer) override;
    QRTVizVertexBuffer* GetVertexBuffer() const override { return _buffer; }

    /// Each vertex has `dimension` floats. The mode tells what the face does with them, as in the constructor:
    /// QRTViz3DFaceVertexBuffer::CopyTextures keeps a copy. With mode 0 the face takes none.
    virtual void SetTextureCoordinates(float* coordinates, int dimension, char mode);
    void ComputeTextureCoordinates(const QRTMappingOperator& mapping) override;
    virtual void ComputeTextureCoordinates(const QRTMappingOperator* mapping, const QRTBaseUnknown* object);
    virtual void SetUV(float* uv);

    // A face has one set of texture coordinates. Applications that were written for several may call these functions, which do
    // nothing
    virtual void AddTextureCoordinates(float*, int, const QRTMappingOperator&) {}
    virtual void CleanUnflaggedTextureCoordinates() {}
    virtual void FlagTextureCoordinates(const QRTMappingOperator&) {}
    virtual void RemoveTextureCoordinates(const QRTMappingOperator&) {}
    virtual void ResetTextureCoordinatesFlag() {}
    virtual void SortAndStrip() {}
    void GetTextureCoordinates(const QRTMappingOperator&, float*&, int&) const {}

    void EmptyVBO(); ///< drops the indices, once only the graphics card needs them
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
    virtual void ResetStorage(); ///< call it after changes, so that the graphics card takes the data anew
    void TellStorageIsUsed(QRTRender& render) const;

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
