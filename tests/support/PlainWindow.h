#pragma once

#include "card/DriverEntry.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTLibraries.h"

#include <string>

/// A graphic window that draws nothing and writes down what it tells.
class PlainWindow : public QRTGraphicWindow
{
public:
    PlainWindow(int width = 300, int height = 200) : QRTGraphicWindow(width, height) {}
    ~PlainWindow() override { ++ended; }

    void SetPolygonDrawingMode(int) override {}
    void OnAreaDestroyed() override { ++areasDestroyed; }
    void* ReadFrameBuffer(int, int) override { return nullptr; }
    void Expose() override { ++exposed; }
    void* ReadZBuffer(int) override { return nullptr; }
    QRTPixelImage* GrabPixelImage(int, int, int, int, QRTPixelImage*, int) override { return nullptr; }
    QRTPixelImage* GrabPixelZImage(int, int, int, int, QRTTexturePixelImage*, int) override { return nullptr; }
    using QRTGraphicWindow::DestroyLockedGraphicWindow;

    int exposed = 0, areasDestroyed = 0;
    static inline int ended = 0;
};

/// Viewers have such windows from now on. To be called before the library looks for its driver.
inline void GivePlainWindowsToViewers()
{
    QRTGraphicWindow* (*const make)(std::int32_t, std::int32_t) = [](std::int32_t width, std::int32_t height) {
        return static_cast<QRTGraphicWindow*>(new PlainWindow(width, height));
    };
    QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_CreateGraphicWindow", reinterpret_cast<void*>(make));
}
