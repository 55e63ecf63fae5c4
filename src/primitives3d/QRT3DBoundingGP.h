#pragma once

#include "foundation/QRTGraphicPrimitive.h"

#include <algorithm>

class QRTVizVertexBuffer;

/// Base of faces, cylinders and pipes. All have a box and a sphere round them, and can be read as triangles, strips and fans. Lists
/// that one doesn't have are null, with a count of 0.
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

    virtual void ComputeBox() {} ///< call it after a change of the geometry

    /// Reads the surface. Vertices and normals are counted in floats, three for each; all vertices may share one normal. An index
    /// is the place of a vertex's x among the floats. Strips stand one after the other, and so do fans; other lists tell their
    /// lengths.
    ///
    /// Where `allocated` is 1, the arrays were made for the caller, who passes all of them to Clear. Where it is 0, they belong to
    /// the primitive.
    virtual void Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                     int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
                     int* nbFans, int** fanLengths);
    virtual void GetUV(int* allocated, float** uv, int* count);
    virtual void GetVertices(int* allocated, float** vertices, int* count);
    virtual int HasVertices() const { return 0; } ///< 1: it has vertices of its own
    virtual int HasNormals() const { return 0; }
    /// The dimension is always 3. Where 1 or 2 floats were set for each vertex, the others are 0.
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

    // The dimensions of the box are half of its sizes
    float* GetBoxCenter() { return _bounds.boxCenter; }
    float* GetBoxDimensions() { return _bounds.boxDimensions; }
    float* GetSphereCenter() { return _bounds.sphereCenter; }
    float GetSphereRadius() const { return _bounds.sphereRadius; }
    void SetBoxCenter(const float* center) { std::copy_n(center, 3, _bounds.boxCenter); }
    void SetBoxDimensions(const float* dimensions) { std::copy_n(dimensions, 3, _bounds.boxDimensions); }
    void SetSphereCenter(const float* center) { std::copy_n(center, 3, _bounds.sphereCenter); }
    void SetSphereRadius(float radius) { _bounds.sphereRadius = radius; }

protected:
    void SetBox(const float* points, int count); ///< a box round these points. `count` counts their floats
    void ResetBounds() { _bounds = {}; }

private:
    struct Bounds
    {
        float boxCenter[3] = {}, boxDimensions[3] = {};
        float sphereCenter[3] = {}, sphereRadius = 0;
    };
    Bounds _bounds;
};
