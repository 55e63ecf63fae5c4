#pragma once

#include "clipping/QRTVisClippingGeom.h"
#include "mathematics/QRTMathDirection.h"

/// A corner: each two of its three axes span a section, a quarter of a plane. A positive orientation takes out what lies
/// between the axes, a negative one all else; 0 cuts nothing.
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
