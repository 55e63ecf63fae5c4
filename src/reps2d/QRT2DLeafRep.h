#pragma once

#include "foundation/OwnPrimitive.h"
#include "foundation/QRT2DRep.h"
#include "foundation/QRTLeafContent.h"

/// In which order a leaf asks whether it is drawn.
struct QRTLeafRule
{
    bool trustsParent; ///< inside the view as a whole: the look alone is asked
    bool asksBoxFirst; ///< cut to a box: details only where the leaf isn't wholly inside
    bool asksDetails;  ///< cut to a box: the primitive decides
};
inline constexpr QRTLeafRule QRTLineRule{true, true, true}, QRTPointRule{true, false, true},
    QRTAreaRule{false, false, true}, QRTArrowRule{false, false, false};

void QRTDrawLeaf(QRTRender& render, QRT2DRep& leaf, int inside, QRTGraphicPrimitive* primitive,
                 const QRTLeafRule& rule); ///< without a primitive nothing is drawn

/// Adds what the primitive draws to the content of its page. False: only a visit tells what it draws.
bool QRTAddLeafPiece(const QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look, QRTLeafContent& content);

/// A leaf of a drawing with one primitive of its own.
template <class Primitive, const QRTLeafRule& Rule>
class QRT2DLeafRep : public QRT2DRep
{
public:
    using QRT2DRep::QRT2DRep;
    QRT2DLeafRep() = default;

    void DrawShading(QRTRender& render, int inside) override
    {
        QRTDrawLeaf(render, *this, inside, _primitive.get(), Rule);
    }
    bool GetLeafContent(QRTLeafContent& content) const override
    {
        return QRTAddLeafPiece(_primitive.get(), GetGraphicAttributeSet(), content);
    }

protected:
    void SetPrimitive(Primitive* primitive, const QRT2DBoundingBox& box) ///< ends the former one
    {
        _primitive.reset(primitive);
        SetBoundingElement(box);
        LookChanged();
    }

    QRTInternal::OwnPrimitive<Primitive> _primitive;
};
