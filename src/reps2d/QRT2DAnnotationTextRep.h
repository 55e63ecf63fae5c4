#pragma once

#include "foundation/QRT2DRep.h"
#include "looks/QRTRenderTypes.h"

class QRT2DAnnotationTextGP;
class QRTUnicodeString;

/// A text in a drawing that has the same size on the screen at each zoom. Call SetBoundingElement in drawings with many of them:
/// without bounds every view has to visit all of them.
class QRT2DAnnotationTextRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DAnnotationTextRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DAnnotationTextRep(const float position[2], const QRTUnicodeString& text, QRTAnchorPoint anchor, float size,
                           int option, const QRTGraphicAttributeSet* textAttributes,
                           const QRTGraphicAttributeSet* frameAttributes);
    explicit QRT2DAnnotationTextRep(QRT2DAnnotationTextGP* text); ///< takes over the text
    QRT2DAnnotationTextRep(const QRT2DAnnotationTextRep& other);  ///< both reps hold the same text
    QRT2DAnnotationTextRep& operator=(const QRT2DAnnotationTextRep&) = delete;
    ~QRT2DAnnotationTextRep() override;

    const QRT2DAnnotationTextGP& GetText() const { return *_text; }
    void DrawShading(QRTRender& render, int inside) override;
    bool GetLeafContent(QRTLeafContent& content) const override;

private:
    QRT2DAnnotationTextGP* _text; // held
};
