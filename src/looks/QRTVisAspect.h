#pragma once

#include "system/QRTBaseUnknown.h"

class QRTUnicodeString;

/// Base of the aspects that applications give their objects. The library only knows that there are some.
class QRTVisAspect : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVisAspect, QRTBaseUnknown)
protected:
    QRTVisAspect(const QRTUnicodeString&, const QRTUnicodeString&) {}
};
