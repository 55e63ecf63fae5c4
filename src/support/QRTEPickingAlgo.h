#pragma once

#include "basics/list.h"

class QRTPickingRender;
class QRTRepPath;
class QRTViewpoint;

/// Decides how clicks find parts in the scene of a window. Applications may derive their own class.
class QRTEPickingAlgo
{
public:
    virtual ~QRTEPickingAlgo() = default;
    virtual short IsActive() = 0; ///< 0: clicks find nothing at the moment
    virtual void MapPoint(float x, float y, float* mappedX, float* mappedY) = 0; ///< to what the render is centred on
    virtual void Run(float x, float y, QRTPickingRender* render, QRTRepPath* path,
                     QRTList<QRTViewpoint>* viewpoints) = 0; ///< path: only what hangs there; null: the views
};
