#pragma once

#include "basics/list.h"

#include <memory>

class QRTVisHLREdge;
class QRTVisHLRTesselEdge;
class QRTVisHLRTriangle;

/// A face of a hidden-line body. It owns its triangles.
class QRTVisHLRFace
{
public:
    QRTVisHLRFace() = default;
    QRTVisHLRFace(const QRTVisHLRFace&) = delete;
    QRTVisHLRFace& operator=(const QRTVisHLRFace&) = delete;
    virtual ~QRTVisHLRFace();

    void AddEdge(QRTVisHLREdge* edge)
    {
        if (_edges)
            _edges->AppendIfAbsent(edge);
    }
    QRTList<QRTVisHLREdge>* GetEdges() { return _edges.get(); }
    void SetEdges(QRTList<QRTVisHLREdge>* edges) { _edges.reset(edges); } ///< takes the list over
    void AddTesselEdge(QRTVisHLRTesselEdge* edge) { _tesselEdges.Append(edge); }
    QRTList<QRTVisHLRTesselEdge>* GetTesselEdges() { return &_tesselEdges; }
    QRTList<QRTVisHLRTriangle>* GetTriangles() { return _triangles.get(); } ///< null before they are set
    void SetTriangles(QRTList<QRTVisHLRTriangle>* triangles);               ///< takes list and triangles over

private:
    void EndTriangles();

    std::unique_ptr<QRTList<QRTVisHLRTriangle>> _triangles;
    std::unique_ptr<QRTList<QRTVisHLREdge>> _edges = std::make_unique<QRTList<QRTVisHLREdge>>();
    QRTList<QRTVisHLRTesselEdge> _tesselEdges;
};
