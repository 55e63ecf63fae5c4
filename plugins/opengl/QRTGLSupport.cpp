#include "opengl/QRTGLSupport.h"

#include "images/QRTPixelImage.h"
#include "opengl/QRTGLContext.h"
#include "support/QRTVisuContextManager.h"
#include "support/QRTVisualizationScheduler.h"

#include <mutex>
#include <vector>

namespace {

/// Contexts of supports that are gone, for the next ones: what they hold on the card serves many pictures.
class RestingContexts
{
public:
    QRTVisuContext* Take()
    {
        {
            const std::lock_guard lock(_mutex);
            if (!_contexts.empty()) {
                QRTVisuContext* const context = _contexts.back();
                _contexts.pop_back();
                return context;
            }
        }
        return QRTVisualizationScheduler::GetContextManager()->CreateOffScreenContext(nullptr, 0, 1, 1, 1, 1);
    }
    void GiveBack(QRTVisuContext* context)
    {
        const std::lock_guard lock(_mutex);
        if (context)
            _contexts.push_back(context);
    }

private:
    std::mutex _mutex;
    std::vector<QRTVisuContext*> _contexts;
};

RestingContexts& GetRestingContexts()
{
    static RestingContexts& contexts = *new RestingContexts;
    return contexts;
}

} // namespace

QRTGLSupport::QRTGLSupport(const QRTSupport& like, QRTPixelImage& target) : DrawingTarget(like), _target(&target)
{
    int width, height;
    target.GetSize(width, height);
    SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    QRTVisuContext* const context = GetRestingContexts().Take();
    SetVisuContext(context);
    GetPicture().SetContext(context);
    GetPicture().SetSize(width, height);
}

QRTGLSupport::~QRTGLSupport()
{
    QRTVisuContext* const context = GetPicture().GetContext();
    GetPicture().SetContext(nullptr);
    GetRestingContexts().GiveBack(context);
}

void QRTGLSupport::Draw()
{
    DrawingTarget::Draw();
    int width, height;
    _target->GetSize(width, height);
    GrabPixelImage(0, 0, width, height, _target.Get(), 0);
}
