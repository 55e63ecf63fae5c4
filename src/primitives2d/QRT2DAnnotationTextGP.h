#pragma once

#include "basics/QRTVisTSUnicodeString.h"
#include "foundation/QRTDynamicGP.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

/// A line of text in a drawing, in the letters of the screen. Of size 0 it keeps its own on the screen; else its height in
/// the model chooses one of six, and capitals of the largest have 3.7 mm on paper, however high the text should be. Texts that
/// have their true height there, such as dimensions, are a QRT2DGeometricTextGP. With an option other than 0 the attributes of
/// the text are its own; those of a frame are only kept.
class QRT2DAnnotationTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DAnnotationTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT2DAnnotationTextGP() = default; ///< without a text, which draws nothing
    QRT2DAnnotationTextGP(const QRTMathPoint2Df& position, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                          float size, int option, const QRTGraphicAttributeSet* textAttributes,
                          const QRTGraphicAttributeSet* frameAttributes);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    /// Position and attributes are the text's own, the characters a copy for `free`; null without a text.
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
