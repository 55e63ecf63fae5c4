#include "viewers/QRTVizViewer.h"

namespace {

QRTVizViewer* currentViewer = nullptr;

} // namespace

QRTVizViewer::~QRTVizViewer()
{
    if (currentViewer == this)
        currentViewer = nullptr;
}

QRTVizViewer* QRTVizViewer::GetCurrentViewer()
{
    return currentViewer;
}

void QRTVizViewer::SetCurrentViewer(QRTVizViewer* viewer)
{
    currentViewer = viewer;
}

QRTVizDisplayContext* QRTVizViewer::GetDisplayContext()
{
    return nullptr;
}
