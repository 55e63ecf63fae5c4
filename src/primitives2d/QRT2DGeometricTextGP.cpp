#include "primitives2d/QRT2DGeometricTextGP.h"

#include "foundation/QRTRender.h"
#include "system/QRTUnicodeString.h"

QRT2DTextGP::QRT2DTextGP() = default;

QRT2DTextGP::QRT2DTextGP(const float position[2], const QRTUnicodeString&, QRTFont* font)
    : _position(position), _font(font)
{}

void QRT2DTextGP::Stream(QRTStreamer&, int) {}
void QRT2DTextGP::UnStream(QRTStreamer&) {}

QRT2DGeometricTextGP::QRT2DGeometricTextGP() = default;

QRT2DGeometricTextGP::QRT2DGeometricTextGP(const float position[2], const QRTUnicodeString& text, float, int, int, int,
                                           QRTFont* font, int, float, float, float, float, int, unsigned)
    : QRT2DTextGP(position, text, font)
{}

QRT2DGeometricTextGP::QRT2DGeometricTextGP(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet attributes,
                                           const QRTFont* font)
    : QRT2DTextGP(attributes.Position.Data(), text, const_cast<QRTFont*>(font)), _attributes(attributes)
{}

QRT2DGeometricTextGP::~QRT2DGeometricTextGP() = default;

void QRT2DGeometricTextGP::Stream(QRTStreamer&, int) {}
void QRT2DGeometricTextGP::UnStream(QRTStreamer&) {}

void QRT2DGeometricTextGP::Draw(QRTRender& render)
{
    if (_font)
        render.Draw2DGeometricText(*this);
}

void QRT2DGeometricTextGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}

void QRT2DGeometricTextGP::Get(int* count, const char16_t** text, QRTFont** font, QRT2DGeomTextAttributeSet* attributes,
                               QRT2DGeomTextBoundingBox* frame) const
{
    if (!count || !text || !font || !attributes || !frame)
        return;
    *count = static_cast<int>(_text.size());
    *text = _text.data();
    *font = _font;
    *attributes = _attributes;
    *frame = _frame;
}

void QRT2DGeometricTextGP::GetStroke(int* count, const char16_t** text, QRTFont** font,
                                     QRT2DGeomTextAttributeSet* attributes, QRT2DGeomTextBoundingBox* frame) const
{
    Get(count, text, font, attributes, frame);
}

void QRT2DGeometricTextGP::GetBoundingBox(float*) const {}
void QRT2DGeometricTextGP::sComputeBoundingBox(const QRT2DGeomTextAttributeSet&, const QRT2DGeomTextBoundingBox&,
                                               float*)
{}
void QRT2DGeometricTextGP::GetApplicativeUpValues(float*) const {}
void QRT2DGeometricTextGP::SetTextBackground(const float*, int, const int*) {}
void QRT2DGeometricTextGP::UnsetTextBackground() {}
void QRT2DGeometricTextGP::SetApplicativePickingRectangle(float, float, float, float) {}
void QRT2DGeometricTextGP::ResetApplicativePickingRectangle() {}
