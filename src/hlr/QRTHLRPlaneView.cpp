/*
 * Keeps the camera, the parts and the output maker of a view, and starts the engine's PerformHLR
 * once there are a camera and parts.
 */
#include "hlr/QRTHLRPlaneView.h"

#include "hlr/QRTHLRDisplayList.h"
#include "viewpoints/QRT3DViewpoint.h"

QRTHLRPlaneView::~QRTHLRPlaneView() = default;

void QRTHLRPlaneView::SetViewPoint(QRT3DViewpoint* viewpoint)
{
    _viewMatrix = nullptr;
    if (!viewpoint)
        return;
    // These are copies: if the camera moves, SetViewPoint must be called again before the next
    // ComputeHLR.
    _viewMatrix = QRTMake<QRT4x4Matrix>(viewpoint->GetInverseMatrix());
    _eye = viewpoint->GetOrigin();
    _target = viewpoint->GetTarget();
    _isPerspective = viewpoint->GetProjectionType() == QRTPerspectiveProjection;
}

void QRTHLRPlaneView::ComputeHLR()
{
    if (!_viewMatrix || !_displayList)
        return;
    if (_outputMaker)
        _outputMaker->SetDisplayList(_displayList);
    PerformHLR();
}

template <class T>
static void Replace(T*& former, T* next)
{
    // Setting the same object again must not delete it, as it stays in use.
    if (former != next)
        delete former;
    former = next;
}

void QRTHLRPlaneView::SetDisplayList(QRTHLRDisplayList* list)
{
    Replace(_displayList, list);
}

void QRTHLRPlaneView::SetOutputMaker(QRTHLROutputMaker* maker)
{
    Replace(_outputMaker, maker);
}
