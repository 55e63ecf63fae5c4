/*
 * Lets a light's view be drawn apart from the window. The constructor settles the place and the
 * size, Begin directs the support there and clears it, Draw may follow for one view after another,
 * and the destructor directs the support back. Each Draw first records the view with a culling
 * renderer and then draws it with a second one, both set up by Prepare.
 */
#include "effects/LightPicture.h"

#include "frames/QRTFrameData.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <memory>

namespace QRTInternal {

namespace {

/// What the support draws with, meanwhile: nothing is left out or simplified.
class FineDrawing
{
public:
    explicit FineDrawing(QRTSupport& support)
        : _support(support),
          _sag(support.GetSagPrecision()),
          _culling(support.GetCullingPrecision()),
          _transparency(support.GetTransparencyMode())
    {
        // The initializers have read the old values by now; the destructor puts them back, however
        // the scope is left.
        Set(0, 0, 1);
    }
    FineDrawing(const FineDrawing&) = delete;
    FineDrawing& operator=(const FineDrawing&) = delete;
    ~FineDrawing() { Set(_sag, _culling, _transparency); }

private:
    void Set(float sag, int culling, int transparency)
    {
        _support.SetSagPrecision(sag);
        _support.SetCullingPrecision(culling);
        _support.SetTransparencyMode(transparency);
    }

    QRTSupport& _support;
    const float _sag;
    const int _culling, _transparency;
};

} // namespace

LightPicture::LightPicture(QRTSupport& support, const QRTFrameData& frame, int size, int columns, int rows)
    : _support(support), _frame(frame), _size(size), _columns(columns), _rows(rows)
{
    int width = columns * size, height = rows * size;
    _isOffScreen = size > 0 && support.GetPBufferActivated() && SUCCEEDED(support.GivePBuffer(width, height));
    if (_isOffScreen) {
        // GivePBuffer may change width and height, so the squares are fitted into what came back:
        // with two columns, a buffer of 1500 by 1024 gives squares of 750.
        _size = std::min(width / columns, height / rows);
        return;
    }
    float supportWidth, supportHeight;
    support.GetLetter()->GetDrawnSize(supportWidth, supportHeight);
    // Halved until the whole grid fits: 1024 becomes 512 in a picture of 800 by 600. For a support
    // without any extent this ends at 0, which Begin refuses.
    while (static_cast<float>(columns * _size) > supportWidth || static_cast<float>(rows * _size) > supportHeight)
        _size /= 2;
}

bool LightPicture::Begin()
{
    if (_size < 1)
        return false;
    // Before the context is set and cleared, so that Clear meets the buffer and not the picture of
    // the window.
    if (_isOffScreen)
        _support.RendertoPixelBuffer(1);
    _hasContext = _support.SetContext();
    if (_hasContext)
        _support.Clear();
    return _hasContext;
}

LightPicture::~LightPicture()
{
    if (_hasContext)
        _support.UnsetContext();
    if (_isOffScreen)
        _support.RendertoPixelBuffer(0);
}

void LightPicture::Prepare(QRTRender& render) const
{
    constexpr int Shaded = 1, AllModes = 0xFFFFF;
    render.SetGPUStorageManager(_frame.GetGPUStorageManager());
    render.SetTexturesStorageManager(_frame.GetTexturesStorageManager());
    // The extent of the whole grid, not of one square.
    render.SetWidthAndHeight(static_cast<float>(_columns * _size), static_cast<float>(_rows * _size));
    render.SetViewMode(AllModes, 0);
    render.SetViewMode(Shaded, 1);
}

void LightPicture::Draw(QRT3DViewpoint& view, QRTDrawRender::QRTRenderMode mode,
                        l_QRTVisInfiniteEnvironment* environment)
{
    list<QRTViewpoint> views;
    views.Append(&view);
    // Holds until the end of the method, so recording and drawing work with the same precision.
    const FineDrawing drawing(_support);
    if (const std::unique_ptr<QRTCullingRender> culling{_support.CreateCullingRender()}) {
        Prepare(*culling);
        // Only surfaces are drawn, whatever is recorded. In the form of the window the parts are packed already; but wires
        // and glass throw the shadows of what they stand for.
        constexpr int Forms = QRTViewMode::AnyForm & ~(QRTViewMode::Wireframe | QRTViewMode::SeeThrough);
        // The window's form replaces the plain shaded mode from Prepare only if it includes
        // shading; a window that shows nothing but wires still gets surfaces here.
        if (const int form = _support.GetViewMode() & Forms; form & QRTViewMode::Shading)
            culling->SetViewMode(form, 1);
        culling->DisableDynamicElements();
        culling->DisableLinesForThinShapes();
        _support.DrawWithRender(*culling, views);
    }
    if (const std::unique_ptr<QRTDrawRender> render{_support.CreateDrawingRender()}) {
        Prepare(*render);
        render->SetRenderMode(mode);
        render->SetInfiniteEnvironment(environment);
        _support.DrawWithRender(*render, views);
    }
    // Lets go of what was recorded, so that the next view starts without it.
    _support.ResetDL(views);
}

} // namespace QRTInternal
