#pragma once

#include "basics/list.h"
#include "clipping/sections/QRTVisTriangle3D.h"

#include <span>
#include <vector>

class QRTMathPlane;
class QRTVisClippingGeom;
namespace QRTInternal {
struct HalfSpace;
}

/// A flat polygon in the partition of a section, or a chain of its points. Planes cut it, and it is filled with triangles
/// between its own vertices.
class QRTVisPlanarPolygon3D
{
public:
    using Vertex = QRTVisPolyhedronVertex;
    using Triangle = QRTVisTriangle3D;

    /// An edge that a plane has cut. Neighbours that the same plane cuts share their new points through a list of these.
    struct EdgeCut
    {
        QRTRef<const Vertex> a, b, at;
    };

    QRTVisPlanarPolygon3D() = default;
    QRTVisPlanarPolygon3D(const Vertex* const* vertices, int count);
    QRTVisPlanarPolygon3D(const QRTVisPlanarPolygon3D&) = delete;
    QRTVisPlanarPolygon3D& operator=(const QRTVisPlanarPolygon3D&) = delete;
    virtual ~QRTVisPlanarPolygon3D() = default;

    /// Keeps what lies behind the plane: a x + b y + c z + d is not above 0 there, the same plane once more. The first two new
    /// points are the ends of the cut; the list holds them.
    void ClipPolygonByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, std::vector<EdgeCut>& cuts,
                            int& crossing, const Vertex* ends[2]);
    /// Of a chain, which doesn't close.
    void ClipPolylineByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, std::vector<EdgeCut>& cuts,
                             int& crossing, const Vertex* ends[2]);

    const std::vector<QRTRef<const Vertex>>& GetVertices() const { return _vertices; }
    void Simplify(int& changed); ///< takes out spikes, and vertices that stand twice or on a line

    /// Uses the outline up. The polygon holds its triangles until Reset: who asks again gets the same. E_FAIL: there are fewer
    /// than three vertices.
    HRESULT Triangulate(QRTList<Triangle>& triangles);
    void Reset();

protected:
    virtual bool IsBetween(const Vertex& before, const Vertex& at, const Vertex& after) const; ///< on one line

    std::vector<QRTRef<const Vertex>> _vertices;
    QRTMathVector _normal; // of the triangles

private:
    void Clip(bool isClosed, const QRTInternal::HalfSpace& kept, std::vector<EdgeCut>& cuts, int& crossing,
              const Vertex* ends[2]);

    std::vector<QRTRef<Triangle>> _triangles;
};

/// Grows by triangles that touch it. It knows the geometries of the partition: points on the line between two sections stand
/// in a row, however their places were rounded.
class QRTVisMergingPolygon3D : public QRTVisPlanarPolygon3D
{
public:
    QRTVisMergingPolygon3D();
    explicit QRTVisMergingPolygon3D(std::span<const QRTRef<QRTVisClippingGeom>> geometries);
    ~QRTVisMergingPolygon3D() override;

    void AddTriangle(const Triangle* triangle, int& merged); ///< 1: it shares a side, and is part of the polygon now

protected:
    bool IsBetween(const Vertex& before, const Vertex& at, const Vertex& after) const override;

private:
    std::vector<QRTRef<QRTVisClippingGeom>> _geometries;
};
