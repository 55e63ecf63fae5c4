#pragma once

#include "mathematics/QRTMathVector.h"

#include <memory>

class QRTVisHLRTesselEdge;

/// A triangle of a hidden-line body.
class QRTVisHLRTriangle
{
public:
    QRTVisHLRTriangle(QRTVisHLRTesselEdge* edge1, QRTVisHLRTesselEdge* edge2, QRTVisHLRTesselEdge* edge3,
                      QRTMathVectorf* normal) ///< takes the normal over
        : _sides{edge1, edge2, edge3}, _normal(normal)
    {}
    QRTVisHLRTriangle(const QRTVisHLRTriangle&) = delete;
    QRTVisHLRTriangle& operator=(const QRTVisHLRTriangle&) = delete;
    virtual ~QRTVisHLRTriangle() = default;

    QRTVisHLRTesselEdge* GetTesselEdge1() const { return _sides[0]; }
    QRTVisHLRTesselEdge* GetTesselEdge2() const { return _sides[1]; }
    QRTVisHLRTesselEdge* GetTesselEdge3() const { return _sides[2]; }
    const QRTMathVectorf* GetNormal() const { return _normal.get(); } ///< a unit vector; (0, 0, 0) without an area

    /// Position 1 to 3. Where the next one has other points at the same places, all that ends at the former points moves to
    /// them.
    void ReplaceTesselEdge(unsigned position, QRTVisHLRTesselEdge* next);

private:
    QRTVisHLRTesselEdge* _sides[3];
    const std::unique_ptr<QRTMathVectorf> _normal;
};
