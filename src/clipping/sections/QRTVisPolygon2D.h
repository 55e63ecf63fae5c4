#pragma once

#include "basics/list.h"
#include "clipping/sections/QRTVisTriangle2D.h"

#include <vector>

/// A polygon on the screen, which is filled with triangles between its own vertices.
class QRTVisPolygon2D
{
public:
    using Vertex = QRTVisTriangle2DVertex;
    using Triangle = QRTVisTriangle2D;

    QRTVisPolygon2D() = default;
    QRTVisPolygon2D(const Vertex* const* vertices, int count) { SetVertices(vertices, count); }

    void SetVertices(const Vertex* const* vertices, int count);
    void Simplify(int& changed); ///< takes out spikes, and vertices that stand twice or on a line

    /// Fills the polygon with triangles, which it owns until Reset. Its vertices are gone then; a second call answers the same triangles.
    /// E_FAIL: there are fewer than three vertices.
    HRESULT Triangulate(QRTList<Triangle>& triangles);
    void Reset();

protected:
    std::vector<QRTRef<const Vertex>> _vertices;

private:
    std::vector<QRTRef<Triangle>> _triangles;
};

/// A polygon that grows by the triangles beside it.
class QRTVisMergingPolygon2D : public QRTVisPolygon2D
{
public:
    /// `merged` is 1 if the triangle shares a side with the polygon and was added. It isn't added where the outline would touch itself.
    void AddTriangle(const Triangle* triangle, int& merged);
};
