#include "viewpoints/QRTVizCameraToolkit.h"

HRESULT QRTVizCreateCameraFromViewpoint(QRTViewpoint*, QRTVizCamera*&)
{
    return E_FAIL;
}

HRESULT QRTVizCreateCameraFromViewer(QRTVizViewer*, QRTVizCamera*&)
{
    return E_FAIL;
}

HRESULT QRTVizApplyCameraToViewpoint(QRTViewpoint*, QRTVizCamera*, unsigned char)
{
    return E_FAIL;
}

HRESULT QRTVizApplyCameraToViewer(QRTVizViewer*, QRTVizCamera*)
{
    return E_FAIL;
}

HRESULT QRTVizApplyStandardCamera(QRTVizViewer*, const QRTUnicodeString&)
{
    return E_FAIL;
}

HRESULT QRTVizCreateStandardCameraList(QRTVizViewer*, QRTRawCollPV&)
{
    return E_FAIL;
}

HRESULT QRTVizCreateStandardCameraList3DViewer(QRTRawCollPV&)
{
    return E_FAIL;
}

HRESULT QRTVizCreateStandardCameraList2DViewer(QRTRawCollPV&)
{
    return E_FAIL;
}

HRESULT QRTVizCreateStandardCameraListGraphViewer(QRTRawCollPV&)
{
    return E_FAIL;
}
