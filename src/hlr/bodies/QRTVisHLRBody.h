#pragma once

#include "basics/list.h"
#include "geometry/QRT3DBoundingSphere.h"

class QRTVisHLREdge;
class QRTVisHLRFace;
class QRTVisHLRPoint;
class QRTVisHLRTesselEdge;

/// One leaf of the scene as a polyhedron, for an engine that draws without hidden lines. It owns all that is added.
class QRTVisHLRBody
{
public:
    QRTVisHLRBody() = default;
    QRTVisHLRBody(const QRTVisHLRBody&) = delete;
    QRTVisHLRBody& operator=(const QRTVisHLRBody&) = delete;
    virtual ~QRTVisHLRBody();

    void AddFace(QRTVisHLRFace* face) { _faces.Append(face); }
    void AddEdge(QRTVisHLREdge* edge) { _edges.Append(edge); }
    void AddTesselEdge(QRTVisHLRTesselEdge* edge) { _tesselEdges.Append(edge); }
    void AddPoint(QRTVisHLRPoint* point) { _points.Append(point); }
    QRTList<QRTVisHLRFace>* GetFaces() { return &_faces; }
    QRTList<QRTVisHLREdge>* GetEdges() { return &_edges; }
    QRTList<QRTVisHLRTesselEdge>* GetTesselEdges() { return &_tesselEdges; }
    QRTList<QRTVisHLRPoint>* GetPoints() { return &_points; }
    void SetBoundingSphere(const QRT3DBoundingSphere& sphere) { _sphere = sphere; }
    const QRT3DBoundingSphere& GetBoundingSphere() const { return _sphere; }

    /// Joins the chains between junctions, where three sides or more of model edges meet.
    void MergeInternalEdges();

private:
    QRTList<QRTVisHLRFace> _faces;
    QRTList<QRTVisHLREdge> _edges;
    QRTList<QRTVisHLRTesselEdge> _tesselEdges;
    QRTList<QRTVisHLRPoint> _points;
    QRT3DBoundingSphere _sphere;
};
