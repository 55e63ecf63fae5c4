#include "View.h"

#include "tessellation/SurfacicRepDrawing.h"

#include <cmath>

namespace HiddenLines {

/// A normal turns with the cross products of the axes, so the eye can be brought to the shape instead.
View::View(const Part& part, const QRT4x4Matrix& sceneToCamera, const PictureOptions& options)
    : _part(&part), _shape(part.shape), _scaling(part.position.GetLargestScaling()), _widthOfOneLine(options.sizeOfDots)
{
    const float *const a = part.position.GetMatrix(), *const b = sceneToCamera.GetMatrix();
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 3; ++i) {
            _rows[row][i] = row == 3 ? b[12 + i] : 0;
            for (int k = 0; k < 3; ++k)
                _rows[row][i] += double{a[4 * row + k]} * b[4 * k + i];
        }
    const QRTMathVector normals[] = {_rows[1] ^ _rows[2], _rows[2] ^ _rows[0], _rows[0] ^ _rows[1]};
    const double determinant = normals[0] * _rows[0];
    const double turn = (determinant < 0) != GetShape().isInsideOut ? -1 : 1; // normals may point into the body
    for (int i = 0; i < 3; ++i)
        _toEye[i] = turn * (options.isPerspective ? -(normals[i] * _rows[3]) : normals[i].z);
    if (options.isPerspective)
        _change = -turn * determinant;
    constexpr double Level = 5e-5, LevelBeforeBacks = 5e-6; // cosines. Backs that hide something would hide the outline
    const Box& box = GetShape().box;
    _level = (HidesBacks() ? Level : LevelBeforeBacks) *
             (_toEye + QRTMathVector(box.low + box.high) * (0.5 * _change)).Length();
}

Box View::GetBox(const Box& ofShape) const
{
    const QRTMathVectorf half = (ofShape.high - ofShape.low) * 0.5f;
    const QRTMathVector middle = Place(ofShape.low + half);
    Box box;
    for (int i = 0; i < 3; ++i) {
        const double reach =
            std::abs(_rows[0][i]) * half.x + std::abs(_rows[1][i]) * half.y + std::abs(_rows[2][i]) * half.z;
        const double rounding = 1e-6 * (std::abs(middle[i]) + reach);
        box.low[i] = static_cast<float>(middle[i] - reach - rounding);
        box.high[i] = static_cast<float>(middle[i] + reach + rounding);
    }
    return box;
}

/// The triangle tells that reaches farther. Of a closed body it is the front: a surface that is almost level may go on beyond its
/// outline, by next to nothing, and what lies there hides nothing. Corners behind the eye have no place on the picture, but lie on
/// one side of the plane through the eye and the line.
int View::GetInnerSide(const Shape::Side& side, const Projection& projection) const
{
    const QRTMathVector left = (projection.GetRay(GetPoint(side.from)) ^ projection.GetRay(GetPoint(side.to))) *
                               (projection.isPerspective ? -1.0 : 1.0);
    double reach = 0;
    for (const std::uint32_t triangle : side.triangles) {
        if (HidesBacks() && !GetFacing(triangle).isFront)
            continue;
        const QRTMathVector corner = GetPoint(GetShape().GetApex(triangle, side));
        const double depth = projection.isPerspective ? std::max(-corner.z, projection.nearDepth) : 1;
        const double height = left * projection.GetRay(corner) / depth;
        if (std::abs(height) > std::abs(reach))
            reach = height;
    }
    return reach > 0 ? 1 : -1;
}

QRTMathVector View::GetEndOfLine(std::uint32_t point) const
{
    const Shape& shape = GetShape();
    const QRTMathVector inShape(shape.points[point]);
    if (_widthOfOneLine <= 0 || shape.toAxis.empty() || shape.toAxis[point] == QRTMathVectorf())
        return inShape;
    const QRTMathVector onAxis = inShape + QRTMathVector(shape.toAxis[point]), place = Place(onAxis);
    const double width = 2 * (place - Place(inShape)).Length(), depth = _change != 0 ? -place.z : 1;
    return width < _widthOfOneLine * depth ? onAxis : inShape;
}

/// Lines keep their colour where none is lent from above; black ones only where the part has none either. Those of glass are as
/// dark as others.
QRTGraphicAttributeSet Part::GetLook(const Curve& curve) const
{
    QRTGraphicAttributeSet look = curve.look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    const bool isColoured = hasColor || inForce.GetColor() != QRTGraphicAttributeSet().GetColor();
    if (!curve.isLine || (isColoured && (hasColor || QRTInternal::IsToBeDecided(curve.look)))) {
        look.SetColor(inForce.GetColor());
        look.SetColorRGBA(inForce.GetColorWord());
    }
    if (!curve.isLine)
        look.SetTransparentMode(0);
    look.SetHighlightMode(inForce.IsHighlighted() || look.IsHighlighted());
    look.SetLowlightMode(inForce.IsLowlighted() || look.IsLowlighted());
    if (hasThickness)
        look.TakeThickness(inForce);
    if (hasLineType)
        look.SetLineType(inForce.GetLineType());
    return look;
}

} // namespace HiddenLines
