#pragma once

#include "opengl/driver/DrawingTarget.h"
#include "support/QRTGraphicWindow.h"

#include <chrono>
#include <optional>

namespace QRTInternal {

/// A window whose pictures are drawn beside it and then shown in it. Without a native window, or with one that cannot be
/// drawn into, all but the showing is the same.
class QRTGLWindow : public DrawingTarget<QRTGraphicWindow>
{
    QRTDeclareClass(QRTGLWindow, QRTGraphicWindow)
public:
    QRTGLWindow(int width, int height);
    ~QRTGLWindow() override;

    void Create(void* parent) override;
    void OnAreaDestroyed() override;
    void Expose() override;
    void DrawWithRender(QRTRender& render, ::list<QRTViewpoint>& viewpoints) override;
    void SetPolygonDrawingMode(int mode) override;
    QRTPixelImage* GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into, int flag) override;
    void* ReadFrameBuffer(int buffer, int flag) override;

    void Clear(int mask, const QRTVisColorf& colour) override;
    using DrawingTarget::Clear;
    void Swap() override;
    void SwapBackBuffer() override;
    void SwitchBack() override;
    QRTVisuContext* GetVisuContext() override;
    short SetContext() override;

protected:
    void ResizeWindow() override;

private:
    void Show(bool saved = false);
    void DrawWhatIsDue();
    void BeginTimedFrame();
    void EndTimedFrame();
    void PrepareLater(int milliseconds);
    void Prepare();

    enum class Content { Nothing, HalfDrawn, Complete };
    Content _content = Content::Nothing;
    bool _isFrameDue = false; // an exposure asked for one since the last change of size
    using Clock = std::chrono::steady_clock;
    std::optional<Clock::time_point> _frameStart; ///< while one is drawn
    bool _isTimed = false, _isInPass = false;
    int _preparation = 0; ///< a time-out
};

} // namespace QRTInternal
