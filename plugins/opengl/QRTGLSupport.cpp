#include "opengl/QRTGLSupport.h"

#include "images/QRTPixelImage.h"
#include "opengl/QRTGLContext.h"
#include "opengl/RestingContexts.h"

namespace QRTInternal {

QRTGLSupport::QRTGLSupport(const QRTSupport& like, QRTPixelImage& target) : DrawingTarget(like), _target(&target)
{
    int width, height;
    target.GetSize(width, height);
    SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    QRTVisuContext* const context = RestingContexts::Get().Take();
    SetVisuContext(context);
    GetPicture().SetContext(context);
    GetPicture().SetSize(width, height);
}

QRTGLSupport::~QRTGLSupport()
{
    QRTVisuContext* const context = GetPicture().GetContext();
    GetPicture().SetContext(nullptr);
    RestingContexts::Get().GiveBack(context);
}

void QRTGLSupport::Draw()
{
    DrawingTarget::Draw();
    int width, height;
    _target->GetSize(width, height);
    QRTPixelImage* const picture = GrabPixelImage(0, 0, width, height, _target.Get(), 0);
    if (picture != _target.Get()) // it has no colours
        _target->InsertPixelImage(0, 0, QRTRef<QRTPixelImage>::Take(picture).Get(), 0);
}

} // namespace QRTInternal
