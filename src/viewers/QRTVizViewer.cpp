#include "viewers/QRTVizViewer.h"

#include "settings/QRTVizDisplayContext.h"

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
    QRTVizDisplayContext::AskForCurrent([] { return currentViewer ? currentViewer->GetDisplayContext() : nullptr; });
}

QRTVizDisplayContext* QRTVizViewer::GetDisplayContext()
{
    return nullptr;
}

QRTSupport* QRTVizViewer::GetSupport()
{
    return nullptr;
}

void QRTVizViewer::GetGraphicSize(float* width, float* height) const
{
    *width = *height = 0;
}

int QRTVizViewer::ViewMode(int) const
{
    return 0;
}

void QRTVizViewer::SetViewMode(int, int) {}

QRTViewer* QRTVizViewer::GetQRTViewer() const
{
    return nullptr;
}

QRTViewpoint* QRTVizViewer::GetMainViewpoint() const
{
    return nullptr;
}
