#pragma once

#include "basics/list.h"
#include "mathematics/QRTMathPoint.h"

class QRTVisHLRTesselEdge;

/// A vertex of a hidden-line body. It knows the sides of triangles that end there; the body owns them all.
class QRTVisHLRPoint : public QRTMathPointf
{
public:
    explicit QRTVisHLRPoint(float x = 0, float y = 0, float z = 0, int index = 0)
        : QRTMathPointf(x, y, z), _index(index)
    {}
    QRTVisHLRPoint(const QRTVisHLRPoint&) = delete;
    QRTVisHLRPoint& operator=(const QRTVisHLRPoint&) = delete;
    virtual ~QRTVisHLRPoint() = default;

    void AddTesselEdge(QRTVisHLRTesselEdge* edge); ///< and counts it
    QRTList<QRTVisHLRTesselEdge>* GetTesselEdges() { return &_tesselEdges; }
    int GetNumberOfEdges() const; ///< of those that belong to a model edge

    // Answer the count before. 0 ends nothing
    int IncRef() { return _count++; }
    int DecreaseRef() { return _count--; }
    int GetRef() const { return _count; }

    int GetIndex() const { return _index; } ///< the first one of a body has 1
    void SetIndex(int index) { _index = index; }

private:
    int _index, _count = 0;
    QRTList<QRTVisHLRTesselEdge> _tesselEdges;
};
