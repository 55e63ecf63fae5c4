/*
 * Draws the views of a frame in another mode and copies the support's picture into a texture from
 * the shared cache. A caller makes the object, tests it for a context, records with Cull, draws
 * with what CreateRender returns and then calls Grab, which copies whatever the picture holds at
 * that moment. The renderers get their storage managers from the frame, so they share what is
 * stored there.
 */
#include "effects/HelperPicture.h"

#include "card/QRTVisuStateMachine.h"
#include "card/QRTVisuTextureCache.h"
#include "frames/QRTFrameData.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "support/QRTSupport.h"

namespace QRTInternal {

// SetContext is tried only where there is a graphics context at all, and the destructor undoes it
// only if it succeeded, so the calls stay paired.
HelperPicture::HelperPicture(QRTSupport& support, QRTFrameData& frame)
    : _support(support), _frame(frame), _hasContext(support.GetVisuContext() && support.SetContext())
{}

HelperPicture::~HelperPicture()
{
    if (_hasContext)
        _support.UnsetContext();
}

void HelperPicture::Prepare(QRTRender& render, int viewMode) const
{
    render.SetGPUStorageManager(_frame.GetGPUStorageManager());
    render.SetTexturesStorageManager(_frame.GetTexturesStorageManager());
    // Clearing comes first; the other way round it would wipe out forms that viewMode asks for.
    render.SetViewMode(QRTViewMode::AnyForm, 0);
    render.SetViewMode(viewMode, 1);
}

void HelperPicture::Cull(::list<QRTViewpoint>& views, int viewMode, const QRT2DBoundingBox& part)
{
    const std::unique_ptr<QRTCullingRender> render(_support.CreateCullingRender());
    if (!render)
        return;
    Prepare(*render, viewMode);
    render->KeepToPart(part);
    render->Draw(views, 0, 0);
}

std::unique_ptr<QRTDrawRender> HelperPicture::CreateRender(QRTDrawRender::QRTRenderMode mode, int viewMode)
{
    std::unique_ptr<QRTDrawRender> render(_support.CreateDrawingRender());
    if (!render)
        return nullptr;
    Prepare(*render, viewMode);
    render->SetRenderMode(mode);
    render->SetInfiniteEnvironment(_frame.GetInfiniteEnvironment());
    render->SetSubSupportData(*_frame.GetSubSupportData());
    return render;
}

QRTRef<QRTVisuTexture> HelperPicture::Grab(const char* name, QRTTextureFormat format, int pixelSize)
{
    QRTVisuTextureCache* const cache = QRTVisuTextureCache::GetInstance();
    if (!cache)
        return nullptr;
    float width, height;
    _support.GetWidthAndHeight(width, height);
    if (const VisSubSupportData& part = *_frame.GetSubSupportData(); part.IsSubSupport())
        part.GetSubSupportSize(width, height);
    // Rounded up, so that a last partial pixel is kept: a width of 1001 with pixelSize 2 gives 501
    // columns.
    const int columns = (static_cast<int>(width) + pixelSize - 1) / pixelSize,
              rows = (static_cast<int>(height) + pixelSize - 1) / pixelSize;
    // The frame's ID in the shape of a pointer, to tell the cache whose texture it is.
    auto* const owner = reinterpret_cast<void*>(_frame.GetFrameID());
    QRTVisuTextureParameters parameters;
    // A coarser picture is stretched when it is used, so it is smoothed; at full size each texel
    // is taken as it is.
    const QRTTextureFilter filter = pixelSize > 1 ? QRTTextureLinear : QRTTextureNearest;
    parameters.SetTextureFilter(filter, filter);
    auto texture = QRTRef<QRTVisuTexture>::Take(cache->GetTexture(name, owner, parameters, columns, rows, format, 1));
    if (!texture)
        return nullptr;
    QRTVisuContext* const context = _support.GetVisuContext();
    texture->Bind(context);
    if (format == QRTTextureDepth)
        texture->GrabZ(0, 0, columns, rows);
    else
        texture->GrabRGBA(0, 0, columns, rows);
    texture->UnBind(context);
    return texture;
}

} // namespace QRTInternal
