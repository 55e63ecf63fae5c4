#pragma once

#include "foundation/QRTGraphicPrimitive.h"

#include <algorithm>

class QRTVizVertexBuffer;

/// Base of the stored surfaces. Each has a box and a sphere round its geometry, and tells any reader its triangles, strips
/// and fans as a face does; what a kind hasn't got is null and 0.
class QRT3DBoundingGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DBoundingGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender&) override {}

    virtual void ComputeBox() {} ///< after a change of the geometry

    /// The surface as lists of indices. Vertices and normals are counted in floats, three each; one normal may serve all.
    /// An index is the place of a vertex's x among the floats. Strips, and fans, stand one after the other, with their
    /// lengths beside them.
    ///
    /// `allocated` 1: the arrays were made for the caller, who hands them all to Clear. 0: they are the primitive's.
    virtual void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                     int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
                     int* nbFans, int** fanLengths);
    virtual void GetUV(int* allocated, float** uv, int* count);
    virtual void GetVertices(int* allocated, float** vertices, int* count);
    virtual int HasVertices() const { return 0; } ///< of its own
    virtual int HasNormals() const { return 0; }
    /// The dimension is 3 also where 1 or 2 were set: the others are kept as 0.
    virtual void GetTextureCoordinates(float** coordinates, int* dimension) const;
    virtual void GetTextureCoordinates(float** coordinates) const;
    virtual void SetTextureCoordinates(float* coordinates, int dimension);
    virtual void SetVertexBuffer(QRTVizVertexBuffer* buffer);
    virtual QRTVizVertexBuffer* GetVertexBuffer() const { return nullptr; }

    void Clear(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
               int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
               int* nbFans, int** fanLengths) const;
    void ClearUV(int* allocated, float** uv, int* count) const;
    void ClearVertices(int* allocated, float** vertices, int* count) const { ClearUV(allocated, vertices, count); }

    // Half of the box's sizes are its dimensions
    float* GetBoxCenter() { return _bounds.boxCenter; }
    float* GetBoxDimensions() { return _bounds.boxDimensions; }
    float* GetSphereCenter() { return _bounds.sphereCenter; }
    float GetSphereRadius() const { return _bounds.sphereRadius; }
    void SetBoxCenter(const float* center) { std::copy_n(center, 3, _bounds.boxCenter); }
    void SetBoxDimensions(const float* dimensions) { std::copy_n(dimensions, 3, _bounds.boxDimensions); }
    void SetSphereCenter(const float* center) { std::copy_n(center, 3, _bounds.sphereCenter); }
    void SetSphereRadius(float radius) { _bounds.sphereRadius = radius; }

protected:
    void SetBox(const float* points, int count); ///< round so many floats
    void ResetBounds() { _bounds = {}; }

private:
    struct Bounds
    {
        float boxCenter[3] = {}, boxDimensions[3] = {};
        float sphereCenter[3] = {}, sphereRadius = 0;
    };
    Bounds _bounds;
};
