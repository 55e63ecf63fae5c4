#pragma once

#include "input/QRTDeviceEvent.h"
#include "mathematics/QRTMathVector.h"

/// Tells that a key was pressed or released over a view.
class QRTKeyboardEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTKeyboardEvent, QRTDeviceEvent)
public:
    int key = 0; ///< a QRTDeviceKey

    /// 1: it is an arrow or page key, and `direction` becomes its direction: x to the right, y up, z for pages.
    int IsArrow(QRTMathVectorf& direction) const;
};
