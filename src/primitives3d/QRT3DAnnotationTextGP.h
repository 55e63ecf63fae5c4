#pragma once

#include "basics/QRTVisTSUnicodeString.h"
#include "foundation/QRTDynamicGP.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

/// A line of text at a point of the model that faces the screen. Of size 0 it keeps its own there; else its height in the
/// scene chooses one of a few, whatever groups above scale. The flag is for the render.
///
///     auto* const note = new QRT3DCustomRep(new QRT3DAnnotationTextGP(point, "Hub", QRTAnchorBottom, 0, 0), look);
///     note->SetBoundingElement(QRT3DBoundingSphere(point, 0, 15)); // 15 mm of the screen, as far as clicks find its letters
class QRT3DAnnotationTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DAnnotationTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DAnnotationTextGP() = default; ///< without a text, which draws nothing
    QRT3DAnnotationTextGP(const QRTMathPointf& point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size,
                          int flag);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< a record without text keeps the present one
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    int DetailCulling(QRTRender* render) override; ///< looks at the point alone

    /// The point is the text's own, the characters a copy for `free`; without a text that pointer is left alone.
    void Get(float** point, char** text, QRTAnchorPoint* anchor, float* size, int* flag) const;

private:
    QRTMathPointf _point;
    float _size = 0;
    std::int32_t _flag = 0;
    QRTAnchorPoint _anchor = QRTAnchorBottomLeft;
    std::optional<QRTVisTSUnicodeString> _text;
};
