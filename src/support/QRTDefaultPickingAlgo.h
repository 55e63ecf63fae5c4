#pragma once

#include "support/QRTEPickingAlgo.h"

class QRTGraphicWindow;

/// Picks where the mouse is, in what the window shows.
class QRTDefaultPickingAlgo : public QRTEPickingAlgo
{
public:
    explicit QRTDefaultPickingAlgo(QRTGraphicWindow& window) : _window(window) {}
    short IsActive() override { return 1; }
    void MapPoint(float x, float y, float* mappedX, float* mappedY) override;
    void Run(float x, float y, QRTPickingRender* render, QRTRepPath* path, QRTList<QRTViewpoint>* viewpoints) override;

private:
    QRTGraphicWindow& _window;
};
