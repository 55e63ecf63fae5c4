#pragma once

#include "system/QRTNotification.h"

/// Tells a viewer of drag and drop in the host. The place of the cursor is in pixels from the upper left corner of the drawing
/// area.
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
