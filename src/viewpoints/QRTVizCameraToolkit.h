#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

class QRTUnicodeString;
class QRTViewpoint;
class QRTVizCamera;
class QRTVizViewer;

// These functions make cameras of views, and return to views by cameras. The caller releases the cameras.
HRESULT QRTVizCreateCameraFromViewpoint(QRTViewpoint* viewpoint, QRTVizCamera*& camera);
/// Takes the main viewpoint of the viewer.
HRESULT QRTVizCreateCameraFromViewer(QRTVizViewer* viewer, QRTVizCamera*& camera);
HRESULT QRTVizApplyCameraToViewpoint(QRTViewpoint* viewpoint, QRTVizCamera* camera, unsigned char reframe);
/// Moves there step by step, where the settings ask for that.
HRESULT QRTVizApplyCameraToViewer(QRTVizViewer* viewer, QRTVizCamera* camera);

// The standard views, such as front, top and isometric
/// Where no standard view has this name, the view stays as it is, and the answer is S_OK too.
HRESULT QRTVizApplyStandardCamera(QRTVizViewer* viewer, const QRTUnicodeString& name);
HRESULT QRTVizCreateStandardCameraList(QRTVizViewer* viewer, QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraList3DViewer(QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraList2DViewer(QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraListGraphViewer(QRTRawCollPV& cameras);
