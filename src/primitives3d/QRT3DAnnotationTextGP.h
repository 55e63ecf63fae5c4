#pragma once

#include "basics/QRTVisTSUnicodeString.h"
#include "foundation/QRTDynamicGP.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

#include <optional>

/// A line of text at a point of the scene, which always faces the reader. With a size of 0 it is equally high on the screen from
/// everywhere. Any other size is a height in the scene, for which the nearest of a few heights of letters is taken. Groups that
/// scale their parts don't change it. The library doesn't use the last argument, a flag.
///
///     auto* const note = new QRT3DCustomRep(new QRT3DAnnotationTextGP(point, "Hub", QRTAnchorBottom, 0, 0), look);
///     note->SetBoundingElement(QRT3DBoundingSphere(point, 0, 15)); // 15 mm of the screen, as far as clicks find its letters
class QRT3DAnnotationTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DAnnotationTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DAnnotationTextGP() = default; ///< has no text, and draws nothing
    QRT3DAnnotationTextGP(const QRTMathPointf& point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size,
                          int flag);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< keeps its present text where the file has none
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    int DetailCulling(QRTRender* render) override; ///< only asks whether the point is in the picture

    /// The point stays the text's own. The characters are a copy, which the caller ends by `free`. Where there is no text, `text`
    /// stays as it is.
    void Get(float** point, char** text, QRTAnchorPoint* anchor, float* size, int* flag) const;

private:
    QRTMathPointf _point;
    float _size = 0;
    std::int32_t _flag = 0;
    QRTAnchorPoint _anchor = QRTAnchorBottomLeft;
    std::optional<QRTVisTSUnicodeString> _text;
};
