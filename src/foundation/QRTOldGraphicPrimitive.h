#pragma once

#include "system/QRTBaseUnknown.h"

class QRTGraphicPrimitive;

/// Holds a primitive for application code that still speaks of the scene graph of an earlier generation.
class QRTOldGraphicPrimitive : public QRTBaseUnknown
{
    QRTDeclareClass(QRTOldGraphicPrimitive, QRTBaseUnknown)
public:
    virtual QRTGraphicPrimitive* GetGraphicPrimitive() const { return _primitive; }

protected:
    QRTGraphicPrimitive* _primitive = nullptr; // not owned
};
