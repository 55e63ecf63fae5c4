#include "support/QRTGraphicWindow.h"

// Paths drawn over the last picture of a window, without a frame.

void QRTGraphicWindow::DrawRepPath(QRTRepPath&, int) {}
void QRTGraphicWindow::DrawRepPathes(list<QRTRepPath>&, int) {}
void QRTGraphicWindow::DrawingRepPath(QRTViewpoint*) {}
void QRTGraphicWindow::UnDrawRepPath(QRTRepPath&) {}
void QRTGraphicWindow::UnDrawRepPathes(list<QRTRepPath>&) {}
