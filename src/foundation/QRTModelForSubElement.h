#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "system/QRTRef.h"

/// The model behind a single face or edge of a rep. It knows the number of the element, and its primitive.
class QRTModelForSubElement : public QRTBaseUnknown
{
    QRTDeclareClass(QRTModelForSubElement, QRTBaseUnknown)
public:
    int GetIndex() const { return _index; }
    void SetIndex(int index) { _index = index; }
    virtual QRTGraphicPrimitive* GetGraphicalObject(); ///< the caller gets a reference; null: there is none
    void SetGraphicalObject(QRTGraphicPrimitive* primitive) { _primitive = QRTRef<QRTGraphicPrimitive>(primitive); }

    int IsEqual(const QRTBaseUnknown* other) const override; ///< 1: the other object stands for the same element

private:
    int _index = 0;
    QRTRef<QRTGraphicPrimitive> _primitive;
};
