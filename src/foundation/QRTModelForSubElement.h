#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "system/QRTRef.h"

/// A part of what a rep shows: its index there and its primitive.
class QRTModelForSubElement : public QRTBaseUnknown
{
    QRTDeclareClass(QRTModelForSubElement, QRTBaseUnknown)
public:
    int GetIndex() const { return _index; }
    void SetIndex(int index) { _index = index; }
    virtual QRTGraphicPrimitive* GetGraphicalObject(); ///< with a reference for the caller, or null
    void SetGraphicalObject(QRTGraphicPrimitive* primitive) { _primitive = QRTRef<QRTGraphicPrimitive>(primitive); }

    int IsEqual(const QRTBaseUnknown* other) const override; ///< also another object for the same part

private:
    int _index = 0;
    QRTRef<QRTGraphicPrimitive> _primitive;
};
