#pragma once

#include "foundation/QRT2DRep.h"
#include "reps3d/PartList.h"

/// Lines, texts and areas of a drawing that belong together, each with a look of its own. Tell
/// where it is by SetBoundingElement: without that Reframe can't fit it into the view.
///
/// Highlighted, all of them have one colour. A text on a ground can be read when only its own attributes are highlighted:
/// `SetAttribut`.
class QRT2DCustomRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DCustomRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DCustomRep();
    QRT2DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes);
    QRT2DCustomRep(const QRTList<QRTGraphicPrimitive>& primitives,
                   const QRTList<QRTGraphicAttributeSet>& attributes); ///< primitives without one get the usual look
    QRT2DCustomRep(const QRT2DCustomRep&) = delete;
    QRT2DCustomRep& operator=(const QRT2DCustomRep&) = delete;
    ~QRT2DCustomRep() override; ///< it ends its primitives too

    void DrawShading(QRTRender& render, int inside) override;
    QRTGraphicPrimitive* GetGeomElement(int i) override { return GetGP(i); }
    bool GetLeafContent(QRTLeafContent& content) const override;

    virtual void AddGP(QRTGraphicPrimitive* primitive,
                       const QRTGraphicAttributeSet& attributes = {}); ///< the rep ends it
    virtual void RemoveGP(QRTGraphicPrimitive* primitive);             ///< from now on it is yours
    virtual void Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                        const QRTGraphicAttributeSet* attributes = nullptr); ///< the former one is yours
    virtual QRTGraphicPrimitive* GetGP(int i) const;                         ///< null: there is none of that number
    virtual void GetAttribut(int i, QRTGraphicAttributeSet& attributes) const;
    virtual const QRTGraphicAttributeSet& GetAttribut(int i) const; ///< outside of the list the first one
    virtual int GetGPSize() const;
    virtual void SetAttribut(int i, const QRTGraphicAttributeSet& attributes);

private:
    QRTInternal::PartList _parts;
};
