#pragma once

#include "basics/list.h"

class QRTVisHLREdge;
class QRTVisHLRPoint;
class QRTVisHLRTriangle;

/// A side of triangles of a hidden-line body. It owns nothing.
class QRTVisHLRTesselEdge
{
public:
    QRTVisHLRTesselEdge(QRTVisHLRPoint* point1, QRTVisHLRPoint* point2, int index)
        : _point1(point1), _point2(point2), _index(index)
    {}
    QRTVisHLRTesselEdge(const QRTVisHLRTesselEdge&) = delete;
    QRTVisHLRTesselEdge& operator=(const QRTVisHLRTesselEdge&) = delete;
    virtual ~QRTVisHLRTesselEdge() = default;

    QRTVisHLRPoint* GetPoint1() const { return _point1; }
    QRTVisHLRPoint* GetPoint2() const { return _point2; }
    void SetPoint1(QRTVisHLRPoint* point) { _point1 = point; }
    void SetPoint2(QRTVisHLRPoint* point) { _point2 = point; }
    /// The former one is counted down, the next not up.
    void ReplacePoint(QRTVisHLRPoint* former, QRTVisHLRPoint* next);
    int HasSameCoordinates(const QRTVisHLRTesselEdge& other) const; ///< in either direction

    QRTVisHLREdge* GetEdge() const { return _edge; } ///< null: it lies inside a face
    void SetEdge(QRTVisHLREdge* edge) { _edge = edge; }
    void AddTriangle(QRTVisHLRTriangle* triangle) { _triangles.Append(triangle); }
    QRTList<QRTVisHLRTriangle>* GetTriangles() { return &_triangles; }

    // Count the triangles of the face that is being built to which this side belongs
    void IncRef() { ++_count; }
    void SetRef(int count) { _count = count; }
    int GetNumberOfRef() const { return _count; }

    int GetIndex() const { return _index; }
    void SetIndex(int index) { _index = index; }
    int GetBorderFlag() const { return _borderFlag; } ///< 1: a model edge runs along it
    void SetBorderFlag(int flag) { _borderFlag = flag; }

private:
    QRTVisHLRPoint *_point1, *_point2;
    QRTVisHLREdge* _edge = nullptr;
    QRTList<QRTVisHLRTriangle> _triangles;
    int _index, _count = 0, _borderFlag = 0;
};
