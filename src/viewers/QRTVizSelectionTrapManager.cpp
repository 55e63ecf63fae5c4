#include "viewers/QRTVizSelectionTrapManager.h"

#include "foundation/QRT2DRep.h"

QRTVizSelectionTrapManager::~QRTVizSelectionTrapManager()
{
    DestroyOutline();
}

int QRTVizSelectionTrapManager::Activate(QRTVizViewer*, QRTViewerEvent*)
{
    return 0;
}

int QRTVizSelectionTrapManager::EndActivate(QRTViewerEvent*)
{
    return 0;
}

void QRTVizSelectionTrapManager::EraseOutline() {}

HRESULT QRTVizSelectionTrapManager::BeginTrap(QRTVizViewer*)
{
    return E_FAIL;
}

HRESULT QRTVizSelectionTrapManager::UpdateLastPoint()
{
    return E_FAIL;
}

void QRTVizSelectionTrapManager::ResetPoints() {}

void QRTVizSelectionTrapManager::RemoveSubscriptions() {}

int QRTVizSelectionTrapManager::CompleteTrap(int)
{
    return 0;
}

HRESULT QRTVizSelectionTrapManager::DrawOnOverlay(QRTRep*, int)
{
    return E_FAIL;
}

HRESULT QRTVizSelectionTrapManager::UndrawFromOverlay(QRTRep*, int)
{
    return E_FAIL;
}

void QRTVizSelectionTrapManager::DestroyOutline()
{
    if (QRT2DRep* const outline = std::exchange(_outline, nullptr))
        outline->Destroy();
}

QRTVizSelectionTrapManager* QRTVizCreateSelectionTrap(int)
{
    return nullptr;
}
