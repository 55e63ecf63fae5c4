#pragma once

#include "geometry/QRTBoundingElement.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"

/// The bounding volume of a rep, for application code that still speaks of the scene graph of an earlier generation.
class QRTOldBoundingElement : public QRTBaseUnknown
{
    QRTDeclareClass(QRTOldBoundingElement, QRTBaseUnknown)
public:
    virtual QRTBoundingElement* GetBoundingElement() const { return _element.Get(); }

protected:
    QRTRef<QRTBoundingElement> _element; // copies share it
};
