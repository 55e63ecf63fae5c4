#pragma once

#include "clipping/QRTVisClippingGeom.h"
#include "mathematics/QRTMathDirection.h"

/// A cut along the three planes of a corner. A positive orientation takes out what lies between its three axes, a negative one
/// takes out all the rest. With 0 nothing is cut.
class QRTVisClippingTrihedron : public QRTVisClippingGeom
{
public:
    static QRTVisClippingTrihedron* Create(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                           const QRTMathDirectionf& second, const QRTMathDirectionf& third,
                                           int orientation);

    void SetOrigin(const QRTMathPointf& origin);
    QRTMathPointf GetOrigin() const;
    void SetAxis(const QRTMathDirectionf& first, const QRTMathDirectionf& second, const QRTMathDirectionf& third);
    void GetAxis(QRTMathDirectionf& first, QRTMathDirectionf& second, QRTMathDirectionf& third) const;
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const;

    /// 1: cells are cut by the whole plane, and their triangles tell what lies on the quarter.
    int AreIntersectionPointsInsideSection(int, const QRTVisPolyhedronVertex* const[4]) const override { return 1; }
    QRTVisClippingGeom* Freeze() const override;

private:
    QRTVisClippingTrihedron() = default;
};
