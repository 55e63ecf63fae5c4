#include "support/QRTGraphicWindow.h"

// What lies under a point of a window, or on a ray.

void QRTGraphicWindow::Pick(QRTPickingStyle, float, float, float, float, QRTPickPathList&, QRTRepPath*, const float*,
                            int, int)
{}

void QRTGraphicWindow::Pick(const QRT3DViewpoint&, QRTPickingStyle, const QRTMathPointf&, const QRTMathDirectionf&,
                            float, float, float, float, QRTPickPathList&, QRTRepPath*, int)
{}
