/*
 * Builds three arrows from the origin and the axes of a matrix and draws them at a fixed size on
 * the screen. Both constructors split the matrix with Frame, hand each arrow to SetArrow and then
 * set the bounds. The arrows are set up once, from the matrix given at construction.
 */
#include "reps3d/QRT3DAxisRep.h"

#include "reps3d/ShapeDrawing.h"

#include <algorithm>

namespace {

constexpr int UsualLength = 10;

}

QRT3DAxisRep::Frame::Frame(const QRT4x4Matrix& matrix)
{
    QRTMathVectorf x, y, z;
    matrix.GetComponents(x, y, z, origin);
    axes[0] = QRTMathDirectionf(x);
    axes[1] = QRTMathDirectionf(y);
    axes[2] = QRTMathDirectionf(z);
}

// The rep keeps a copy of the matrix, so later changes to the caller's don't reach it.
QRT3DAxisRep::QRT3DAxisRep(QRT4x4Matrix& matrix, int length, int headLength) : _frame(QRTMake<QRT4x4Matrix>(matrix))
{
    if (length < 0)
        length = UsualLength;
    const Frame frame(matrix);
    constexpr const char* Texts[] = {"x", "y", "z"};
    for (int i = 0; i < 3; ++i)
        SetArrow(i, new QRT3DFixedArrowGP(frame.origin, frame.axes[i], length, headLength, 0), Texts[i]);
    // The model radius is 0 and the length goes in as millimetres, because the arrows don't grow
    // with the zoom.
    AddBoundingElement(QRT3DBoundingSphere(frame.origin, 0, static_cast<float>(length)));
}

QRT3DAxisRep::QRT3DAxisRep(QRT4x4Matrix& matrix, int lengthX, char* textX, int lengthY, char* textY, int lengthZ,
                           char* textZ)
    : _frame(QRTMake<QRT4x4Matrix>(matrix))
{
    int lengths[] = {lengthX, lengthY, lengthZ};
    // One length of 0 or less resets all three: 20, 0, 30 becomes 10, 10, 10.
    if (std::ranges::min(lengths) <= 0)
        std::ranges::fill(lengths, UsualLength);
    const Frame frame(matrix);
    const char* const texts[] = {textX, textY, textZ};
    // The second direction is the next axis in the cycle: y for x, z for y, and x again for z.
    for (int i = 0; i < 3; ++i)
        SetArrow(i, new QRT3DFixedArrowGP(frame.origin, frame.axes[i], frame.axes[(i + 1) % 3], lengths[i]), texts[i]);
    // The longest arrow sets the sphere, so that the others lie within it too.
    AddBoundingElement(QRT3DBoundingSphere(frame.origin, 0, static_cast<float>(std::ranges::max(lengths))));
}

QRT3DAxisRep* QRT3DAxisRep::CreateRep(QRT4x4Matrix& frame, int length, int headLength)
{
    return new QRT3DAxisRep(frame, length, headLength);
}

QRT3DAxisRep* QRT3DAxisRep::CreateRep(QRT4x4Matrix& frame, int lengthX, char* textX, int lengthY, char* textY,
                                      int lengthZ, char* textZ)
{
    return new QRT3DAxisRep(frame, lengthX, textX, lengthY, textY, lengthZ, textZ);
}

void QRT3DAxisRep::SetArrow(int i, QRT3DFixedArrowGP* arrow, const char* text)
{
    // The cast only fits the parameter type of AssociateText.
    arrow->AssociateText(const_cast<char*>(text));
    _arrows[i].reset(arrow);
}

void QRT3DAxisRep::Get(QRT3DFixedArrowGP* arrows[3], QRT3DAnnotationTextGP* texts[3]) const
{
    for (int i = 0; i < 3; ++i) {
        // The pointers are lent: the rep goes on holding its arrows.
        arrows[i] = _arrows[i].get();
        texts[i] = nullptr;
    }
}

void QRT3DAxisRep::DrawArrows(QRTRender& render)
{
    for (const auto& arrow : _arrows)
        QRTInternal::DrawShape(render, *this, arrow.get());
}

void QRT3DAxisRep::DrawShading(QRTRender& render, int)
{
    if (IsDrawableNow(render) && !render.ViewMode(QRTViewMode::WithoutPlanes) && render.ViewMode(QRTViewMode::AnyForm))
        DrawArrows(render);
}
