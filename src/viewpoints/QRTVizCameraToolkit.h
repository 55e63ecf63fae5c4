#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"

class QRTUnicodeString;
class QRTViewpoint;
class QRTVizCamera;
class QRTVizViewer;

// Cameras taken from views, and views set by cameras. Whoever asks for a camera releases it.
HRESULT QRTVizCreateCameraFromViewpoint(QRTViewpoint* viewpoint, QRTVizCamera*& camera);
HRESULT QRTVizCreateCameraFromViewer(QRTVizViewer* viewer, QRTVizCamera*& camera); ///< of its main viewpoint
HRESULT QRTVizApplyCameraToViewpoint(QRTViewpoint* viewpoint, QRTVizCamera* camera, unsigned char reframe);
HRESULT QRTVizApplyCameraToViewer(QRTVizViewer* viewer, QRTVizCamera* camera); ///< animated where views are

// The standard views: front, top, isometric …
/// S_OK also where none has this name, and the view stays.
HRESULT QRTVizApplyStandardCamera(QRTVizViewer* viewer, const QRTUnicodeString& name);
HRESULT QRTVizCreateStandardCameraList(QRTVizViewer* viewer, QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraList3DViewer(QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraList2DViewer(QRTRawCollPV& cameras);
HRESULT QRTVizCreateStandardCameraListGraphViewer(QRTRawCollPV& cameras);
