#include "support/QRTGraphicWindow.h"

// What moves in a window by itself.

void QRTGraphicWindow::AddAnimation(QRTVisuAnimationWeakRef*) {}
void QRTGraphicWindow::StepAnimations() {}

float QRTGraphicWindow::AlarmClockForAnimations()
{
    return -1;
}

void QRTGraphicWindow::AbortAllAnimations(unsigned char) {}
