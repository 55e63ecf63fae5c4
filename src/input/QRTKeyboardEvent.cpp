/*
 * Maps arrow and page keys to unit vectors along the axes; PageUp, for example, gives (0, 0, 1).
 */
#include "input/QRTKeyboardEvent.h"

#include "input/QRTDeviceKey.h"

int QRTKeyboardEvent::IsArrow(QRTMathVectorf& direction) const
{
    switch (static_cast<QRTDeviceKey>(key)) {
    case QRTDeviceKey::Left:
        direction = {-1, 0, 0};
        return 1;
    case QRTDeviceKey::Right:
        direction = {1, 0, 0};
        return 1;
    case QRTDeviceKey::Up:
        direction = {0, 1, 0};
        return 1;
    case QRTDeviceKey::Down:
        direction = {0, -1, 0};
        return 1;
    case QRTDeviceKey::PageUp:
        direction = {0, 0, 1};
        return 1;
    case QRTDeviceKey::PageDown:
        direction = {0, 0, -1};
        return 1;
    default:
        // `direction` keeps its old value here, so the result must be checked before it is used.
        return 0;
    }
}
