#pragma once

#include "basics/QRTVisTSUnicodeString.h"
#include "foundation/QRTDynamicGP.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

/// A line of text in a drawing. With a size of 0 it is always equally high on the screen. Any other size is a height in the
/// drawing, for which the nearest of six heights of letters is taken: the highest capitals have 3.7 mm on paper. A text that needs
/// its exact height, such as a dimension, is a QRT2DGeometricTextGP.
///
/// With an option other than 0 the text takes the attributes that it got. Those of a frame are kept, but none is drawn.
class QRT2DAnnotationTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DAnnotationTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DAnnotationTextGP() = default; ///< has no text, and draws nothing
    QRT2DAnnotationTextGP(const QRTMathPoint2Df& position, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                          float size, int option, const QRTGraphicAttributeSet* textAttributes,
                          const QRTGraphicAttributeSet* frameAttributes);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    /// Position and attributes stay the text's own. The characters are a copy, which the caller ends by `free`. They are null where
    /// there is no text.
    void Get(float** position, char** text, QRTAnchorPoint* anchor, float* size, int* option,
             QRTGraphicAttributeSet** textAttributes, QRTGraphicAttributeSet** frameAttributes);

    const QRTMathPoint2Df& GetPosition() const { return _position; }
    QRTUnicodeString GetText() const { return _text ? _text->GetText() : QRTUnicodeString(); }
    QRTAnchorPoint GetAnchor() const { return _anchor; }
    float GetSize() const { return _size; }

private:
    using Attributes = std::optional<QRTGraphicAttributeSet>;

    static QRTGraphicAttributeSet* Find(Attributes& attributes) { return attributes ? &*attributes : nullptr; }

    QRTMathPoint2Df _position;
    float _size = 0;
    std::int32_t _option = 0;
    QRTAnchorPoint _anchor = QRTAnchorTopLeft;
    std::optional<QRTVisTSUnicodeString> _text;
    Attributes _textAttributes, _frameAttributes;
};
