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

    /// An edge from a to b that a plane has cut at a new point. Polygons that share the edge find this point in a list of such cuts.
    struct EdgeCut
    {
        QRTRef<const Vertex> a, b, at;
    };

    QRTVisPlanarPolygon3D() = default;
    QRTVisPlanarPolygon3D(const Vertex* const* vertices, int count);
    QRTVisPlanarPolygon3D(const QRTVisPlanarPolygon3D&) = delete;
    QRTVisPlanarPolygon3D& operator=(const QRTVisPlanarPolygon3D&) = delete;
    virtual ~QRTVisPlanarPolygon3D() = default;

    /// Keeps the part of the polygon in which a x + b y + c z + d is 0 or less; `plane` is the same plane. `crossing` becomes 1 if the
    /// plane cuts the polygon. `ends` are the ends of the new edge, and belong to the list of cuts.
    void ClipPolygonByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, std::vector<EdgeCut>& cuts,
                            int& crossing, const Vertex* ends[2]);
    /// Does the same with an open chain of points.
    void ClipPolylineByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, std::vector<EdgeCut>& cuts,
                             int& crossing, const Vertex* ends[2]);

    const std::vector<QRTRef<const Vertex>>& GetVertices() const { return _vertices; }
    void Simplify(int& changed); ///< takes out spikes, and vertices that stand twice or on a line

    /// Fills the polygon with triangles, which it owns until Reset. Its vertices are gone then; a second call answers the same triangles.
    /// E_FAIL: there are fewer than three vertices.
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

/// A polygon that grows by the triangles beside it. It knows the geometries of the partition. So it can tell that points lie on the
/// line where two sections meet, even if their coordinates were rounded.
class QRTVisMergingPolygon3D : public QRTVisPlanarPolygon3D
{
public:
    QRTVisMergingPolygon3D();
    explicit QRTVisMergingPolygon3D(std::span<const QRTRef<QRTVisClippingGeom>> geometries);
    ~QRTVisMergingPolygon3D() override;

    /// `merged` is 1 if the triangle shares a side with the polygon and was added.
    void AddTriangle(const Triangle* triangle, int& merged);

protected:
    bool IsBetween(const Vertex& before, const Vertex& at, const Vertex& after) const override;

private:
    std::vector<QRTRef<QRTVisClippingGeom>> _geometries;
};
