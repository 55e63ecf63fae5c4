#pragma once

#include "input/QRTDeviceEvent.h"
#include "mathematics/QRTMathVector.h"

/// A key goes down or up over a view.
class QRTKeyboardEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTKeyboardEvent, QRTDeviceEvent)
public:
    int key = 0; ///< a QRTDeviceKey

    /// 1: an arrow or page key, with its direction: x to the right, y up, z for pages. Else the direction stays.
    int IsArrow(QRTMathVectorf& direction) const;
};
