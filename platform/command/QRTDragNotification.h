#pragma once

#include "system/QRTNotification.h"

/// The host's drag and drop, as viewers hear of it: where the cursor is, in pixels of the drawing area, y downwards.
class QRTDragNotification : public QRTNotification
{
    QRTDeclareClass(QRTDragNotification, QRTNotification)
public:
    QRTDragNotification(int x, int y) : _x(x), _y(y) {}

    int GetX() const { return _x; }
    int GetY() const { return _y; }

private:
    int _x, _y;
};
