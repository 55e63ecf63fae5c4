#pragma once

#include "system/QRTBaseUnknown.h"

class QRTGraphicPrimitive;

/// Leads code that speaks of the earlier scene graph to a primitive.
class QRTOldGraphicPrimitive : public QRTBaseUnknown
{
    QRTDeclareClass(QRTOldGraphicPrimitive, QRTBaseUnknown)
public:
    virtual QRTGraphicPrimitive* GetGraphicPrimitive() const { return _primitive; }

protected:
    QRTGraphicPrimitive* _primitive = nullptr; // not owned
};
