#pragma once

#include "foundation/QRT2DRep.h"
#include "reps3d/PartList.h"

/// Primitives of a drawing that belong together, each with a look of its own. Until somebody sets its
/// bounding element it is everywhere, and views of it can't be reframed.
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
    QRT2DCustomRep(const ::list<QRTGraphicPrimitive>& primitives,
                   const ::list<QRTGraphicAttributeSet>& attributes); ///< the usual look where there are fewer
    QRT2DCustomRep(const QRT2DCustomRep&) = delete;
    QRT2DCustomRep& operator=(const QRT2DCustomRep&) = delete;
    ~QRT2DCustomRep() override; ///< ends its primitives

    void DrawShading(QRTRender& render, int inside) override;
    QRTGraphicPrimitive* GetGeomElement(int i) override { return GetGP(i); }
    bool GetLeafContent(QRTLeafContent& content) const override;

    virtual void AddGP(QRTGraphicPrimitive* primitive,
                       const QRTGraphicAttributeSet& attributes = {}); ///< takes it over …
    virtual void RemoveGP(QRTGraphicPrimitive* primitive);             ///< … and hands it back
    virtual void Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                        const QRTGraphicAttributeSet* attributes = nullptr); ///< hands the former one back
    virtual QRTGraphicPrimitive* GetGP(int i) const;                         ///< null outside of the list
    virtual void GetAttribut(int i, QRTGraphicAttributeSet& attributes) const;
    virtual const QRTGraphicAttributeSet& GetAttribut(int i) const; ///< outside of the list the first one
    virtual int GetGPSize() const;
    virtual void SetAttribut(int i, const QRTGraphicAttributeSet& attributes);

private:
    QRTInternal::PartList _parts;
};
