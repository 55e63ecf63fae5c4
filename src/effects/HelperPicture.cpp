#include "effects/HelperPicture.h"

#include "card/QRTVisuStateMachine.h"
#include "card/QRTVisuTextureCache.h"
#include "frames/QRTFrameData.h"
#include "looks/ViewModes.h"
#include "support/QRTSupport.h"

namespace QRTInternal {

HelperPicture::HelperPicture(QRTSupport& support, QRTFrameData& frame)
    : _support(support), _frame(frame), _hasContext(support.GetVisuContext() && support.SetContext())
{}

HelperPicture::~HelperPicture()
{
    if (_hasContext)
        _support.UnsetContext();
}

std::unique_ptr<QRTDrawRender> HelperPicture::CreateRender(QRTDrawRender::QRTRenderMode mode, int viewMode)
{
    std::unique_ptr<QRTDrawRender> render(_support.CreateDrawingRender());
    if (!render)
        return nullptr;
    render->SetGPUStorageManager(_frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(_frame.GetTexturesStorageManager());
    render->SetViewMode(QRTViewMode::AnyForm, 0);
    render->SetViewMode(viewMode, 1);
    render->SetRenderMode(mode);
    render->SetInfiniteEnvironment(_frame.GetInfiniteEnvironment());
    return render;
}

QRTRef<QRTVisuTexture> HelperPicture::Grab(const char* name, QRTTextureFormat format)
{
    QRTVisuTextureCache* const cache = QRTVisuTextureCache::GetInstance();
    if (!cache)
        return nullptr;
    float width, height;
    _support.GetWidthAndHeight(width, height);
    const int columns = static_cast<int>(width), rows = static_cast<int>(height);
    QRTVisuTextureParameters parameters;
    parameters.SetTextureFilter(QRTTextureNearest, QRTTextureNearest);
    auto texture = QRTRef<QRTVisuTexture>::Take(cache->GetTexture(name, &_frame, parameters, columns, rows, format, 1));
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
