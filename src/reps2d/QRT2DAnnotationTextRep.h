#pragma once

#include "foundation/QRT2DRep.h"
#include "looks/QRTRenderTypes.h"

class QRT2DAnnotationTextGP;
class QRTUnicodeString;

/// A text in a drawing that keeps its size on the screen. It is drawn wherever it stands: until somebody sets its bounding
/// element it is everywhere, so that a view visits all groups with such texts; Reframe shows it where it stands.
class QRT2DAnnotationTextRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DAnnotationTextRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DAnnotationTextRep(const float position[2], const QRTUnicodeString& text, QRTAnchorPoint anchor, float size,
                           int option, const QRTGraphicAttributeSet* textAttributes,
                           const QRTGraphicAttributeSet* frameAttributes);
    explicit QRT2DAnnotationTextRep(QRT2DAnnotationTextGP* text); ///< takes it over
    QRT2DAnnotationTextRep(const QRT2DAnnotationTextRep& other);  ///< shares the text
    QRT2DAnnotationTextRep& operator=(const QRT2DAnnotationTextRep&) = delete;
    ~QRT2DAnnotationTextRep() override;

    const QRT2DAnnotationTextGP& GetText() const { return *_text; }
    void DrawShading(QRTRender& render, int inside) override;
    bool GetLeafContent(QRTLeafContent& content) const override;

private:
    QRT2DAnnotationTextGP* _text; // held
};
