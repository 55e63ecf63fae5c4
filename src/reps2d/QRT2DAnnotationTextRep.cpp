/*
 * Puts a text primitive into a drawing and shares it between copies by counting references. Each
 * rep owns one reference: the constructors take over that of the caller or of a new text, a copy
 * adds one, and the destructor gives one back. Drawing first asks the render whether the rep is to
 * be drawn.
 */
#include "reps2d/QRT2DAnnotationTextRep.h"

#include "foundation/QRTRender.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "reps2d/QRT2DLeafRep.h"

QRT2DAnnotationTextRep::QRT2DAnnotationTextRep(const float position[2], const QRTUnicodeString& text,
                                               QRTAnchorPoint anchor, float size, int option,
                                               const QRTGraphicAttributeSet* textAttributes,
                                               const QRTGraphicAttributeSet* frameAttributes)
    : QRT2DAnnotationTextRep(new QRT2DAnnotationTextGP(QRTMathPoint2Df(position), text, anchor, size, option,
                                                       textAttributes, frameAttributes))
{}

// There is no AddRef here: the caller's reference becomes that of the rep, so the caller must not
// release it as well.
QRT2DAnnotationTextRep::QRT2DAnnotationTextRep(QRT2DAnnotationTextGP* text) : _text(text)
{
    _bounds.SetInfinite();
}

QRT2DAnnotationTextRep::QRT2DAnnotationTextRep(const QRT2DAnnotationTextRep& other)
    : QRT2DRep(other), _text(other._text)
{
    _text->AddRef();
}

QRT2DAnnotationTextRep::~QRT2DAnnotationTextRep()
{
    _text->Release();
}

void QRT2DAnnotationTextRep::DrawShading(QRTRender& render, int)
{
    if (render.IsDrawable(GetGraphicAttributeSet(), *this, nullptr))
        _text->Draw(render);
}

bool QRT2DAnnotationTextRep::GetLeafContent(QRTLeafContent& content) const
{
    return QRTAddLeafPiece(_text, GetGraphicAttributeSet(), content);
}
