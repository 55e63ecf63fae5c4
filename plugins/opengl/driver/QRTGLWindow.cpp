#include "opengl/driver/QRTGLWindow.h"

#include "command/QRTApplication.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/RestingContexts.h"
#include "support/QRTWindowsDrawingArea.h"
#include "support/l_QRTSupport.h"

#include <cstdlib>
#include <iterator>
#include <utility>

namespace QRTInternal {

QRTGLWindow::QRTGLWindow(int width, int height) : DrawingTarget(width, height)
{
    GetPicture().SetSize(width, height);
}

QRTGLWindow::~QRTGLWindow()
{
    QRTApplication::MainApplication()->RemoveTimeOut(_preparation);
    OnAreaDestroyed();
    QRTVisuContext* const context = GetPicture().GetContext();
    GetPicture().SetContext(nullptr);
    RestingContexts::Get().GiveBack(context);
}

void QRTGLWindow::Create(void* parent)
{
    DrawingTarget::Create(parent);
    GetVisuContext();
}

/// A program may ask for the context before there is a window, or without ever making one.
QRTVisuContext* QRTGLWindow::GetVisuContext()
{
    if (!GetPicture().GetContext()) {
        QRTVisuContext* const context = RestingContexts::Get().Take();
        SetVisuContext(context);
        GetPicture().SetContext(context);
    }
    return DrawingTarget::GetVisuContext();
}

short QRTGLWindow::SetContext()
{
    return GetVisuContext() ? DrawingTarget::SetContext() : 0;
}

void QRTGLWindow::OnAreaDestroyed()
{
    if (const SupportPicture::Use use(GetPicture()); use)
        GetPicture().GetContext()->GetCard().ForgetWindow();
}

void QRTGLWindow::ResizeWindow()
{
    float width, height;
    GetWidthAndHeight(width, height);
    GetPicture().SetSize(static_cast<int>(width), static_cast<int>(height));
    SetRestorable(0);
    _content = Content::Nothing;
    _isFrameDue = false;
}

// ---- the time of a frame

void QRTGLWindow::DrawWithRender(QRTRender& render, list<QRTViewpoint>& viewpoints)
{
    if (!render.IsADrawingRender()) { // another thread may cull the next frame
        DrawingTarget::DrawWithRender(render, viewpoints);
        return;
    }
    BeginTimedFrame();
    _isInPass = true;
    DrawingTarget::DrawWithRender(render, viewpoints);
    _isInPass = false;
}

void QRTGLWindow::BeginTimedFrame()
{
    if (_frameStart) // it has several passes
        return;
    _frameStart = Clock::now();
    if (!GetUseTimer())
        StopTimer();
    else if (_isTimed)
        ResetTimer();
    else
        StartTimer();
    _isTimed = GetUseTimer();
}

void QRTGLWindow::EndTimedFrame()
{
    if (!_frameStart)
        return;
    SuspendTimer();
    SetFrameTime(std::chrono::duration<float>(Clock::now() - *_frameStart).count());
    _frameStart.reset();
}

// ---- what the window shows

void QRTGLWindow::Clear(int mask, const QRTVisColorf& colour)
{
    if (!_isInPass)      // samples are cleared too
        EndTimedFrame(); // one that nobody showed
    DrawingTarget::Clear(mask, colour);
    _content = Content::HalfDrawn;
}

void QRTGLWindow::Swap()
{
    DrawingTarget::Swap();
    SwapBackBuffer();
    EndTimedFrame();
    constexpr int Rest = 500;
    PrepareLater(Rest);
}

/// While nothing moves: programs for what may be shown next are made one by one.
void QRTGLWindow::PrepareLater(int milliseconds)
{
    QRTApplication& application = *QRTApplication::MainApplication();
    application.RemoveTimeOut(_preparation);
    const auto prepare = [](void* window) { static_cast<QRTGLWindow*>(window)->Prepare(); };
    _preparation = application.AddTimeOut(milliseconds, prepare, this);
}

void QRTGLWindow::Prepare()
{
    constexpr int BetweenTwo = 20;
    _preparation = 0;
    if (const SupportPicture::Use use(GetPicture()); use && GetPicture().GetContext()->GetPainter().MakeNextProgram())
        PrepareLater(BetweenTwo);
}

void QRTGLWindow::SwapBackBuffer()
{
    _content = Content::Complete;
    Show();
}

void QRTGLWindow::SwitchBack()
{
    DrawingTarget::SwitchBack();
    Show();
}

void QRTGLWindow::Show(bool saved)
{
    QRTWindowsDrawingArea* const area = GetDrawingArea();
    const QRTNativeDevice* const device = area ? area->GetDevice() : nullptr;
    const SupportPicture::Use use(GetPicture());
    if (!use || !device || !device->window)
        return;
    const Picture& picture = GetPicture().GetPicture();
    QRTGLContext& context = *GetPicture().GetContext();
    context.GetPainter().Flush();
    const bool isShown = context.GetCard().Show({device->display, device->window}, [&] { picture.Show(saved); });
    if (!isShown)
        if (void* const pixels = GetPicture().ReadColours()) {
            area->PutPicture(static_cast<const std::uint8_t*>(pixels), picture.GetWidth(), picture.GetHeight());
            std::free(pixels);
        }
}

/// What was complete appears again. Where nothing was, a frame is asked for: one, in however many pieces a window appears.
void QRTGLWindow::Expose()
{
    if (_content == Content::Complete) {
        Show();
    } else if (_content == Content::HalfDrawn && IsRestorable()) {
        Show(true);
    } else {
        QRTVisualizationScheduler& scheduler = *QRTVisualizationScheduler::GetInstance();
        const bool isFrameUnderWay = scheduler.GetFrameManager()->GetGWIteratorList(this);
        if (!std::exchange(_isFrameDue, true) || !isFrameUnderWay)
            scheduler.DrawRequest(this);
        if (!isFrameUnderWay) // else something has changed too
            SetExposeJustDoneFlag();
    }
    DispatchCallbacks(GRAPHICWINDOW_EXPOSE(), nullptr);
}

void QRTGLWindow::SetPolygonDrawingMode(int mode)
{
    constexpr GLenum Fillings[] = {GL_FILL, GL_LINE, GL_POINT};
    if (0 <= mode && mode < static_cast<int>(std::size(Fillings)))
        GetPicture().SetFilling(Fillings[mode]);
}

/// Who keeps a picture doesn't see the shadows, the exact lines and the whole bodies that follow a moment later. While
/// something moves lines and bodies stay as quick as in the window.
void QRTGLWindow::DrawWhatIsDue()
{
    l_QRTSupport& letter = *GetLetter();
    if (_content != Content::Complete)
        return;
    const bool isMoreDue = !letter.IsDrawnInHaste() && (letter.AreLinesDue() || letter.AreBodiesDue());
    if (!isMoreDue && !letter.AreShadowsDue())
        return;
    letter.SetShadowsDue(false); // also where no ambiance is left
    letter.SetLinesDue(false);   // or no drawing
    const l_QRTSupport::Standstill standstill(isMoreDue);
    Draw();
}

QRTPixelImage* QRTGLWindow::GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into, int flag)
{
    DrawWhatIsDue();
    return DrawingTarget::GrabPixelImage(x, y, width, height, into, flag);
}

void* QRTGLWindow::ReadFrameBuffer(int, int)
{
    DrawWhatIsDue();
    return GetPicture().ReadColours();
}

} // namespace QRTInternal
