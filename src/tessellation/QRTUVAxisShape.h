/*
 * Keeps the centre and axis for shapes that stand round an axis, such as the circle and the cone,
 * which pass theirs to the protected constructor. Derived classes compute in the Frame from
 * GetFrame. The using declaration keeps the base's other GetAxisSystem overloads visible beside
 * the override.
 */
#pragma once

#include "tessellation/QRTUVGeometry.h"

/// What stands around an axis.
class QRTUVAxisShape : public QRTUVGeometry
{
public:
    using QRTUVGeometry::GetAxisSystem;

    const QRTMathPointf& GetCenter() const { return _center; }
    void SetCenter(const QRTMathPointf& center) { _center = center; }
    const QRTMathDirectionf& GetAxis() const { return _axis; }
    void SetAxis(const QRTMathDirectionf& axis) { _axis = axis; }

    HRESULT GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                          QRTMathDirection& z) const override;

protected:
    struct Frame ///< in which the shape is computed
    {
        QRTMathPoint origin;
        QRTMathDirection x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    };
    QRTUVAxisShape(const QRTMathPointf& center, const QRTMathDirectionf& axis) : _center(center), _axis(axis) {}

    Frame GetFrame() const;

private:
    QRTMathPointf _center;
    QRTMathDirectionf _axis;
};
