/*
 * Hands out the primitive with a reference that the caller must release, and takes two models as
 * equal when primitive and index both match, else asks the base.
 */
#include "foundation/QRTModelForSubElement.h"

QRTGraphicPrimitive* QRTModelForSubElement::GetGraphicalObject()
{
    return QRTRef(_primitive).Detach();
}

int QRTModelForSubElement::IsEqual(const QRTBaseUnknown* other) const
{
    if (other && other->IsAKindOf(MetaObject())) {
        const auto& part = static_cast<const QRTModelForSubElement&>(*other);
        if (part._primitive == _primitive && part._index == _index)
            return 1;
    }
    return QRTBaseUnknown::IsEqual(other);
}
