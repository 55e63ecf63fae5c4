#include "support/QRTVisualizationScheduler.h"

// Frames are still to come: nothing waits.

QRTVisualizationScheduler* QRTVisualizationScheduler::GetInstance()
{
    static QRTVisualizationScheduler scheduler;
    return &scheduler;
}

void QRTVisualizationScheduler::DrawRequest(QRTGraphicWindow*) {}

void QRTVisualizationScheduler::DoDrawJob() {}
